/*
 * Repairs domains that a transcript spells in words, such as "example dot com", with the model's
 * ask as the only source of correct spellings. The model's domains are collected first, then spans
 * of the user's tokens are joined and replaced when they equal one of them. Because tokens keep
 * their offsets, the text around a span, including quotes and commas, stays as it was.
 */
import { wordsOf } from '../../../../../shared/speech/word-count.ts'
import { trimEndChars, trimStartChars } from '../../../../../shared/util/trim-chars.ts'

const SPOKEN_TLD_RE =
  /^(?:com|org|net|io|ai|dev|app|co|edu|gov|me|tv|so|sh|fm|gg|ly|xyz|info|us|uk|de|fr|ca|eu)$/
const HOST_RE = /^(?:https?:\/\/)?(?:www\.)?((?:[a-z\d-]+\.)+([a-z]+))(?:\/\S*)?$/
const OPENING = `"'“‘(<[`
const CLOSING = `"'”’)>],.!?;:`
const MAX_SPAN_TOKENS = 6

interface Token {
  word: string
  start: number
  end: number
}

interface DomainSwap {
  said: string
  domain: string
}

function domainsIn(text: string): string[] {
  return wordsOf(text).flatMap((token) => {
    const bare = trimEndChars(trimStartChars(token, OPENING), CLOSING).toLowerCase()
    const [, host, lastLabel = ''] = HOST_RE.exec(bare) ?? []
    return host && SPOKEN_TLD_RE.test(lastLabel) ? [host] : []
  })
}

function tokensOf(text: string): Token[] {
  return [...text.matchAll(/\S+/g)].map(({ 0: run, index }) => {
    const opened = trimStartChars(run, OPENING)
    const word = trimEndChars(opened, CLOSING)
    const start = index + run.length - opened.length
    return { word: word.toLowerCase(), start, end: start + word.length }
  })
}

/** A transcript often has "that com" for "dot com". */
function spelled(span: readonly Token[]): string {
  const endsInTld = SPOKEN_TLD_RE.test(span.at(-1)!.word)
  return span
    .map(({ word }, at) =>
      word === 'dot' || (word === 'that' && endsInTld && at === span.length - 2) ? '.' : word,
    )
    .join('')
}

/** Replaces each domain that the user spelled out in words with the form in which the model wrote it. */
export function spokenDomainFromModel(ask: string, modelAsk: string): { ask: string; swaps: DomainSwap[] } {
  const domains = domainsIn(modelAsk)
  const swaps: DomainSwap[] = []
  if (domains.length === 0) return { ask, swaps }

  const tokens = tokensOf(ask)
  let result = ask
  // Working from the end keeps the offsets of earlier tokens valid although a replacement can
  // change the length of the result.
  for (let last = tokens.length - 1; last >= 1; last--) {
    for (let first = Math.max(0, last - MAX_SPAN_TOKENS + 1); first < last; first++) {
      const span = tokens.slice(first, last + 1)
      const domain = spelled(span)
      // A token of bare punctuation has an empty word and would vanish in the join, so a span that
      // holds one is refused.
      if (span.some(({ word }) => !word) || !domains.includes(domain)) continue
      const [{ start }, { end }] = [tokens[first]!, tokens[last]!]
      swaps.unshift({ said: ask.slice(start, end), domain })
      result = result.slice(0, start) + domain + result.slice(end)
      // This ends the inner loop and moves the outer one to the left of the span, so no token is
      // replaced twice.
      last = first
    }
  }
  return { ask: result, swaps }
}
