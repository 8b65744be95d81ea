import { canonicalSpokenWords, sameSpokenWord } from '../../../../../shared/speech/forms/compare-words.ts'
import { spokenNumbers } from '../../../../../shared/speech/forms/numbers.ts'
import { spokenUnits } from '../../../../../shared/speech/forms/units.ts'

const VERBATIM_JUDGE_WORDS = 6
/** How far into the line a spoken word is looked for. */
const LINE_WORDS = 2 * VERBATIM_JUDGE_WORDS

/**
 * Compares the start of what the voice says with the line that it was given. A wrong cut is worse than a paraphrase
 * that plays, so only a start that has little in common with the line is a rewrite.
 */
export function verbatimStartVerdict(
  line: string,
  said: string,
  done: boolean,
): 'pending' | 'ok' | 'rewrite' {
  const words = canonicalSpokenWords(said)
  // The last word of a growing transcript may be incomplete.
  if (!done && words.length <= VERBATIM_JUDGE_WORDS) return 'pending'
  const start = words.slice(0, VERBATIM_JUDGE_WORDS)
  const expected = [line, spokenNumbers(spokenUnits(line))].flatMap((form) =>
    canonicalSpokenWords(form).slice(0, LINE_WORDS),
  )
  const shared = start.filter((word) => expected.some((other) => sameSpokenWord(word, other))).length
  if (start.length === VERBATIM_JUDGE_WORDS) return shared < VERBATIM_JUDGE_WORDS / 2 ? 'rewrite' : 'ok'
  // One "word" may be a whole sentence of a script that is written without spaces.
  return start.length > 1 && shared === 0 ? 'rewrite' : 'ok'
}
