/*
 * Decides by patterns over its wording whether an ask goes to a web search, and whether it goes on
 * from the last one. Both checks work on the text without its request words, and refuse actions
 * first. A new search that names the web is accepted before the local and personal checks, while a
 * follow-up has to pass them. Several patterns serve both checks, so a change to one moves both.
 */
import { LOCAL_OPEN_RE } from '../../../shared/asks/ask-shapes.ts'
import { contentTokens } from '../../../shared/asks/corrections/merge.ts'
import { stripRequestWords } from '../../../shared/asks/lead-ins.ts'
import { userTypedUrl } from '../../../shared/asks/typed-url.ts'
import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { wordCount } from '../../../shared/speech/word-count.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { arithmeticAsk } from '../local-asks/arithmetic/ask.ts'
import { detectConnectorAsk } from './connectors/detect.ts'
import { isAboutOwnRecords } from './own-records.ts'
import { classifyPersonalDataAsk } from './personal-data.ts'

const MAX_FRAGMENT_WORDS = 12

/**
 * The verb counts only at the start or after "and" or "then": "latest news and send it" is
 * refused, "when does the book come out" is not.
 */
const ACTION_RE = phrase`
  (?:^|\b(?:and|then) )(?:click|type|press|send|email|text|reply|post|buy|order|book|install|download|delete|create|add|
  put|paste|save|write|schedule|remind|set|play)\b`
/**
 * "google kettles" is a search, while "google docs" and the other listed products are not.
 */
const EXPLICIT_RE = phrase`
  \b(?:(?:search|check|look on) (?:the web|the internet|online)|web search|(?:look|search|find)\b.{0,80} (?:online|on the (?:web|internet)))\b|
  ^google (?!(?:docs?|drive|calendar|sheets|maps|meet|chrome)\b)\S`
const PUBLIC_DOC_LOOKUP_RE = phrase`
  \b(?:find|look up|search|check|what (?:do|does)|according to)\b.{0,80}\b(?:official docs|documentation|api reference|release notes|changelog|(?<!\b(?:my|our|google) )docs)\b`
const DOC_ACTION_RE = /\b(?:edit|update|fix|change|rewrite|share|print|copy)\b/i
const PRIVATE_RE = /\b(?:private|internal|saved|remembered)\b/i
const LOCAL_RE = phrase`
  \b(?:(?:this|my|our) (?:mac|computer|laptop|pc|machine|screen|app|repo|project|folder|code|codebase|branch|build)|
  localhost|clipboard|battery|disk space|what time is it|(?:which|what) (?:apps|windows|tabs))\b`
/**
 * A year from 2020 to 2099 counts as fresh, unless it follows a slash or opens a full date such as
 * 2025-03-01.
 */
const FRESH_RE = phrase`
  \b(?:latest|newest|current(?:ly)?|today|tonight|tomorrow|yesterday|right now|this (?:week|weekend|month|year)|last night|recent(?:ly)?|
  news|weather|forecast|price|stock|score|who won|release date|exchange rate|election|(?<!/)20[2-9]\d(?!-\d\d-))\b`
const QUESTION_RE = phrase`
  ^(?:(?:and|but) )?(?:what(?:'s)?|which|who(?:'s)?|when(?:'s)?|where(?:'s)?|why|how(?:'s)?|is|are|was|were|will|did|do|does|has|have|any|tell me)\b`
const OWN_ACTIVITY_RE = phrase`\b(?:did|have|do) (?:I|we) (?:\w+ )?(?:get|got|receive|order|buy|spend|make|send|sell|ship|commit|have)\w*\b`
/** "Tell me" and "near me" are not about the user's own things. */
const PERSONAL_RE = phrase`\b(?:my|our)\b(?! (?:area|city|country|town|region)\b)|\bam I\b|\bare we\b`
const ELLIPTIC_RE = phrase`
  ^(?:(?:and|but) )?(?:what|how) about\b|^and (?:in|for|on|at|the|tomorrow|yesterday)\b|^(?:why|when|where|how come|since when)$|
  \b(?:he|she|they|him|them|his|her|their)\b`
const NOT_TOPICS = new Set('latest today current news many much there have been tell'.split(' '))

const isQuestion = (ask: string, text: string) => QUESTION_RE.test(text) || ask.trimEnd().endsWith('?')

const isPersonal = (text: string) =>
  isAboutOwnRecords(text) ||
  OWN_ACTIVITY_RE.test(text) ||
  PERSONAL_RE.test(text) ||
  detectConnectorAsk(text) !== null ||
  classifyPersonalDataAsk(text) !== null

/** Whether an ask needs fresh, public facts from the web. */
export function wantsWebSearch(ask: string): boolean {
  const text = stripRequestWords(ask)
  const isExplicit = EXPLICIT_RE.test(text)
  // An action refuses even an explicit search, but the local "open" pattern yields once the web is
  // named.
  if (ACTION_RE.test(text) || (!isExplicit && LOCAL_OPEN_RE.test(text))) return false
  // Has to come before the explicit case: "search the web for the internal docs" names the web,
  // yet is refused as private.
  if (PUBLIC_DOC_LOOKUP_RE.test(text))
    return !userTypedUrl(text) && ![LOCAL_RE, PRIVATE_RE, DOC_ACTION_RE].some((refusal) => refusal.test(text))
  if (isExplicit) return true
  if (!FRESH_RE.test(text) || LOCAL_RE.test(text) || isPersonal(text)) return false
  // A fresh topic without the form of a question passes only as a fragment of at most 12 words
  // that has no verb at its head.
  return isQuestion(ask, text) || (!hasVerbHead(text) && wordCount(text) <= MAX_FRAGMENT_WORDS)
}

const topicWords = (text: string) =>
  contentTokens(text).filter((word) => word.length > 3 && !NOT_TOPICS.has(word))

/** Whether an ask goes on from the last web search, whose ask was `previous`. */
export function isWebSearchFollowUp(ask: string, previous = ''): boolean {
  const text = stripRequestWords(ask)
  // "Tell me" opens a question in QUESTION_RE, so a verb at the head does not make it an order.
  const isImperative = hasVerbHead(text) && !QUESTION_RE.test(text)
  if (!isQuestion(ask, text) || isImperative || arithmeticAsk(text)) return false
  if ([ACTION_RE, LOCAL_RE, LOCAL_OPEN_RE].some((refusal) => refusal.test(text)) || isPersonal(text))
    return false
  const earlier = new Set(topicWords(previous))
  // One shared topic word is enough, and a pronoun or "what about" needs none.
  return ELLIPTIC_RE.test(text) || topicWords(text).some((word) => earlier.has(word))
}
