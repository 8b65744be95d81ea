/** What the user's yes to a whole step covers of the commits in it. */
import type { StepFacts } from '../act-request.ts'
import { commitClass } from '../facts/effects.ts'
import type { GateEffect } from '../facts/vocabulary.ts'

const wordsIn = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/\p{L}{3,}|\p{N}+/gu) ?? []

/** "Notes" and "note" are the same word. */
const isSameWord = (one: string, other: string) =>
  one === other || (one.length >= 4 && other.length >= 4 && (one.startsWith(other) || other.startsWith(one)))

/** Whether the question that the user approved names the item, as "delete the notes 1, 2 and 3" names "Note 2". */
function isNamedIn(approved: string, item: string): boolean {
  const [said, words] = [wordsIn(approved), wordsIn(item)]
  const isSaid = (word: string) => said.some((each) => isSameWord(each, word))
  const numbers = words.filter((word) => /^\p{N}/u.test(word))
  const others = words.filter((word) => !numbers.includes(word))
  return words.length > 0 && numbers.every(isSaid) && (others.length === 0 || others.some(isSaid))
}

/**
 * The yes covers one commit of the step's own kind, as many deletions as its question said, and each deletion of an item
 * that it named. It never covers a payment: the user sees what is paid for only at the press itself.
 */
export function stepYesCovers(
  { confirmed, plan_effect, approved_text = '', count = 1, commits }: StepFacts & { commits: number },
  effect: GateEffect,
  item = '',
): boolean {
  if (!confirmed || !plan_effect || effect === 'money') return false
  if (commitClass(plan_effect) !== commitClass(effect)) return false
  return commits === 0 || (effect === 'delete' && (commits < count || isNamedIn(approved_text, item)))
}
