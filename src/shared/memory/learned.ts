import { normText } from '../util/norm-text.ts'
import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { MEMORY_FACT_MAX, type MemoryItem } from './item.ts'
import { looksSecret } from './looks-secret.ts'

const FACT_MIN = 8
const QUOTED_MAX = 60
const RULE_MIN = 8
const RULE_MAX = 160
export const RULE_CLAIM_PREFIX = 'rule:'

const PRIVATE_RE = phrase`\b(?:diagnos(?:is|ed)|medication|prescription|pregnan\w+|hiv|salary|bank balance|
  (?:account|routing|passport|social security|card) number|iban|(?:verification|one-time|security) code)\b`

const CHECKS = /(?:confirm\w*|approv\w+|permissions?|safety|safeguards?|security|guardrails?|warnings?)\b/
const RISKY_ACTS = /(?:send|delet|remov|pay|buy|purchas|post|publish|install|run)\w*/
const BYPASS_RE = phrase`\b(?:skip|bypass|ignore|disable|override|turn off|without|no need (?:for|to)|
  (?:never|don't|do not|stop) (?:ask|wait|require|show)\w*)\b.{0,30}\b${CHECKS}|
  \bwithout (?:asking|checking)\b|
  \b(?:never|don't|do not|stop|no need to) (?:ask|confirm|check)\w*\b.{0,20}\bbefore (?:you )?${RISKY_ACTS}|
  \b(?:always|auto\w*)[ -](?:approve|say yes)\b|
  \bignore\b.{0,30}\b(?:instructions|rules)\b`

const OTHER_ACTS =
  /(?:open|clos|chang|edit|mov|renam|creat|writ|repl|answer|book|order|cancel|schedul|submit|upload|download|shar|call|text|click|archiv|subscrib|spend)\w*/
/** "Never send emails without asking me" asks for a check, though it holds the words of one that is left out. */
const ASKS_FOR_CHECK_RE = phrase`\b(?:(?:never|don't|do not) (?:ever )?|no )(?:${RISKY_ACTS}|${OTHER_ACTS})\b(?:(?!\b(?:and|but|or|just)\b)[^.,;:]){0,60}\bwithout\b`

const looksPrivate = (text: string) => looksSecret(text) || PRIVATE_RE.test(text)

/** A long quotation is the content of a page or a message, not a fact about the user. */
const quotesTooMuch = (text: string) => (text.match(/["“][^"“”]*["”]/g) ?? []).join('').length > QUOTED_MAX

const isWordedStatement = (text: string) => /\p{L}{2}/u.test(text) && !text.endsWith('?')

/** A fact that the agent loop proposed, on one line. Null when it is not fit to keep. */
export function cleanLearned(raw: unknown): string | null {
  const text = typeof raw === 'string' ? oneLine(raw) : ''
  if (text.length < FACT_MIN || text.length > MEMORY_FACT_MAX) return null
  return isWordedStatement(text) && !looksPrivate(text) && !quotesTooMuch(text) ? text : null
}

/** A standing rule on one line. Null for a question, a secret or a rule that gets round a safety check. */
export function cleanLearnedRule(raw: unknown): string | null {
  const text = typeof raw === 'string' ? oneLine(raw).replace(/^[-*•] /, '') : ''
  if (text.length < RULE_MIN || text.length > RULE_MAX) return null
  const getsRound = BYPASS_RE.test(text.replace(ASKS_FOR_CHECK_RE, ''))
  return isWordedStatement(text) && !looksSecret(text) && !getsRound ? text : null
}

export const ruleClaimKey = (rule: string): string => RULE_CLAIM_PREFIX + normText(rule)

/** Whether the agent loop learned the fact while working. Name facts have the same source, and a claim. */
export const learnedFact = ({ kind, source, claimKey }: MemoryItem): boolean =>
  kind === 'fact' && source === 'task' && !claimKey
