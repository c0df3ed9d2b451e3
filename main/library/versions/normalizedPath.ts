/** The form of a source's path by which it is found: Windows makes no difference between letter cases. */
export function normalizedPath(relativePath: string): string {
  return process.platform === 'win32' ? relativePath.toLocaleLowerCase('en-US') : relativePath
}
