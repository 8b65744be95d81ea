import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { isAppFeatureAsk } from '../../../../shared/asks/mentions/features.ts'
import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { COMMERCE_READ } from './commerce-services.ts'
import { type ConnectorAskMatch, firstRead, firstWrite, NOUN, readRule, writeRule } from './rules.ts'
import { WORK_READ, WORK_WRITE } from './work-services.ts'

// The detectors take an ask in the form that `normalizeConnectorAsk` gives it.

export const normalizeConnectorAsk = (ask: string): string => stripRequestWords(ask).toLowerCase()

const READ_OPENER = phrase`
  ^(?:what(?:'s)?|which|who|when|where|how (?:many|much)|show|list|find|search|get|give me|tell me|check|look up|
  summari[sz]e|read|any|do (?:i|we) have|(?:is|are) there|did|has|have|my|our)\b`
/** An ask that moves money is never a plain read or write. */
const MOVES_MONEY = phrase`(?:^|\b(?:and|then) )(?:pay|refund|transfer|wire|charge|withdraw|send (?:\S+ ){0,3}(?:money|[$€£]?\d+))\b`
const DENIAL = phrase`^(?:don't|do not|never|stop)\b`
const UI_OR_LESSON = phrase`
  \b(?:how (?:do|can|would|should) (?:i|we|you)|^should (?:i|we)|how to|teach me|walk me through|click|button|set up|install|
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
const DEICTIC = phrase`\b(?:this (?:page|chart|graph|screen|dashboard|tab|table)|on (?:my|the) screen|here)\b`
/** A question about the company or its prices, unless the ask also speaks of the user's own account. */
const PUBLIC_FACT = phrase`
  \b(?:news|(?:stock|share) price|pricing|ceo|founde[dr]|outage|what (?:are|is) the fees?|what's the fee|
  how much (?:does|is) .{1,40} (?:cost|charge))\b`
const OWN_ACCOUNT = phrase`\b(?:my|our|i|we|us|tickets?|issues?|tasks?|pages?|docs?|files?|folders?|search|find|show|list)\b`

const BOOKS =
  'invoice+, client+, customer+, contact+, expense+, payment+, bill+, estimate+, quote+, account+, balance, profit, revenue, report+'
const BOOK_ENTRIES = 'invoice+, client+, customer+, contact+, estimate+, quote+'

const HIDDEN_WRITE = [
  writeRule('freshbooks', 'FreshBooks', { word: 'freshbooks, fresh books', nouns: BOOK_ENTRIES }),
  writeRule('wave', 'Wave', { nouns: BOOK_ENTRIES }),
]
const HIDDEN_READ = [
  readRule('freshbooks', 'FreshBooks', { word: 'freshbooks, fresh books', nouns: BOOKS }),
  readRule('wave', 'Wave', { nouns: BOOKS, namings: [NOUN, () => /\b(?:in|from) wave(?: accounting)?$/] }),
  readRule('googleplay', 'Google Play', {
    word: 'google play, play console, play store',
    nouns: 'review+, rating+, install+, crashes, release+, sales, revenue, subscription+',
    namings: [NOUN, () => /\b(?:in|on|from) (?:my |our |the )?play console\b/],
  }),
]

/** FreshBooks, Wave and Google Play. With `read` false, only writes are found. */
function detectHiddenServiceAsk(text: string, read: boolean): ConnectorAskMatch | null {
  return firstWrite(HIDDEN_WRITE, text) ?? (read ? firstRead(HIDDEN_READ, text) : null)
}

const FINANCE_WRITE = [writeRule('xero', 'Xero', { nouns: BOOK_ENTRIES })]
const FINANCE_READ = [
  readRule('xero', 'Xero', { nouns: BOOKS }),
  readRule('quickbooks', 'QuickBooks', { word: 'quickbooks, quick books', nouns: BOOKS }),
  readRule('stripe', 'Stripe', {
    nouns: `${BOOKS}, mrr, payout+, charge+, subscription+, dispute+, refund+`,
  }),
]

function detectFinanceAsk(text: string, read: boolean): ConnectorAskMatch | null {
  if (MOVES_MONEY.test(text)) return null
  return firstWrite(FINANCE_WRITE, text) ?? (read ? firstRead(FINANCE_READ, text) : null)
}

const APP_STORE_SALES = phrase`\b(?:sales|downloads|units|proceeds|revenue|installs|sold|sell|earn(?:ed)?|make|made|subscribers?|subscriptions?)\b`
const APP_STORE_MINE = phrase`\b(?:my|our|we|app store connect|(?:did|do) i)\b`

function detectAppStoreSalesAsk(text: string): ConnectorAskMatch | null {
  if (!/\bapp store\b/.test(text) || MOVES_MONEY.test(text) || !READ_OPENER.test(text)) return null
  return APP_STORE_SALES.test(text) && APP_STORE_MINE.test(text)
    ? { service: 'appstoreconnect', name: 'App Store Connect', verb: 'read' }
    : null
}

export const ANALYTICS_SERVICE_NAMED: readonly [named: RegExp, service: string, name: string][] = [
  [/\bpost ?hog\b/, 'posthog', 'PostHog'],
  [/\bmixpanel\b/, 'mixpanel', 'Mixpanel'],
  [/\b(?:in|on|from|my|our) amplitude\b/, 'amplitude', 'Amplitude'],
  [/\bsupabase\b/, 'supabase', 'Supabase'],
  [/\bvercel\b/, 'vercel', 'Vercel'],
]
const ANALYTICS_STATUS_OPENER = phrase`^(?:how(?:'s| is| are| was| were| did)|is|are)\b`
const ANALYTICS_NOUN = phrase`
  \b(?:users?|visitors?|sign-?ups?|page\s?views?|sessions?|traffic|funnels?|retention|conversions?|events?|[dwm]au|
  analytics|metrics|referr(?:ers?|als?))\b`

function detectAnalyticsConnectorAsk(text: string): ConnectorAskMatch | null {
  const row = ANALYTICS_SERVICE_NAMED.find(([named]) => named.test(text))
  if (!row || [UI_OR_LESSON, CHAIN, DESTRUCTIVE, DEICTIC].some((refusal) => refusal.test(text))) return null
  const opensAsRead = READ_OPENER.test(text) || ANALYTICS_STATUS_OPENER.test(text)
  return opensAsRead && ANALYTICS_NOUN.test(text) ? { service: row[1], name: row[2], verb: 'read' } : null
}

export const READ_RULES = [...WORK_READ, ...COMMERCE_READ, ...FINANCE_READ, ...HIDDEN_READ]

/** Returns the service that an ask plainly reads or writes. Anything more than that is left to the planner. */
export function detectConnectorAsk(ask: string): ConnectorAskMatch | null {
  const text = normalizeConnectorAsk(ask)
  // With an address in the ask, "this document" is the one at that address.
  const isOnScreen = NEEDS_SCREEN.test(text) && !text.includes('https://')
  if (isOnScreen || [DENIAL, CHAIN, MOVES_MONEY].some((refusal) => refusal.test(text))) return null
  const isPublic = PUBLIC_FACT.test(text) && !OWN_ACCOUNT.test(text)
  // The read tables see only that a service is named, which "delete my Jira tickets" does too.
  const read =
    !isPublic &&
    (READ_OPENER.test(text) || !hasVerbHead(text)) &&
    ![UI_OR_LESSON, DESTRUCTIVE, CHANGES].some((refusal) => refusal.test(text)) &&
    !asksForPlace(text)
  return (
    firstWrite(WORK_WRITE, text) ??
    detectHiddenServiceAsk(text, read) ??
    detectFinanceAsk(text, read) ??
    detectAppStoreSalesAsk(text) ??
    detectAnalyticsConnectorAsk(text) ??
    (read ? (firstRead(WORK_READ, text) ?? firstRead(COMMERCE_READ, text)) : null)
  )
}
