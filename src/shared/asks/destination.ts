/*
 * Splits an ask to open, visit or look at something into its verb, the thing named, what should
 * follow and the browser, if one was said. The ask is reduced to a bare command and matched
 * against the opening verbs, then the object is cut where a next step begins. If the object is
 * merely a browser, the remainder is read again as a destination of its own.
 */
import { wordCount } from '../speech/word-count.ts'
import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { imperativeOf, stripTrail } from './imperative.ts'
import { parseAccountQualifier } from './mentions/accounts.ts'

export interface AskDestination {
  verb: string
  /** What is to be opened. */
  name: string
  /** What the ask wants done after that. */
  residual: string
  /** The browser to open it in, as it was said. */
  via?: string
}

const MAX_NAME_WORDS = 8
const MAX_BROWSER_HOPS = 3

const DEST_HEAD_RE = phrase`
  ^(open|reopen|launch|visit|(?:go|navigate|switch|head|jump|browse|take me)(?: back| over)? to|(?:pull|bring|fire) up|
  check out|check|look at|review|inspect|scan|audit) (.+)$`
/**
 * Here "open" is an adjective, as in "open issues", so nothing is to be opened.
 */
const OPEN_ADJECTIVE_RE = phrase`^open(?:[ -]source\b| (?:issues|prs|pull requests|tickets|questions|ports|tasks|bugs)\b)`
const CHECK_CLAUSE_RE = phrase`^(?:if|whether|that|out if|out whether|on|with)\b`
const CHECK_VERB_RE = phrase`^(?:check|check out|look at|review|inspect|scan|audit)$`
const CHECK_FOR_NEWS_RE = phrase`
  \bfor (?:any|new|the latest|recent|outstanding|pending|
  \w+ (?:updates?|changes|errors|issues|warnings|problems|bugs|failures|notifications|messages))\b`
const CLAUSE_RE = phrase`
  ^(?:what|which|who|whom|whose|where|when|why|how|if|whether|that (?:i|we|you|it|the|my)|
  out (?:if|whether|what|where|how|who)|your (?:memory|notes))\b`

const BROWSER = phrase`(?:google )?chrome|chromium|safari|firefox|arc|brave|(?:microsoft )?edge|opera|vivaldi|orion`
const BROWSER_TAIL_RE = phrase` (?:in|on|using|with) (${BROWSER})(?: browser)?[.!?]*$`
const BROWSER_NAME_RE = phrase`^(?:(${BROWSER})(?: browser)?|(?:web )?browser)$`
const DEST_OBJECT_END_RE = phrase`
  (?: (?=(?:and|then|after that|afterwards|so (?:that|I|we)|because|to (?:see|check|find|look|read|get))\b)|(?<=[.!?]) )`

function isNoPlace(verb: string, rest: string): boolean {
  if (verb.startsWith('check') && CHECK_CLAUSE_RE.test(rest)) return true
  return (CHECK_VERB_RE.test(verb) && CHECK_FOR_NEWS_RE.test(rest)) || CLAUSE_RE.test(rest)
}

function splitAtObjectEnd(text: string): { name: string; residual: string } {
  // The comma needs a space and more text after it, so "1,000" is not split. The earlier of the
  // two boundaries wins.
  const comma = text.search(/[,;] \S/)
  const end = text.search(DEST_OBJECT_END_RE)
  const at = comma >= 0 && (end < 0 || comma < end) ? comma : end
  if (at < 0) return { name: text, residual: '' }
  const residual = text
    .slice(at)
    .replace(/^[,; ]+(?:(?:and then|and|then|after that|afterwards),?(?: |$))?/i, '')
  return { name: text.slice(0, at), residual }
}

function readDestination(ask: string, hops: number): AskDestination | null {
  const body = oneLine(imperativeOf(ask))
  const [, said, rest = ''] = DEST_HEAD_RE.exec(body) ?? []
  const verb = said?.toLowerCase()
  if (!verb || OPEN_ADJECTIVE_RE.test(body) || isNoPlace(verb, rest)) return null

  const object = rest.replace(/^(?:up )?(?:(?:the|my|our|your|an?|this|that) )?/i, '')
  // The browser is read off the end before the object is split, so "open the news and read it in
  // Firefox" gives the name "news", the residual "read it" and Firefox as via.
  const tail = BROWSER_TAIL_RE.exec(object)
  const { name, residual } = splitAtObjectEnd(object.slice(0, tail?.index))

  // "Open Chrome and visit example.com" yields example.com with via "Chrome". If the residual is
  // no destination, Chrome itself stays the name. The hop limit bounds the recursion.
  const browser = residual && hops < MAX_BROWSER_HOPS ? BROWSER_NAME_RE.exec(name) : null
  const inBrowser = browser && readDestination(residual, hops + 1)
  if (inBrowser) return { ...inBrowser, ...(browser[1] && { via: browser[1] }) }

  // The command was trimmed only at its end, so a name from the middle needs it too: "open Notes
  // now and write a list" gives "Notes".
  const trailless = stripTrail(name)
  const bare = parseAccountQualifier(trailless)?.stripped ?? trailless
  if (!bare || wordCount(bare) > MAX_NAME_WORDS) return null
  return { verb, name: bare, residual: trimEndChars(residual, '.!?'), ...(tail && { via: tail[1] }) }
}

/** Returns what an open or go-to ask names, or null when the ask is none. */
export const destinationOf = (ask: string): AskDestination | null => readDestination(ask, 0)
