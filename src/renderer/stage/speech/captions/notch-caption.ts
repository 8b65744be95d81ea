import { oneLine } from '../../../../shared/util/one-line.ts'
import { clausesOf, sentencesOf } from './split-text.ts'

const NOTCH_MAX_WORDS = 9

const countWords = (text: string) => text.split(' ').length

/** Returns as many of the first parts as fit, joined. */
function takeWithin(parts: string[], maxWords: number): string {
  let taken = ''
  for (const part of parts) {
    const joined = taken ? `${taken} ${part}` : part
    if (countWords(joined) > maxWords) break
    taken = joined
  }
  return taken
}

/** Shortens a caption for the notch to whole sentences, or else to whole clauses. */
export function notchCaption(caption: string, maxWords = NOTCH_MAX_WORDS): string {
  const text = oneLine(caption)
  if (countWords(text) <= maxWords) return text
  const sentences = sentencesOf(text)
  return (
    takeWithin(sentences, maxWords) ||
    takeWithin(clausesOf(sentences[0] ?? ''), maxWords).replace(/[,;:]$/, '') ||
    text
  )
}
