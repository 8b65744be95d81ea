/*
 * Turns a judge's verdict into something the fast lane can act on. lanePick matches it to an
 * offered option, dispatchAskClass to a class of ask, and both drop answers that are not sure
 * enough. dispatchGuidanceHint then turns a class into text for the planner, and
 * safeJudgeThrownDetail names a failure of the call.
 */
import { LANE_ANSWER_ONLY } from '../../../../shared/safety/run-verdict.ts'
import type { LaneOption } from './options.ts'

const LANE_MIN_P = 0.85
const KNOWLEDGE_MIN_P = 0.55
const DISPATCH_ASK_CLASSES = [
  'chat',
  'card_or_knowledge',
  'plan_step',
  'show_how_guide',
  'screen_act',
  'clarify_user_fact',
]
const GUIDANCE = new Map(
  Object.entries({
    show_how_guide:
      'The user is asking how to do this themselves. Use Interpretation mode "show_how" and guide them rather than executing the task for them.',
    clarify_user_fact:
      'A key user-specific fact or ambiguous target appears missing. Use Interpretation mode "clarify" to ask a concise clarifying question before acting if uncertain.',
  }),
)

/** What the fast lane reads of a verdict. */
export interface LaneVerdict {
  choice?: string | null
  band: string
  probabilities?: Record<string, number>
}

export type LanePick = { option: LaneOption; p: number } | { why: string; p?: number }

function probabilityOf({ choice, probabilities }: LaneVerdict): number | undefined {
  // Reads the probability of the chosen answer only. A missing or non-finite value becomes
  // undefined, which lanePick refuses and dispatchAskClass counts as 0.
  const p = probabilities?.[choice ?? '']
  return Number.isFinite(p) ? p : undefined
}

export function lanePick(
  answer: LaneVerdict | undefined,
  options: readonly LaneOption[],
  min = LANE_MIN_P,
): LanePick {
  if (!answer?.choice) return { why: 'no_answer' }
  if (answer.band === 'abstain') return { why: 'abstain' }
  const p = probabilityOf(answer)
  // Checked before the option lookup, since these two answers are valid choices but match no
  // option id.
  if (answer.choice === 'none' || answer.choice === LANE_ANSWER_ONLY) return { why: answer.choice, p }
  const option = options.find(({ id }) => id === answer.choice)
  if (!option) return { why: 'unknown_option' }
  if (p === undefined) return { why: 'no_probability' }
  // The minimum itself passes: with the default, 0.85 is picked and 0.84 is refused.
  return p < min ? { why: 'below_threshold', p } : { option, p }
}

export function dispatchAskClass(answer: LaneVerdict | undefined): string | undefined {
  if (!answer?.choice || !DISPATCH_ASK_CLASSES.includes(answer.choice)) return undefined
  // A "confirm" band is normally too weak, but a knowledge ask passes with 0.55 or more. So
  // "card_or_knowledge" at 0.6 is returned, while "clarify_user_fact" at 0.6 in the same band is
  // not.
  const isLikelyKnowledge =
    answer.choice === 'card_or_knowledge' &&
    answer.band === 'confirm' &&
    (probabilityOf(answer) ?? 0) >= KNOWLEDGE_MIN_P
  return answer.band === 'act' || isLikelyKnowledge ? answer.choice : undefined
}

/** Puts the line for an ask's class before the knowledge that the planner gets. */
export function dispatchGuidanceHint(askClass: string | undefined, knowledge?: string): string | undefined {
  // A class without a line here leaves the knowledge exactly as it was.
  const guidance = GUIDANCE.get(askClass ?? '')
  return guidance ? `[dispatch:${askClass}] ${guidance}\n${knowledge?.trim() ?? ''}`.trim() : knowledge
}

/** A word for the failure that never quotes its message, so that it can be logged. */
export function safeJudgeThrownDetail(error: unknown): string {
  // The first match wins, so the order matters: "504 timeout" is reported as timeout, not
  // http_5xx. A thrown value that is no Error has no text to test and becomes "error".
  const classes: [RegExp, string][] = [
    [/signed[ _-]?out/i, 'signed_out'],
    [/timeout|timed out|etimedout/i, 'timeout'],
    [/enotfound|eai_again|getaddrinfo|\bdns\b/i, 'dns'],
    [/econnreset|connection reset|socket hang up|other side closed|\bepipe\b/i, 'reset'],
    [/\b5\d\d\b/, 'http_5xx'],
  ]
  const text = error instanceof Error ? `${error.name} ${error.message}` : ''
  return classes.find(([pattern]) => pattern.test(text))?.[1] ?? 'error'
}
