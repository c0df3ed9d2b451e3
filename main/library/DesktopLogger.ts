/** What the library asks of a log. `message` is a dotted event name; a call never throws. */
export interface DesktopLogger {
  info(message: string, context?: unknown): void
  warn(message: string, context?: unknown): void
  error(message: string, context?: unknown): void
}
