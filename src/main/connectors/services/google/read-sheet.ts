/*
 * Reads rows of one Google spreadsheet with two requests that depend on each other: the first
 * fetches the title and the tabs, the second the cell values. The tab list from the first supplies
 * the range when the caller gives none, so the order cannot be swapped. Rows, columns, cell text
 * and tab names each have a cap, and `truncated` is set when rows or columns went over theirs.
 */
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../../shared/util/present.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { MAX_TITLE_CHARS } from './documents.ts'
import { GOOGLE_FILES_HOST, type GoogleFileId, googleFileId, googleFileLink } from './file-id.ts'
import type { GoogleTool } from './google-session.ts'

export const MAX_ROWS = 200
/**
 * Matches the A to Z of the default range, so raising it has no effect there unless that Z changes
 * too.
 */
const MAX_COLUMNS = 26
const MAX_CELL_CHARS = 500
const MAX_RANGE_CHARS = 200
const MAX_SHEET_NAMES = 50
const FIELDS = encodeURIComponent('properties.title,sheets.properties(sheetId,title)')

interface Sheet {
  sheetId: unknown
  title: string
}

/** All of the tab that the link names, or of the first one. */
function wholeTab(sheets: readonly Sheet[], { gid }: GoogleFileId): string {
  // The `gid !== undefined` test keeps a link without a tab from matching a tab that came without
  // a `sheetId`. A gid that matches nothing falls back to the first tab.
  const tab = sheets.find(({ sheetId }) => gid !== undefined && sheetId === gid) ?? sheets[0]
  // A tab without a title was stored as '' and is refused like an empty list. Otherwise
  // apostrophes are doubled inside the quotes: Bob's becomes 'Bob''s'!A1:Z201.
  if (!tab?.title) throw new ToolFailure('That spreadsheet has no tabs to read.')
  // One row more than is returned tells whether there are more.
  return `'${tab.title.replaceAll("'", "''")}'!A1:Z${MAX_ROWS + 1}`
}

const cellText = (cell: unknown): string =>
  ['string', 'number', 'boolean'].includes(typeof cell) ? cutCharsSafe(String(cell), MAX_CELL_CHARS) : ''

export const readSheet: GoogleTool = {
  listed: readTool('read_sheet', {
    title: 'Read a Google Sheet',
    description:
      'Reads rows of one Google Sheet (spreadsheet) by its link or id, with the names of its tabs. Without a range it reads the tab that the link names, or the first one.',
    properties: {
      spreadsheet: textProperty("The spreadsheet's link or id."),
      range: textProperty("The range in A1 notation, such as 'Budget'!A1:D20."),
    },
    required: ['spreadsheet'],
  }),
  async run({ api, sheets: base }, args, signal) {
    const file = googleFileId(args.spreadsheet, 'spreadsheets')
    if (!file)
      throw new ToolFailure(
        `Give the Google Sheet's link (${GOOGLE_FILES_HOST}/spreadsheets/d/...) or its id.`,
      )
    const address = `${base}/v4/spreadsheets/${encodeURIComponent(file.id)}`
    const spreadsheet = await api.object(`${address}?fields=${FIELDS}`, { signal })
    const sheets = objectsOf(spreadsheet.sheets).map(({ properties }): Sheet => {
      const { sheetId, title } = asObject(properties) ?? {}
      return { sheetId, title: textOr(title, '') }
    })
    // A blank range counts as none, so the error about missing tabs can arise only then.
    const range = trimmedText(args.range, MAX_RANGE_CHARS) || wholeTab(sheets, file)
    const values = await api.object(
      `${address}/values/${encodeURIComponent(range)}?majorDimension=ROWS&valueRenderOption=FORMATTED_VALUE`,
      { signal },
    )
    const rows = listOf(values.values).map(listOf)
    // With the default range, 201 rows set the flag and 200 do not. The column test matters for a
    // range the caller wrote, such as A1:AD5 with 30 columns.
    const isCut = rows.length > MAX_ROWS || rows.some((row) => row.length > MAX_COLUMNS)
    return {
      title: trimmedText(asObject(spreadsheet.properties)?.title, MAX_TITLE_CHARS),
      spreadsheetId: file.id,
      link: googleFileLink('spreadsheets', file.id),
      sheets: sheets
        .map(({ title }) => title)
        .filter(Boolean)
        .slice(0, MAX_SHEET_NAMES),
      range: textOr(values.range, range),
      ...(isCut && { truncated: true }),
      rows: rows.slice(0, MAX_ROWS).map((row) => row.slice(0, MAX_COLUMNS).map(cellText)),
    }
  },
}
