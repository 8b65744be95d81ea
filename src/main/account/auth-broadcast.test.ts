/*
 * Checks the account broadcast and the backend call built by `auth-broadcast.ts`. The first test
 * gives four fake windows a real IPC client each and collects everything they hear, plus the
 * areas' step, in one list, so the list shows the order of delivery. The second test runs a local
 * HTTP server whose answer depends on how many requests it has seen, so its calls must stay in
 * sequence.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { createJarn } from '../../preload/jarn.ts'
import { signedInSync } from '../ipc/boot-snapshot.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createAuthBroadcast, createReflectFetch } from './auth-broadcast.ts'

it('runs the steps of the areas, and then notifies every window once', () => {
  const [island, character, setup, gone] = [fakeWindow(), fakeWindow(), fakeWindow(), fakeWindow()]
  const heard: string[] = []
  for (const [name, { endpoint }] of Object.entries({ island, character, setup, gone }))
    createJarn(createIpcClient(endpoint), 'darwin').onAuthChanged((signedIn, userId) =>
      heard.push(`${name} ${signedIn} ${userId}`),
    )
  // The destroyed window stays in the list that `all` returns below, so the broadcast has to cope
  // with it; it must hear nothing.
  gone.window.destroy()
  const bringSetupFront = vi.fn()
  // `all` lists the windows as setup, gone, character, island, yet the expected order is island,
  // character, setup. The two getters therefore decide who comes first, and a window found both
  // ways is told once.
  const broadcastAuth = createAuthBroadcast({
    windows: { all: () => [setup, gone, character, island].map(({ window }) => window) },
    getIslandWindow: () => island.window,
    getCharacterWindow: () => character.window,
    // The id is there even during the sign-out, so the `null` expected below comes from the
    // broadcast itself.
    userId: () => 'ada',
    // The tray's step reads the new state.
    changeAccount: (signedIn) => heard.push(`areas ${signedIn} ${signedInSync()}`),
    bringSetupFront,
  })
  broadcastAuth(false)
  // `splice(0)` also empties the list, so the sign-in further down is checked from index 0 again.
  expect(heard.splice(0)).toEqual([
    'areas false false',
    'island false null',
    'character false null',
    'setup false null',
  ])
  expect(bringSetupFront).not.toHaveBeenCalled()
  broadcastAuth(true)
  expect(heard.slice(0, 2)).toEqual(['areas true true', 'island true ada'])
  expect(bringSetupFront).toHaveBeenCalledWith('signed in')
})

it('calls the backend as the user, and rejects when there is no response', async () => {
  const asked: unknown[] = []
  const server = createServer(async (request, response) => {
    const { method, url, headers } = request
    const body = JSON.parse(Buffer.concat(await request.toArray()).toString())
    asked.push([method, url, headers.apikey, headers.authorization, body])
    response.statusCode = asked.length === 1 ? 200 : 502
    // The third answer sends its headers and half a JSON object before the connection is cut, so
    // the failure comes while the body is being read.
    if (asked.length === 3) response.write('{"facts":', () => response.destroy())
    else response.end(asked.length === 1 ? '{"facts":[]}' : '<html>')
  })
  // Port 0 lets the system pick a free port, which is read back from `address()`.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  const { port } = server.address() as AddressInfo
  const reflectFetch = createReflectFetch({
    supabaseUrl: `http://127.0.0.1:${port}/`,
    supabaseAnonKey: 'public',
  })
  expect(await reflectFetch('token', { turns: 2 })).toEqual({ status: 200, body: { facts: [] } })
  expect(await reflectFetch('token', {})).toEqual({ status: 502, body: null })
  await expect(reflectFetch('token', {}), 'an answer that breaks off').rejects.toThrow()
  expect(asked[0]).toEqual([
    'POST',
    '/functions/v1/desktop-user-reflect',
    'public',
    'Bearer token',
    { turns: 2 },
  ])
  // `close` calls back only after the connections have ended, so those kept alive are cut first.
  server.closeAllConnections()
  await new Promise((closed) => server.close(closed))
  // Nothing listens on the port any more, which covers a connection that is never made.
  await expect(reflectFetch('token', {})).rejects.toThrow()
})
