/*
 * Plays the results pages of several search engines over one shared search. The Host header picks
 * the engine, whose function in `PAGES` wraps the same results in its own markup. `serve` says at
 * once whether the request is its own, while the page itself is written later, when the search has
 * finished.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { escapeUTF8 as escapeHtml } from 'entities'

type Result = Record<'url' | 'title', string>

/**
 * Escapes both values before `line` sees them, so the templates below can insert them into markup
 * as they are.
 */
const lines = (results: readonly Result[], line: (url: string, title: string) => string) =>
  results.map(({ url, title }) => line(escapeHtml(url), escapeHtml(title))).join('')

/**
 * Links point to this host's own `/url` path, which `serve` answers with a redirect.
 */
const google = (results: readonly Result[]) =>
  `<div id="search">${lines(results, (url, title) => `<div><a href="/url?q=${encodeURIComponent(url)}"><h3>${title}</h3></a></div>`)}</div>`
const bing = (results: readonly Result[]) =>
  `<ol id="b_results">${lines(results, (url, title) => `<li class="b_algo"><h2><a href="${url}">${title}</a></h2>`)}</ol>`
const duckDuckGo = (results: readonly Result[]) =>
  `<div id="links">${lines(results, (url, title) => `<p><a class="result__a" href="${url}">${title}</a>`)}</div>`

const PAGES: Record<string, typeof google> = {
  'www.google.com': google,
  'www.bing.com': bing,
  'duckduckgo.com': duckDuckGo,
  'html.duckduckgo.com': duckDuckGo,
}

async function resultsPage(host: string, query: string): Promise<string> {
  // Loaded at the first request, to keep it out of the start.
  const { searchSites } = await import('../../search/server.ts')
  const results = await searchSites({ query, numResults: 10 })
  // A result without a title shows its address instead.
  const found = results.map(({ url, title = url }) => ({ url, title }))
  return `<!doctype html><title>${escapeHtml(query)}</title><h1>Results</h1>${PAGES[host]!(found)}`
}

/** The results pages of the search engines, over the practice sites. Only Jarn's own browser resolves their names. */
export const searchHosts = {
  names: Object.keys(PAGES),
  /** Returns false when the request is for another host. */
  serve({ headers: { host = '' }, url = '/' }: IncomingMessage, response: ServerResponse): boolean {
    // Also guarantees that `PAGES[host]` exists when `resultsPage` uses it.
    if (!Object.hasOwn(PAGES, host)) return false
    const { searchParams } = new URL(url, `https://${host}`)
    // `URL.parse` returns null for ordinary search words, where `new URL` would throw.
    const target = URL.parse(searchParams.get('q') ?? '')
    // Both conditions count: an address typed as a query on another path is still searched for,
    // not followed.
    if (url.startsWith('/url?') && target) {
      response.writeHead(302, { location: target.href }).end()
      return true
    }
    // Not awaited, because the caller needs the boolean now. A failed search must therefore be
    // answered here, as a 500.
    void resultsPage(host, searchParams.get('q') ?? '').then(
      (page) => response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(page),
      (error) => response.writeHead(500).end(String(error)),
    )
    return true
  },
}
