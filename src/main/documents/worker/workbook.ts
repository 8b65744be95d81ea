import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { readCellComments, type Sheet } from './cell-comments.ts'

const STYLES = 'xl/styles.xml'
const DAY_SECONDS = 86_400
/** The day 0 of Excel, which a time without a day has. */
const DAY_0 = Date.UTC(1899, 11, 30)

const padded = (value: number) => String(value).padStart(2, '0')

function clock(seconds: number): string {
  const [hours, minutes, rest] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return [hours, minutes, ...(rest > 0 ? [rest] : [])].map(padded).join(':')
}

function dateText(date: Date): string {
  // The library rounds down to milliseconds.
  const seconds = Math.round((date.getTime() - DAY_0) / 1000)
  const ofDay = seconds % DAY_SECONDS
  // Excel stores a sum of hours as a number of days, so 168:00 is the same as a day in January 1900, which is rare.
  const isLength = seconds < 61 * DAY_SECONDS || (date.getUTCFullYear() === 1900 && ofDay > 0)
  if (isLength) return clock(seconds)
  const day = new Date(DAY_0 + seconds * 1000).toISOString().slice(0, 10)
  return ofDay > 0 ? `${day} ${clock(ofDay)}` : day
}

function cellText(cell: string | number | boolean | Date | null): string {
  if (cell instanceof Date) return dateText(cell)
  // Excel shows no more digits. In the last ones, a sum of decimals is off.
  if (typeof cell === 'number') return String(Number(cell.toPrecision(15)))
  if (typeof cell === 'boolean') return cell ? 'TRUE' : 'FALSE'
  return (cell ?? '').replace(/\s+/g, ' ').replaceAll('|', '/')
}

/** The library takes the ids below 100 for formats of Excel's own, even where the workbook defines them itself. */
function withHighFormatIds(bytes: Uint8Array): Uint8Array {
  const { [STYLES]: part } = unzipSync(bytes, { filter: ({ name }) => name === STYLES })
  const styles = part ? strFromU8(part) : ''
  const [, formats = ''] = styles.split(/<\/?(?:\w+:)?numFmts(?=[\s>])/, 2)
  const own = new Set(Array.from(formats.matchAll(/\snumFmtId=["'](59|[6-9]\d)["']/g), ([, id]) => id))
  if (own.size === 0) return bytes
  const changed = styles.replace(
    /(<(?:\w+:)?(?:numFmt|xf)\s[^<]*?\bnumFmtId=["'])(\d+)/g,
    (found, start, id) => (own.has(id) ? `${start}${id}000` : found),
  )
  const parts = unzipSync(bytes, { filter: ({ name }) => /\.(?:xml|rels)$/.test(name) })
  return zipSync({ ...parts, [STYLES]: strToU8(changed) }, { level: 0 })
}

function commentsOn(bytes: Uint8Array, sheets: readonly Sheet[]): string[] {
  try {
    return readCellComments(bytes, sheets)
  } catch {
    // The cells can be read without them.
    return ['The comments on this workbook could not be read.']
  }
}

/** The cells of a workbook, with a line before each sheet, and the comments on them. */
export async function readWorkbook(bytes: Uint8Array): Promise<{ text: string; comments: string[] }> {
  const { default: readSheets } = await import('read-excel-file/universal')
  // A sheet that is a chart has no data.
  const sheets = (await readSheets(withHighFormatIds(bytes))).map(({ sheet, data = [] }) => {
    const rows = data.map((row) => row.slice(0, row.findLastIndex((cell) => cell !== null) + 1))
    return { name: sheet, rows: rows.map((row) => row.map(cellText).join(' | ')) }
  })
  const text = sheets.map(({ name, rows }) => [`[sheet ${name}]`, ...rows].join('\n')).join('\n\n')
  return { text, comments: commentsOn(bytes, sheets) }
}
