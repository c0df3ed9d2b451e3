const IGNORED_DIRECTORIES = new Set(['.briskloom', '.git', '.idea', '.next', '.vscode', 'node_modules'])

/** Scans pass over such a folder, so nobody needs to hear of changes in it. */
export function isIgnoredFolder(name: string): boolean {
  return name.startsWith('.') || IGNORED_DIRECTORIES.has(name)
}
