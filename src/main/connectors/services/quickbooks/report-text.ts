/*
 * Turns the nested JSON of a QuickBooks report into text. The first line holds name, period and
 * currency, then come the column titles, and `rowLines` calls itself for each deeper level of
 * rows.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'

/**
 * Empty cells are kept, so a heading can read `Income | ` and the values stay in their columns.
 */
const cellsOf = (line: unknown): string =>
  objectsOf(asObject(line)?.ColData)
    .map(({ value }) => (typeof value === 'number' ? String(value) : textOr(value, '')))
    .join(' | ')

/** The lines of a section: its heading, its rows and its sum. */
function rowLines(rows: unknown, level: number): string[] {
  // Two spaces for each level. Heading and sum share a level, and the rows between them stand one
  // deeper.
  const indent = '  '.repeat(level)
  return objectsOf(asObject(rows)?.Row).flatMap((row) => [
    ...(row.Header ? [indent + cellsOf(row.Header)] : []),
    ...(row.ColData ? [indent + cellsOf(row)] : []),
    ...rowLines(row.Rows, level + 1),
    ...(row.Summary ? [indent + cellsOf(row.Summary)] : []),
  ])
}

/** A QuickBooks report as indented lines. */
export function reportText({ Header, Columns, Rows }: JsonObject): string {
  const { ReportName, StartPeriod, EndPeriod, Currency } = asObject(Header) ?? {}
  const period = StartPeriod && `${StartPeriod} to ${textOr(EndPeriod, '')}`
  // Empty titles are dropped when joined: an untitled first column and "Total" give just `Total`.
  const columns = objectsOf(asObject(Columns)?.Column).map(({ ColTitle }) => textOr(ColTitle, ''))
  return [
    [ReportName, period, Currency].filter(Boolean).join(', '),
    ...[columns.filter(Boolean).join(' | ')].filter(Boolean),
    ...rowLines(Rows, 0),
  ].join('\n')
}
