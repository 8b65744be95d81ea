/*
 * Runs the service against a practice search provider and checks what a client gets back: the
 * status and body for each state of the search settings, and titled links for a documentation
 * search.
 */
import { afterAll, describe, expect, it } from 'vitest'
import { startPracticeSearch } from '../../practice/search/server.ts'
import { serviceForTests } from '../../practice/service/service.testing.ts'

/**
 * Awaited at the top level because the table below reads the provider's settings while the tests
 * are being collected.
 */
const provider = await startPracticeSearch()
afterAll(provider.close)

// A refused key gives 503, not 401, which the application would take for being signed out.
describe.each([
  ['the right key', provider.settings, 200, { results: [{ url: 'https://tideline-journal.org/weather' }] }],
  ['a wrong key', { ...provider.settings, key: 'wrong' }, 503, { error: 'search_key_refused' }],
  ['no provider', undefined, 503, { error: 'no_search' }],
])('with %s', (_name, search, status, body) => {
  const service = serviceForTests({ search })

  it(`answers a signed-in user with ${status}, and nobody else`, async () => {
    const call = (token?: string) =>
      service.call('/functions/v1/desktop-web-search', { body: { query: 'weather in London' }, token })
    const reply = await call(await service.token())
    expect([reply.status, await reply.json()]).toMatchObject([status, body])
    // Without a token the answer is 401 in all three cases, so a missing provider doesn't show to
    // a signed-out caller.
    expect((await call()).status).toBe(401)
  })
})

describe('a search for documentation', () => {
  const service = serviceForTests({ search: provider.settings })

  it('finds documentation pages as links with a title', async () => {
    const ask = 'Tideline weather official documentation keyboard shortcuts'
    const body = { mode: 'search', ask, surface: 'desktop-web-search', background: 'atlas-docs' }
    const reply = await service.call('/functions/v1/desktop-answer', { body, token: await service.token() })
    expect(await reply.json()).toMatchObject({
      success: true,
      searched: true,
      sources: expect.arrayContaining([
        { label: expect.stringMatching(/./), url: 'https://tideline-journal.org/weather' },
      ]),
    })
  })
})
