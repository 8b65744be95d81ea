import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { decoderOf } from '../../../documents/text/encoding.ts'
import { READ_LINES_MAX, type ReadRange } from './read-range.ts'
import { fileSize, thousands } from './sizes.ts'

const READ_LINES_DEFAULT = 600
const READ_WINDOW_CHARS = 40_000
const LINE_PIECE_CHARS = 2000
const CHUNK_BYTES = 512_000
const TAIL_STEP_BYTES = 256_000
const TAIL_MAX_BYTES = 16_000_000
/** The lines of a larger file are not counted to their end. */
const COUNTED_MAX_BYTES = 64_000_000
const LINE_FEED = 10

const withinLineLimit = (line: string): string =>
  line.length > LINE_PIECE_CHARS ? `${cutCharsSafe(line, LINE_PIECE_CHARS)} [line cut]` : line

/** The first lines that fit into the window. */
function clip(lines: readonly string[]): { lines: string[]; isCut: boolean } {
  const kept: string[] = []
  let chars = 0
  for (const each of lines) {
    const line = withinLineLimit(each)
    chars += line.length + 1
    if (chars > READ_WINDOW_CHARS) return { lines: kept, isCut: true }
    kept.push(line)
  }
  return { lines: kept, isCut: false }
}

/** A text that is read in parts. */
export interface TextSource {
  encoding: string
  size: number
  /** Returns fewer bytes at the end of the text, and none after it. */
  readAt(position: number, length: number): Promise<Buffer>
}

/** Numbers the lines of a file. A long line becomes several pieces with a number each, so that all of it can be read. */
async function collectLines({ encoding, size, readAt }: TextSource, first: number, count: number) {
  const decoder = decoderOf(encoding)
  const kept: string[] = []
  let number = 0
  let isSplit = false
  let rest = ''

  const take = (piece: string) => {
    number++
    if (number >= first && kept.length < count) kept.push(piece)
  }
  const takePieces = (line: string): string => {
    let left = line
    while (left.length > LINE_PIECE_CHARS) {
      const piece = cutCharsSafe(left, LINE_PIECE_CHARS)
      take(piece)
      isSplit = true
      left = left.slice(piece.length)
    }
    return left
  }

  for (let position = 0; ; ) {
    const bytes = await readAt(position, CHUNK_BYTES)
    position += bytes.length
    const decoded = bytes.length > 0 ? decoder.write(bytes) : (decoder.end() ?? '')
    const lines = (rest + decoded).split('\n')
    rest = lines.pop()!
    for (const line of lines) take(takePieces(line))
    rest = takePieces(rest)
    if (bytes.length === 0) break
    if (size > COUNTED_MAX_BYTES && kept.length === count) return { kept, isSplit, total: undefined }
  }
  if (rest) take(rest)
  return { kept, isSplit, total: number }
}

async function windowFrom(
  source: TextSource,
  display: string,
  { offset: first = 1, limit = READ_LINES_DEFAULT }: ReadRange,
): Promise<string> {
  const { kept, isSplit, total } = await collectLines(source, first, Math.min(limit, READ_LINES_MAX))
  const lead = `[${display}: ${fileSize(source.size)}${total === undefined ? '' : `, ${thousands(total)} lines`}.`
  if (total !== undefined && first > total) return `${lead} Offset ${thousands(first)} is past the end.]\n`

  const { lines, isCut } = clip(kept)
  const last = first + lines.length - 1
  const left = total === undefined ? undefined : total - last
  const header = [
    `${lead} Lines ${thousands(first)} to ${thousands(last)}; `,
    left === 0 ? 'this is the end of the file' : `${left ? `${thousands(left)} ` : ''}more lines follow`,
    left !== 0 && `. Read on with offset ${last + 1}, or use tail for the end`,
    isCut && '. The window was cut to fit; use a smaller limit',
    isSplit &&
      `. Lines longer than ${thousands(LINE_PIECE_CHARS)} characters are split into pieces, one line number each`,
    '.]',
  ]
  return `${header.filter(Boolean).join('')}\n${lines.join('\n')}`
}

/** Reads the bytes of the last lines, from the end of the file. */
async function tailBytes({ size, readAt }: TextSource, lines: number) {
  const steps: Buffer[] = []
  let start = size
  let feeds = 0
  while (start > 0 && feeds <= lines && size - start < TAIL_MAX_BYTES) {
    const length = Math.min(TAIL_STEP_BYTES, start, TAIL_MAX_BYTES - (size - start))
    start -= length
    const bytes = await readAt(start, length)
    for (let at = bytes.indexOf(LINE_FEED); at >= 0; at = bytes.indexOf(LINE_FEED, at + 1)) feeds++
    steps.unshift(bytes)
  }
  return { bytes: Buffer.concat(steps), isWhole: start === 0 }
}

async function windowAtEnd(source: TextSource, display: string, count: number): Promise<string> {
  const { bytes, isWhole } = await tailBytes(source, count)
  const read = decoderOf(source.encoding).write(bytes).split('\n')
  if (read.at(-1) === '') read.pop()
  // The first line is incomplete, unless it is all that was read.
  if (!isWhole && read.length > 1) read.shift()
  const { lines, isCut } = clip(read.slice(-count).reverse())
  const note = isCut ? ' (cut to fit; ask for fewer)' : ''
  return `[${display}: ${fileSize(source.size)}. The last ${thousands(lines.length)} lines${note}. Page backwards with offset and limit.]\n${lines.reverse().join('\n')}`
}

/** Lines of a text, under a header that says where they lie and how to read on. */
export const lineWindow = (source: TextSource, display: string, range: ReadRange): Promise<string> =>
  range.tail ? windowAtEnd(source, display, range.tail) : windowFrom(source, display, range)
