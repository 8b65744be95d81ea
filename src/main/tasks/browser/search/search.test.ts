/*
 * Pins down how a task's web searches are recognised, recorded and restored. The tables feed
 * addresses through `backgroundSearchPage` and links through `normalizeSearchResults`. The
 * recording test wraps a mocked browser whose queued JSON answers decide how each search ends, and
 * reads the outcome from `task.searches`. The last test sends stored rows through
 * `restoreBackgroundSearches`.
 */
import { expect, it, vi } from 'vitest'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ToolCall } from '../../contract/worker-tool.ts'
import { settleBackgroundSearches } from '../../manager/track-search.ts'
import { restoreBackgroundSearches } from './restore-searches.ts'
import { backgroundSearchPage, normalizeSearchResults } from './search-pages.ts'
import { trackBackgroundSearchTool } from './track-searches.ts'

const GOOGLE = 'https://www.google.co.uk/search?q=tide+tables&hl=en'
const BING = 'https://www.bing.com/search?q=tides'
const DUCK = 'https://html.duckduckgo.com/html/?q=tides'
const encoded = Buffer.from('https://a.example/x?y=é').toString('base64url')

// In a query `+` stands for a space, so `q=+` is blank and counts as no search. The path and the
// whole host name count too: a map page, or a host that merely begins with a search engine's name,
// gives nothing.
it.each([
  [GOOGLE, 'tide tables'],
  [BING, 'tides'],
  [DUCK, 'tides'],
  ['https://www.google.com/search?q=+', undefined],
  ['https://www.google.com/maps?q=tides', undefined],
  ['https://google.com.evil.example/search?q=tides', undefined],
])('%s shows the results for %s', (address, query) =>
  expect(backgroundSearchPage(address)?.query).toBe(query),
)

it.each([
  [GOOGLE, 'https://www.google.com/url?q=https://a.example/%23top&sa=U', 'https://a.example/'],
  [GOOGLE, 'https://www.google.com/preferences', undefined],
  [BING, `https://www.bing.com/ck/a?u=a1${encoded}`, 'https://a.example/x?y=%C3%A9'],
  [BING, 'https://www.bing.com/ck/a?u=zz', undefined],
  [DUCK, '//duckduckgo.com/l/?uddg=https%3A%2F%2Fa.example%2F', undefined],
  [DUCK, 'https://duckduckgo.com/l/?uddg=https%3A%2F%2Fa.example%2F', 'https://a.example/'],
])('on %s the link %s leads to %s', (page, url, expected) => {
  // Passing the link twice with an untidy title lets each row that expects a result also check
  // that duplicates become one entry and that ' A\n page ' is tidied to 'A page'.
  const links = [url, url].map((each) => ({ title: ' A\n page ', url: each }))
  expect(normalizeSearchResults(links, backgroundSearchPage(page)!)).toEqual(
    expected ? [{ title: 'A page', url: expected }] : [],
  )
})

it('records what the worker searches for, what it finds, and what a pause cut off', async () => {
  const task = { status: 'running' } as BackgroundTask
  const run = vi.fn<(input: JsonObject) => Promise<string>>()
  const tool = trackBackgroundSearchTool({ isReadOnly: () => true, run }, { task, changed() {} })
  // `stop` is declared below, which works because `open` reads it only when called.
  const open = (url: string) => tool.run({ action: 'open', url }, { signal: stop.signal } as ToolCall)
  const stop = new AbortController()
  const found = { inspected: true, results: [{ title: 'Tides', url: 'https://a.example/' }] }
  run.mockResolvedValueOnce(JSON.stringify({ pageId: 'p', url: GOOGLE, webSearch: found }))
  await open(GOOGLE)
  // This answer names a page that is no search page, so the Bing search fails as not reached.
  run.mockResolvedValueOnce(JSON.stringify({ pageId: 'p', url: 'https://consent.google.com/' }))
  await open(BING)
  // A promise that never settles holds the third search at 'searching'; awaiting that call would
  // hang the test.
  run.mockReturnValueOnce(new Promise(() => {}))
  // `run` adds its record before its first await, so the record is already there when the searches
  // are settled below.
  void open(DUCK)
  task.status = 'paused'
  settleBackgroundSearches(task)
  expect(task.searches).toMatchObject([
    { query: 'tide tables', status: 'completed', pageId: 'p', results: found.results },
    { engine: 'Bing', status: 'failed', error: 'The browser did not reach the requested search page.' },
    { engine: 'DuckDuckGo', status: 'canceled', error: 'Search paused before its results were read.' },
  ])
})

it('restores only the stored searches that it can show', () => {
  const row = {
    id: '1',
    query: 'x',
    engine: 'Bing',
    sourceUrl: BING,
    status: 'completed',
    startedAt: '2026-01-01',
  }
  const results = [{ title: 'Tides', url: 'https://a.example/' }, { url: 7 }]
  // The stored query of this engine is kept, while the Bing row's 'x' gives way to 'tides' from
  // its address. The second result has no title and a number for its address, so it is dropped.
  const ofService = { ...row, query: 'tide tables', engine: 'Jarn', sourceUrl: '', results }
  const damaged = [
    { ...row, sourceUrl: 'https://a.example/' },
    { ...row, status: 'lost' },
    { ...row, startedAt: 'then' },
    7,
  ]
  expect(restoreBackgroundSearches([...damaged, row, ofService])).toEqual([
    { ...row, query: 'tides', startedAt: '2026-01-01T00:00:00.000Z', results: [] },
    { ...ofService, startedAt: '2026-01-01T00:00:00.000Z', results: [results[0]] },
  ])
  // With no usable row left the answer is undefined, not an empty list.
  expect(restoreBackgroundSearches(damaged)).toBeUndefined()
})
