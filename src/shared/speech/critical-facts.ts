/*
 * Finds the facts that a shortened line lost from its source and puts them back. `criticalFacts`
 * collects names, numbers, outcomes, negations, a leading yes or no and signs of doubt by pattern,
 * and `codesMissing` checks them against the spoken line. `preserveCritical` reads the source
 * facts once, then goes through the source sentences in order, appends those that carry a missing
 * fact, and checks the new line again after each one.
 */
import { normText } from '../util/norm-text.ts'
import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { splitSentences } from './sentences.ts'
import { wordCount } from './word-count.ts'

/** What a shortened line must still say. */
interface CriticalFacts {
  names: string[]
  numbers: string[]
  outcomes: string[]
  /** The facts that stand in a negated sentence. */
  negated: string[]
  /**
   * Set only if the text begins with such a word.
   */
  yesNo?: 'yes' | 'no'
  uncertain: boolean
}

const PRESERVE_BUDGET_WORDS = 30

const NOT_NAMES = new Set(
  `i i'm i'll i've i'd ok okay the this that these those there here it's its and but yes not you your am pm
  jarn`.split(/\s+/),
)
const QUOTED_RE = /"([^"]{2,60})"|“([^”]{2,60})”/g
const WORD_RE = /(?<![\p{L}\d])\p{L}[\p{L}\d'’&.+-]*/gu
const NUMBER_RE = /(?<![\p{L}\d])\d+(?:[.,:]\d+)*/gu
const OUTCOME_RE =
  /\b(?:passed|passing|failed|failing|succeeded|approved|rejected|denied|declined|blocked|merged|deployed|deleted|cancell?ed|expired|crashed|broken|fixed|missing|overdue|sent|saved)\b/gi
const NEGATION_RE = /\b(?:not|no|never|none|nothing|neither|nor|cannot|unable)\b|n['’]t\b/i
export const UNCERTAINTY_RE =
  /\b(?:might|maybe|perhaps|probably|possibly|(?:un)?likely|seems?|appears? to|unclear|unsure|unconfirmed|not (?:sure|certain)|I think|may (?:be|have|not)|(?:could|can)(?:n?['’]t| ?not) (?:confirm|verify|tell))\b/i

/** Whether the digits `raw` at `index` number a list item. */
function isEnumerator(text: string, index: number, raw: string): boolean {
  const n = Number(raw)
  if (!/^\d{1,2}$/.test(raw) || n > 20) return false
  if (!/^[.)]\s/.test(text.slice(index + raw.length, index + raw.length + 2))) return false
  // A neighbouring number must be marked the same way. In "1. open it, 2. close it", the 1 is
  // dropped because "2. " exists, but a lone "5. " still counts as a fact.
  return new RegExp(String.raw`(?:^|[\s:(])(?:${n + 1}|${Math.max(0, n - 1)})[.)]\s`).test(text)
}

function namesIn(sentence: string): string[] {
  const quoted = [...sentence.matchAll(QUOTED_RE)].map(([, straight, curly]) => straight ?? curly!)
  const words = (sentence.match(WORD_RE) ?? [])
    .map((word) => trimEndChars(word, `.'’&-`))
    .filter((word, at) => {
      if (NOT_NAMES.has(word.toLowerCase().replace('’', "'"))) return false
      // Mixed case or digits, as in "GitHub", mark a name even at the start of a sentence, where a
      // plain capital says nothing.
      if (/\p{Ll}\p{Lu}|\p{L}\d|\d\p{L}/u.test(word)) return true
      return at > 0 && /^\p{Lu}/u.test(word) && !/^\p{Lu}\p{Ll}?$/u.test(word)
    })
  return [...quoted, ...words]
}

function yesOrNo(text: string): CriticalFacts['yesNo'] {
  const [, yes, no] = /^(?:(yes|yeah|yep)|(no|nope))\b/.exec(normText(text)) ?? []
  return yes ? 'yes' : no ? 'no' : undefined
}

function criticalFacts(text: string): CriticalFacts {
  const flat = oneLine(text)
  let offset = 0
  const bySentence = splitSentences(flat).map((sentence) => {
    const start = offset
    // Counts one space between sentences, which turns a match's place in its sentence into its
    // place in `flat`, where `isEnumerator` looks for neighbours.
    offset += sentence.length + 1
    const names = namesIn(sentence)
    const numbers = [...sentence.matchAll(NUMBER_RE)]
      .filter((match) => !isEnumerator(flat, start + match.index, match[0]))
      .map(([number]) => number)
    const outcomes = (sentence.match(OUTCOME_RE) ?? []).map((word) => word.toLowerCase())
    // These facts also stay in their own lists, so both their absence and a lost "not" are
    // noticed.
    const negated = NEGATION_RE.test(sentence) ? [...names, ...numbers, ...outcomes] : []
    return { names, numbers, outcomes, negated }
  })
  const all = (kind: keyof (typeof bySentence)[number]) => [
    ...new Set(bySentence.flatMap((facts) => facts[kind])),
  ]
  return {
    names: all('names'),
    numbers: all('numbers'),
    outcomes: all('outcomes'),
    negated: all('negated'),
    yesNo: yesOrNo(flat),
    uncertain: UNCERTAINTY_RE.test(flat),
  }
}

/**
 * The added spaces let a token match at either end of the text, but not inside a longer word.
 */
const holdsToken = (text: string, token: string) => ` ${normText(text)} `.includes(` ${normText(token)} `)

function holdsNumber(text: string, number: string): boolean {
  // Whole numbers are compared without commas: "1,200" equals "1200", but 12 is not found in
  // "120".
  const digits = number.replaceAll(',', '')
  return (text.match(NUMBER_RE) ?? []).some((found) => found.replaceAll(',', '') === digits)
}

const holdsFact = (text: string, fact: string) =>
  /^[\d.,:]+$/.test(fact) ? holdsNumber(text, fact) : holdsToken(text, fact)

function codesMissing(facts: CriticalFacts, spoken: string): string[] {
  const absent = (code: string, list: string[]) =>
    list.filter((fact) => !holdsFact(spoken, fact)).map((fact) => `${code}:${fact}`)
  // A line such as "Mail and 3 more" leaves out names on purpose, so missing names are not
  // reported.
  const listShortened = /\band \d+ more\b|\band more[.!?]?$/i.test(spoken.trim())
  const sentences = splitSentences(spoken)
  const lostNegation = (fact: string) => {
    const carriers = sentences.filter((sentence) => holdsFact(sentence, fact))
    // A fact that the line lacks altogether is already reported by `absent`. Here it must be said,
    // but in no negated sentence.
    return carriers.length > 0 && !carriers.some((sentence) => NEGATION_RE.test(sentence))
  }
  const saysYes = /\b(?:yes|yeah|yep)\b/i.test(spoken)
  const saysNo = /\bnope\b/i.test(spoken) || NEGATION_RE.test(spoken)
  return [
    ...(listShortened ? [] : absent('name', facts.names)),
    ...absent('number', facts.numbers),
    ...absent('verdict', facts.outcomes),
    ...facts.negated.filter(lostNegation).map((fact) => `verdict:not ${fact}`),
    ...(facts.yesNo && !(facts.yesNo === 'yes' ? saysYes : saysNo) ? [`verdict:${facts.yesNo}`] : []),
    ...(facts.uncertain && !UNCERTAINTY_RE.test(spoken) ? ['uncertainty'] : []),
  ]
}

/** Returns a code for each fact of the source that the spoken line lost, such as "number:42" or "verdict:not sent". */
export function missingFacts(source: string, spoken: string): string[] {
  return codesMissing(criticalFacts(source), spoken)
}

function carries(sentence: string, code: string): boolean {
  if (code === 'uncertainty') return UNCERTAINTY_RE.test(sentence)
  // Either answer will do, since the code comes from the source's own first word.
  if (code === 'verdict:yes' || code === 'verdict:no') return yesOrNo(sentence) !== undefined
  return holdsFact(sentence, code.replace(/^\w+:(?:not )?/, ''))
}

function appendSentence(line: string, sentence: string): string {
  // Drops spoken sentences that the new one contains, such as the cut start "The trip takes" of
  // "The trip takes 3 hours."
  const others = splitSentences(line).filter((said) => !holdsToken(sentence, said))
  const kept = trimEndChars(others.join(' '), ' ,;:')
  if (!kept) return sentence
  return `${kept}${/[.!?]$/.test(kept) ? '' : '.'} ${sentence}`
}

/** Appends the source sentences that carry a lost fact, while they fit in the word budget. */
export function preserveCritical(
  source: string,
  spoken: string,
  budget = PRESERVE_BUDGET_WORDS,
): { line: string; missing: string[] } {
  const facts = criticalFacts(source)
  let line = spoken.trim()
  let missing = codesMissing(facts, line)
  const startCount = wordCount(line)
  for (const sentence of splitSentences(source)) {
    if (missing.length === 0) break
    if (holdsToken(line, sentence) || !missing.some((code) => carries(sentence, code))) continue
    // The budget limits the words added to the original line, not its full length. An empty line
    // takes its first sentence at any length, and the first sentence that does not fit ends the
    // search.
    if (line && wordCount(line) + wordCount(sentence) - startCount > budget) break
    line = appendSentence(line, sentence)
    missing = codesMissing(facts, line)
  }
  return { line, missing }
}
