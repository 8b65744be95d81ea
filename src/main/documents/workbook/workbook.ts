import { cellXml, colName } from './cells.ts'
import { tableRows } from './table-rows.ts'
import { zip } from './zip.ts'

const SCHEMAS = 'http://schemas.openxmlformats.org'
const MAIN = `${SCHEMAS}/spreadsheetml/2006/main`
const DOCUMENT_RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`
const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const WIDTH = { min: 8, max: 60, padding: 2 }

const override = (part: string, type: string) =>
  `<Override PartName="/xl/${part}.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml"/>`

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

const WORKBOOK = [
  `<workbook xmlns="${MAIN}" xmlns:r="${DOCUMENT_RELATIONS}">`,
  '<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets>',
  '<calcPr calcId="0" fullCalcOnLoad="1"/></workbook>',
].join('')

const FONT = '<sz val="11"/><name val="Calibri"/>'
const STYLES = [
  `<styleSheet xmlns="${MAIN}">`,
  `<fonts count="2"><font>${FONT}</font><font><b/>${FONT}</font></fonts>`,
  '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
  '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
  '<cellXfs count="2"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>',
  '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/></cellXfs></styleSheet>',
].join('')

function sheetXml(rows: string[][]): string {
  const widths: number[] = []
  const rowsXml = rows.map((row, index) => {
    const isHeader = index === 0 && rows.length > 1
    const cells = row.map((value, column) => {
      widths[column] = Math.min(
        WIDTH.max,
        Math.max(widths[column] ?? WIDTH.min, value.length + WIDTH.padding),
      )
      return cellXml(value, `${colName(column)}${index + 1}`, isHeader)
    })
    return `<row r="${index + 1}">${cells.join('')}</row>`
  })
  const columns = widths.map(
    (width, index) => `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
  )
  return `<worksheet xmlns="${MAIN}"><cols>${columns.join('')}</cols><sheetData>${rowsXml.join('')}</sheetData></worksheet>`
}

/** A workbook of one sheet, from a table as text. Null when the text holds no row. */
export function workbookOf(text: string): { bytes: Buffer } | null {
  const rows = tableRows(text)
  if (rows.length === 0) return null
  const parts = {
    '[Content_Types].xml': CONTENT_TYPES,
    '_rels/.rels': relationships({ officeDocument: 'xl/workbook.xml' }),
    'xl/workbook.xml': WORKBOOK,
    'xl/_rels/workbook.xml.rels': relationships({ worksheet: 'worksheets/sheet1.xml', styles: 'styles.xml' }),
    'xl/styles.xml': STYLES,
    'xl/worksheets/sheet1.xml': sheetXml(rows),
  }
  return { bytes: zip(Object.entries(parts).map(([name, xml]) => [name, DECLARATION + xml])) }
}
