/** Whether a path stays inside the folder it is relative to; "\" counts as "/". */
export function isSafeProjectPath(value: string, allowEmpty: boolean): boolean {
  if (value === '') return allowEmpty
  if (value.includes('\0') || /^([/\\]|[A-Za-z]:)/.test(value)) return false
  return value.split(/[/\\]/).every((segment) => segment !== '' && segment !== '.' && segment !== '..')
}

/** Whether a text can name a file in any folder; a dot or blank at the end would be lost on Windows. */
export function isSafeFileName(value: string): boolean {
  return value !== '' && !/[\\/\0]/.test(value) && !/[. ]$/.test(value)
}
