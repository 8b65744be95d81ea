import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { MODEL_ITEMS } from '../paging/compact-list.ts'
import { unfenced } from '../paging/fenced-text.ts'
import { hasMoreAfter, listAt, listPath } from '../paging/next-page.ts'

const NUMBER = /\d{1,2}|one|two|three|four|five|six|seven|eight|nine|ten|few|couple(?: of)?/
/** "My latest invoice", "the top five deals", "the next meeting", "a few examples". */
const BOUNDED = phrase`\b(?:latest|newest|most recent|last|next|oldest|earliest|biggest|largest|highest|lowest)\b(?! (?:week|month|year|quarter|night)s?\b)
|\b(?:top|first) ${NUMBER}\b|\b(?:a few|a couple|some examples?|one of)\b|\bjust (?:one|two|three)\b`
/** "How many", "all my invoices", "every open ticket", "the total". */
const WHOLE = phrase`\bhow (?:many|much)\b|\bcount\b|\bnumber of\b|\btotal\b|\bsum\b|\b(?:all|every|each|entire|whole|complete|full)\b
|\baverage\b|\banything (?:left|else)\b|\bany others?\b`

/** Whether the ask is content with a few items. */
export const wantsFew = (ask: string): boolean => BOUNDED.test(ask) && !WHOLE.test(ask)
export const wantsAll = (ask: string): boolean => WHOLE.test(ask)

const SIZE_KEY =
  /^(?:limit|first|last|top|take|count|size|per_?page|page_?size|max_?(?:results|items|count)?|num(?:ber)?_?(?:of_?)?results|results_?per_?page|n)$/i

/** Whether a call said how many items it wants. */
export const capsSize = (input: JsonObject): boolean =>
  Object.entries(input).some(([key, value]) => SIZE_KEY.test(key) && Number(value) > 0)

// A reply that had to be cut is no JSON, and some services answer in text.
const MORE_IN_TEXT =
  /"(?:has_?more|has_?next_?page|more_?results)"\s*:\s*true|"next_?(?:cursor|page_?token|token)"\s*:\s*"[^"]|\bmore (?:pages|results|items) (?:exist|are available|available)\b|\b(?:use|pass) (?:the |this )?(?:next )?cursor\b/i

/** Whether a reply says that the list goes on. */
export function repliesWithMore(text: string): boolean {
  const body = unfenced(text)
  const page = parseJson(body)
  if (page === undefined) return MORE_IN_TEXT.test(body)
  const path = listPath(page)
  return hasMoreAfter(page, (path && listAt(page, path)) ?? []) === true
}

/** Whether the text was shortened for the model, so that it can't show that an item is missing. */
export function isShortened(text: string): boolean {
  if (/\.\.\.\[\d+ more characters truncated\]\s*(?:<\/untrusted_data-\w+>)?\s*$/.test(text)) return true
  const { items, complete } = asObject(asObject(parseJson(unfenced(text)))?.jarn_paging) ?? {}
  return complete === false || Number(items) > MODEL_ITEMS
}
