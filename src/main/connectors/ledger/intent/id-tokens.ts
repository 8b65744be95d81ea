/*
 * Gathers from a tool's reply the ids that its items go by. The reply is unfenced and split into
 * JSON, whose records give their own ids, and the text around it, which is searched by pattern.
 * The loose patterns run only when nothing else gave an id, so the tokens of one reply are all
 * strong or all weak. Ids from JSON come first and are the last to be lost when the list is cut to
 * its maximum.
 */
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { unfenced } from '../../paging/fenced-text.ts'
import { isContainerKey } from './destination.ts'

const MAX_ID_CHARS = 128
const MAX_TOKENS = 12
const MAX_DEPTH = 6
const MAX_ENTRIES = 100

/** The JSON keys that hold an object's own id. */
const OWN_ID_KEY = wordSet(
  `id _id gid uid uuid identifier key issueKey issue_key pageId page_id issueId issue_id eventId event_id messageId
  message_id recordId record_id fileId file_id documentId document_id url html_url web_url webUrl webViewLink htmlLink
  permalink shortLink ts`,
)
/**
 * A date in brackets has the form of a weak id, so dates and times are dropped unless a record's
 * own id key holds them.
 */
const DATE_OR_TIME =
  /^(?:(?:19|20)\d\d|\d{4}-\d{2}(?:-\d{2})?(?:[T ][\d:.]+(?:Z|[+-]\d{2}:?\d{2})?)?|\d{1,2}[./-]\d{1,2}[./-]\d{2,4}|\d{1,2}:\d{2}(?::\d{2})?(?:[ap]m)?|\d{1,2}[ap]m)$/i
const UUIDS = /(?<![\da-z])[\da-f]{8}-?(?:[\da-f]{4}-?){3}[\da-f]{12}(?![\da-z])/gi
const STRONG = [
  /"(?:id|identifier|uuid|key|url|(?:page|issue)_?id)"\s*:\s*"([^"]{1,128})"/gi,
  /https?:\/\/[^\s"'<>)\]]+/gi,
  UUIDS,
  /\b[A-Z][A-Z\d]{1,9}-\d{1,7}\b/g,
]
/**
 * A word in brackets or at the start of a line needs a digit: "(ev_12)" counts, "Lunch" doesn't.
 */
const WEAK = [/\((?=[^()\s]*\d)([\w-]{2,})\)/g, /^(?=\S*\d)([\w-]{2,})(?=\s)/gm]

export interface IdToken {
  id: string
  /** Of a form that only ids have. */
  strong: boolean
}

interface JsonSpan {
  json: object
  /** The text around it. */
  rest: string
}

const asSpan = (text: string): object | undefined => {
  const json = parseJson(text)
  return typeof json === 'object' && json !== null ? json : undefined
}

/** Finds the JSON in a reply, which may stand between sentences. */
export function jsonSpan(text: string): JsonSpan | undefined {
  const whole = /^\s*[[{]/.test(text) ? asSpan(text) : undefined
  if (whole) return { json: whole, rest: '' }
  // In 'Created {"id":"abc"} as ENG-7' the slice runs from the first opening bracket to the last
  // closing one. The newline in `rest` keeps the words on both sides apart.
  const from = text.search(/[[{]/)
  const to = Math.max(text.lastIndexOf('}'), text.lastIndexOf(']')) + 1
  const json = from >= 0 && to > from ? asSpan(text.slice(from, to)) : undefined
  return json && { json, rest: `${text.slice(0, from)}\n${text.slice(to)}` }
}

/** Calls `add` with the ids of each record, and the record. Records inside a record belong to it. */
export function ownJsonIds(json: unknown, add: (id: string, owner: JsonObject) => void, depth = 0): void {
  if (depth > MAX_DEPTH) return
  if (Array.isArray(json)) {
    for (const each of json.slice(0, MAX_ENTRIES)) ownJsonIds(each, add, depth + 1)
    return
  }
  const object = asObject(json)
  if (!object) return
  const ids = [...OWN_ID_KEY].map((key) => object[key]).filter((id) => typeof id === 'string' && id !== '')
  for (const id of ids) add(id as string, object)
  // Stopping here keeps the ids of a nested author or project from passing as the item's.
  if (ids.length > 0) return
  for (const [key, each] of Object.entries(object))
    if (!isContainerKey(key) || Array.isArray(each)) ownJsonIds(each, add, depth + 1)
}

/**
 * Gives the captured group where the pattern has one, else the whole match.
 */
const matchesOf = (pattern: RegExp, text: string) =>
  Array.from(text.matchAll(pattern), ([whole, id]) => id ?? whole)

/** The ids that a tool's output holds. */
export function extractIdTokens(output: string): IdToken[] {
  const text = unfenced(output)
  const ids = new Set<string>()
  function accept(raw: string, isOwnId = false): void {
    const id = raw.trim()
    if (id && id.length <= MAX_ID_CHARS && (isOwnId || !DATE_OR_TIME.test(id))) ids.add(id)
  }
  const span = jsonSpan(text)
  if (span) {
    const own: string[] = []
    ownJsonIds(span.json, (id) => own.push(id))
    for (const id of own) accept(id, true)
    for (const id of own) for (const uuid of matchesOf(UUIDS, id)) accept(uuid)
  }
  // The JSON is cut out, or the patterns would bring back the nested ids that `ownJsonIds` passed
  // over.
  const rest = span?.rest ?? text
  for (const pattern of STRONG) for (const id of matchesOf(pattern, rest)) accept(trimEndChars(id, '.,;:!?'))
  const strong = ids.size > 0
  if (!strong) for (const pattern of WEAK) for (const id of matchesOf(pattern, rest)) accept(id)
  return [...ids].slice(0, MAX_TOKENS).map((id) => ({ id, strong }))
}
