import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { capitalised } from '../util/words.ts'
import { stripLeadingColonIntroducers } from './full-answer.ts'
import { sentencesOf } from './sentences.ts'
import { leadingSentences } from './spoken-line.ts'
import { wordCount, wordsOf } from './word-count.ts'

const SPOKEN_WORDS = { step: 14, ack: 10, question: 22 } as const

const MIN_CLAUSE_WORDS = 3
const PREP_LED = /^(?:in|on|at|for|with|from|by|to|of|after|before|under|inside|according|as|during)\b/i
/** "Once the page loads" says nothing without the clause that it belongs to. */
const DEPENDENT =
  /^(?:if|unless|until|when|once|while|since|because|although|though|whether|which|who|where)\b(?!.*, (?:(?:I|you|we|it|they|he|she|there)\b|(?:the|your|this|an?) (?!.*\b(?:and|or)\b)))/i
/** What follows is true only with its condition. */
const CONDITIONAL = /^(?:if|unless|until|when|once)\b/i
const JOINER = /^(?:and|but|so|because|which|while|then|or|since|although|where|when|with)$/
const DANGLING =
  /^(?:an?|the|and|but|or|so|to|of|in|on|at|for|with|from|by|as|that|which|is|are|was|were|my|your|its|their)$/

/** A sentence with no clean cut is said whole up to this length. */
const wholeLimit = (budget: number) => Math.ceil(budget * 1.5)
/** A number, a quoted text, or a capitalised word other than the first. */
const hasFact = (text: string) => /\d|["“]|\s(?!I\b)\p{Lu}/u.test(text)
const closed = (text: string) => `${trimEndChars(text, ' ,;:.!?…')}.`
const lettersOf = (word: string) => word.toLowerCase().replace(/[^a-z]/g, '')
const isQuestion = (sentence: string) => /\?["'”’)\]]*$/.test(sentence)

function fitsAsClause(text: string, budget: number): boolean {
  const count = wordCount(text)
  return count >= MIN_CLAUSE_WORDS && count <= budget && !PREP_LED.test(text) && !DEPENDENT.test(text)
}

export function firstClause(sentence: string, budget = Number.POSITIVE_INFINITY): string | undefined {
  const [clause = ''] = sentence.split(/; | [-–—] |, (?=(?:and|but|so|then|which)\b)/, 1)
  return fitsAsClause(clause, budget) ? closed(clause) : undefined
}

function commaClause(sentence: string, budget: number): string | undefined {
  let best: string | undefined
  for (const { index } of sentence.matchAll(/, /g)) {
    const clause = sentence.slice(0, index).trim()
    if (wordCount(clause) > budget) break
    if (fitsAsClause(clause, budget)) best = closed(clause)
  }
  return best
}

function factClause(sentence: string, budget: number): string | undefined {
  const breaks = [...sentence.matchAll(/[,;:] | [-–—] /g)]
  for (const [at, { 0: mark, index }] of breaks.entries()) {
    if (mark !== ', ') break
    for (const end of [breaks[at + 1]?.index, undefined]) {
      const text = sentence.slice(index + mark.length, end).replace(/^(?:and|but|so|yet|while) /i, '')
      if (hasFact(text) && fitsAsClause(text, budget)) return closed(capitalised(text))
    }
  }
  return undefined
}

function wordCut(sentence: string, budget: number): string {
  const words = wordsOf(sentence)
  const lowest = Math.max(MIN_CLAUSE_WORDS, Math.ceil(budget / 2))
  for (let at = Math.min(budget, words.length - 1); at >= lowest; at--) {
    const before = words.slice(0, at).join(' ')
    if (JOINER.test(lettersOf(words[at]!)) && (!hasFact(sentence) || hasFact(before))) return closed(before)
  }
  const kept = words.slice(0, budget)
  while (kept.length > MIN_CLAUSE_WORDS && DANGLING.test(lettersOf(kept.at(-1)!))) kept.pop()
  return closed(kept.join(' '))
}

/** The first sentence. A very short one, such as "Done.", takes the next along. */
function opening(sentences: string[]): string {
  return sentences.reduce((pick, sentence) => (wordCount(pick) <= 2 ? `${pick} ${sentence}` : pick))
}

/** Cuts a progress line, acknowledgement or question to its word budget. A question is never cut. */
export function spokenBudget(text: string, kind = 'step'): string {
  const line = oneLine(stripLeadingColonIntroducers(text).replace(/^[ \t]*(?:[-*•]|\d+[.)])[ \t]+/gm, ''))
  const budget = SPOKEN_WORDS[kind === 'ack' || kind === 'question' ? kind : 'step']
  if (wordCount(line) <= budget) return line

  const sentences = sentencesOf(line)
  const questions = sentences.filter(isQuestion)
  const pick = (kind === 'question' && questions.at(-1)) || opening(sentences)
  if (wordCount(pick) <= budget || isQuestion(pick)) return pick

  const clause = firstClause(pick, budget) ?? commaClause(pick, budget)
  const lacksFact = hasFact(pick) && !hasFact(clause ?? '') && !CONDITIONAL.test(pick)
  const withFact = lacksFact ? factClause(pick, budget) : undefined
  return withFact ?? clause ?? (wordCount(pick) <= wholeLimit(budget) ? pick : wordCut(pick, budget))
}

/** Cuts a text to `limit` characters at a sentence end, or else at a word with an ellipsis. */
export function clipAtSentence(text: string, limit: number): string {
  if (text.length <= limit) return text.trim()
  const whole = leadingSentences(sentencesOf(text), limit)
  if (whole) return whole
  const head = oneLine(text).slice(0, limit)
  const space = head.lastIndexOf(' ')
  return `${head.slice(0, space > 0 ? space : undefined).replace(/[,;:]$/, '')}…`
}
