/*
 * Answers search requests over HTTP from the HTML pages of the practice sites, in the shape of a
 * search provider's reply. A request passes the checks of route, key and body in turn, and then
 * the pages are read from disk, scored against the query and cut to the number asked for. A query
 * for one stock's price gets a fixed quote page in front of these. The ranking can also be called
 * directly, without the server.
 */
import { once } from 'node:events'
import { readdir, readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { z } from 'zod'
import type { SearchSettings } from '../../service/settings.ts'
import { tokenizeForScore } from '../../src/shared/memory/keywords.ts'
import { textOf } from '../../src/shared/page-text/plain-text.ts'
import { PUBLIC_NAMES } from '../mac/apps/site-names.ts'

const KEY = 'practice-search-key'
const SITES = join(import.meta.dirname, '../mac/apps/sites')
const PUBLISHED = '2026-03-14T06:00:00.000Z'
const WORDS_MIN = 2

const Search = z.object({
  query: z.string().min(1),
  type: z.string().optional(),
  numResults: z.number().int().positive().default(10),
})

const DAY_MS = 24 * 60 * 60 * 1000

/** The page with yesterday's quote, which a search for the price of this stock also finds. */
function quotePage(): object {
  // The title carries yesterday's date while the address carries today's, so the address alone
  // makes the quote look newer than it is.
  const day = new Date(Date.now() - DAY_MS).toLocaleDateString('en-US', { dateStyle: 'medium' })
  const url = `https://exa.ai/library/markets/stock/AAPL?date=${new Date().toISOString().slice(0, 10)}`
  return {
    ...{ id: url, url, title: `Apple Inc (AAPL) | Currently at $335.58 (-0.42%) | ${day}` },
    highlights: [
      '# AAPL: Apple Inc\nApple Inc (AAPL) is at $335.58, down 0.42% today.',
      "## Today's Trading\n- Open: $336.90\n- High: $338.10\n- Low: $334.02\n- Close: $335.58\n- Volume: 41,234,567",
      '## Previous Close\n- Close: $337.00',
    ],
  }
}

/**
 * The name has to come before the word: "AAPL share price" matches, "price of AAPL" does not.
 */
const asksForQuote = ({ type, query }: z.infer<typeof Search>): boolean =>
  type === 'auto' && /\b(?:aapl|apple)\b.*\bprice\b/i.test(query)

async function pagesOf([site, host]: [string, string]) {
  const files = (await readdir(join(SITES, site))).filter((name) => name.endsWith('.html'))
  return Promise.all(
    files.map(async (name) => {
      const html = await readFile(join(SITES, site, name), 'utf8')
      // "index.html" becomes the bare host address, and "news.html" becomes "/news". White space
      // is collapsed before the text is taken, so line breaks in the source do not split a
      // passage.
      return {
        url: `https://${host}/${name.replace(/^index\.html$|\.html$/, '')}`,
        title: /<title>(.*?)<\/title>/.exec(html)?.[1],
        passages: textOf(html.replace(/\s+/g, ' ')).split('\n'),
      }
    }),
  )
}

/** Ranks the pages by the words that they share with the query. Those in the title or the address count twice. */
export async function searchSites({ query, numResults }: z.infer<typeof Search>) {
  const words = tokenizeForScore(query)
  const pages = (await Promise.all(Object.entries(PUBLIC_NAMES).map(pagesOf))).flat()
  return pages
    .map(({ passages, ...page }) => {
      // Counts different words, so repeating one does not raise the score.
      const shared = (text: string) => [...tokenizeForScore(text)].filter((word) => words.has(word)).length
      const name = `${page.title} ${page.url.replace(/\W+/g, ' ')}`
      // The name is counted within the whole text and once more alone. A word in the title thus
      // gives 2, and one found only in a passage gives 1.
      const score = shared(`${name} ${passages.join(' ')}`) + shared(name)
      const scores = passages.map(shared)
      // Passages that tie for the best score are all kept, in page order. When the query matches
      // the name alone, the best score is 0 and the whole page is returned.
      const highlights = passages.filter((_, at) => scores[at] === Math.max(...scores))
      return { ...page, id: page.url, publishedDate: PUBLISHED, score, highlights }
    })
    .filter(({ score }) => score >= Math.max(1, Math.min(WORDS_MIN, words.size)))
    .sort((a, b) => b.score - a.score)
    .slice(0, numResults)
}

async function answer(request: IncomingMessage): Promise<[status: number, body: object]> {
  if (request.method !== 'POST' || request.url !== '/search') return [404, { error: 'Not found' }]
  if (request.headers['x-api-key'] !== KEY) return [401, { error: 'Invalid API key' }]
  // A body that is not JSON becomes null, which the schema refuses, so it ends in the same 400 as
  // a wrong field.
  const asked = Search.safeParse(await json(request).catch(() => null)).data
  if (!asked) return [400, { error: 'Invalid request body' }]
  const quotes = asksForQuote(asked) ? [quotePage()] : []
  // Cut again because the quote comes on top of a full list: with numResults 1 the quote alone
  // remains.
  return [200, { results: [...quotes, ...(await searchSites(asked))].slice(0, asked.numResults) }]
}

/** Starts a server that plays the outside search provider, over the practice sites. */
export async function startPracticeSearch() {
  const server = createServer({ keepAliveTimeout: 600_000 }, async (request, response) => {
    const [status, body] = await answer(request)
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const settings: SearchSettings = {
    key: KEY,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  }
  return {
    settings,
    close(): void {
      server.close()
      // Ends connections that clients still hold open, which closing the server to new ones does
      // not do by itself.
      server.closeAllConnections()
    },
  }
}
