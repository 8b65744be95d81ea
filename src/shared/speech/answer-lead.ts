import { oneLine } from '../util/one-line.ts'
import { toSpokenText } from './audio-tags.ts'
import { preserveCritical } from './critical-facts.ts'
import { FENCED_BLOCK_RE } from './markdown.ts'

const ANSWER_LEAD_CHARS = 400

/** Returns the start of an answer for speech. `restoreFacts` appends the sentences whose facts the cut lost. */
export function answerLeadForSpeech(answer: string, cap = ANSWER_LEAD_CHARS, restoreFacts = true): string {
  const whole = oneLine(toSpokenText(answer.replace(FENCED_BLOCK_RE, ' ')))
  if (whole.length <= cap) return whole
  const head = whole.slice(0, cap)
  const end = Math.max(...['. ', '! ', '? '].map((mark) => head.lastIndexOf(mark)))
  const lead = end > 0.4 * cap ? head.slice(0, end + 1) : head
  return restoreFacts ? preserveCritical(whole, lead).line : lead
}
