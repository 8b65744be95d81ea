/*
 * Reduces a narration to at most twelve plain words, and falls back to the kind of reply or a
 * fixed phrase when it says nothing.
 */
import type { IslandState } from '../../../shared/island/state.ts'
import { toPlainText } from '../../../shared/speech/plain-text.ts'
import { capitalised } from '../../../shared/util/words.ts'

const WORKING_GENERIC = 'One moment…'
const HINT_WORDS = 12
/**
 * Anchored at both ends: "Thinking…" matches, but "Thinking about lunch" counts as real news.
 */
const SAYS_NOTHING =
  /^(?:thinking|working|prompting|heard you|writing (?:that|it) down|working out the best move)[.!…]*$/i

/** Shortens a narration to plain words that fit the strip. */
export function simpleHint(raw: string): string {
  // `match` returns null for a text without words, hence the empty array.
  const words =
    toPlainText(raw)
      .replace(/\b(?:https?:\/\/|www\.)\S+/gi, '')
      .match(/\S+/g) ?? []
  const hint = words.slice(0, HINT_WORDS).join(' ')
  return words.length > HINT_WORDS ? `${hint.replace(/[,;:([{"'“”‘’]+$/, '')}…` : hint
}

/** `routeWord` stands in for a narration that says nothing. */
export function workingStateWord(intent: string, routeWord?: IslandState['routeWord']): string {
  const hint = simpleHint(intent)
  if (hint !== '' && !SAYS_NOTHING.test(hint)) return hint
  return routeWord ? `${capitalised(routeWord)}…` : WORKING_GENERIC
}
