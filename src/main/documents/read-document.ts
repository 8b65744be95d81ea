import type { FileHandle } from 'node:fs/promises'
import { cutCharsSafe, cutWithNote } from '../../shared/util/cut-text.ts'
import { inWorker } from './in-worker.ts'
import { type PdfFault, readPdf } from './pdf/read-pdf.ts'
import { isPicture, type Picture, shrunkPicture } from './picture.ts'
import { readWord } from './read-word.ts'
import { decoderOf, encodingOf, HEAD_BYTES } from './text/encoding.ts'

const WHOLE_MAX_BYTES = 50 * 1024 * 1024
const COMMENTS_MAX_CHARS = 100_000

export interface TextPart {
  kind: 'text'
  text: string
  /** In what `first` and `next` count, from 1. */
  unit: 'page' | 'line'
  first: number
  /** Where the rest of the file begins, when the text ends before it. */
  next?: number
  /** Who says what about which words of the document. Only with its beginning. */
  comments?: string
}

/** Why a file has no text. */
export type DocumentFault = PdfFault | 'binary' | 'too large' | 'out of memory'

/** Each goes on after the file's name. */
export const FAULT_LINES: Readonly<Record<DocumentFault, string>> = {
  locked: 'it needs a password',
  damaged: 'the PDF is damaged',
  pictures: 'the PDF holds only pictures of its pages: open it and look',
  binary: 'it is not a text file',
  'too large': 'the file is too large to read',
  'out of memory':
    'reading all of it takes gigabytes of memory, with Python too, so read only its first rows and columns',
}

export type DocumentContent =
  TextPart | ({ kind: 'picture' } & Picture) | { kind: 'none'; fault: DocumentFault }

export interface ReadRange {
  /** The page of a PDF, or the line of a text, to begin at. */
  first?: number
  /** The text ends at the first page or line that reaches this length. */
  enough: number
}

/** Some programs write a few bytes before the mark. */
export const isPdf = (head: Buffer): boolean => head.subarray(0, 1024).includes('%PDF-')

/** Word and Excel keep the parts of a file in a ZIP archive, below a folder of this name. Each name follows 30 bytes. */
const OFFICE_PART = /^(?=PK).*?PK.{28}(word|xl)\//s

const readWorkbook = (bytes: Buffer) => inWorker('workbook', bytes)

function officeReader(head: Buffer) {
  const [, folder] = OFFICE_PART.exec(head.toString('latin1')) ?? []
  return folder && (folder === 'word' ? readWord : readWorkbook)
}

/** Old Office files begin with it too. */
const CONTAINER = Buffer.from('d0cf11e0a1b11ae1', 'hex')
/** Names in a container take 64 bytes. This one has what a password protects. */
const PROTECTED = Buffer.from('EncryptedPackage'.padEnd(32, '\0'), 'utf16le')

async function bytesAt(file: FileHandle, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0)
  return buffer.subarray(0, bytesRead)
}

async function* decodedChunks(file: FileHandle, encoding: string) {
  const decoder = decoderOf(encoding)
  for await (const chunk of file.createReadStream({ start: 0, autoClose: false })) yield decoder.write(chunk)
  yield decoder.end() ?? ''
}

async function textFrom(
  chunks: AsyncIterable<string> | Iterable<string>,
  { first = 1, enough }: ReadRange,
): Promise<TextPart> {
  let line = 1
  let text = ''
  for await (const chunk of chunks) {
    let rest = chunk
    while (line < first && rest) {
      const end = rest.indexOf('\n')
      if (end >= 0) line++
      rest = end < 0 ? '' : rest.slice(end + 1)
    }
    text += rest
    if (text.length <= enough) continue
    // A single line can be longer than all that is wanted.
    const end = text.lastIndexOf('\n', enough)
    const kept = end < 0 ? cutCharsSafe(text, enough) : text.slice(0, end)
    const next = first + kept.split('\n').length
    return { kind: 'text', text: kept.replace(/^\ufeff/, ''), unit: 'line', first, next }
  }
  return { kind: 'text', text: text.replace(/^\ufeff/, ''), unit: 'line', first }
}

/** What a file shows, whoever asks. The caller has checked the path, and that it is a regular file. */
export async function readDocument(file: FileHandle, range: ReadRange): Promise<DocumentContent> {
  const { size } = await file.stat()
  const head = await bytesAt(file, Math.min(size, HEAD_BYTES))
  const readOffice = officeReader(head)
  if (isPdf(head) || isPicture(head) || readOffice) {
    if (size > WHOLE_MAX_BYTES) return { kind: 'none', fault: 'too large' }
    const bytes = await bytesAt(file, size)
    if (readOffice) {
      const office = await readOffice(bytes).catch((error) =>
        error?.code === 'ERR_WORKER_OUT_OF_MEMORY' ? 'out of memory' : 'binary',
      )
      if (typeof office === 'string') return { kind: 'none', fault: office }
      const part = await textFrom([office.text], range)
      const comments = part.first === 1 && cutWithNote(office.comments.join('\n'), COMMENTS_MAX_CHARS)
      return comments ? { ...part, comments } : part
    }
    if (!isPdf(head)) {
      const picture = await shrunkPicture(bytes)
      return picture ? { kind: 'picture', ...picture } : { kind: 'none', fault: 'binary' }
    }
    const { first = 1, enough } = range
    const pdf = await readPdf(bytes, { first, enough })
    return typeof pdf === 'string'
      ? { kind: 'none', fault: pdf }
      : { kind: 'text', ...pdf, unit: 'page', first }
  }
  const encoding = encodingOf(head, { isCut: size > head.length })
  if (encoding) return textFrom(decodedChunks(file, encoding), range)
  const isLocked =
    head.subarray(0, CONTAINER.length).equals(CONTAINER) &&
    (await bytesAt(file, Math.min(size, WHOLE_MAX_BYTES))).includes(PROTECTED)
  return { kind: 'none', fault: isLocked ? 'locked' : 'binary' }
}
