/**
 * Where a picture may be worked on. Photos share a process, since several at once cost little more than one. Drawings
 * have one to themselves: several at once corrupt the memory of the library that draws them. So have pictures that
 * need a decoder of their own. Those that need much memory wait for each other, whoever asks for them; documents do so
 * only where there is too little for several.
 */
export type PictureRoom = 'shared' | 'own' | 'large'

const rooms: readonly PictureRoom[] = ['shared', 'own', 'large']

/** Not a failure: the picture is worked on again where there is room for it. */
export class NeedsRoom extends Error {
  readonly room: PictureRoom
  readonly bytes: number

  constructor(room: PictureRoom, bytes: number) {
    super(`The picture needs a room: ${room}`)
    this.room = room
    this.bytes = bytes
  }
}

/** Call it before anything that the room is needed for. Large pictures that can't tell their most bytes are worked on alone. */
export function requireRoom(
  room: PictureRoom,
  bytes = room === 'large' ? Number.POSITIVE_INFINITY : 0,
): void {
  // The room of a process is the first thing that it is told.
  const here = rooms.indexOf(process.argv[2] as PictureRoom)
  if (here < rooms.indexOf(room)) throw new NeedsRoom(room, bytes)
}
