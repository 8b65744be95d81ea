import koffi from 'koffi'
import type { WindowsApi } from '../system/api.ts'
import type { Rect } from '../system/places.ts'

const COPY = 0xcc0020
const HEADER_SIZE = 40
const BITS_A_PIXEL = 32
const BYTES_A_PIXEL = 4

/** A line is compared in parts of so many pixels. */
const PART_WIDTH = 64
/** Changes that are closer than this are one area. */
const GAP = 8

/** Keeps the picture of a part of the screen, and returns which areas of it have changed. */
export function createScreenPicture(api: WindowsApi, bounds: Rect) {
  const [width, height] = [bounds.right - bounds.left, bounds.bottom - bounds.top]
  const lineBytes = width * BYTES_A_PIXEL
  const screen = api.GetDC(0)
  const copy = api.CreateCompatibleDC(screen)
  const header = Buffer.alloc(HEADER_SIZE)
  header.writeUInt32LE(HEADER_SIZE)
  header.writeInt32LE(width, 4)
  // A negative height puts the first line at the top.
  header.writeInt32LE(-height, 8)
  header.writeUInt16LE(1, 12)
  header.writeUInt16LE(BITS_A_PIXEL, 14)
  const pixels: [bigint | null] = [null]
  const bitmap = api.CreateDIBSection(screen, header, 0, pixels, 0, 0)
  if (!pixels[0]) throw new Error('The screen has no picture')
  api.SelectObject(copy, bitmap)
  const now = Buffer.from(koffi.view(pixels[0], lineBytes * height))
  const before = Buffer.alloc(now.length)

  const isChanged = (from: number, to: number) => now.compare(before, from, to, from, to) !== 0

  /** Returns where a line has changed, as the first and the last pixel of each stretch. */
  function stretchesOf(y: number): [left: number, right: number][] {
    const start = y * lineBytes
    if (!isChanged(start, start + lineBytes)) return []
    const stretches: [number, number][] = []
    for (let part = 0; part < width; part += PART_WIDTH) {
      const end = Math.min(part + PART_WIDTH, width)
      const pixel = (x: number) => start + x * BYTES_A_PIXEL
      if (!isChanged(pixel(part), pixel(end))) continue
      let [left, right] = [part, end]
      while (!isChanged(pixel(left), pixel(left + 1))) left++
      while (!isChanged(pixel(right - 1), pixel(right))) right--
      const last = stretches.at(-1)
      if (last && left - last[1] <= GAP) last[1] = right
      else stretches.push([left, right])
    }
    return stretches
  }

  return {
    /** Reads the screen again. The first time everything has changed. */
    read(): Rect[] {
      api.BitBlt(copy, 0, 0, width, height, screen, bounds.left, bounds.top, COPY)
      const areas: Rect[] = []
      for (let y = 0; y < height; y++)
        for (const [from, to] of stretchesOf(y)) {
          const [left, right, top] = [from + bounds.left, to + bounds.left, y + bounds.top]
          const near = areas.find(
            (area) => top - area.bottom <= GAP && left <= area.right + GAP && right >= area.left - GAP,
          )
          if (!near) areas.push({ left, right, top, bottom: top + 1 })
          else {
            near.left = Math.min(near.left, left)
            near.right = Math.max(near.right, right)
            near.bottom = top + 1
          }
        }
      now.copy(before)
      return areas
    },
    close() {
      api.DeleteDC(copy)
      api.DeleteObject(bitmap)
      api.ReleaseDC(0, screen)
    },
  }
}
