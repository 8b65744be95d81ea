import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { splitSpokenSentences } from './sentences.ts'
import { wordCount } from './word-count.ts'

const READ_ALOUD_MAX_CHARS = 320
const READ_ALOUD_QUESTION_MAX_CHARS = 160
const LIST_SPOKEN_MAX = 4
const LIST_ITEM_MAX_WORDS = 4

const withoutOpeningWord = (item: string) =>
  item.replace(/^(?:and|or|from|by|to|with|including|like)\s+/i, '')
const isVague = (item: string) => /^(?:others?|more|many more|several others)$/i.test(item)
const isName = (item: string) =>
  /^["“(]?[\p{Lu}\d]/u.test(item) && wordCount(item) <= LIST_ITEM_MAX_WORDS && !/[$£€%]/.test(item)

/** Shortens a long list of names to its first `keep` items and a count. Other sentences come back unchanged. */
export function shortenSpokenList(sentence: string, keep = 3): string {
  const trimmed = sentence.trim()
  const ending = /[.!?…]$/.exec(trimmed)?.[0] ?? ''
  const [lead, ...parts] = trimmed.slice(0, trimmed.length - ending.length).split(/,\s+/)
  if (parts.length < 2) return sentence
  const items = parts
    .flatMap((part) => part.split(/\sand\s/))
    .map((item) => item.trim())
    .filter(Boolean)
  const vague = isVague(withoutOpeningWord(items.at(-1) ?? ''))
  const named = vague ? items.slice(0, -1) : items
  if (named.length <= Math.max(LIST_SPOKEN_MAX, keep)) return sentence
  if (!named.map(withoutOpeningWord).every(isName)) return sentence
  const kept = items.slice(0, keep).map((item, at) => (at === 0 ? item : item.replace(/^(?:and|or) /i, '')))
  return `${lead}, ${kept.join(', ')} and ${vague ? '' : `${named.length - keep} `}more${ending || '.'}`
}

/** Cuts a sentence at a clause or word boundary and closes it. */
function cutLongSentence(sentence: string, cap: number): string {
  const head = sentence.slice(0, cap + 1)
  const clause = Math.max(...[', ', ': ', ' and ', ' but '].map((point) => head.lastIndexOf(point)))
  const at = clause >= 0.4 * cap ? clause : head.lastIndexOf(' ')
  const cut = trimEndChars(head.slice(0, at > 0 ? at : cap), ' ,:;—–-').trim()
  return /[.!?…]$/.test(cut) ? cut : `${cut}.`
}

/** Returns the leading sentences that together fit in `maxChars`, joined by spaces. */
export function leadingSentences(sentences: readonly string[], maxChars: number): string {
  let lead = ''
  for (const sentence of sentences) {
    const longer = lead ? `${lead} ${sentence}` : sentence
    if (longer.length > maxChars) break
    lead = longer
  }
  return lead
}

/** Cuts a line to the cap. A closing question is kept whole and does not count against the cap. */
export function capSpokenLine(text: string, cap = READ_ALOUD_MAX_CHARS): string {
  const flat = oneLine(text)
  if (flat.length <= cap) return flat
  const body = splitSpokenSentences(flat)
  let tail = ''
  if (body.length >= 2 && flat.endsWith('?')) {
    tail = body.pop()!
    while (body.length > 1 && `${body.at(-1)} ${tail}`.length <= READ_ALOUD_QUESTION_MAX_CHARS)
      tail = `${body.pop()} ${tail}`
  }
  const lead = leadingSentences(body, cap) || cutLongSentence(body[0]!, cap)
  return tail ? `${lead} ${tail}` : lead
}
