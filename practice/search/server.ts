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

const Search = z.object({ query: z.string().min(1), numResults: z.number().int().positive().default(10) })

async function pagesOf([site, host]: [string, string]) {
  const files = (await readdir(join(SITES, site))).filter((name) => name.endsWith('.html'))
  return Promise.all(
    files.map(async (name) => {
      const html = await readFile(join(SITES, site, name), 'utf8')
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
      const shared = (text: string) => [...tokenizeForScore(text)].filter((word) => words.has(word)).length
      const name = `${page.title} ${page.url.replace(/\W+/g, ' ')}`
      const score = shared(`${name} ${passages.join(' ')}`) + shared(name)
      const scores = passages.map(shared)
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
  const asked = Search.safeParse(await json(request).catch(() => null)).data
  return asked ? [200, { results: await searchSites(asked) }] : [400, { error: 'Invalid request body' }]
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
      server.closeAllConnections()
    },
  }
}
