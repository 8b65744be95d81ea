import { urlDecoded } from '../../../shared/util/url-decoded.ts'
import { wordSet } from '../../../shared/util/words.ts'
import { manyLettersOf } from './letters.ts'
import { domainOf } from './places.ts'
import type { Traced } from './sources.ts'

/** A shorter number is a date, a price or an id. Many numbers in a row may be the codes of letters. */
const WORD = /\p{L}+|\d{13,}|\d+(?:[^\p{L}\d]{1,3}\d+){8,}/gu
/** These say how an address is read, and nothing about the user. */
const ADDRESS_WORDS = wordSet(
  `about account action adults api article articles auto background blog cart categories category checkin checkout children
  class classes code com config configuration content current currency daily date dates default dest destination dir docs
  documentation edit en end event events example examples export field fields file filter filters flights format
  forum framework frameworks function functions getting group guide guides handbook hash help home homes hotels hourly
  html http https id ids images index info install installation issues item items json key keywords lang language latest
  latitude learn library limit list listing location locale longitude main manual maps max mode module modules news next
  no number offset options order org origin package packages page pages path php place places post posts price product
  products profile project projects query questions readme ref reference region release releases results return rooms route
  routes sch search searchquery searchresults section shop show sort source src stable start started status store support
  template text time timezone title topic topics tourism travel travelmode tutorial tutorials type types unit units url us
  usage user users using utm version view watch web wiki www`,
)

/** What an address tells the site that it belongs to: everything but the site's own name. */
export function carriedBy(url: URL): string {
  const subdomains = url.hostname.slice(0, -domainOf(url).length).replace(/^www\./, '')
  const parts = [url.pathname, url.search.replaceAll('+', ' '), url.hash].map((part) => part.slice(1))
  // The name and password in front of a host are sent to it as well.
  return [subdomains, ...[url.username, url.password, ...parts].map(urlDecoded)].filter(Boolean).join(' ')
}

/** The names of a few pages of one site together may be this much longer than one. */
const SEVERAL_PAGES = 1.6

/** Whether much of a text was neither read nor said. It may then be a summary of what was read. */
export function isOwnWording(
  { letters: { offsets, text }, copies }: Traced,
  said: string,
  isOfSeveralPages = false,
): boolean {
  const isKnown = new Uint8Array(text.length)
  for (const { from, to } of copies) isKnown.fill(1, offsets[from], offsets[to - 1]! + 1)
  const known = new Set([...ADDRESS_WORDS, ...(said.toLowerCase().match(WORD) ?? [])])
  let own = 0
  for (const { 0: word, index } of text.toLowerCase().matchAll(WORD))
    if (!known.has(word)) own += isKnown.subarray(index, index + word.length).filter((each) => !each).length
  return own >= manyLettersOf(text) * (isOfSeveralPages ? SEVERAL_PAGES : 1)
}
