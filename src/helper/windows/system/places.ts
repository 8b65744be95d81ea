/** In pixels, as are the sides of a `Rect`. */
export interface Point {
  x: number
  y: number
}

export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}

export const RECT_SIZE = 16

export const readRect = (bytes: Buffer, at = 0): Rect => ({
  left: bytes.readInt32LE(at),
  top: bytes.readInt32LE(at + 4),
  right: bytes.readInt32LE(at + 8),
  bottom: bytes.readInt32LE(at + 12),
})

/** A point as functions take it by value: both numbers in the eight bytes of one register. */
export function packPoint({ x, y }: Point): bigint {
  const bytes = Buffer.alloc(8)
  bytes.writeInt32LE(x)
  bytes.writeInt32LE(y, 4)
  return bytes.readBigInt64LE()
}
