/*
 * Makes a workbook of one sheet from a table in text form, with a note on what its formulas come
 * to. `workbookOf` has the text split into rows and picks a usual decimal sign, which `sheetOf`
 * refines for each column. All amounts are read before any cell is written, because a formula may
 * refer to rows below it. Writing the cells then collects number formats, column widths and
 * results. The styles are built after that, since cells refer to them by position. Finally the
 * parts are zipped and the results put into words.
 */
import { type Amount, amountOf, type DecimalSign, decimalSignOf, isSurelyAmount } from './amounts.ts'
import { cellXml, colName, escaped, textCellXml } from './cells.ts'
import { sheetFormula } from './formula.ts'
import { plainResult } from './plain-results.ts'
import { readTable } from './table-rows.ts'
import { zip } from './zip.ts'

const SCHEMAS = 'http://schemas.openxmlformats.org'
const MAIN = `${SCHEMAS}/spreadsheetml/2006/main`
const DOCUMENT_RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`
const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const WIDTH = { min: 8, max: 60, padding: 2 }
/** How many cells a note names. */
const NAMED_CELLS = 8

const override = (part: string, type: string) =>
  `<Override PartName="/xl/${part}.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml"/>`

/**
 * Ids follow the order of the entries, from rId1. `WORKBOOK` refers to its sheet as rId1, so the
 * worksheet must stay first in the workbook's relationships.
 */
function relationships(targetsByType: Record<string, string>): string {
  const rows = Object.entries(targetsByType).map(
    ([type, target], index) =>
      `<Relationship Id="rId${index + 1}" Type="${DOCUMENT_RELATIONS}/${type}" Target="${target}"/>`,
  )
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${rows.join('')}</Relationships>`
}

const CONTENT_TYPES = [
  `<Types xmlns="${SCHEMAS}/package/2006/content-types">`,
  '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
  '<Default Extension="xml" ContentType="application/xml"/>',
  override('workbook', 'sheet.main'),
  override('worksheets/sheet1', 'worksheet'),
  override('styles', 'styles'),
  '</Types>',
].join('')

/**
 * `fullCalcOnLoad` has a spreadsheet program calculate the formulas on opening, which fills in
 * those stored without a result.
 */
const WORKBOOK = [
  `<workbook xmlns="${MAIN}" xmlns:r="${DOCUMENT_RELATIONS}">`,
  '<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets>',
  '<calcPr calcId="0" fullCalcOnLoad="1"/></workbook>',
].join('')

const FONT = '<sz val="11"/><name val="Calibri"/>'
/**
 * The position of the bold entry in `cellXfs`, right after the plain one at 0. Number formats
 * follow from 2.
 */
const HEADER_STYLE = 1
/** Lower numbers are formats of Excel's own. */
const OWN_FORMAT = 164

const plainStyle = (format: number) =>
  `<xf numFmtId="${format}" fontId="0" fillId="0" borderId="0" xfId="0"${format > 0 ? ' applyNumberFormat="1"' : ''}/>`

/** The styles of a sheet: plain, the header's, and one for each format of numbers. */
function stylesXml(formats: readonly string[]): string {
  // Quotes are replaced after escaping, or the "&" of "&quot;" would be escaped again. The format
  // `"$"0.00` becomes `&quot;$&quot;0.00`.
  const rows = formats.map(
    (format, at) =>
      `<numFmt numFmtId="${OWN_FORMAT + at}" formatCode="${escaped(format).replaceAll('"', '&quot;')}"/>`,
  )
  // The same order as in `formats`, because `styleOf` derives a cell's style from the position
  // there.
  const styles = formats.map((_format, at) => plainStyle(OWN_FORMAT + at))
  return [
    `<styleSheet xmlns="${MAIN}">`,
    rows.length > 0 ? `<numFmts count="${rows.length}">${rows.join('')}</numFmts>` : '',
    `<fonts count="2"><font>${FONT}</font><font><b/>${FONT}</font></fonts>`,
    '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
    '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    `<cellXfs count="${2 + styles.length}">${plainStyle(0)}`,
    '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/>',
    `${styles.join('')}</cellXfs></styleSheet>`,
  ].join('')
}

/** What a table's formulas come to, as far as that is known without a spreadsheet program. */
interface Results {
  known: string[]
  unknown: string[]
  /** Cells that look like numbers, but are text, which formulas leave out. */
  uncounted: Set<string>
}

/** A table can have dollars in one column and euros, written the German way, in the next. */
function columnSigns(rows: readonly string[][], usual: DecimalSign): DecimalSign[] {
  const sure: string[][] = []
  for (const row of rows)
    for (const [column, cell] of row.entries()) {
      // Doubtful cells such as "3.10" or "3,4" have no vote, so versions or days can't decide a
      // column's sign.
      if (!isSurelyAmount(cell)) continue
      sure[column] ??= []
      sure[column].push(cell)
    }
  // `Array.from` also visits the gaps, so a column without sure amounts gets the usual sign.
  // Columns after the last sure one are missing from the result, and the caller falls back for
  // them.
  return Array.from(sure, (cells = []) => decimalSignOf(cells, usual))
}

