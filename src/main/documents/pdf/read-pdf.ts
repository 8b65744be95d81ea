import type { getDocumentProxy } from 'unpdf'
import { type Piece, pageText } from './layout.ts'
import { libraryFolder, pdfLibrary } from './pdf-library.ts'

type PdfDocument = Awaited<ReturnType<typeof getDocumentProxy>>
type PdfPage = Awaited<ReturnType<PdfDocument['getPage']>>
type Matrix = readonly number[]

/** Why a PDF has no text. */
export type PdfFault = 'locked' | 'damaged' | 'pictures'

interface PdfText {
  text: string
  /** The first page that is missing at the end. */
  next?: number
}

interface PdfRange {
  /** The page to begin at, counted from 1. */
  first: number
  /** The text ends after the page that reaches this length. */
  enough: number
}

const FIELD_HEIGHT = 12
/** Fonts name the shapes of Arabic letters, and Chinese radicals in place of the same signs in words. */
const FONT_FORMS = /[\u2f00-\u2fdf\ufb1d-\ufdff\ufe70-\ufefc]/g
const PICTURE = '(this page is a picture, whose text could not be read)'

/** `pictures` is "refuse" to get no drawing of a page that holds one. Pictures are never decoded. */
async function openPdf(bytes: Uint8Array, pictures: 'ignore' | 'refuse'): Promise<PdfDocument> {
  const { getDocumentProxy } = await pdfLibrary()
  // The library takes the bytes away.
  return getDocumentProxy(new Uint8Array(bytes), {
    verbosity: 0,
    // Chinese, Japanese and Korean files need them when they bring no fonts along.
    cMapUrl: libraryFolder('cmaps'),
    maxImageSize: 1,
    stopAtErrors: pictures === 'refuse',
  })
}

const mapped = ([a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]: Matrix, x: number, y: number) =>
  [a * x + c * y + e, b * x + d * y + f] as const

/** What the user has filled in, where it stands on the page. */
async function fieldPieces(page: PdfPage, view: Matrix): Promise<Piece[]> {
  const annotations = await page.getAnnotations()
  return annotations.flatMap((annotation): Piece[] => {
    const {
      subtype,
      fieldType,
      fieldValue,
      rect,
      checkBox,
      radioButton,
      exportValue,
      buttonValue,
      password,
    } = annotation
    if (password || annotation.hidden) return []
    const chosen = [fieldValue].flat().filter((value) => typeof value === 'string')
    const options: { exportValue: string; displayValue: string }[] = annotation.options ?? []
    const shown = chosen.map(
      (value) => options.find(({ exportValue }) => exportValue === value)?.displayValue ?? value,
    )
    const isBox = checkBox || radioButton
    const isTicked = chosen.some((value) => value !== 'Off' && value === (exportValue ?? buttonValue))
    const note = subtype === 'FreeText' ? annotation.contentsObj?.str : undefined
    const text: string = isBox
      ? isTicked
        ? '[x]'
        : '[ ]'
      : fieldType === 'Btn'
        ? ''
        : (note ?? shown.join(', '))
    if (!text) return []
    const [x1, y1] = mapped(view, rect[0], rect[1])
    const [x2, y2] = mapped(view, rect[2], rect[3])
    const [top, bottom] = [Math.min(y1, y2), Math.max(y1, y2)]
    const lines = text.split(/\r\n?|\n/)
    const height = Math.min(FIELD_HEIGHT, (bottom - top) / lines.length)
    // The text stands in the middle of a field of one line, and at the top of a larger one.
    const first =
      lines.length === 1 && bottom - top < 2.5 * height ? (top + bottom) / 2 + height / 3 : top + height
    return lines.map((line, at) => ({
      text: line,
      x: Math.min(x1, x2),
      y: first + at * height * 1.2,
      width: Math.min(Math.abs(x2 - x1), (line.length * height) / 2),
      height,
    }))
  })
}

async function textOfPage(page: PdfPage): Promise<string> {
  const view = page.getViewport({ scale: 1 }).transform as Matrix
  const { items } = await page.getTextContent()
  const pieces: Piece[] = []
  /** Vertical and rotated text. */
  let others = ''
  for (const item of items) {
    if (!('str' in item)) continue
    const [a, b, c, d, e, f] = item.transform as [number, number, number, number, number, number]
    const text = item.str.replace(FONT_FORMS, (form) => form.normalize('NFKC'))
    const [x, y] = mapped(view, e, f)
    const [alongX, alongY] = mapped([view[0]!, view[1]!, view[2]!, view[3]!], a, b)
    const isLevel = Math.abs(alongY) < 0.2 * Math.abs(alongX)
    if (isLevel && item.width >= 0 && alongX > 0)
      pieces.push({ text, x, y, width: item.width, height: Math.hypot(c, d) })
    else others += text + (item.hasEOL ? '\n' : '')
  }
  return [pageText([...pieces, ...(await fieldPieces(page, view))]), others.trim()].filter(Boolean).join('\n')
}

/** Returns the text of a PDF with a line before each page, or why it has none. */
export async function readPdf(bytes: Uint8Array, { first, enough }: PdfRange): Promise<PdfText | PdfFault> {
  let pdf: PdfDocument
  try {
    pdf = await openPdf(bytes, 'ignore')
  } catch (error) {
    return error instanceof Error && error.name === 'PasswordException' ? 'locked' : 'damaged'
  }
  let strict: PdfDocument | undefined
  /** Whether a page draws something, but nothing is drawn without its pictures. */
  async function isPicture(number: number): Promise<boolean> {
    strict ??= await openPdf(bytes, 'refuse')
    const draws = async (from: PdfDocument) =>
      (await (await from.getPage(number)).getOperatorList()).fnArray.length > 0
    return (await draws(pdf)) && !(await draws(strict))
  }
  try {
    const pages: string[] = []
    let length = 0
    for (let number = first; number <= pdf.numPages && length < enough; number++) {
      const page = await pdf.getPage(number)
      pages.push(await textOfPage(page))
      length += pages.at(-1)!.length
      page.cleanup()
    }
    const end = first + pages.length
    if (pages.length > 0 && pages.every((text) => !text)) return 'pictures'
    for (const [at, text] of pages.entries()) {
      const shown = text || ((await isPicture(first + at)) ? PICTURE : '')
      pages[at] = `[page ${first + at} of ${pdf.numPages}]\n${shown}`
    }
    return { text: pages.join('\n').trimEnd(), ...(end <= pdf.numPages && { next: end }) }
  } finally {
    await Promise.all([pdf.loadingTask.destroy(), strict?.loadingTask.destroy()])
  }
}
