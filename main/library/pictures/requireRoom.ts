/**
 * Where a picture may be worked on. Photos share a process, since several at once cost little more than one. Drawings
 * have one to themselves: several at once corrupt the memory of the library that draws them. So have pictures that
 * need a decoder of their own. Those that need much memory wait for each other, whoever asks for them.
 */
export type PictureRoom = 'shared' | 'own' | 'large'

const rooms: readonly PictureRoom[] = ['shared', 'own', 'large']

/** Not a failure: the picture is worked on again where there is room for it. */
export class NeedsRoom extends Error {
  readonly room: PictureRoom

  constructor(room: PictureRoom) {
    super(`The picture needs a room: ${room}`)
    this.room = room
  }
}

/** Call it before anything that the room is needed for. */
export function requireRoom(room: PictureRoom): void {
  // The room of a process is the first thing that it is told.
  const here = rooms.indexOf(process.argv[2] as PictureRoom)
  if (here < rooms.indexOf(room)) throw new NeedsRoom(room)
}
