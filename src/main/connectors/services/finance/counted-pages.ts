import { MAX_LIMIT } from './arguments.ts'

export const COUNT_PAGE_SIZE = 100
const COUNT_PAGE_BUDGET = 5

interface Page<Row, At> {
  rows: Row[]
  /** Where the next page begins. Absent on the last one that is needed. */
  next?: At | undefined
}

export interface PagesRead<Row> {
  rows: Row[]
  /** There are more rows than were read. */
  isCut: boolean
}

/** Reads one page, or as many as a count may take. */
export async function readPages<Row, At>(
  first: At,
  counts: boolean,
  readPage: (at: At) => Promise<Page<Row, At>>,
): Promise<PagesRead<Row>> {
  const rows: Row[] = []
  let next: At | undefined = first
  for (let pages = 0; next !== undefined && pages < (counts ? COUNT_PAGE_BUDGET : 1); pages++) {
    const page: Page<Row, At> = await readPage(next)
    rows.push(...page.rows)
    next = page.next
  }
  return { rows, isCut: counts && next !== undefined }
}

export const atLeastNote = (read: number, what: string): string =>
  `Only the newest ${read} ${what} were read, so count is a minimum: say "at least" with it.`

interface Counted<Row> {
  /** What the rows are called in the answer. */
  what: string
  /** The rows that fit the ask. */
  rows: Row[]
  /** How many were read to find them. */
  read: number
  isCut: boolean
  limit: number
  /** What was counted, such as the days. Absent for a plain list. */
  counted?: object | undefined
}

/** The count comes before the rows, so that it stays when the answer is shortened. */
export const countedRows = <Row>({ what, rows, read, isCut, limit, counted }: Counted<Row>) => ({
  ...(counted && { ...counted, count: rows.length, complete: !isCut }),
  ...(isCut && { more: true, note: atLeastNote(read, what) }),
  [what]: rows.slice(0, counted ? MAX_LIMIT : limit),
})
