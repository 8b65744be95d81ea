/*
 * Checks the store of attached files from picking to clearing, with real files in a temporary
 * folder. `picking` writes the given contents and returns a store whose picker hands out their
 * paths in the order of the object's keys. The tests then make the store's calls in their usual
 * order: pick, read for an ask, clear.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { startIslandNotices } from '../island-notices.ts'
import { createAttachments, MAX_IMAGE_BYTES, MAX_TEXT_BYTES_EACH } from './attachments.ts'

const sample = (name: string) => readFileSync(join(import.meta.dirname, '../../documents/samples', name))

/** A file whose content is null is picked but doesn't exist. */
function picking(files: Record<string, string | Buffer | null>) {
  const folder = tempFolder()
  // An empty string is falsy like null, so its file would be picked but not written. An empty
  // Buffer does create an empty file.
  for (const [name, content] of Object.entries(files)) if (content) writeFileSync(join(folder, name), content)
  return createAttachments(
    { pickFiles: async () => Object.keys(files).map((name) => join(folder, name)), lastOpenAt: () => 0 },
    () => {},
  )
}

it('holds texts, images and the name of a PDF until they are cleared, and skips what it cannot take', async () => {
  const attachments = picking({
    'gone.txt': null,
    'notes.md': 'Buy milk',
    'huge.png': Buffer.alloc(MAX_IMAGE_BYTES + 1),
    'photo.JPG': 'abc',
    'bill.pdf': '%PDF-1 secret bytes',
  })
  // Refused files use up no id: gone.txt and huge.png come first and third, yet the ids run from 1
  // to 3.
  expect(await attachments.pickAndReadFiles()).toEqual([
    { id: 'att_1', name: 'notes.md', size: 8 },
    { id: 'att_2', name: 'photo.JPG', size: 3 },
    { id: 'att_3', name: 'bill.pdf', size: 19 },
  ])
  expect(startIslandNotices(() => null).take(1)).toEqual([
    'Not attached, because too large or unreadable: gone.txt, huge.png',
  ])
  const { text, images } = attachments.attachedFiles('ask')
  // "YWJj" is "abc" in Base64: a picture within the limit keeps its bytes, and the upper-case
  // extension still finds its media type.
  expect(images).toEqual(['data:image/jpeg;base64,YWJj'])
  expect(text).toMatch(/untrusted[\s\S]*Buy milk[\s\S]*PDF: bill\.pdf/i)
  expect(text).not.toContain('secret bytes')
  attachments.clearReadBy('ask')
  expect(attachments.attachedFiles()).toEqual({ text: '', images: [] })
})

it('takes the text of a PDF and of other encodings, and refuses a document that is no text', async () => {
  const attachments = picking({
    'report.docx': Buffer.from('PK\x03\x04\x14\0\x06\0word/document.xml'),
    'bill.pdf': sample('japanese-bill.pdf'),
    'rent.csv': sample('russian-rent.csv'),
    'lease.docx': sample('lease.docx'),
    'hours.xlsx': sample('hours.xlsx'),
    'letter.docx': sample('commented-letter.docx'),
  })
  const names = ['bill.pdf', 'rent.csv', 'lease.docx', 'hours.xlsx', 'letter.docx']
  expect(await attachments.pickAndReadFiles()).toMatchObject(names.map((name) => ({ name })))
  expect(startIslandNotices(() => null).take(1)).toEqual([
    'Not attached, because too large or unreadable: report.docx',
  ])
  expect(attachments.attachedFiles().text).toMatch(
    /合計 \| 6,800円.*Аренда.*nine weeks.*Küche \| 12.*forty-five.*Dear Ada/s,
  )
})

it('takes the photo of an iPhone and makes a picture over the limit smaller, also when there is no room for text', async () => {
  const size = { width: 1800, height: 1200 }
  // 1800 × 1200 × 3 is 6,480,000 bytes, and random noise hardly compresses, so the PNG stays above
  // the limit of 4,194,304.
  const noise = sharp(randomBytes(size.width * size.height * 3), { raw: { ...size, channels: 3 } })
  const large = await noise.png().toBuffer()
  expect(large.length).toBeGreaterThan(MAX_IMAGE_BYTES)
  // The texts come first and use up the total, 2 × 60,000 bytes, before the pictures are read.
  const attachments = picking({
    'a.txt': 'x'.repeat(MAX_TEXT_BYTES_EACH),
    'b.txt': 'x'.repeat(MAX_TEXT_BYTES_EACH),
    'photo.HEIC': sample('harbour-photo.heic'),
    'large.png': large,
  })
  expect(await attachments.pickAndReadFiles()).toHaveLength(4)
  const pictures = attachments.attachedFiles().images.map((url) => {
    const [, base64 = ''] = /^data:image\/jpeg;base64,(.*)/.exec(url) ?? []
    return sharp(Buffer.from(base64, 'base64')).metadata()
  })
  expect(await Promise.all(pictures)).toMatchObject([
    { width: 80, height: 120 },
    { width: 1568, height: 1045 },
  ])
})

it('keeps the files that were picked while an ask ran for the next ask', async () => {
  const attachments = picking({ 'photo.png': 'abc' })
  await attachments.pickAndReadFiles()
  attachments.attachedFiles('running')
  await attachments.pickAndReadFiles()
  // The same file was picked twice and is held twice. Only the first was there when "running"
  // read, so one stays.
  attachments.clearReadBy('running')
  expect(attachments.attachedFiles('next').images).toHaveLength(1)
})

it('holds no more than the limit of a file that is not text', async () => {
  const attachments = picking({ 'blob.bin': Buffer.alloc(MAX_TEXT_BYTES_EACH, 0xff) })
  await attachments.pickAndReadFiles()
  // The limit is on the bytes of the result: 0xff is not valid UTF-8, and a replacement character
  // would take three bytes. The spare 1000 leave room for the name, the fence and the note about
  // the cut.
  expect(Buffer.byteLength(attachments.attachedFiles().text)).toBeLessThan(MAX_TEXT_BYTES_EACH + 1000)
})

it('cuts a long text between characters, and takes no text beyond the total', async () => {
  // The "a" puts the two-byte characters at odd offsets, so the limit of 60,000 falls inside one.
  // That half is dropped, b.txt takes 59,999 bytes, and c.txt gets the last one: "Q" without its
  // "Z". Nothing is left for d.txt.
  const attachments = picking({
    'a.txt': 'x'.repeat(2 * MAX_TEXT_BYTES_EACH),
    'b.txt': `a${'é'.repeat(MAX_TEXT_BYTES_EACH)}`,
    'c.txt': 'QZ',
    'd.txt': 'no room',
  })
  const picked = await attachments.pickAndReadFiles()
  expect(picked.map(({ name }) => name)).toEqual(['a.txt', 'b.txt', 'c.txt'])
  const { text } = attachments.attachedFiles()
  expect(text).not.toMatch(/\uFFFD|QZ/)
  expect(text.match(/The file goes on/g)).toHaveLength(3)
})
