import { toPlainText } from '../../../shared/speech/plain-text.ts'

export const WORKING_GENERIC = 'One moment…'
const HINT_WORDS = 12
const SAYS_NOTHING =
  /^(?:thinking|working|prompting|heard you|writing (?:that|it) down|working out the best move)[.!…]*$/i

/** Shortens a narration to plain words that fit the strip. */
export function simpleHint(raw: string): string {
  const words =
    toPlainText(raw)
      .replace(/\b(?:https?:\/\/|www\.)\S+/gi, '')
      .match(/\S+/g) ?? []
  const hint = words.slice(0, HINT_WORDS).join(' ')
  return words.length > HINT_WORDS ? `${hint.replace(/[,;:([{"'“”‘’]+$/, '')}…` : hint
}

export function workingStateWord(intent: string): string {
  const hint = simpleHint(intent)
  return hint === '' || SAYS_NOTHING.test(hint) ? WORKING_GENERIC : hint
}
