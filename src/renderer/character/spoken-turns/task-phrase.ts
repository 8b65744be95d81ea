/*
 * Reduces a spoken turn to its task by tidying it, making it an imperative where that works, and
 * rejoining the sentences that matter.
 */
import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { splitAtSentenceMarks } from '../../../shared/asks/offer-task.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { BARE_WORDS_RE } from './complaints.ts'
import { CANCEL_RE, voiceTidy } from './turn-kinds.ts'

const MUSING_RE = phrase`^(?:hm+,? )?(?:I (?:wonder|guess|don't know)|I'm (?:not sure|curious)|let me (?:think|see)|who knows)\b`

/** Returns the task that a spoken ask holds, without lead-ins and musings. */
export function taskPhraseOf(text: string): string {
  const turn = voiceTidy(text)
  const imperative = imperativeOf(turn) || turn
  const sentences = splitAtSentenceMarks(imperative)
  // "Never mind. Open Slack." loses its cancellation, but a lone "Never mind." stays.
  if (sentences.length > 1 && CANCEL_RE.test(sentences[0]!)) sentences.shift()
  // The first sentence stays even when it is a musing.
  const kept = sentences.filter((said, at) => at === 0 || !(MUSING_RE.test(said) || BARE_WORDS_RE.test(said)))
  return trimEndChars(kept.join(' '), ' .?!…') || imperative
}
