import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import { type Frame, frameAround } from '../../shared/desktop/frame.ts'
import type { HelperReplies } from '../../shared/desktop/helper/commands.ts'
import { jpegSize } from '../../shared/desktop/jpeg-size.ts'
import { type Command, frameOf, Refusal, readOptions } from '../program/commands/command.ts'

const WITH_LSTM = 1
const NO_ROTATION = 1
/** Text anywhere, in no order, as on a screen. */
const SPARSE_TEXT = '11'
/** In percent. Icons are read as words, with less certainty. */
const MIN_CERTAINTY = 30

const WORD = '5'

type Line = HelperReplies['ocr']['lines'][number]

/** The part of Tesseract's interface that is used here. */
interface Tesseract {
  Init(folder: null, language: string, engine: number): number
  SetVariable(name: string, value: string): void
  /** Reads the file "/input". Returns 1 when it is no picture. */
  SetImageFile(orientation: number, angle: number): number
  SetRectangle(left: number, top: number, width: number, height: number): void
  Recognize(monitor: null): number
  GetTSVText(page: number): string
}

interface TesseractModule {
  FS: { writeFile(name: string, content: Uint8Array): void }
  TessBaseAPI: new () => Tesseract
}

/** `folder` has the recogniser's program and its model of the English language. */
async function loadTesseract(folder: string) {
  // @ts-expect-error: the package has no types.
  const { default: load } = await import('tesseract.js-core/tesseract-core-simd-lstm.js')
  const wasmBinary = await readFile(join(folder, 'tesseract.wasm'))
  const { FS, TessBaseAPI } = (await load({ wasmBinary })) as TesseractModule
  const model = await readFile(join(folder, 'eng.traineddata.gz'))
  FS.writeFile('eng.traineddata', await promisify(gunzip)(model))
  const tesseract = new TessBaseAPI()
  if (tesseract.Init(null, 'eng', WITH_LSTM) !== 0) throw new Error('The model for reading text is damaged')
  tesseract.SetVariable('tessedit_pageseg_mode', SPARSE_TEXT)
  return { tesseract, setPicture: (picture: Uint8Array) => FS.writeFile('/input', picture) }
}

/** Reads the rows of Tesseract's table: the kind, the numbers of its containers, the place, the certainty, the text. */
export function linesIn(table: string): Line[] {
  const lines = new Map<string, (Frame & { text: string })[]>()
  for (const row of table.split('\n')) {
    const [kind, page, block, paragraph, line, , x, y, w, h, certainty, text = ''] = row.split('\t')
    if (kind !== WORD || !text.trim() || Number(certainty) < MIN_CERTAINTY) continue
    const key = [page, block, paragraph, line].join()
    lines.set(key, [...(lines.get(key) ?? []), { text, ...frameOf([x, y, w, h]) }])
  }
  return [...lines.values()].map((words) => ({
    text: words.map(({ text }) => text).join(' '),
    ...frameAround(words),
    words,
  }))
}

/** Reads the text in a JPEG picture, or in a part of it. Places are in its pixels. */
export type ReadPicture = (
  picture: Buffer,
  part?: Frame,
) => Promise<{ width: number; height: number; lines: Line[] }>

export function createPictureReader(folder = dirname(process.execPath)): ReadPicture {
  let loading: ReturnType<typeof loadTesseract> | undefined

  return async function readPicture(picture: Buffer, part?: Frame) {
    const size = jpegSize(picture)
    if (!size) throw new Refusal('not-a-picture')
    try {
      loading ??= loadTesseract(folder)
      const { tesseract, setPicture } = await loading
      setPicture(picture)
      if (tesseract.SetImageFile(NO_ROTATION, 0) === 1) throw new Refusal('not-a-picture')
      if (part) tesseract.SetRectangle(part.x, part.y, part.w, part.h)
      tesseract.Recognize(null)
      return { ...size, lines: linesIn(tesseract.GetTSVText(0)) }
    } catch (error) {
      // After an error of its own, such as a lack of memory, the recogniser can't be used any more.
      if (!(error instanceof Refusal)) loading = undefined
      throw error
    }
  }
}

/** The command that reads the text in a picture: a file, or with "-" what the input holds in base64. */
export const createPictureTextCommand =
  (readPicture: ReadPicture): Command<HelperReplies['ocr']> =>
  async ({ args, input }) => {
    const started = performance.now()
    const { options, rest } = readOptions(args)
    const [path] = rest
    if (!path) throw new Refusal('usage')
    const part = options.crop === undefined ? undefined : frameOf(options.crop.split(','))
    const found = await readPicture(path === '-' ? Buffer.from(input, 'base64') : await readFile(path), part)
    return { ok: true, ...found, ms: Math.round(performance.now() - started) }
  }
