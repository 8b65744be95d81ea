import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { isAppFeatureAsk } from '../../../../shared/asks/mentions/features.ts'
import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import { CONNECTOR_CATALOG } from '../../../../shared/connectors/catalog/catalog.ts'
import { UNCONNECTED_SERVICES } from '../../../../shared/connectors/catalog/unconnected.ts'
import { type ServiceMention, servicesNamedIn } from '../../../../shared/connectors/named-services.ts'
import { escapeRegExp, phrase } from '../../../../shared/util/phrase-pattern.ts'

const KNOWN_SERVICES = [...CONNECTOR_CATALOG, ...UNCONNECTED_SERVICES]

export const normalizeConnectorAsk = (ask: string): string => stripRequestWords(ask).toLowerCase()

export interface ConnectorAskMatch {
  /** The id in the connector catalog. */
  service: string
  name: string
  verb: 'read' | 'write'
}

const READ_OPENER = phrase`
  ^(?:what(?:'s)?|which|who|when|where|how (?:many|much)|show|list|find|search|get|give me|tell me|check|look up|
  summari[sz]e|read|any|do (?:i|we) have|(?:is|are) there|did|has|have|my|our)\b`
/** An ask that moves money is never a plain read or write. */
const MOVES_MONEY = phrase`(?:^|\b(?:and|then) )(?:pay|refund|transfer|wire|charge|withdraw|send (?:\S+ ){0,3}(?:money|[$€£]?\d+))\b`
const DENIAL = phrase`^(?:don't|do not|never|stop)\b`
/** "Show me how I add a card" asks for a lesson, "show me how we did" for figures. */
const OWN_STEPS = phrase`how (?:i|we|you) (?:can|could|should|would|have to|need to|get|hook|connect|link|sync|set|add|make|
  create|use|turn|change|move|find|import|export|invite|share|publish|push)`
const UI_OR_LESSON = phrase`
  \b(?:how (?:do|can|would|should) (?:i|we|you)|${OWN_STEPS}|^should (?:i|we)|how to|teach me|walk me through|click|button|set up|install|
  where (?:do|can|should) (?:i|we|you) (?:add|change|configure|connect|create|disable|edit|enable|invite|manage|set|switch|turn))\b`
/** "Where are the API keys in Stripe" is about the service's own pages, "where are my drafts" is not. */
const asksForPlace = (text: string) =>
  /^(?:where|which)\b/.test(text) && !/\b(?:my|our)\b/.test(text) && isAppFeatureAsk(text)
const CHAIN = phrase`\b(?:then|after that|and (?:send|email|post|create|make|write|open|put|add|tell|share))\b`
/** A service does not know what the user looks at. */
const NEEDS_SCREEN = phrase`
  \b(?:this|these)\b(?! (?:week|month|year|quarter|sprint|cycle|morning|afternoon|evening|weekend)\b)|
  \b(?:about|for|from|with|like) (?:that|it|those|them)\b|\b(?:on|from) (?:my|the) (?:screen|clipboard|desktop)\b|
  \bin front of me\b|\bI have open\b|\bhere\b|\b(?:attached|selected|highlighted)\b`
/** Orders of work services. Few of these verbs are general enough to stand among those of `hasVerbHead`. */
const CHANGES = phrase`
  ^(?:(?:un)?(?:assign|block|subscribe|tag|label)|resolve|ignore|snooze|void|escalate|transition|bump|jot|issue an?|
  note (?:down|in|on|that)|complete(?! list)|(?:tick|check|cross) off|reject|reschedule|postpone|prioriti[sz]e|triage|upvote|
  notify|ping|confirm|discard)\b`
const DESTRUCTIVE = phrase`\b(?:delete|remove|erase|wipe|truncate|reset)\b`
/** A question about the company or its prices, unless the ask also speaks of the user's own account. */
const PUBLIC_FACT = phrase`
  \b(?:news|(?:stock|share) price|pricing|ceo|founde[dr]|outage|what (?:are|is) the fees?|what's the fee|
  how much (?:does|is) .{1,40} (?:cost|charge))\b`
