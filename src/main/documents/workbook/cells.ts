/*
 * Writes cells as worksheet XML and converts between column numbers and letters. A value is tried
 * as a formula first, then as an amount, and otherwise stored as inline text. The caller supplies
 * the style's index and the amount.
 */
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import type { Amount } from './amounts.ts'
import { sheetFormula } from './formula.ts'

const CELL_MAX_CHARS = 32767
const NOT_XML = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu

export const escaped = (text: string): string =>
  text.replace(NOT_XML, '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

const styled = (style: number) => (style > 0 ? ` s="${style}"` : '')

/** A to Z, then AA and so on. */
export const colName = (index: number): string =>
  (index >= 26 ? colName(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26))

/**
 * Starting at -1 makes "A" come to 0. "AA" goes from -1 to 0 to 26.
 */
export const columnIndex = (name: string): number =>
  [...name.toUpperCase()].reduce((index, letter) => (index + 1) * 26 + letter.charCodeAt(0) - 65, -1)

export function textCellXml(value: string, ref: string, style: number): string {
  // An empty value gets no element; the other cells keep their places through `ref`.
  if (!value) return ''
  const text = escaped(cutCharsSafe(value, CELL_MAX_CHARS))
  return `<c r="${ref}"${styled(style)} t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`
}

interface CellFacts {
  /** The index in the workbook's styles. */
  style: number
  /** The number that the text stands for, or what its formula comes to. */
  amount: Amount | null
}

export function cellXml(value: string, ref: string, { style, amount }: CellFacts): string {
  const start = `<c r="${ref}"${styled(style)}`
  const result = amount ? `<v>${amount.value}</v>` : ''
  const formula = sheetFormula(value)
  // Without a known result the cell has no `<v>`, only its formula.
  if (formula) return `${start}><f>${escaped(formula)}</f>${result}</c>`
  return result ? `${start}>${result}</c>` : textCellXml(value, ref, style)
}
