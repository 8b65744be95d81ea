import type { PageLink } from '../../../../shared/page-text/link-lines.ts'
import { scoreLink } from '../../../../shared/page-text/llms-index.ts'
import type { DocsSubject } from '../../for-ask/tools/knowledge-tool.ts'

const SUBJECTS = ['shortcuts', 'urlScheme', 'cli', 'scripting'] as const satisfies DocsSubject[]
const BASICS = /\b(?:basics|get(?:ting)?[ -]started|overview|introduction|quick ?start|user guide|how to)\b/i
const NOT_DOCS =
  /\b(?:log ?in|sign ?(?:in|up)|pricing|buy|cart|careers?|legal|privacy|terms|cookies?|community|forums?|blog|news|press|status|contact|release notes|changelog)\b/i
const NOT_A_PAGE = /\.(?:png|jpe?g|gif|svg|pdf|zip|dmg|exe|pkg|mp4|css|js|xml|json)$/i

/** So many pages answer the question. The others are read for later questions, which will be about something else. */
const ABOUT_QUESTION_MAX = 25

/** The first folder of an address; "host/" for a page that is in none. */
function sectionOf(address: string): string {
  const { host, pathname } = URL.parse(address) ?? {}
  const folders = pathname?.split('/').slice(1, -1) ?? []
  return `${host}/${folders[0] ?? ''}`
}

/** Collects the links of the pages read so far and offers the most useful one next. */
export function createLinkChoice(startPages: readonly string[], keywords: readonly string[]) {
  // One host may hold the documentation of many products.
  const sections = new Set(startPages.map(sectionOf))
  const isInSections = (address: string) =>
    sections.has(sectionOf(address)) || sections.has(`${URL.parse(address)?.host}/`)
  const seen = new Set(startPages)
  /** In the order in which the pages list them. */
  const waiting: { url: string; title: string; forQuestion: number; forAnyone: number }[] = []
  let taken = 0

  function scoreOf(title: string, url: string, words: readonly string[]): number {
    const link = { title, note: '', url, section: '' }
    const bySubject = SUBJECTS.map((subject) => scoreLink(link, subject, words))
    return Math.max(...bySubject) + (BASICS.test(`${title} ${url}`) ? 4 : 0)
  }

  return {
    add(links: readonly PageLink[]): void {
      for (const { label: title, url: address } of links) {
        const [url = ''] = address.replace(/^http:/, 'https:').split('#')
        const { pathname = '' } = URL.parse(url) ?? {}
        if (seen.has(url) || !isInSections(url) || NOT_A_PAGE.test(pathname)) continue
        seen.add(url)
        if (NOT_DOCS.test(`${title} ${pathname.replace(/[-_/]/g, ' ')}`)) continue
        const forAnyone = scoreOf(title, url, [])
        waiting.push({ url, title, forAnyone, forQuestion: scoreOf(title, url, keywords) })
      }
    },
    /** Takes the best link out of the list. */
    next(): { url: string; title: string } | undefined {
      const score = taken++ < ABOUT_QUESTION_MAX ? 'forQuestion' : 'forAnyone'
      let best = 0
      waiting.forEach((link, at) => {
        if (link[score] > waiting[best]![score]) best = at
      })
      return waiting.splice(best, 1)[0]
    },
  }
}
