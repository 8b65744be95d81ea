/*
 * Finds links in plain text and gives each a title, from the Markdown label or from the words
 * around a bare address.
 */
import { secureAddress } from '../../../shared/answers/addresses.ts'
import type { ResultItem } from '../../../shared/connectors/result-card.ts'
import { trimEndChars, trimStartChars } from '../../../shared/util/trim-chars.ts'
import { cleanText, MAX_TITLE_CHARS } from './clean-text.ts'

const MAX_LINES = 200
const MARKDOWN_LINK = /\[([^\]\n]{1,200})\]\((https:\/\/[^\s)]{1,2000})\)/g
const BARE_LINK = /https:\/\/[^\s<>"')\]]{1,2000}/

/** The links of a text: those in Markdown, or else the first one of each line. */
export function linksInText(text: string): ResultItem[] {
  const marked = Array.from(text.matchAll(MARKDOWN_LINK), ([, title, address]) => ({
    title: cleanText(title, MAX_TITLE_CHARS),
    url: secureAddress(address),
  })).filter(({ title, url }) => title && url)
  if (marked.length > 0) return marked
  return text.split('\n', MAX_LINES).flatMap((line) => {
    const found = BARE_LINK.exec(line)?.[0] ?? ''
    // Punctuation that ends a sentence is matched as part of the address, so it is cut off before
    // the check.
    const url = secureAddress(trimEndChars(found, '.,;:!?'))
    if (!url) return []
    const words = trimEndChars(trimStartChars(line.replace(found, ''), ' -*•#:>|'), ' :|(*')
    return { title: cleanText(words, MAX_TITLE_CHARS) || new URL(url).hostname, url }
  })
}
