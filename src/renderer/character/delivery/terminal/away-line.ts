/*
 * Builds one sentence about missed terminal results from outcomes in any order. An outcome is cut
 * to its first sentence and reworded to fit inside a longer one; then the oldest two are named and
 * the others counted.
 */
import type { OperationOutcome } from '../../../../shared/daily/operations.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const TERMINAL_AWAY_NAMED = 2

function terminalAwayPhrase(spoken: string): string {
  const [sentence = ''] = oneLine(spoken).split(/(?<=[.!?]) /, 1)
  // The end marks must go first, because the next two patterns are anchored to the sentence's last
  // word.
  return trimEndChars(sentence, '.!?')
    .trim()
    .replace(/,? but I couldn't tell if it worked$/i, ' and needs a result check')
    .replace(/ is still going after 2 hours, so I stopped watching it$/i, ' was still going after 2 hours')
    .replace(/ ?[—–] ?/g, ', ')
    .replace(/^(?:The|All|An?)\b/, (word) => word.toLowerCase())
}

/** Names the terminal results that the user missed in one line. Returns "" when none can be said. */
export function terminalAwayOpener(
  outcomes: readonly Pick<OperationOutcome, 'spoken' | 'text' | 'at'>[],
): string {
  const phrases = outcomes
    .toSorted((a, b) => a.at - b.at)
    .map(({ spoken, text }) => terminalAwayPhrase(spoken || text))
    .filter(Boolean)
  if (phrases.length === 0) return ''
  const named = phrases.slice(0, TERMINAL_AWAY_NAMED)
  // Counted after empty phrases are dropped, so an outcome without words is not among the "more".
  const more = phrases.length - named.length
  return `While you were away, ${more > 0 ? `${named.join(', ')}, and ${more} more` : named.join(' and ')}.`
}
