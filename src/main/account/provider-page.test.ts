/*
 * Runs the lookup against a local server that gives one prepared answer. Only a redirect to the
 * provider's own https host may be returned; other answers must give null and a single warning
 * that states the reason without revealing the rest of an address.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, it, vi } from 'vitest'
import { resolveProviderUrl } from './provider-page.ts'

let server: Server
afterEach(() => {
  // Closing the server does not end a request that is still waiting, and the case with status 0
  // leaves one unanswered.
  server.closeAllConnections()
  server.close()
  vi.restoreAllMocks()
})

/**
 * Status 0 stands for a server that never answers; the lookup then gets 50 ms instead of 10
 * seconds, to time out quickly.
 */
async function lookUp(status: number, location?: string) {
  server = createServer((_request, response) => {
    if (status) response.writeHead(status, location ? { location } : {}).end()
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  return resolveProviderUrl(
    `http://127.0.0.1:${port}/auth/v1/authorize?state=secret`,
    'google',
    status ? 10_000 : 50,
  )
}

it("finds the provider's own page", async () => {
  const page = 'https://accounts.google.com/o/oauth2/auth?client_id=x'
  expect(await lookUp(302, page)).toBe(page)
})

// The second host merely begins with Google's name, so a prefix check would let it through. The
// relative '/secret' cannot be parsed without a base address, hence the TypeError.
it.each([
  [302, 'http://accounts.google.com/secret', 'redirect to http://accounts.google.com'],
  [
    302,
    'https://accounts.google.com.example.com/secret',
    'redirect to https://accounts.google.com.example.com',
  ],
  [302, undefined, 'status 302 without a location'],
  [200, undefined, 'status 200 type '],
  [302, '/secret', 'error TypeError'],
  [0, undefined, 'error TimeoutError'],
])('falls back on status %i to %s', async (status, location, reason) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await lookUp(status, location)).toBeNull()
  expect(warn.mock.calls).toEqual([[expect.stringContaining(`fell back (google): ${reason}`)]])
  // The word is in the query of each requested address and in the paths of several redirects, so
  // logging either in full would fail here.
  expect(String(warn.mock.calls)).not.toContain('secret')
})
