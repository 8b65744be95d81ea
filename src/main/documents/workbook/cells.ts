import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { sheetFormula } from './formula.ts'

const CELL_MAX_CHARS = 32767
/** Leading zeros and more than 15 digits would be lost in a number, so postcodes and card numbers stay text. */
const NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d+)?$/
const NOT_XML = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu

const escaped = (text: string) =>
  text.replace(NOT_XML, '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** A to Z, then AA and so on. */
export const colName = (index: number): string =>
  (index >= 26 ? colName(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26))

export function cellXml(value: string, ref: string, header: boolean): string {
  if (!value) return ''
  if (!header && NUMBER.test(value)) return `<c r="${ref}"><v>${value}</v></c>`
  const formula = header ? null : sheetFormula(value)
  if (formula) return `<c r="${ref}"><f>${escaped(formula)}</f></c>`
  const text = escaped(cutCharsSafe(value, CELL_MAX_CHARS))
  return `<c r="${ref}" t="inlineStr"${header ? ' s="1"' : ''}><is><t xml:space="preserve">${text}</t></is></c>`
}
