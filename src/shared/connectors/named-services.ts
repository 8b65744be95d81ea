import { escapeRegExp, phrase } from '../util/phrase-pattern.ts'
import { wordSet } from '../util/words.ts'
import type { ConnectorCatalogEntry } from './catalog-entry.ts'
import { PROGRAM_PART } from './program-part.ts'

/** What people have in services: "my Linear issues", "Stripe's latest payments". */
const THING = phrase`
  (?:accounts?|activity|alerts?|analytics|apps?|backlog|balances?|bills?|boards?|bookings?|branch(?:es)?|budgets?|bugs?|
  builds?|calendars?|campaigns?|cards?|channels?|charges?|chats?|checks?|clients?|comments?|commits?|company|companies|
  contacts?|conversations?|crash(?:es)?|customers?|cycles?|dashboards?|data|databases?|deals?|deployments?|designs?|disputes?|
  docs?|documents?|domains?|downloads|drafts?|e-?mails?|entry|entries|epics?|errors?|estimates?|events?|exceptions?|expenses?|
  feedback|files?|folders?|forms?|inbox|incidents?|invoices?|issues?|labels?|leads?|links?|lists?|logs?|mails?|meetings?|
  members?|mentions?|messages?|metrics|milestones?|mrr|notes?|notifications?|orders?|pages?|payments?|payouts?|pipelines?|
  posts?|products?|projects?|prs?|pull requests?|query|queries|quotes?|receipts?|records?|refunds?|releases?|reminders?|
  reports?|repos?|repository|repositories|responses?|revenue|reviews?|rows?|sales|schedules?|sheets?|sites?|spaces?|spend|
  spending|sprints?|statements?|story|stories|subscribers?|subscriptions?|surveys?|tables?|tasks?|teams?|templates?|threads?|
  tickets?|todos?|traffic|transactions?|transfers?|triage|usage|users?|views?|visitors?|wikis?|workflows?|workspaces?)`
const THING_NEXT = phrase`^${THING}\b`
const BESIDE_THING = phrase`^(?:(?:open|latest|last|recent|new|newest|unread|overdue|unpaid|business|personal) )+`
const PROGRAM_PART_NEXT = phrase`^${PROGRAM_PART}\b`
const PLACE = phrase`
  \b(?:in|inside|into|on|onto|from|to|at|via|using|through|with|within|across|check|ask|search|open)(?: (?:my|our|the))?$`
/** These show also in lower case that a service is meant: "in linear", but not "at close". */
const SURE_PLACE = phrase`(?:\b(?:in|inside|into|via|using|through|connected)(?: (?:my|our))?|\b(?:my|our)|\b(?:from|ask)(?: (?:my|our))?)$`
const NO_PLACE = phrase`\b(?:alternatives?|similar|compared?|competitors?|switch(?:ing)?|according|next) (?:to|with)$`
const ASKED = phrase`\b(?:did|has|have)$`
const ANSWERS = phrase`^(?:say|says|show|shows|report|reports)\b`
/** After these an everyday word is no name: "to close the window", "on square one". */
const PLAIN_NEXT = phrase`
  ^(?:an?|the|that|th[eo]se|its?|my|our|your|his|her|their|all|every|each|up|down|off|out|of|\d+|
  this(?! (?:morning|afternoon|evening|week|weekend|month|quarter|year|sprint|cycle)))\b`
/** Visitors from a service are counted elsewhere: "visitors from GitHub in Mixpanel". */
const REFERRER = phrase`\b(?:traffic|visitors?|visits|referr(?:ers?|als?)|clicks|sign-?ups?|came|coming) [^.!?]*\bfrom$|\b(?:traffic|visitors?|visits|referr(?:ers?|als?)|clicks|sign-?ups?|came|coming) from$`
/** The sources of this computer have names that any ask can hold: "copy the files into the project". */
const COMPUTER_NAMES = wordSet('calendar contacts mail maps messages music notes reminders')
const NO_NAMES = wordSet('file files document google')

