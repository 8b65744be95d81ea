import { singularStem } from '../../../shared/ranking/words.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { Refusal } from '../../program/commands/command.ts'

/** An op on the user's own data: its input is the request of a tool, and what it returns belongs into the reply. */
export type Op = (input: JsonObject) => Promise<object>

/** The words of a search. */
export function searchWords(query: unknown): string[] {
  const words = normText(String(query ?? ''))
    .split(' ')
    .filter(Boolean)
  if (words.length === 0) throw new Refusal('bad_input', { detail: 'it needs words to look for' })
  return words
}

/** Each word of a search, followed by its singular if it has one: notes about gifts may only say "gift". */
export const searchTerms = (query: unknown): string[][] =>
  searchWords(query).map((word) => [word, singularStem(word) ?? []].flat())
