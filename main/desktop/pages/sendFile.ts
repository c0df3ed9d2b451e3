import { type FileHandle, open } from 'node:fs/promises'
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import type { AssetFile } from '../DesktopShell'

interface Range {
  readonly start: number
  readonly end: number
}

/** Up to this size one read and one write are faster than a stream. */
const SMALL_FILE_BYTES = 512 * 1024
const STREAM_CHUNK_BYTES = 256 * 1024
const PLAYER_PIECE_BYTES = 1024 * 1024

/** Sends a file, or the part of it that the request names. Stops reading when the page no longer wants it. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  { path, mimeType, headers }: AssetFile,
): Promise<void> {
  const file = await open(path)
  try {
    const stats = await file.stat()
    if (!stats.isFile()) throw new Error(`Not a file: ${path}`)
    const range = readRange(request.headers.range, stats.size, isForPlayer(request))
    if (range === 'unsatisfiable') {
      response.writeHead(416, { 'Content-Range': `bytes */${stats.size}` }).end()
      return
    }
    const { start, end } = range ?? { start: 0, end: stats.size - 1 }
    const sent: OutgoingHttpHeaders = {
      ...headers,
      'Content-Type': mimeType,
      'Content-Length': end - start + 1,
      'Accept-Ranges': 'bytes',
    }
    if (range) sent['Content-Range'] = `bytes ${start}-${end}/${stats.size}`
    response.writeHead(range ? 206 : 200, sent)
    if (request.method === 'HEAD' || end < start) response.end()
    else await sendBytes(response, file, { start, end })
  } finally {
    await file.close()
  }
}

async function sendBytes(response: ServerResponse, file: FileHandle, { start, end }: Range): Promise<void> {
  const length = end - start + 1
  let read = 0
  if (length <= SMALL_FILE_BYTES) {
    const { bytesRead, buffer } = await file.read(Buffer.allocUnsafe(length), 0, length, start)
    read = bytesRead
    response.write(buffer.subarray(0, bytesRead))
  } else {
    const bytes = file.createReadStream({ start, end, highWaterMark: STREAM_CHUNK_BYTES, autoClose: false })
    await pipeline(bytes, response, { end: false })
    read = bytes.bytesRead
  }
  // The file has shrunk meanwhile. The page must see a failed load, not wait for the rest.
  if (read < length) response.destroy()
  else response.end()
}

/**
 * Null: the whole file is wanted. A range that is not understood counts as none. A player gets an open end in
 * pieces: it stops reading once it has enough for a while but keeps its connection, and the engine has only six
 * for all pages together.
 */
function readRange(
  header: string | undefined,
  size: number,
  isForPlayer: boolean,
): Range | 'unsatisfiable' | null {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (first === '' && last === '') return null
  if (first !== '' && last !== '' && Number(last) < Number(first)) return null
  const start = first === '' ? Math.max(0, size - Number(last)) : Number(first)
  const wantedEnd = first === '' || last === '' ? size - 1 : Number(last)
  const pieceEnd = isForPlayer && last === '' ? start + PLAYER_PIECE_BYTES - 1 : wantedEnd
  const end = Math.min(wantedEnd, pieceEnd, size - 1)
  return start <= end ? { start, end } : 'unsatisfiable'
}

function isForPlayer({ headers }: IncomingMessage): boolean {
  return headers['sec-fetch-dest'] === 'video' || headers['sec-fetch-dest'] === 'audio'
}
