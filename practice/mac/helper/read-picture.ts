import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { linesIn, type ReadPicture } from '../../../src/helper/media/picture-text.ts'
import { Refusal } from '../../../src/helper/program/commands/command.ts'
import type { Frame } from '../../../src/shared/desktop/frame.ts'

/** A real Mac's pictures have twice the pixels, and small text is read far worse. */
const SCALE = 2

/** Reads the text in a picture with the machine's Tesseract: the helper's own would hold up the whole practice Mac. */
export const readPicture: ReadPicture = async (picture, part) => {
  const { default: sharp } = await import('sharp')
  const image = sharp(picture)
  const { width, height } = await image.metadata().catch(() => {
    throw new Refusal('not-a-picture')
  })
  const { x: left, y: top, w, h } = part ?? { x: 0, y: 0, w: width, h: height }
  const png = await image
    .extract({ left, top, width: w, height: h })
    .resize(w * SCALE)
    .greyscale()
    .png({ compressionLevel: 0 })
    .toBuffer()
  // More threads make Tesseract slower on a busy machine.
  const env = { ...process.env, OMP_THREAD_LIMIT: '1' }
  const reading = promisify(execFile)('tesseract', ['stdin', 'stdout', '--psm', '11', 'tsv'], { env })
  reading.child.stdin?.on('error', () => {}).end(png)
  const inPicture = <Place extends Frame>(place: Place) => ({
    ...place,
    x: left + place.x / SCALE,
    y: top + place.y / SCALE,
    w: place.w / SCALE,
    h: place.h / SCALE,
  })
  const lines = linesIn((await reading).stdout)
  return {
    width,
    height,
    lines: lines.map((line) => ({ ...inPicture(line), words: line.words.map(inPicture) })),
  }
}
