/*
 * Finds pictures for cards in the texts of web results. Each text is read line by line: an address
 * line or a numbered line sets the current page, and a marker below or on it is filed under that
 * page's keys. Images are filed by page and favicons by host, and a card is looked up with the
 * same key functions, so both sides must keep building keys alike.
 */
import { secureAddress } from '../../../../shared/answers/addresses.ts'
import type { ResultCard } from '../../../../shared/answers/records.ts'
import { ADDRESS_REST } from '../../../../shared/util/address-pattern.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { cleanMatchedUrl } from './matched-url.ts'

const ADDRESS_LINE = /^\s*URL:\s*(https?:\/\/\S+)/i
const NUMBERED_LINE = /^\s*\[\d+\]\s/
const ADDRESS_IN_PARENTHESES = new RegExp(String.raw`\((https?://${ADDRESS_REST})\)`, 'i')
const IMAGE_MARKER = /\[image:\s*(https?:\/\/[^\s\]]+)\]/i
const FAVICON_MARKER = /\[favicon:\s*(https?:\/\/[^\s\]]+)\]/i

/** From the most exact key to the loosest. */
function pageKeys(page: string): string[] {
  // A path `/a/` with the query `?q=1` gives the whole address, then the host with `/a?q=1`, then
  // the host with `/a`. A page that cannot be parsed is its own single key.
  const url = URL.parse(page)
  if (!url) return [page]
  const hostAndPath = siteHost(page) + trimEndChars(url.pathname, '/')
  return [page, hostAndPath + url.search, hostAndPath]
}

/** Maps each result's keys to the first picture that the web result texts give for it. */
function markedPictures(texts: readonly string[], marker: RegExp, keysOf: (page: string) => string[]) {
  const pictures = new Map<string, string>()
  for (const text of texts.filter((each) => marker.test(each))) {
    let page = ''
    for (const line of text.split(/\r?\n/)) {
      const [, address] = ADDRESS_LINE.exec(line) ?? []
      if (address) {
        page = address
        continue
      }
      // A numbered line starts another result. Without an address it clears the page, or the
      // picture would go to the result before.
      if (NUMBERED_LINE.test(line)) page = ADDRESS_IN_PARENTHESES.exec(line)?.[1] ?? ''
      const picture = page && secureAddress(cleanMatchedUrl(marker.exec(line)?.[1] ?? ''))
      if (!picture) continue
      // The first picture stays, also under the loosest key, which pages that differ only in their
      // query share.
      for (const key of keysOf(cleanMatchedUrl(page)))
        if (key && !pictures.has(key)) pictures.set(key, picture)
    }
  }
  return pictures
}

const extractImagesByUrl = (texts: readonly string[]) => markedPictures(texts, IMAGE_MARKER, pageKeys)

const extractFaviconsByHost = (texts: readonly string[]) =>
  markedPictures(texts, FAVICON_MARKER, (page) => [siteHost(page)])

/** Gives each card without a picture its page's image, or else its site's favicon. */
export function backfillCardImages(cards: readonly ResultCard[], texts: readonly string[]): ResultCard[] {
  const images = extractImagesByUrl(texts)
  const favicons = extractFaviconsByHost(texts)
  return cards.map((card) => {
    if (card.imageUrl) return card
    const image = pageKeys(card.url)
      .map((key) => images.get(key))
      .find(Boolean)
    const imageUrl = image ?? favicons.get(siteHost(card.url))
    return imageUrl ? { ...card, imageUrl } : card
  })
}
