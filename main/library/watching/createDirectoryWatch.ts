export type DirectoryWatchEvent = 'add' | 'change' | 'unlink' | 'addDir' | 'unlinkDir'

export interface DirectoryWatchCallbacks {
  onEvent(event: DirectoryWatchEvent, path: string): void
  onError(error: unknown): void
}

export interface DirectoryWatch {
  close(): Promise<void>
}

export type CreateDirectoryWatch = (rootPath: string, callbacks: DirectoryWatchCallbacks) => DirectoryWatch

export function createDirectoryWatch(_rootPath: string, _callbacks: DirectoryWatchCallbacks): DirectoryWatch {
  return { close: async () => {} }
}
