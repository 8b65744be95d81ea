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
