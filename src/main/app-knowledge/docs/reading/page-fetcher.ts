import { htmlToText } from '../../../../shared/page-text/html-to-text.ts'
import type { PageLink } from '../../../../shared/page-text/link-lines.ts'
import { parseLlmsTxt } from '../../../../shared/page-text/llms-index.ts'
import { normalizeText } from '../../../../shared/page-text/normalize-text.ts'
import { baseAddress, pageLinks } from '../../../../shared/page-text/page-links.ts'
import { readCapped } from '../../../../shared/page-text/read-capped.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { DocsPage } from '../pack/docs-page.ts'
import { kindOf } from '../pack/page-kind.ts'
import { FLY_PAGE_BYTES } from './limits.ts'

const HEADERS = {
  'user-agent': 'Jarn-Docs/1.0',
  accept: 'text/markdown, text/plain, text/html;q=0.9',
}
const READABLE = /text\/html|text\/plain|text\/markdown|application\/xhtml/i
const HOPS_MAX = 4
const LINKS_MAX = 600
/** Some help centres show the arrow between two menu items as a picture. */
const ARROW_PICTURE = /<img\b[^<>]*\balt="(?:and then|>|&gt;)"[^<>]*>/gi

export const hostOf = (address: string): string => URL.parse(address)?.host.toLowerCase() ?? ''

/** Many sites offer the same page at "/masks", "/masks/", "/masks.html" and "/masks.md". */
const pageKey = (address: string): string =>
  address.replace(/#.*$/, '').replace(/(?:\/|\/index\.html?|\.(?:html?|md))$/i, '')

export interface FetcherOptions {
  /** Must check each address and not follow redirects by itself. */
  fetch: typeof fetch
  /** The only hosts that are asked, also after a redirect. */
  hosts: ReadonlySet<string>
  maxPages: number
  perHostDelayMs: number
  signal: AbortSignal
  now(): number
}

export interface FetchedPage {
  text: string
  links: PageLink[]
}

/** The links of an index for models, or of a page. */
function linksOf(body: string, url: string, isHtml: boolean): PageLink[] {
  if (!isHtml)
    return parseLlmsTxt(body, url).links.map(({ title, note, url: to }) => ({
      label: `${title} ${note}`,
      url: to,
    }))
  const links: PageLink[] = []
  for (const link of pageLinks(body, baseAddress(body, url))) {
    if (links.length === LINKS_MAX) break
    links.push(link)
  }
  return links
}

/** Reads the documentation pages of one job, each once. */
export function createPageFetcher({ fetch, hosts, maxPages, perHostDelayMs, signal, now }: FetcherOptions) {
  const pages: DocsPage[] = []
  const tried = new Set<string>()
  const lastFetch = new Map<string, number>()
  let fetches = 0

  const isOpen = () => fetches < maxPages && !signal.aborted

  /** Follows redirects within the hosts. */
  async function request(address: string): Promise<{ response: Response; url: string } | undefined> {
    let url = address
    for (let hop = 0; hop <= HOPS_MAX && hosts.has(hostOf(url)); hop++) {
      const response = await fetch(url, { headers: HEADERS, redirect: 'manual', signal })
      if (response.status < 300 || response.status > 399) return { response, url }
      await response.body?.cancel()
      const next = URL.parse(response.headers.get('location') ?? '', url)
      if (!next) return undefined
      // A site behind a proxy may believe that it is asked without encryption.
      url = next.href.replace(/^http:/, 'https:')
    }
    return undefined
  }

  async function read(address: string, title: string): Promise<FetchedPage | undefined> {
    const { response, url } = (await request(address)) ?? {}
    if (!response || !url) return undefined
    const wasRead = pageKey(url) !== pageKey(address) && tried.has(pageKey(url))
    tried.add(pageKey(url))
    const type = response.headers.get('content-type') ?? ''
    const isTooLong = Number(response.headers.get('content-length')) > FLY_PAGE_BYTES
    if (wasRead || !response.ok || isTooLong || (type && !READABLE.test(type))) {
      await response.body?.cancel()
      return undefined
    }
    const body = await readCapped(response, FLY_PAGE_BYTES)
    const isHtml = /html/i.test(type) || /^\s*<(?:!doctype|html)/i.test(body)
    const text = isHtml ? htmlToText(body.replace(ARROW_PICTURE, ' &gt; ')) : normalizeText(body)
    if (!text) return undefined
    const [, heading = ''] = /^# (.*)/m.exec(text) ?? []
    const llms = /\/llms(?:-full)?\.txt$/i.test(address)
    const fetchedAt = new Date(now()).toISOString()
    pages.push({ url: address, kind: kindOf(address, `${title} ${heading}`), fetchedAt, text, llms })
    return { text, links: linksOf(body, url, isHtml) }
  }

  return {
    pages,
    isOpen,
    /** Returns undefined for a page that can't be read, or may not be. */
    async fetchPage(address: string, title = ''): Promise<FetchedPage | undefined> {
      const host = hostOf(address)
      if (!hosts.has(host) || tried.has(pageKey(address)) || !isOpen()) return undefined
      tried.add(pageKey(address))
      const rest = (lastFetch.get(host) ?? Number.NEGATIVE_INFINITY) + perHostDelayMs - now()
      if (rest > 0 && !(await sleepAbortable(rest, signal))) return undefined
      lastFetch.set(host, now())
      fetches += 1
      return read(address, title).catch(() => undefined)
    },
  }
}
