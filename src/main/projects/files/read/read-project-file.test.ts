/*
 * Runs the reader on real files in temporary folders and compares what a model would be shown.
 * Text and binary cases go through one helper that writes the content and reads it back; the image
 * cases add a second one that decodes the attachment again. Pipes, folders and cloud files call
 * the reader directly, since they need a special path or replaced probes.
 */
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { imageDimensions } from './image-dimensions.ts'
import { readProjectFile } from './read-project-file.ts'
import { type ReadRange, readRange } from './read-range.ts'

const numbered = (count: number) => Array.from({ length: count }, (_, at) => `line ${at + 1}`)

/**
 * The name is also the display name, so it appears in headers and descriptions. Only the content
 * is returned, not the separate whole text.
 */
async function read(name: string, content: string | Buffer, range?: ReadRange) {
  const path = join(tempFolder(), name)
  writeFileSync(path, content)
  return (await readProjectFile(path, name, range)).content
}

it('returns a small file whole, and a long one in parts that join to the whole', async () => {
  // A text returned whole is never split into lines, so its carriage returns and final line feed
  // survive.
  expect(await read('a.txt', 'one\r\ntwo\n')).toBe('one\r\ntwo\n')
  const lines = numbered(9000)
  const text = lines.join('\n')
  const collected: string[] = []
  for (let offset: number | undefined = 1; offset; ) {
    const shown: string[] = String(await read('b.txt', text, { offset, limit: 2000 })).split('\n')
    const [header = '', ...part] = shown
    collected.push(...part)
    // The last window names no further offset. The number is then NaN, which becomes undefined and
    // ends the loop after reads at 1, 2001, 4001, 6001 and 8001.
    offset = Number(/Read on with offset (\d+)/.exec(header)?.[1]) || undefined
  }
  expect(collected).toEqual(lines)
  // The text has 88,892 bytes, above the 40,000 up to which a file comes back whole, so even
  // without a range it gets a header and the default 600 lines.
  expect(await read('b.txt', text)).toMatch(
    /^\[b\.txt: 88\.9 KB, 9,000 lines\. Lines 1 to 600; 8,400 more lines follow\. Read on with offset 601, or use tail for the end\.\]\nline 1\n/,
  )
})

// A final line feed ends the last line and starts no new one, so "a\nb\nc\n" has 3 lines. The
// empty file has 0, which puts even offset 1 past the end.
it.each<[string, string, ReadRange, string]>([
  [
    'one final line feed',
    'a\nb\nc\n',
    { offset: 2 },
    '[f: 6 bytes, 3 lines. Lines 2 to 3; this is the end of the file.]\nb\nc',
  ],
  ['an offset past the end', 'a\nb', { offset: 3 }, '[f: 3 bytes, 2 lines. Offset 3 is past the end.]\n'],
  ['an empty file', '', { offset: 1 }, '[f: 0 bytes, 0 lines. Offset 1 is past the end.]\n'],
  [
    'the end',
    'a\nb\nc\n',
    { tail: 2 },
    '[f: 6 bytes. The last 2 lines. Page backwards with offset and limit.]\nb\nc',
  ],
])('shows %s', async (_, text, range, shown) => {
  expect(await read('f', text, range)).toBe(shown)
})

it('splits a line that is longer than a window, and loses none of it between two chunks', async () => {
  const long = '€'.repeat(400_000)
  const shown = String(await read('f', `first\n${long}\nlast`, { offset: 200, limit: 3 }))
  expect(shown).toMatch(/^\[f: 1\.2 MB, 202 lines\. Lines 200 to 202;.* are split into pieces/)
  expect(shown.split('\n').slice(1)).toEqual(['€'.repeat(2000), '€'.repeat(2000), 'last'])
})

it('reads the last lines of a large file without broken characters', async () => {
  const lines = Array.from({ length: 40_000 }, (_, at) => `Zeile ${at} größer`)
  // The tail is read as a block of 256,000 bytes that begins somewhere inside the file. Its first
  // line may be incomplete and is dropped; the 1500 lines asked for lie well behind it.
  const shown = String(await read('log', `${lines.join('\n')}\n`, { tail: 1500 }))
  expect(shown.split('\n').slice(1)).toEqual(lines.slice(-1500))
})

it.each([
  [{ offset: 0 }, 'offset must be a whole number of lines, 1 or more.'],
  [{ limit: 'x' }, 'limit must be'],
  [{ offset: 2, tail: 3 }, 'Use either tail or offset, not both.'],
])('refuses the range %j', (input, message) => {
  expect(() => readRange(input)).toThrow(message)
})

it('reads a range that a model sent as text', () => {
  // Fractions are rounded down, a limit that is too high is lowered to 2000, and null counts as
  // not given, so it does not clash with the offset.
  expect(readRange({ offset: '2.9', limit: 99_999, tail: null })).toEqual({ offset: 2, limit: 2000 })
})

/** The start of a JPEG: a comment, then a frame of 640 x 480 pixels. */
const JPEG = Buffer.from('ffd8fffe000461ffffc0001108' + '01e0' + '0280' + '0301', 'hex')

/** Like a photo, it can't be compressed well. */
const photo = (width: number, height: number) =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })

