import { oneLine } from '../../../util/one-line.ts'
import { capitalised } from '../../../util/words.ts'
import type { LoopStep } from '../../plan/loop-plan.ts'

const OUTCOME_VERBS =
  'cancel|delete|remove|unsubscribe|end|close|terminate|deactivate|downgrade|upgrade|purchase|buy|pay|subscribe|submit|post|publish|send|save|add|create|update|change'
const CLICK_TO = new RegExp(
  String.raw`\b(?:click|press|tap|select)\b[^.;]*?\bto ((?:${OUTCOME_VERBS})\b[^.;]*)`,
  'i',
)
const FURTHER_STEPS = /, ?(?:then|and (?:then )?(?:complete|confirm|click|press|verify))\b.*$/i
const FINAL_WARNING = / ?\((?:do not|don['’]t)[^)]*\)[. ]*$/i
const PAST_TENSE = /^(?:I(?:['’]ve| have)? )?(?:\w{2,}ed|sent|paid|bought|made|wrote|done)\b/i

const withoutFinalPunctuation = (text: string): string => text.replace(/[\s.,;:!?…]+$/, '')

function withDestination(outcome: string, display: string): string {
  const head = display.split(/[,—–|-]/, 1)[0]!.trim()
  const mentions = (part: string) => outcome.toLowerCase().includes(part.toLowerCase())
  const named = mentions(head) || head.split(' ').some((word) => word.length >= 4 && mentions(word))
  return named ? outcome : `${outcome} on ${head}`
}

/** A short phrase for what a step will bring about, without the instructions meant for the hands. */
export function confirmOutcomeOf(
  step: Pick<LoopStep, 'tool' | 'text' | 'say'>,
  destinationDisplay = '',
): string {
  const text = oneLine(step.text ?? '')
  const base = text || oneLine(step.say ?? '')
  if (step.tool !== 'computer' || (!text && PAST_TENSE.test(base))) return withoutFinalPunctuation(base)
  const purpose = CLICK_TO.exec(base)?.[1]
  if (!purpose) return withoutFinalPunctuation(base.replace(FINAL_WARNING, '').replace(/\. Do not.*$/i, ''))
  const outcome = withoutFinalPunctuation(purpose.replace(FURTHER_STEPS, '').replace(FINAL_WARNING, ''))
  return withoutFinalPunctuation(withDestination(capitalised(outcome), oneLine(destinationDisplay)))
}
