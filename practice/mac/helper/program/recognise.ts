/*
 * Turns a picture of the display into rows of text by running Tesseract as a child process. The
 * picture is cropped if asked, scaled, made grey and piped in as a PNG. The table that comes back
 * is parsed into words, which are grouped by line, joined into rows and converted from image
 * pixels to points on the screen.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Sharp } from 'sharp'
import { windowCrop } from '../../../../src/main/desktop/perception/capture/displays.ts'
import type { PixelRow, PixelRowsReply } from '../../../../src/main/desktop/perception/elements/pixel-rows.ts'
import type { Rectangle } from '../../../../src/platform/screen.ts'
import type { Frame } from '../../../../src/shared/desktop/frame.ts'

/** Image pixels for each point. Tesseract reads small interface text better when it is enlarged. */
const SCALES = { fast: 1.5, accurate: 2.5 }
/**
 * Compared with the mean confidence of a row, so a doubtful word can survive in a line of clear
 * ones, but not with `byWord`.
 */
const MIN_CONFIDENCE = 0.5

interface Word extends Frame {
  line: string
  text: string
  confidence: number
}

/**
 * Columns 1 to 4 number the page, block, paragraph and line, and together identify a line. Columns
 * 6 to 10 hold the box and the confidence, and 11 the text. The heading gives NaN as its
 * confidence and rows without a word give -1, so `percent > 0` drops both.
 */
function wordsOf(tsv: string): Word[] {
  return tsv.split('\n').flatMap((row) => {
    const cells = row.split('\t')
    const [x = 0, y = 0, w = 0, h = 0, percent = 0] = cells.slice(6, 11).map(Number)
    const text = cells[11]?.trim()
    return text && percent > 0
      ? { line: cells.slice(1, 5).join('-'), text, confidence: percent / 100, x, y, w, h }
      : []
  })
}

/**
 * Needs at least one word. The box encloses all of them: at scale 2.5, a left edge at pixel 250 in
 * an area that begins at x 100 becomes 100 + 250 / 2.5 = 200.
 */
function rowOf(words: Word[], origin: Rectangle, scale: number): PixelRow {
  const [left, top] = [Math.min(...words.map(({ x }) => x)), Math.min(...words.map(({ y }) => y))]
  return {
    id: `px-${words[0]!.line}`,
    label: words.map(({ text }) => text).join(' '),
    tag: 'text',
    x: Math.round(origin.x + left / scale),
    y: Math.round(origin.y + top / scale),
    w: Math.ceil((Math.max(...words.map(({ x, w }) => x + w)) - left) / scale),
    h: Math.ceil((Math.max(...words.map(({ y, h }) => y + h)) - top) / scale),
    enabled: true,
    source: 'pixel',
    confidence: words.reduce((sum, { confidence }) => sum + confidence, 0) / words.length,
  }
}

interface RecogniseOptions {
  crop?: Frame
  level: keyof typeof SCALES
  /** Returns a row for each word. The words of a line have the same id. */
  byWord?: boolean
  signal: AbortSignal
}

/** Reads the lines of text in a picture of the display, with Tesseract. */
export async function recognise(
  image: Sharp,
  displayBounds: Rectangle,
  { crop, level, byWord, signal }: RecogniseOptions,
): Promise<PixelRowsReply> {
  const started = Date.now()
  const scale = SCALES[level]
  const cut = crop && windowCrop(crop, displayBounds, await image.metadata())
  // This changes the `image` that was passed in, not a copy. `px` is the cut in the picture's
  // pixels, and `dip` the same area in points on the display, which the rows are placed by.
  if (cut) image.extract({ left: cut.px.x, top: cut.px.y, width: cut.px.width, height: cut.px.height })
  const area = cut?.dip ?? displayBounds
  // Only the width is given, so the height keeps the proportions: 800 points at scale 1.5 become
  // 1200 pixels. Compressing would cost time for a picture that only goes through a pipe.
  const png = await image
    .resize(Math.round(area.width * scale))
    .greyscale()
    .png({ compressionLevel: 0 })
    .toBuffer()
  const scaleMs = Date.now() - started

  // More threads make Tesseract slower on a busy machine.
  const env = { ...process.env, OMP_THREAD_LIMIT: '1' }
  const reading = promisify(execFile)('tesseract', ['stdin', 'stdout', '--psm', '11', 'tsv'], { env, signal })
  // If Tesseract ends before it has read the picture, writing to it fails. Without a listener that
  // error would end this process; the failure itself still arrives through `reading`.
  reading.child.stdin?.on('error', () => {}).end(png)
  const lines = Map.groupBy(wordsOf((await reading).stdout), ({ line }) => line)
  const groups = [...lines.values()].flatMap((words) => (byWord ? words.map((word) => [word]) : [words]))
  const rows = groups.map((words) => rowOf(words, area, scale))
  const ms = Date.now() - started
  return {
    rows: rows.filter(({ confidence = 0 }) => confidence >= MIN_CONFIDENCE),
    mode: cut ? 'window' : 'full',
    level,
    regions: 1,
    scale,
    recognizeMs: ms - scaleMs,
    scaleMs,
    ms,
    displayBounds,
  }
}
