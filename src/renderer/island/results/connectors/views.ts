// Reads what a connected service returned. Malformed input gives less to show, never an error.

import { secureAddress } from '../../../../shared/answers/addresses.ts'
import { cellText } from '../../../../shared/answers/visuals/fields.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr } from '../../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../../shared/util/present.ts'
import { capitalised } from '../../../../shared/util/words.ts'

/**
 * A count of zero or less still says "and more" when the total is only a lower bound. A count of 3
 * gives "and 3 more", or "and at least 3 more" with the bound.
 */
function moreText(count: number, isLowerBound: boolean): string {
  if (count > 0) return `and ${isLowerBound ? 'at least ' : ''}${count} more`
  return isLowerBound ? 'and more' : ''
}

export function connectorTableView(raw: unknown) {
  const table = asObject(raw) ?? {}
  // Blank headers stay in this list, because an index here is also the position of the cell in
  // each row.
  const headers = listOf(table.columns).map((header) => cellText(header, 24))
  // The cells under a blank header go with it, so that the others stay under their own headers.
  const kept = headers.flatMap((header, index) => (header ? index : [])).slice(0, 3)
  // One named column is not worth a table, so at least two must remain. An empty list of rows
  // passes and gives a table without rows.
  if (kept.length < 2 || !Array.isArray(table.rows)) return null
  return {
    title: trimmedText(table.title, 60),
    columns: kept.map((index) => headers[index]!),
    rows: objectsOf(table.rows)
      .slice(0, 5)
      .map(({ cells }) => kept.map((index) => cellText(listOf(cells)[index], 60)))
      .filter((cells) => cells.some(Boolean)),
    more: moreText(numberOr(table.more, 0), table.moreUnknown === true),
    url: secureAddress(table.url),
  }
}

/** A tool's name in words, without its service's prefix. */
export function toolLabel(tool: string, service: string): string {
  // "Google Drive" becomes "google_drive_". The match ignores case, but the cut is made on the
  // original name, whose capitals the next steps need.
  const prefix = `${service.toLowerCase().replace(/[^a-z\d]+/g, '_')}_`
  // Words are split at capitals before lowercasing, so "getPageContent" becomes "get page
  // content".
  const words = (tool.toLowerCase().startsWith(prefix) ? tool.slice(prefix.length) : tool)
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .trim()
    .toLowerCase()
  // A name that is nothing but the prefix leaves no words.
  return capitalised(words) || 'Tool'
}

export function chipSource(raw: unknown) {
  const source = asObject(raw) ?? {}
  const service = trimmedText(source.service, 40)
  if (!service || listOf(source.tools).length === 0) return null
  // Tools are cut to 12 before unnamed ones are dropped, while links are cut to 6 only after those
  // without an accepted address are gone.
  return {
    service,
    icon: trimmedText(source.icon),
    tools: objectsOf(source.tools)
      .slice(0, 12)
      .flatMap(({ tool, kind, ok, ms }) =>
        typeof tool === 'string'
          ? { tool, writes: kind === 'write', ok: ok === true, ms: numberOr(ms, 0) }
          : [],
      ),
    links: objectsOf(source.links)
      .map(({ title, url }) => ({ title: trimmedText(title), url: secureAddress(url) }))
      .filter(({ url }) => url)
      .slice(0, 6),
  }
}
