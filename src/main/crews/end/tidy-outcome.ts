import { sentencesOf } from '../../../shared/speech/sentences.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

export const CREW_OUTCOME_MAX = 1200
const BULLET_RE = /^[-*•]\s+/
const CUT_MARK = '...'

/** The same for two sentences that differ only in case, spaces and marks, in any script. */
const keyOf = (sentence: string): string =>
  sentence
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

function startWithin(sentences: readonly string[]): string {
  let text = ''
  for (const sentence of sentences) {
    const longer = text ? `${text} ${sentence}` : sentence
    if (longer.length > CREW_OUTCOME_MAX) break
    text = longer
  }
  return text || cutCharsSafe(sentences[0]!, CREW_OUTCOME_MAX - CUT_MARK.length).trimEnd() + CUT_MARK
}

/** One thought in each line, no sentence twice, and no more than fits the card. */
export function tidyCrewOutcome(text: string): string {
  const seen = new Set<string>()
  const isNew = (sentence: string): boolean => {
    const key = keyOf(sentence)
    if (!key || seen.has(key)) return false
    seen.add(key)
    return true
  }
  const lines = text
    .split(/[\r\n]+/)
    .map((line) => sentencesOf(line.trim().replace(BULLET_RE, '')).filter(isNew))
    .filter((sentences) => sentences.length > 0)

  let outcome = ''
  for (const sentences of lines) {
    const longer = [outcome, sentences.join(' ')].filter(Boolean).join('\n')
    if (longer.length > CREW_OUTCOME_MAX) return outcome || startWithin(sentences)
    outcome = longer
  }
  return outcome
}
