import { asObject } from '../../util/json.ts'
import { listOf, objectsOf } from '../../util/present.ts'
import { cellText, fieldsOf } from './fields.ts'
import { ITEMS_MAX } from './lists.ts'

export interface SpecSheetView {
  title: string
  rows: { label: string; value: string }[]
}

/** A table whose rows a rule filters for each viewer. */
export interface SecureTableView {
  name: string
  columns: string[]
  rows: { cells: string[]; mine: boolean }[]
  viewer: string
  rule: string
  hidden: number
}

export const SPEC_VALUE_MAX = 32
const TABLE_SHEET_ROWS_MAX = 6
const SHEET_LABEL_MAX = 80
const SECURE_CELL_MAX = 24
const SECURE_COLUMNS_MAX = 4
const SECURE_ROWS_MAX = 6
const DATA_COLUMNS_MAX = 8

/** The cells of any table. `more` counts the rows that were left out. */
export function dataTableOf(visual: unknown): { columns: string[]; rows: string[][]; more: number } {
  const table = fieldsOf(visual, 'table')
  const textsOf = (cells: unknown) =>
    listOf(cells)
      .slice(0, DATA_COLUMNS_MAX)
      .map((cell) => cellText(cell, 300))
  const rows = listOf(table.rows)
    .map(textsOf)
    .filter((cells) => cells.some(Boolean))
  return {
    columns: textsOf(table.columns),
    rows: rows.slice(0, ITEMS_MAX),
    more: Math.max(0, rows.length - ITEMS_MAX),
  }
}

function sheetOf(title: unknown, pairs: unknown[][]): SpecSheetView | null {
  const rows = pairs
    .map(([label, value]) => ({ label: cellText(label, SHEET_LABEL_MAX), value: cellText(value) }))
    .filter(({ label, value }) => label && value)
    .slice(0, ITEMS_MAX)
  return rows.length > 0 ? { title: cellText(title), rows } : null
}

/** The sheet of a visual of the kind "spec". */
export function specOf(visual: unknown): SpecSheetView | null {
  const { title, rows } = fieldsOf(visual, 'spec')
  return sheetOf(
    title,
    objectsOf(rows).map(({ label, value }) => [label, value]),
  )
}

/** A header that gives the unit of its column, such as "GDP (trillion)" or "Price in €". */
const HAS_UNIT = /\(.+\)|[%$€£¥]/

/** A table of two columns with short values, as a sheet, which has no headers. */
export function specSheetOf(visual: unknown): SpecSheetView | null {
  const { title, columns, rows } = fieldsOf(visual, 'table')
  const headers = listOf(columns).map((column) => cellText(column))
  if (headers.filter(Boolean).length !== 2 || headers.some((header) => HAS_UNIT.test(header))) return null
  if (listOf(rows).length > TABLE_SHEET_ROWS_MAX) return null
  const cells = listOf(rows).map(listOf)
  // A sheet has no place for a row in which one cell is empty.
  if (cells.some(([label, value]) => !cellText(label) !== !cellText(value))) return null
  // A blank header, as above a column of row names, does not make its column empty.
  if (cells.some((row) => row.slice(2).some((cell) => cellText(cell)))) return null
  const sheet = sheetOf(title, cells)
  if (!sheet || sheet.rows.length < 2) return null
  return sheet.rows.every(({ value }) => value.length <= SPEC_VALUE_MAX) ? sheet : null
}

export function securedTableOf(visual: unknown): SecureTableView | null {
  const table = fieldsOf(visual, 'table')
  const secured = asObject(table.secured) ?? {}
  const viewer = cellText(secured.viewer)
  const rule = cellText(secured.rule, 120)
  const columns = listOf(table.columns)
    .map((column) => cellText(column, SECURE_CELL_MAX))
    .filter(Boolean)
    .slice(0, SECURE_COLUMNS_MAX)
  const keyed = columns.indexOf(cellText(secured.column))
  if (!viewer || !rule || columns.length < 2 || keyed < 0) return null
  const rows = listOf(table.rows)
    .slice(0, SECURE_ROWS_MAX)
    .map((row) =>
      listOf(row)
        .slice(0, columns.length)
        .map((cell) => cellText(cell, SECURE_CELL_MAX)),
    )
    .filter((cells) => cells.some(Boolean))
    .map((cells) => ({ cells, mine: cells[keyed] === viewer }))
  const hidden = rows.filter(({ mine }) => !mine).length
  if (hidden === 0 || hidden === rows.length) return null
  return { name: cellText(table.title, 40), columns, rows, viewer, rule, hidden }
}
