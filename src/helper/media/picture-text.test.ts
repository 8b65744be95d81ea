/*
 * Runs the picture-text command on a picture drawn from SVG, with a temporary folder as the
 * recogniser's home. The single test is a sequence whose steps share that folder, the picture file
 * and one reader, so the failed load has to come before the model is copied in.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { createPictureReader, createPictureTextCommand } from './picture-text.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-picture-text-'))
afterAll(() => rmSync(folder, { recursive: true }))
const packages = join(import.meta.dirname, '../../../node_modules')
copyFileSync(
  join(packages, 'tesseract.js-core/tesseract-core-simd-lstm.wasm'),
  join(folder, 'tesseract.wasm'),
)

const PICTURE = `<svg width="600" height="200" xmlns="http://www.w3.org/2000/svg">
  <rect width="600" height="200" fill="white"/>
  <g font-family="sans-serif" font-size="20">
    <text x="30" y="50">Save the list</text><text x="300" y="150">Cancel order</text>
  </g></svg>`

test('reads the lines and words in a picture or in a part of it, also after a failed start', async () => {
  const path = join(folder, 'screen.jpg')
  writeFileSync(path, await sharp(Buffer.from(PICTURE)).jpeg().toBuffer())
  const command = createPictureTextCommand(createPictureReader(folder))
  const read = (...args: string[]) =>
    command({ args: [path, ...args], input: '', signal: new AbortController().signal })
  // The program is in the folder but the model isn't, so loading rejects with the missing file's
  // name. The reader then forgets the failed promise, which lets the same command succeed below.
  await expect(read()).rejects.toThrow('eng.traineddata.gz')
  copyFileSync(
    join(packages, '@tesseract.js-data/eng/4.0.0_best_int/eng.traineddata.gz'),
    join(folder, 'eng.traineddata.gz'),
  )
  const { lines, ...about } = await read()
  expect(about).toMatchObject({ ok: true, width: 600, height: 200 })
  expect(lines.map(({ text }) => text)).toEqual(['Save the list', 'Cancel order'])
  const [save] = lines[0]!.words
  // A precision of -1 accepts a difference below 5 pixels, so x may lie between 26 and 36.
  expect(save).toMatchObject({ text: 'Save', x: expect.closeTo(31, -1), y: expect.closeTo(35, -1) })

  // The crop spans x 250 to 600 and y 100 to 200, which leaves out the first text. Places still
  // count from the whole picture's corner.
  const part = await read('--crop=250,100,350,100')
  expect(part).toMatchObject({ width: 600, lines: [{ text: 'Cancel order', x: lines[1]!.x }] })
  writeFileSync(path, 'no picture')
  await expect(read()).rejects.toThrow('not-a-picture')
})
