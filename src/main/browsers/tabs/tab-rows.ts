import { textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'

export interface BrowserTabRow {
  title: string
  url: string
}

export const tabTitleKey = (title: string): string => title.trim().toLowerCase()

/** Keeps the entries that show a web page. */
export const webTabRows = (entries: unknown): BrowserTabRow[] =>
  objectsOf(entries)
    .map(({ title, url }) => ({ title: textOr(title, ''), url: textOr(url, '') }))
    .filter(({ url }) => /^https?:\/\//i.test(url))

/** Maps `tabTitleKey` to the address. A title that tabs with different addresses share is left out. */
export function urlsByTitle(rows: readonly BrowserTabRow[]): Map<string, string> {
  const urls = new Map<string, string>()
  for (const [key, [first, ...others]] of Map.groupBy(rows, ({ title }) => tabTitleKey(title)))
    if (key && first && others.every(({ url }) => url === first.url)) urls.set(key, first.url)
  return urls
}
