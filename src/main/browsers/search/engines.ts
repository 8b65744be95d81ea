import { oneLine } from '../../../shared/util/one-line.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'

interface Engine {
  host: RegExp
  /** "%s" stands for the query. */
  web: string
  shopping?: string
}

const SEARCH_ENGINES = {
  google: {
    host: /(?:^|\.)google\.[a-z]{2,3}(?:\.[a-z]{2})?$/,
    web: 'https://www.google.com/search?q=%s',
    shopping: 'https://www.google.com/search?q=%s&tbm=shop',
  },
  duckduckgo: {
    host: /(?:^|\.)duckduckgo\.com$/,
    web: 'https://duckduckgo.com/?q=%s',
    shopping: 'https://duckduckgo.com/?q=%s&ia=shopping&iax=shopping',
  },
  bing: {
    host: /(?:^|\.)bing\.com$/,
    web: 'https://www.bing.com/search?q=%s',
    shopping: 'https://www.bing.com/shop?q=%s',
  },
  ecosia: { host: /(?:^|\.)ecosia\.org$/, web: 'https://www.ecosia.org/search?q=%s' },
  brave: { host: /(?:^|\.)search\.brave\.com$/, web: 'https://search.brave.com/search?q=%s' },
  startpage: { host: /(?:^|\.)startpage\.com$/, web: 'https://www.startpage.com/sp/search?query=%s' },
  kagi: { host: /(?:^|\.)kagi\.com$/, web: 'https://kagi.com/search?q=%s' },
  yahoo: { host: /(?:^|\.)search\.yahoo\.com$/, web: 'https://search.yahoo.com/search?p=%s' },
  qwant: { host: /(?:^|\.)qwant\.com$/, web: 'https://www.qwant.com/?q=%s' },
} satisfies Record<string, Engine>

export type EngineId = keyof typeof SEARCH_ENGINES
/** A template is an https address with "{searchTerms}" in it. */
export type SearchEngineChoice = { id: EngineId } | { template: string }

const DEFAULT_SEARCH_ENGINE: EngineId = 'google'
const BROWSER_DEFAULT_ENGINE: Record<string, EngineId> = {
  'Brave Browser': 'brave',
  DuckDuckGo: 'duckduckgo',
  'Microsoft Edge': 'bing',
  Orion: 'kagi',
  'Tor Browser': 'duckduckgo',
  Vivaldi: 'startpage',
}
const PLACEHOLDER = /\{[^{}]*\}/g
const QUERY_MAX = 300

export const isEngineId = (id: string): id is EngineId => Object.hasOwn(SEARCH_ENGINES, id)

/** Returns null for anything but an https template. */
export function choiceOfTemplate(template: unknown): SearchEngineChoice | null {
  if (typeof template !== 'string' || !template.includes('{searchTerms}')) return null
  // Chromium stores its built-in Google entry with a placeholder for the site.
  if (template.startsWith('{google:baseURL}')) return { id: 'google' }
  const url = URL.parse(template.replace(PLACEHOLDER, 'x'))
  if (url?.protocol !== 'https:') return null
  const id = (Object.keys(SEARCH_ENGINES) as EngineId[]).find((each) =>
    SEARCH_ENGINES[each].host.test(url.hostname),
  )
  return id ? { id } : { template }
}

/** A leading "!" would make some engines redirect to another site. */
const plainSearchQuery = (query: string) => oneLine(query.replace(/(^|\s)!+/g, ' '), QUERY_MAX).toWellFormed()

export function searchUrlFor(
  query: string,
  choice: SearchEngineChoice | null,
  { browser = '', shopping = false } = {},
): { url: string; engine: EngineId | 'custom'; browser: string } | null {
  const words = encodeURIComponent(plainSearchQuery(query))
  if (!words) return null
  if (choice && 'template' in choice) {
    const url = choice.template.replace(PLACEHOLDER, (name) => (name === '{searchTerms}' ? words : ''))
    return { url, engine: 'custom', browser }
  }
  const engine = choice?.id ?? BROWSER_DEFAULT_ENGINE[canonicalBrowserApp(browser)] ?? DEFAULT_SEARCH_ENGINE
  const templates: Engine = SEARCH_ENGINES[engine]
  return { url: ((shopping && templates.shopping) || templates.web).replace('%s', words), engine, browser }
}
