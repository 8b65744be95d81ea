/*
 * Checks the header rules and the choice of network stack against a faked Electron session. The
 * fake keeps the latest header listener and its URL patterns in `session`, so that a test can call
 * the listener by hand. `sessionFetch` plays Chromium's side of a fetch, and a stubbed global
 * `fetch` plays Node's.
 */
import { afterEach, expect, it, vi } from 'vitest'

type Listener = (
  request: { url: string; requestHeaders: Record<string, string> },
  proceed: (answer: { requestHeaders: Record<string, string> }) => void,
) => void
const session = vi.hoisted(() => ({ urls: [] as string[], listener: undefined as unknown }))
const sessionFetch = vi.hoisted(() => vi.fn<typeof fetch>())
vi.mock('electron', () => ({
  session: {
    fromPartition: () => ({ fetch: sessionFetch }),
    defaultSession: {
      webRequest: {
        // As in Electron, a later listener replaces the earlier one.
        onBeforeSendHeaders: ({ urls }: { urls: string[] }, listener: Listener) =>
          Object.assign(session, { urls, listener }),
      },
    },
  },
}))
afterEach(() => void vi.unstubAllGlobals())

it('changes the headers for every registered prefix', async () => {
  const network = (await import('./network.ts')).createNetwork()
  network.changeRequestHeaders('https://one.example/functions/', (headers) => ({ ...headers, device: '1' }))
  network.changeRequestHeaders('https://two.example/', (headers) => ({ ...headers, device: '2' }))
  // The patterns cover whole origins, without the "/functions/" of the first prefix. The listener
  // therefore has to compare the prefix itself, which the request for "/other" below tests.
  expect(session.urls).toEqual(['https://one.example/*', 'https://two.example/*'])
  const sent = (url: string) => {
    let headers = {}
    ;(session.listener as Listener)({ url, requestHeaders: { accept: '*' } }, (answer) => {
      headers = answer.requestHeaders
    })
    return headers
  }
  expect(sent('https://one.example/functions/x')).toEqual({ accept: '*', device: '1' })
  expect(sent('https://one.example/other')).toEqual({ accept: '*' })
  expect(sent('https://two.example/x')).toEqual({ accept: '*', device: '2' })
})

it.each([
  ['https://one.example/', {}, 'chromium'],
  ['https://one.example/', { redirect: 'manual' }, 'node'],
  ['file:///etc/hosts', {}, 'node'],
] as const)('fetches %s with %j through %s', async (address, init, stack) => {
  // This has to come before `createNetwork`, which reads the global `fetch` once and keeps it.
  vi.stubGlobal('fetch', async () => new Response('node'))
  sessionFetch.mockResolvedValue(new Response('chromium'))
  const network = (await import('./network.ts')).createNetwork()
  expect(await (await network.fetch(new URL(address), init)).text()).toBe(stack)
})

it('rejects as Node does on a network failure and on an abort', async () => {
  sessionFetch.mockRejectedValue(new Error('net::ERR_CONNECTION_REFUSED'))
  const network = (await import('./network.ts')).createNetwork()
  await expect(network.fetch('https://one.example/')).rejects.toMatchObject({
    name: 'TypeError',
    message: 'fetch failed',
  })
  // The session still rejects with its connection error, but the aborted signal takes precedence:
  // its reason, 'late', is thrown before the TypeError is made.
  await expect(network.fetch('https://one.example/', { signal: AbortSignal.abort('late') })).rejects.toBe(
    'late',
  )
})
