import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import { isCommonWord, sentenceCase } from '../words.ts'
import { editDistance } from './sounds.ts'

const TYPED_LEAD_RE = /^(\s*(?:(?:please|pls|(?:can|could|would) you)\s+)*)([a-z]+)(?=\s)/i
const TYPED_VERBS =
  'open close launch switch search show find create write explain summarize translate'.split(' ')
/** Words that are one edit from a verb and may begin an ask. */
const REAL_WORDS = new Set(
  'cloze closet crate cerate fiend fid fin lunch opens sow sear shown writ wrote'.split(' '),
)

function isTypoOf(word: string, verb: string): boolean {
  if (word[0] !== verb[0] || editDistance(word, verb, 1) > 1) return false
  if (word.length === verb.length) return [...word].sort().join() === [...verb].sort().join()
  return !(word.startsWith(verb) && /[dsr]$/.test(word))
}

/** Mends the first verb of a typed ask when two letters are swapped, or one is missing or extra. */
export function fixTypedTypos(text: string): string {
  const [start = '', lead, typed = ''] = TYPED_LEAD_RE.exec(text) ?? []
  const word = typed.toLowerCase()
  if (word.length < 3 || REAL_WORDS.has(word) || isCommonWord(word) || hasVerbHead(word)) return text
  const [verb, another] = TYPED_VERBS.filter((each) => isTypoOf(word, each))
  if (!verb || another || verb === word) return text
  return lead + (/^[A-Z]/.test(typed) ? sentenceCase(verb) : verb) + text.slice(start.length)
}
