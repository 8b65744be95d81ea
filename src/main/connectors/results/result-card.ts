/*
 * Makes one card from the answer of a tool call. Structured content is read first, then the parts
 * of the content in order, and all of them add to one shared collection of items and a table.
 * Repetitions are then removed, and the table supplies the items when no records were found. The
 * result is split into the few items shown, the rest that the user can walk through, and a count
 * of what is not shown.
 */
import { secureAddress } from '../../../shared/answers/addresses.ts'
import type { ConnectorResultCard, ResultItem, ResultTable } from '../../../shared/connectors/result-card.ts'
import { parseJson, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { ToolResult } from '../contract/session.ts'
import { cleanText, MAX_TITLE_CHARS } from './clean-text.ts'
import { collectItems, distinctItems } from './items.ts'
import { MAX_RESULT_ITEMS, MAX_WALK_ITEMS } from './limits.ts'
import { recordArray, recordTable } from './record-table.ts'
import { linksInText } from './text-links.ts'

const MAX_JSON_CHARS = 400_000
const MAX_SERVICE_CHARS = 40
const MAX_SUBTITLE_CHARS = 80

interface Found {
  items: ResultItem[]
  table?: ResultTable
}

function readValue(value: unknown): Found {
  return { items: collectItems(value), ...presentFields({ table: recordTable(recordArray(value)) }) }
}

function readText(text: string): Found {
  // A text that starts like JSON but does not parse, or is too long to parse, is searched for
  // links instead. The caller trims it first, so leading spaces do not hide the bracket.
  const json = /^[[{]/.test(text) && text.length <= MAX_JSON_CHARS ? parseJson(text) : undefined
  return json === undefined ? { items: linksInText(text.slice(0, MAX_JSON_CHARS)) } : readValue(json)
}

/** Reads a result into `found`, so that a failure leaves what was read before it. */
function read({ structuredContent, content }: ToolResult, found: Found): void {
  const add = ({ items, table }: Found) => {
    found.items.push(...items)
    // The first table found stays; later ones are ignored.
    found.table ??= table
  }
  // This must come before the loop, because texts are read just while there are no items.
  // Otherwise a text that repeats the structured content could win over it.
  if (structuredContent !== undefined) add(readValue(structuredContent))
  for (const { type, text, uri, title, name, description } of content) {
    const url = type === 'resource_link' ? secureAddress(uri) : ''
    const label = cleanText(title, MAX_TITLE_CHARS) || cleanText(name, MAX_TITLE_CHARS)
    if (url && label)
      add({
        items: [
          { title: label, url, ...presentFields({ subtitle: cleanText(description, MAX_SUBTITLE_CHARS) }) },
        ],
      })
    else if (type === 'text' && found.items.length === 0) add(readText(textOr(text, '').trim()))
  }
}

/**
 * The first cell of a row is its title and the others form the subtitle, so this relies on the
 * title being the first column.
 */
const tableItems = ({ rows }: ResultTable): ResultItem[] =>
  rows.map(({ cells: [title = '', ...others], url }) => ({
    title,
    ...presentFields({ subtitle: cleanText(others.filter(Boolean).join(' · '), MAX_SUBTITLE_CHARS), url }),
  }))

/** Builds the card of a call: the records that it found or changed, and a table where they have one. */
export function connectorResultCard(
  result: ToolResult,
  service: string,
  kind: ConnectorResultCard['kind'],
): ConnectorResultCard | undefined {
  if (result.isError) return undefined
  const found: Found = { items: [] }
  // If reading throws halfway, the items already collected still make a card.
  try {
    read(result, found)
  } catch {
    // The call itself worked.
  }
  const { table } = found
  const records = distinctItems(found.items)
  const items = records.length > 0 ? records : table ? tableItems(table) : []
  if (items.length === 0) return undefined
  // Items made from the table cover just its rows, so the records beyond them are added here. With
  // 7 records and 5 rows, `more` is 0 + 2.
  const beyondTable = records.length > 0 ? 0 : (table?.more ?? 0)
  // For 30 records, `items` holds 5, `rest` the next 20, and `more` is 25: it counts everything
  // after the first five, including what is in `rest`.
  return {
    service: cleanText(service, MAX_SERVICE_CHARS) || 'Connected app',
    kind,
    items: items.slice(0, MAX_RESULT_ITEMS),
    more: Math.max(0, items.length - MAX_RESULT_ITEMS) + beyondTable,
    ...presentFields({ rest: items.slice(MAX_RESULT_ITEMS, MAX_WALK_ITEMS), table }),
  }
}