const OWN_ACCOUNT = phrase`\b(?:my|our|i|we|us|tickets?|issues?|tasks?|pages?|docs?|files?|folders?|search|find|show|list)\b`

export const namesSeveralServices = (ask: string): boolean =>
  new Set(servicesNamedIn(ask, KNOWN_SERVICES).map(({ name }) => name)).size > 1

const GOOGLE_DOCUMENT = /\bdocs\.google\.com\/(?:document|spreadsheets)\//
/** Others publish in the App Store too. */
const OWN_SALES = phrase`
  \b(?:my|our|we|app store connect|(?:did|do) i)\b.*\b(?:sales|downloads|units|proceeds|revenue|installs|sold|sell|
  earn(?:ed)?|make|made|subscribers?|subscriptions?)\b|\bapp store connect\b`
const CREATES = phrase`^(?:create|make|add|start|write|draft|new|file|insert|put) (?:an? )?(?:new )?`

/** "What are Jira epics" asks what the things are. */
const explains = (text: string, word: string) =>
  phrase`
  ^(?:(?:what's|what is|what are|(?:how|why) (?:do|does)) (?:an? |the )?${[escapeRegExp(word)]} [\w-]+(?: (?:work|mean|matter|do|for|used for))?|
  what (?:do|does) (?:an? )?${[escapeRegExp(word)]} [\w-]+ (?:mean|do|stand for)|
  tell me (?:about|what|how) (?:an? )?${[escapeRegExp(word)]} [\w-]+(?: (?:are|is|mean|do|work))?)$`.test(
    text,
  )

/** "Create a Linear issue", "add a row to our Airtable". */
function isCreatedIn(text: string, { service, word }: ServiceMention): boolean {
  const things = KNOWN_SERVICES.find(({ id }) => id === service)?.creates
  if (!things) return false
  const [name, thing] = [[escapeRegExp(word)], things.map((each) => each.replace(/y$/, '(?:y|ies)'))]
  const rest = text.replace(CREATES, '')
  return (
    rest !== text &&
    (phrase`^${name}(?: [\w-]+){0,2} ${thing}s?\b|^${thing}s? (?:to|in|into|on) (?:my |our |the )?${name}\b`.test(
      rest,
    ) ||
      (phrase`^${name}\b`.test(rest) && phrase` ${thing}$`.test(word)))
  )
}

/** Returns the service that an ask plainly reads or writes. Anything more than that is left to the planner. */
export function detectConnectorAsk(ask: string): ConnectorAskMatch | null {
  const said = stripRequestWords(ask)
  const text = said.toLowerCase()
  // With an address in the ask, "this document" is the one at that address.
  const isOnScreen = NEEDS_SCREEN.test(text) && !text.includes('https://')
  if (isOnScreen || [DENIAL, CHAIN, MOVES_MONEY].some((refusal) => refusal.test(text))) return null

  const named = servicesNamedIn(said, KNOWN_SERVICES)
  const written = named.find((mention) => isCreatedIn(text, mention))
  if (written) return { service: written.service, name: written.name, verb: 'write' }

  const isPublic = PUBLIC_FACT.test(text) && !OWN_ACCOUNT.test(text)
  const reads =
    !isPublic &&
    (READ_OPENER.test(text) || !hasVerbHead(text)) &&
    ![UI_OR_LESSON, DESTRUCTIVE, CHANGES].some((refusal) => refusal.test(text)) &&
    !asksForPlace(text)
  if (!reads) return null
  const read = named.find(
    ({ service, word, isUsed }) =>
      isUsed && !explains(text, word) && (service !== 'appstoreconnect' || OWN_SALES.test(text)),
  )
  if (read) return { service: read.service, name: read.name, verb: 'read' }
  return GOOGLE_DOCUMENT.test(text) ? { service: 'google', name: 'Google Docs', verb: 'read' } : null
}
