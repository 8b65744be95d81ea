import { oneLine } from '../../../../shared/util/one-line.ts'

export const MAX_RESULTS = 20
/** How many links of a page are read. */
export const LINKS_MAX = 48
const QUERY_MAX = 500
const TITLE_MAX = 240

const GOOGLE_HOST = /^(?:www\.)?google\.(?:com?\.)?[a-z]{2,3}$/
const BING_HOST = /^(?:www\.)?bing\.com$/
const DUCKDUCKGO_HOST = /^(?:(?:www|html)\.)?duckduckgo\.com$/

const ENGINES = [
  {
    engine: 'Google',
    isPage: ({ hostname, pathname }: URL) => GOOGLE_HOST.test(hostname) && pathname === '/search',
    container: '#search',
    links: 'a:has(h3)',
  },
  {
    engine: 'Bing',
    isPage: ({ hostname, pathname }: URL) => BING_HOST.test(hostname) && pathname === '/search',
    container: '#b_results',
    links: '.b_algo h2 a',
  },
  {
    engine: 'DuckDuckGo',
    isPage: ({ hostname, pathname }: URL) =>
      (DUCKDUCKGO_HOST.test(hostname) || hostname === 'lite.duckduckgo.com') &&
      /^\/(?:html\/?|lite\/?)?$/.test(pathname),
    container: '#links, [data-testid="mainline"], .results',
    links: '[data-testid="result-title-a"], .result__a',
  },
] as const

/** A page with the results of a search. */
export interface SearchPage {
  query: string
  sourceUrl: string
  engine: (typeof ENGINES)[number]['engine']
  /** CSS selectors of the areas with results, and of the links in them. */
  container: string
  links: string
}

export interface SearchResult {
  title: string
  url: string
}

const urlOf = (address: unknown): URL | null => (typeof address === 'string' ? URL.parse(address) : null)

export function backgroundSearchPage(address: unknown): SearchPage | undefined {
  const url = urlOf(address)
  const query = url?.searchParams.get('q')?.trim()
  if (!url || !query || query.length > QUERY_MAX) return undefined
  const found = ENGINES.find(({ isPage }) => isPage(url))
  return (
    found && {
      query,
      sourceUrl: url.href,
      engine: found.engine,
      container: found.container,
      links: found.links,
    }
  )
}

/** The engines link to an address of their own, which leads to the result. */
function unwrapped(url: URL, engine: SearchPage['engine'] | undefined): string | null {
  const { hostname, pathname, searchParams } = url
  if (engine === 'Google' && GOOGLE_HOST.test(hostname) && pathname === '/url')
    return searchParams.get('q') || searchParams.get('url')
  if (engine === 'DuckDuckGo' && DUCKDUCKGO_HOST.test(hostname) && pathname === '/l/')
    return searchParams.get('uddg')
  if (engine === 'Bing' && BING_HOST.test(hostname) && pathname === '/ck/a') {
    const target = searchParams.get('u') ?? ''
    return target.startsWith('a1') ? Buffer.from(target.slice(2), 'base64url').toString() : null
  }
  return url.href
}

/** Returns the address behind a link of a results page. */
function resultUrl(link: unknown, page: SearchPage | undefined): string | undefined {
  const url = urlOf(link)
  const target = url && urlOf(unwrapped(url, page?.engine))
  if (!target || [GOOGLE_HOST, BING_HOST, DUCKDUCKGO_HOST].some((host) => host.test(target.hostname)))
    return undefined
  target.hash = ''
  return target.href
}

/** Returns the results behind the links, each address once. Without a page the links lead to the results themselves. */
export function normalizeSearchResults(links: unknown, page: SearchPage | undefined): SearchResult[] {
  const results = new Map<string, SearchResult>()
  for (const link of Array.isArray(links) ? links.slice(0, LINKS_MAX) : []) {
    const url = resultUrl(link?.url, page)
    const title = typeof link?.title === 'string' ? oneLine(link.title, TITLE_MAX) : ''
    if (url && title && !results.has(url)) results.set(url, { title, url })
  }
  return [...results.values()].slice(0, MAX_RESULTS)
}
