import { classifyOfferRisk, type OfferRisk } from '../../../shared/asks/offer-risk.ts'
import type { InterpretationMode } from '../../../shared/loop/plan/vocabulary.ts'
import type { CommandDecision } from '../../safety/commands/verdict.ts'

const READ_MODES: readonly InterpretationMode[] = ['answer', 'explain', 'research', 'show_how']
const CHANGES_NOTHING =
  /\b(?:without (?:changing|touching|sending|publishing) anything|(?:change|touch|send|publish) nothing|(?:don't|do not) (?:change|touch|send|publish) anything|read[- ]only)\b/i
/** "Send me the result" is what every task does, and "order them by price" buys nothing. */
const HARMLESS = [
  /\b(?:send|text|message|mail|email) (?:me\b|(?:(?!(?:to|and)\b)[\w'-]+ ){1,5}to me\b)(?! and\b|, [\w-]+(?:,| and)\b)/gi,
  /\border (?:[\w'-]+ ){0,4}by\b/gi,
  // "How much we pay", "when I submit the form", "where to buy it", but not "find out how to buy it and do it"
  /\b(?:when|where|why|how|what|which|whether)\b(?: (?!(?:and|then|is)\b)[\w'-]+){0,3}? (?:(?:I|we|users|people|customers)(?: (?:can|could|should|would|must))?|to) [\w-]+\b(?!.*\b(?:and|then) do (?:it|that|so)\b)/gi,
  /\b(?:best|good|cheapest) (?:[\w'-]+ ){0,3}to buy\b/gi,
  // What is to be built does it later: "a page to book a table".
  /\b(?:build|write|make|create|add|design)(?: me| us)? an? (?:[\w'-]+ ){0,3}?(?:script|page|website|site|app|button|form|tool|function|bot|feature) to [\w-]+\b(?!.*\b(?:and|then) (?:run|do) it\b)/gi,
]
/** Complete a sentence whose subject is the job. A deletion is none: the worker has only a copy. */
const RISK_LINES: Partial<Record<OfferRisk['risk'], string>> = {
  money: 'spends money',
  send: 'sends something to others',
  publish: 'publishes something',
}

interface Job {
  /** The user's own words. A brief has many words, such as "order by price", that only sound like acts. */
  said: string
  brief: string
  mode?: InterpretationMode
  classifyText(text: string): CommandDecision
}

/** Why the job waits for the user's go-ahead before it begins; undefined when it need not. */
export function delegateHold({ said, brief, mode, classifyText }: Job): string | undefined {
  const isAudit = mode !== undefined && READ_MODES.includes(mode) && CHANGES_NOTHING.test(`${said}\n${brief}`)
  const orders = HARMLESS.reduce((text, words) => text.replace(words, ''), said)
  const risk = isAudit ? undefined : RISK_LINES[classifyOfferRisk(orders).risk]
  if (risk) return risk
  const { verdict, matched, reason } = classifyText(brief)
  return verdict === 'allow' || matched !== 'command' ? undefined : reason || 'needs your go-ahead'
}