function sheetOf(rows: readonly string[][], usual: DecimalSign) {
  // A single row is data, so its numbers and formulas are kept as such.
  const hasHeader = rows.length > 1
  const signs = columnSigns(rows, usual)
  // In these columns "20 000" is read as a number; elsewhere it stays text, as it might be a phone
  // number.
  const calculated = new Set(
    rows.flatMap((row) => [...row.keys()].filter((column) => sheetFormula(row[column]!) !== null)),
  )
  const amounts = rows.map((row, at) =>
    row.map((cell, column) =>
      at === 0 && hasHeader
        ? null
        : amountOf(cell, { decimal: signs[column] ?? usual, isCalculated: calculated.has(column) }),
    ),
  )
  // Null for the header, for texts and formulas, and for places beyond the end of a short row.
  const amountAt = (row: number, column: number) => amounts[row]?.[column] ?? null
  const formats: string[] = []
  const results: Results = { known: [], unknown: [], uncounted: new Set() }
  // Adds a format when a cell first needs it, and equal formats share one style. The first gets
  // style 2, the second 3.
  const styleOf = ({ format }: Amount) => {
    if (!format) return 0
    if (!formats.includes(format)) formats.push(format)
    return HEADER_STYLE + 1 + formats.indexOf(format)
  }

  const widths: number[] = []
  const rowsXml = rows.map((row, index) => {
    const isHeader = index === 0 && hasHeader
    const cells = row.map((value, column) => {
      // The length of the text stands in for its width, within 8 and 60: 20 characters give 22. A
      // formula counts with its own text, not its result.
      widths[column] = Math.min(
        WIDTH.max,
        Math.max(widths[column] ?? WIDTH.min, value.length + WIDTH.padding),
      )
      const ref = `${colName(column)}${index + 1}`
      if (isHeader) return textCellXml(value, ref, HEADER_STYLE)
      const isFormula = sheetFormula(value) !== null
      // A formula's result takes the format of the amounts in its range, so a sum of dollars is
      // shown in dollars.
      const { amount, uncounted } = isFormula
        ? plainResult(value, rows, amountAt)
        : { amount: amountAt(index, column), uncounted: [] }
      // A set, as several formulas can leave out the same cell.
      for (const cell of uncounted) results.uncounted.add(cell)
      if (isFormula && amount) results.known.push(`${ref} is ${shownAmount(amount)}`)
      else if (isFormula) results.unknown.push(ref)
      return cellXml(value, ref, { style: amount ? styleOf(amount) : 0, amount })
    })
    return `<row r="${index + 1}">${cells.join('')}</row>`
  })
  const columns = widths.map(
    (width, index) => `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
  )
  return {
    xml: `<worksheet xmlns="${MAIN}"><cols>${columns.join('')}</cols><sheetData>${rowsXml.join('')}</sheetData></worksheet>`,
    styles: stylesXml(formats),
    results,
  }
}

function shownAmount({ value, format }: Amount): string {
  // Gives 3.3 with two decimals as "3.30". A percentage keeps its stored value: 5.5% is 0.055 with
  // the format `0.0%`, and one decimal would turn it into 0.1.
  const decimals = /\.(0+)/.exec(format)?.[1]?.length
  return decimals === undefined || format.endsWith('%') ? String(value) : value.toFixed(decimals)
}

/** For the answer, which may name no figure that nobody has calculated. */
function noteOf({ known, unknown, uncounted }: Results): string | undefined {
  const named = (cells: readonly string[]) =>
    cells.slice(0, NAMED_CELLS).join(', ') + (cells.length > NAMED_CELLS ? ' and more' : '')
  const lines = [
    known.length > 0 && `${known.slice(0, NAMED_CELLS).join(', ')}.`,
    unknown.length > 0 &&
      `What the formulas in ${named(unknown)} come to shows once a spreadsheet program opens the file: name no figure for them.`,
    uncounted.size > 0 &&
      `The formulas leave out these cells, which hold text: ${named([...uncounted])}. Write numbers plainly (1200.5).`,
  ]
  // Conditions that don't hold leave `false` in the list, which is filtered out. With no formulas
  // there is no note at all.
  return lines.filter(Boolean).join('\n') || undefined
}

/** A workbook of one sheet, from a table as text. Null when the text holds no row. */
export function workbookOf(text: string): { bytes: Buffer; note?: string } | null {
  const { rows, separator } = readTable(text)
  if (rows.length === 0) return null
  // Semicolons between cells suggest decimal commas, but this counts only when the cells show both
  // signs or neither.
  const usual = decimalSignOf(rows.flat(), separator === ';' ? ',' : '.')
  const { xml, styles, results } = sheetOf(rows, usual)
  // The names are paths inside the zip, and must match those in `CONTENT_TYPES` and the
  // relationships' targets.
  const parts = {
    '[Content_Types].xml': CONTENT_TYPES,
    '_rels/.rels': relationships({ officeDocument: 'xl/workbook.xml' }),
    'xl/workbook.xml': WORKBOOK,
    'xl/_rels/workbook.xml.rels': relationships({ worksheet: 'worksheets/sheet1.xml', styles: 'styles.xml' }),
    'xl/styles.xml': styles,
    'xl/worksheets/sheet1.xml': xml,
  }
  const note = noteOf(results)
  return {
    bytes: zip(Object.entries(parts).map(([name, body]) => [name, DECLARATION + body])),
    ...(note && { note }),
  }
}
