import type { VocabPair } from '../../../../shared/memory/item.ts'
import { tokensOf } from '../words.ts'

const YES_RE = /^(?:yes|yeah|yep|yup|sure|ok|okay|please|correct|right|remember|go ahead|do it)\b/
const NO_RE = /^(?:no|nope|nah|dont|do not|never|skip|forget it|not now|leave it)\b/
const NEGATION_RE = /\b(?:no|nope|nah|not|dont|never|skip|forget|leave)\b/

/** The words of a reply that only answers. Any other word may be part of a new ask. */
const ANSWER_WORDS = new Set(
  `a absolutely actually ahead all be bother but correct course definitely do dont exactly fine for forget go good great
  i idea is it its jarn just leave like mind much nah need never no nope not now of ok okay on one perfect please rather
  really remember right save skip sounds sure thank thanks that thats thing this time want way worries worry would wrong
  yeah yep yes you yup`.split(/\s+/),
)

export const vocabQuestionText = ({ heard, meant }: VocabPair): string =>
  `Should I remember that '${heard}' means ${meant}?`

/** Returns null for a reply that is an ask of its own, also when it begins with "please" or "no". */
export function vocabAnswerOf(reply: string): 'yes' | 'no' | null {
  const words = tokensOf(reply.toLowerCase().replace(/['’]/g, ''))
  const text = words.join(' ')
  if (!(YES_RE.test(text) || NO_RE.test(text)) || !words.every((word) => ANSWER_WORDS.has(word))) return null
  return NEGATION_RE.test(text) ? 'no' : 'yes'
}
