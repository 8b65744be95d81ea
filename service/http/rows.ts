import type { Call } from './endpoint.ts'
import { Refusal } from './refusal.ts'

type Row = Record<string, unknown>

const CONTROL_FIELDS = ['select', 'order', 'limit']

function matches(row: Row, column: string, condition: string): boolean {
  const [, operator, value = ''] = /^(eq|in)\.(.*)$/s.exec(condition) ?? []
  if (!operator || !(column in row))
    throw new Refusal(400, 'bad_filter', `The table cannot be filtered by "${column}=${condition}".`)
  const wanted = operator === 'in' ? value.replace(/^\(|\)$/g, '').split(',') : [value]
  return wanted.includes(String(row[column]))
}

/** The rows that an address such as "?status=in.(active,paused)&id=eq.7" names. */
export function filterRows<T extends object>(rows: T[], search: URLSearchParams): T[] {
  const filters = [...search].filter(([name]) => !CONTROL_FIELDS.includes(name))
  return rows.filter((row) => filters.every(([column, condition]) => matches(row as Row, column, condition)))
}

/** The same, in the order, number and columns that the address asks for. */
export function selectRows(rows: object[], search: URLSearchParams): Row[] {
  const found = filterRows(rows, search) as Row[]
  const [column, direction] = (search.get('order') ?? '').split('.')
  if (column) {
    const sign = direction === 'desc' ? -1 : 1
    found.sort((a, b) => sign * String(a[column]).localeCompare(String(b[column])))
  }
  const columns = (search.get('select') ?? '*').split(',')
  return found
    .slice(0, Number(search.get('limit') ?? found.length))
    .map((row) => (columns[0] === '*' ? row : Object.fromEntries(columns.map((name) => [name, row[name]]))))
}

/** Whether the caller wants the changed rows back. Other preferences, such as that for an upsert, are refused. */
export function wantsRows({ headers }: Pick<Call, 'headers'>): boolean {
  const preferences = [headers.prefer ?? []].flat().flatMap((line) => line.split(/\s*,\s*/))
  const unsupported = preferences.find((each) => !/^(?:return=(?:minimal|representation))?$/.test(each))
  if (unsupported)
    throw new Refusal(501, 'unsupported', `The service does not support the preference "${unsupported}".`)
  return preferences.includes('return=representation')
}
