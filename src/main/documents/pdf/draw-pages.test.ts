/*
 * Checks the drawing of pages with a sample scan and with bytes that only begin like a PDF.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { drawPages } from './draw-pages.ts'

it('draws pages that are stored as a fax, in JPEG 2000 and in JPEG', async () => {
  const scan = await drawPages(await readFile(join(import.meta.dirname, '../samples/scanned-lease.pdf')), 1)
  // The lowest value of the first channel stands for the darkest point of a page, which must be
  // below 60 of 255.
  const darkest = scan!.pictures.map(async ({ data }) => (await sharp(data).stats()).channels[0]!.min)
  // A page whose picture was not decoded is white.
  for (const value of await Promise.all(darkest)) expect(value).toBeLessThan(60)
})

it('returns null for a file that is damaged', async () => {
  expect(await drawPages(Buffer.from('%PDF-1.7 and no more'), 1)).toBeNull()
})