export type NamedRow = Pick<ConnectorCatalogEntry, 'id' | 'name' | 'keywords' | 'topicWords' | 'everyday'>

export interface ServiceMention {
  service: string
  /** The name that the ask uses, such as "Jira" for a service with several products. */
  name: string
  /** The same as it stands in the ask, in lower case. */
  word: string
  /** Where the ask first names it. */
  at: number
  /** The ask is about what the user has there. Otherwise it may only speak of the service. */
  isUsed: boolean
}

const endsWithWords = (text: string, words: string) =>
  words === '^' ? text === '' : new RegExp(`(?:^|[^\\p{L}\\p{N}])${escapeRegExp(words)}$`, 'u').test(text)
const beginsWithWords = (text: string, words: string) =>
  new RegExp(`^${escapeRegExp(words)}(?:e?s)?(?![\\p{L}\\p{N}])`, 'u').test(text)

function isEverydayPhrase(pattern: string, before: string, after: string): boolean {
  const [start = '', end = ''] = pattern.split('_').map((part) => part.trim())
  return (!start || endsWithWords(before, start)) && (!end || beginsWithWords(after, end))
}

function hasThing(after: string, topics: readonly string[]): boolean {
  const rest = after.replace(BESIDE_THING, '')
  return THING_NEXT.test(rest) || topics.some((topic) => beginsWithWords(rest, topic.toLowerCase()))
}

/** Judges one place where a name stands. Returns undefined where the word means something else. */
function judge(
  row: NamedRow,
  name: string,
  text: string,
  at: number,
): Pick<ServiceMention, 'isUsed'> | undefined {
  const lower = text.toLowerCase()
  const before = lower.slice(0, at).trimEnd()
  const after = lower
    .slice(at + name.length)
    .replace(/^'s\b/, '')
    .trimStart()
  if (PROGRAM_PART_NEXT.test(after) || REFERRER.test(before)) return undefined
  const things = hasThing(after, row.topicWords ?? [])
  const isPlace = PLACE.test(before) && !NO_PLACE.test(before)
  if (COMPUTER_NAMES.has(name)) return { isUsed: false }

  const everyday = row.everyday?.[name]
  if (!everyday) return { isUsed: things || isPlace || ASKED.test(before) || ANSWERS.test(after) }
  if (everyday.some((pattern) => isEverydayPhrase(pattern, before, after))) return undefined
  const isCapital = text[at] !== lower[at] && /[\p{L}\p{N},]$/u.test(before)
  const isPlain = PLAIN_NEXT.test(after)
  if (things || (SURE_PLACE.test(before) && !isPlain)) return { isUsed: true }
  return isCapital
    ? { isUsed: (isPlace && !isPlain) || ASKED.test(before) || ANSWERS.test(after) }
    : undefined
}

/** The services that an ask names, in the order of the ask. A service with several products can stand there twice. */
export function servicesNamedIn(ask: string, rows: readonly NamedRow[]): ServiceMention[] {
  const text = ask.replace(/[‘’]/g, "'").replace(/\s+/g, ' ').trim()
  const lower = text.toLowerCase()
  const found = rows.flatMap((row) => {
    const mentions = new Map<string, ServiceMention>()
    const names = new Set([row.name, ...(row.keywords ?? []), row.id])
    for (const shown of names) {
      const name = shown.toLowerCase()
      if (NO_NAMES.has(name) || !lower.includes(name)) continue
      const spoken = shown === shown.toLowerCase() ? row.name : shown
      const places = lower.matchAll(
        new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(name)}(?![\\p{L}\\p{N}])`, 'gu'),
      )
      for (const { index: at } of places) {
        const judged = judge(row, name, text, at)
        const known = mentions.get(spoken)
        if (!judged || (known && (known.isUsed || !judged.isUsed))) continue
        mentions.set(spoken, { service: row.id, name: spoken, word: name, at: known?.at ?? at, ...judged })
      }
    }
    return [...mentions.values()]
  })
  return found.sort((one, other) => one.at - other.at)
}
