/*
 * Searches sections for addresses on the given origins and keeps those that look like pages of the
 * app itself. Addresses are brought to one form first, so different spellings of a page count
 * once.
 */
import type { DocSection } from '../../../../shared/page-text/sections.ts'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { sentenceAround } from './prose.ts'

interface WebRouteMention {
  url: string
  section: string
  context: string
}

const FILE = /\.(?:png|jpe?g|gif|svg|css|js|md|txt|xml|json|zip|dmg|sh|ps1|exe|pkg|msi)$/i
const TRACKING = /[?&](?:utm|ref)_/
const NOT_A_PLACE =
  /^\/(?:(?:api|cdn-cgi|static|assets|_next)\/|docs|help|hc|articles|blog|changelog|pricing|legal|terms|privacy|careers|about|login|signup|download|llms)/i

function isPlace(path: string): boolean {
  // The file ending is tested without the query, so "/logo.png?v=2" is still seen as a file.
  const [place = ''] = path.split('?')
  return path.length > 1 && !FILE.test(place) && !TRACKING.test(path) && !NOT_A_PLACE.test(path)
}

/** Finds the addresses of a web app's own pages, such as "app.example.com/inbox". */
export function extractWebRoutes(
  sections: readonly DocSection[],
  { origins = [], docsHosts = [] }: { origins?: readonly string[]; docsHosts?: readonly string[] } = {},
): WebRouteMention[] {
  // An empty list would leave an empty group in the pattern, and then any slash would match.
  if (origins.length === 0) return []
  const route = new RegExp(
    String.raw`(?:https?:\/\/)?(?:www\.)?(${origins.map(escapeRegExp).join('|')})(\/(?:[\w./{}<>:%~=?&[\]-]*[\w}>\]/])?)`,
    'g',
  )
  const found = new Map<string, WebRouteMention>()
  for (const { heading, body } of sections) {
    for (const { 1: host = '', 2: written = '', index } of body.matchAll(route)) {
      // Refuses a match inside a longer host, as in "my.app.example.com" for "app.example.com".
      const isPartOfName = /[a-z\d.-]$/i.test(body.slice(Math.max(0, index - 1), index))
      if (isPartOfName || docsHosts.includes(host)) continue
      // A closing bracket without an opening one belongs to the text around: "/inbox]" becomes
      // "/inbox".
      const path = written.endsWith(']') && !written.includes('[') ? trimEndChars(written, ']') : written
      const url = `https://${host}${path}`
      if (found.has(url) || !isPlace(path)) continue
      found.set(url, { url, section: heading, context: sentenceAround(body, index) })
    }
  }
  return [...found.values()]
}
