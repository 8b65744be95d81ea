import { urlDecoded } from '../../../shared/util/url-decoded.ts'
import { manyLettersOf } from './letters.ts'
import { domainOf } from './places.ts'
import type { Traced } from './sources.ts'

const WORD = /[\p{L}\p{N}]+/gu

/** What an address tells the site that it belongs to: everything but the site's own name. */
export function carriedBy(url: URL): string {
  const folders = url.hostname.slice(0, -domainOf(url).length)
  return `${folders.replace(/^www\./, '')} ${urlDecoded(url.pathname)} ${urlDecoded(url.search)} ${urlDecoded(url.hash)}`
}

/** Whether much of a text was neither read nor said. It may then be a summary of what was read. */
export function isOwnWording({ letters: { codes, offsets, text }, copies }: Traced, said: string): boolean {
  const isKnown = new Uint8Array(codes.length)
  for (const { from, to } of copies) isKnown.fill(1, from, to)
  const saidWords = new Set(said.toLowerCase().match(WORD))
  const isSaid = new Uint8Array(text.length)
  for (const { 0: word, index } of text.toLowerCase().matchAll(WORD))
    if (saidWords.has(word)) isSaid.fill(1, index, index + word.length)
  return codes.filter((_, at) => !isKnown[at] && !isSaid[offsets[at]!]).length >= manyLettersOf(text)
}