async function shown(name: string, picture: Sharp) {
  const content = await read(name, await picture.toBuffer())
  // A string here means that no image was attached; throwing it puts the reader's own explanation
  // into the test report.
  if (typeof content === 'string') throw new Error(content)
  const [{ text }, { source }] = content
  const { format, width, height } = await sharp(Buffer.from(source.data, 'base64')).metadata()
  return { text, size: source.data.length, pixels: [width, height], type: `image/${format}`, source }
}

it('attaches large photos, icons and pictures with the wrong ending in a form that the model takes', async () => {
  const large = await shown('a.JPG', photo(3000, 2000).jpeg())
  expect(large.text).toMatch(
    /^a\.JPG is a binary file: a JPEG image, 3000 x 2000 pixels, \d.* The image follows\.$/,
  )
  // This counts base64 characters, which are a third more than the bytes of the image.
  expect(large.size).toBeLessThan(3_000_000)
  // The longer side shrinks from 3000 to 1568, and the shorter one in proportion: 2000 x 1568 /
  // 3000 is about 1045.
  expect(large.pixels).toEqual([1568, 1045])
  for (const [name, picture] of [
    ['photo.png', photo(300, 200).webp()],
    ['logo.gif', photo(300, 200).gif()],
    ['icon.png', photo(16, 16).png()],
  ] as const) {
    const { pixels, type, source } = await shown(name, picture)
    // The declared type must equal the one found by decoding, whatever the file's ending says. The
    // icon stays 16 pixels wide, so small pictures are not enlarged.
    expect([type, pixels[0]]).toEqual([source.media_type, name === 'icon.png' ? 16 : 300])
  }
})

it('describes other binary files', async () => {
  // The comment segment has length 4, so the search jumps from byte 2 to the frame marker at byte
  // 8. Height comes first there, at byte 13, and width follows at byte 15.
  expect(imageDimensions(JPEG)).toEqual({ width: 640, height: 480 })
  // The header alone gives the pixel size, but there is no picture data to attach, so only a
  // description comes back.
  expect(await read('a.jpg', Buffer.concat([JPEG, Buffer.alloc(10)]))).toMatch(
    /^a\.jpg is a binary file: a JPEG image, 640 x 480 pixels, 29 bytes\. It is not text/,
  )
  expect(await read('a.db', Buffer.alloc(2000))).toMatch(
    /^a\.db is a binary file: a database file, 2\.0 KB\. It is not text/,
  )
})

it('returns the text of a PDF in parts, comments before a text, and texts that are not UTF-8', async () => {
  const sample = (name: string) => readFileSync(join(import.meta.dirname, '../../../documents/samples', name))
  expect(await read('form.pdf', sample('filled-form.pdf'))).toContain('Name | Ada Lind')
  // The range counts lines of the extracted text, and the size in the header is that of this text,
  // not of the PDF.
  const part = String(await read('form.pdf', sample('filled-form.pdf'), { offset: 3, limit: 1 }))
  expect(part).toMatch(
    /^\[The text of form\.pdf: \d+ bytes, 6 lines\. Lines 3 to 3; 3 more lines follow\..*\nName \| Ada Lind/,
  )
  const letter = await read('letter.docx', sample('commented-letter.docx'))
  expect(letter).toMatch(/Ben Okafor on "forty pounds": It was forty-five\..*Dear Ada/s)
  expect(await read('a.pdf', '%PDF-1.4 \0')).toContain('the PDF is damaged')
  expect(await read('rent.csv', sample('russian-rent.csv'), { tail: 1 })).toContain('Зарплата')
  expect(await read('names.txt', sample('excel-unicode.txt'))).toContain('Müller\tKöln')
})

it('does not wait for a named pipe, and names a folder', async () => {
  const folder = tempFolder()
  mkdirSync(join(folder, 'src'))
  // Nothing ever writes to this pipe, so a plain blocking open would hang the test.
  execFileSync('mkfifo', [join(folder, 'pipe')])
  await expect(readProjectFile(join(folder, 'pipe'), 'pipe')).rejects.toThrow('pipe is a named pipe')
  await expect(readProjectFile(join(folder, 'src'), 'src')).rejects.toThrow('src is a folder')
})

it('says that a file in the cloud is being downloaded, and reads it as soon as it is here', async () => {
  const path = join(tempFolder(), 'a.txt')
  writeFileSync(path, 'text')
  const cloud = { dataless: () => true, waitMs: 5 }
  // This download never settles, so the 5 ms run out and the notice is returned without opening
  // the file.
  const away = await readProjectFile(path, 'a.txt', {}, { ...cloud, download: () => new Promise(() => {}) })
  expect(away).toEqual({ content: expect.stringContaining('a.txt is stored in the cloud') })
  // The download settles at once, so the read goes on without using up the 60 seconds.
  const here = await readProjectFile(
    path,
    'a.txt',
    {},
    { ...cloud, waitMs: 60_000, download: async () => {} },
  )
  expect(here.whole).toBe('text')
})
