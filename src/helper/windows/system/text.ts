const BYTES_A_UNIT = 2
/** The longest path of Windows. */
const ROOM = 32_768

/** Calls a function that writes UTF-16 text, and returns its length, into a buffer with room for it. */
export function readText(write: (text: Buffer, room: number) => number, room = ROOM): string {
  const text = Buffer.alloc(room * BYTES_A_UNIT)
  const length = write(text, room)
  return text.toString('utf16le', 0, Math.max(0, Math.min(length, room)) * BYTES_A_UNIT)
}
