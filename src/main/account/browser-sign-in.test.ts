/*
 * Runs the browser sign-in against a practice service, with the test playing the browser: it opens
 * the consent page, submits it and hands the resulting link back. The link returns either through
 * `handleCallbackUrl` or, when the app's scheme is not registered, through a loopback HTTP
 * listener. Timers are collected by the test client and run by hand, so no test waits for a
 * timeout.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { configOf, createTestClient, openedPage, PASSWORD, submitPage } from './client.testing.ts'

const service = serviceForTests()
const consent = { action: 'sign in', email: 'ada@example.com', password: PASSWORD }

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  await service.signUp('ada@example.com')
})
afterEach(() => vi.restoreAllMocks())

/**
 * The pending sign-in is wrapped in an object because an async function that returned the promise
 * itself would wait for it to settle, and that needs the page first.
 */
async function start(client: ReturnType<typeof createTestClient>) {
  const signIn = client.auth.signIn()
  return { signIn, page: await openedPage(client, signIn) }
}

it('accepts only the callback link of the sign-in that it started', async () => {
  const client = createTestClient(service.port)
  const { auth, deps, timers } = client
  const { signIn, page } = await start(client)
  const back = new URL(await submitPage(page, consent))
  const without = (name: string) => {
    const link = new URL(back)
    link.searchParams.delete(name)
    return link.href
  }
  // In turn: no state, no code, a foreign state, another path, and text that is not a URL.
  const others = [
    without('state'),
    without('code'),
    back.href.replace(/state=[^&]+/, 'state=%7B%22platform%22%3A%22desktop%22%7D'),
    back.href.replace('oauth/callback', 'oauth/elsewhere'),
    'no link',
  ]
  expect(others.map((link) => auth.handleCallbackUrl(link))).toEqual(others.map(() => false))
  // The genuine link still works after all the refused ones, so a refusal must not end the pending
  // sign-in.
  expect(auth.handleCallbackUrl(back.href)).toBe(true)
  expect(await signIn).toMatchObject({ user: { email: 'ada@example.com' } })
  expect(deps.onSignedIn).toHaveBeenCalledWith('browser')
  // The same link is refused a second time, and the timeout timer is gone.
  expect([auth.handleCallbackUrl(back.href), timers]).toEqual([false, []])
})

it('falls back to a loopback listener when the link scheme is not registered', async () => {
  // Spread into both the service and the client's config below, because the two must agree on it.
  const secret = { oauthClientSecret: 'the client keeps it' }
  await service.close()
  const { startPracticeService } = await import('../../../practice/service/service.ts')
  // Reuses the closed service's folder, so the account signed up in `beforeEach` can still sign
  // in.
  const confidential = await startPracticeService({
    port: 0,
    folder: service.folder,
    log: () => {},
    ...secret,
  })
  // The first service is already closed, so a later `service.close()` has to stop this one
  // instead.
  service.close = confidential.close
  const client = createTestClient(confidential.port, {
    handlesScheme: (scheme) => scheme !== 'jarn',
    config: { ...configOf(confidential.port), ...secret },
  })
  const { signIn, page } = await start(client)
  const back = await submitPage(page, consent)
  expect(back).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/callback\?/)
  const visit = async (address: string) => {
    const reply = await fetch(address)
    return [reply.status, await reply.text()]
  }
  // A browser may ask for an icon on its own; that request must not use up the listener.
  expect(await visit(new URL('/favicon.ico', back).href)).toEqual([404, ''])
  // An error without the sign-in's state gets the failure page, but the sign-in goes on waiting,
  // as the next visit shows.
  expect(await visit(`${back.split('?')[0]}?error=access_denied`)).toEqual([
    200,
    expect.stringContaining('did not finish'),
  ])
  expect(await visit(back)).toEqual([200, expect.stringContaining('You are signed in to Jarn.')])
  expect(await signIn).toMatchObject({ user: { email: 'ada@example.com' } })
  // Once the sign-in is done the listener is closed, so the connection itself fails.
  await expect(fetch(back)).rejects.toThrow()
})

it('waits for one browser sign-in at a time, with a timeout', async () => {
  const client = createTestClient(service.port)
  const first = await start(client)
  const second = await start(client)
  await expect(first.signIn).rejects.toThrow('OAuth sign-in restart')
  // Only the second sign-in's timer of five minutes is left; the restart removed the first one's.
  expect(client.timers.map(({ ms }) => ms)).toEqual([300_000])
  // The first page's link belongs to the abandoned sign-in, so it must not complete the second.
  expect(client.auth.handleCallbackUrl(await submitPage(first.page, consent))).toBe(false)
  client.timers[0]!.run()
  await expect(second.signIn).rejects.toThrow('OAuth sign-in timeout')

  // When the browser cannot be opened, the error reaches the caller at once and leaves neither a
  // timer nor a session.
  client.deps.os.openAddress.mockRejectedValueOnce(new Error('no browser'))
  await expect(client.auth.signIn()).rejects.toThrow('no browser')
  expect(client.timers).toEqual([])
  expect(await client.auth.getCurrentSession()).toBeNull()
})
