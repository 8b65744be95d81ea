import { linkLines, type PageLink } from '../../shared/page-text/link-lines.ts'
import { replaceElements, visibleHtml } from '../../shared/page-text/markup.ts'
import { pageLinks } from '../../shared/page-text/page-links.ts'
import { textOf } from '../../shared/page-text/plain-text.ts'
import { readCapped } from '../../shared/page-text/read-capped.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'

const TIME_LIMIT_MS = 10_000
const HOPS_MAX = 4
const PAGE_MAX_BYTES = 1024 * 1024
const TEXT_MAX = 20_000
const ACCEPT = 'text/html,text/plain;q=0.9,application/json;q=0.8'
const VERBATIM_TYPE = /application\/(?:[\w.-]+\+)?json|text\/(?:plain|markdown|csv)/
const HTML_TYPE = /^$|text\/html|application\/xhtml/

const PROGRAM = /<script\b(?![^<>]*\btype\s*=\s*["']?application\/(?:ld\+)?json)[^<>]*>/i
/** A page with programs and less text than this probably shows more in a browser. */
const LITTLE_TEXT = 1500
const SCRIPTED_NOTE =
  '(This page runs scripts in a browser, so some of its content may be missing here. If it lacks what you need, open it and look.)'

/** Keeps the cells of a table apart, and a struck price apart from the valid one. */
const withMarks = (html: string) =>
  html
    .replace(/<\/t[dh]\s*>\s*(?=<t[dh][\s>])/gi, ' | ')
    .replace(/<\/?(?:del|s|strike)(?=[\s>])[^<>]*>/gi, '~~')

/** The links of the content first, because the list is cut. */
function* linksInOrder(content: string, html: string, address: string): Generator<PageLink> {
  yield* pageLinks(content, address)
  yield* pageLinks(html, address)
}

/** Some pages put everything into a "nav". */
const HOLDS_CONTENT = /<(?:main|article)[\s>]/i

/** The text comes last, because a reader may cut a long one. */
function describePage(html: string, address: string): string {
  const content = replaceElements(visibleHtml(html), 'nav', ({ inner }) =>
    HOLDS_CONTENT.test(inner) ? inner : ' ',
  )
  const text = textOf(withMarks(content)) || textOf(html)
  if (!text) return ''
  const links = linkLines(linksInOrder(content, html, address), { labelMax: 80, maxChars: 2500 })
  const head = [
    text.length < LITTLE_TEXT && PROGRAM.test(html) && SCRIPTED_NOTE,
    links.length > 0 && `Links:\n${links.join('\n')}`,
  ].filter(Boolean)
  return head.length > 0 ? [...head, `Text:\n${text}`].join('\n\n') : text
}

async function bodyText(response: Response, address: string): Promise<string | null> {
  const type = response.headers.get('content-type')?.toLowerCase() ?? ''
  if (!response.ok || !(VERBATIM_TYPE.test(type) || HTML_TYPE.test(type))) {
    await response.body?.cancel()
    return null
  }
  const body = await readCapped(response, PAGE_MAX_BYTES)
  const text = cutCharsSafe(VERBATIM_TYPE.test(type) ? body : describePage(body, address), TEXT_MAX)
  return text.trim() ? text : null
}

/** Reads one public page without a browser; null for every failure. Pass a `guardedFetch`, which checks each hop. */
export async function fetchPageText(
  url: string,
  stop: AbortSignal,
  guarded: typeof fetch,
): Promise<string | null> {
  const signal = AbortSignal.any([stop, AbortSignal.timeout(TIME_LIMIT_MS)])
  try {
    let address = url
    for (let hop = 0; hop <= HOPS_MAX; hop++) {
      const response = await guarded(address, { redirect: 'manual', headers: { accept: ACCEPT }, signal })
      if (response.status < 300 || response.status > 399) return await bodyText(response, address)
      await response.body?.cancel()
      const location = response.headers.get('location')
      if (!location) return null
      address = new URL(location, address).href
    }
    return null
  } catch {
    return null
  }
}
