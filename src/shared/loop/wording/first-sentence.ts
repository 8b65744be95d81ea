import { stripLeadingColonIntroducers } from '../../speech/full-answer.ts'
import { stripEmphasis } from '../../speech/markdown.ts'
import { firstClause } from '../../speech/spoken-budget.ts'
import { oneLine } from '../../util/one-line.ts'

const SENTENCE_MAX = 200

const BLOCK_END = /\n\s*\n|\n\s*(?:[-*•]|\d+[.)])\s/
const LIST_MARKER = /^(?:#{1,6}|[-*•]|\d+[.)])\s+/
/** A stop within the first characters ends only an interjection such as "Sure." */
const SENTENCE = /^.{11,}?(?<!\b(?:e\.g|i\.e|etc|vs|mrs?|ms|dr|st|no))[.!?](?= |$)/i

const isProse = (text: string): boolean => text !== '' && !text.includes('{{') && !/^(?:```|\|)/.test(text)

/** The first sentence of the first paragraph or list item; empty for code, a table or a template. */
export function firstSentence(text: string): string {
  const body = stripLeadingColonIntroducers(text)
  // An opening fence counts as an empty line there, so it is dropped together with its introducer.
  const opensWithCode = text.slice(0, text.lastIndexOf(body)).includes('```')
  if (opensWithCode || !isProse(text.trim()) || !isProse(body)) return ''
  const block = oneLine(stripEmphasis(body.split(BLOCK_END, 1)[0]!.replace(LIST_MARKER, '')))
  const sentence = SENTENCE.exec(block)?.[0] ?? block
  if (sentence.length <= SENTENCE_MAX) return sentence
  return firstClause(sentence, Number.POSITIVE_INFINITY) ?? sentence
}
