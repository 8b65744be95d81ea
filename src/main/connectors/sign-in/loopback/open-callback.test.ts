/*
 * Tests the local address to which the browser returns after a sign-in, with real requests to a
 * real port. Callbacks from one `createLoopbackCallbacks` can share a port, and the state in the
 * redirect decides which of them gets the answer. The tests follow a callback from opening through
 * `expect` and `wait` to its close or timeout, and read the page that the browser would show at
 * each point.
 */
import { expect, it, onTestFinished } from 'vitest'
import { ConnectorAuthError } from '../../contract/errors.ts'
import { createLoopbackCallbacks } from './open-callback.ts'

const MINUTE_MS = 60_000

/** Opens one callback on a port that was free, so that tests can run beside each other. */
async function setUp() {
  const open = createLoopbackCallbacks()
  // Port 0 lets the system choose a free one. The tests then read the number from the address and
  // ask for it by name.
  const first = await open({ preferredPort: 0 })
  const preferredPort = Number(new URL(first.redirectUri).port)
  return { open, first, preferredPort }
}

const visit = async (address: string, query = '', init?: RequestInit) => {
  const response = await fetch(address + query, init)
  return { status: response.status, text: await response.text() }
}

it('tells the sign-ins on one port apart by their state', async () => {
  const { open, first, preferredPort } = await setUp()
  const second = await open({ preferredPort })
  expect(second.redirectUri).toBe(first.redirectUri)
  // From here the two sign-ins differ just by state, as their redirect addresses are the same.
  first.expect('a')
  second.expect('b')
  const waiting = second.wait(MINUTE_MS)
  expect(await visit(first.redirectUri, '?state=a&code=1')).toMatchObject({
    status: 200,
    text: expect.stringContaining('Back to Jarn'),
  })
  // A second redirect with the same state must not replace the first. The answer is also kept
  // until `wait` is called, which happens after both visits.
  await visit(first.redirectUri, '?state=a&code=other')
  expect((await first.wait(MINUTE_MS)).get('code')).toBe('1')
  await visit(first.redirectUri, '?state=b&error=access_denied')
  expect((await waiting).get('error')).toBe('access_denied')

  first.close()
  second.close()
  // The port still answers after both have closed, so a late browser tab gets an explanation. A
  // known state is told that it was cancelled, an unknown one that it has expired.
  const late = await visit(first.redirectUri, '?state=b&code=1')
  expect(late.text).toContain('Sign-in cancelled')
  expect((await visit(first.redirectUri, '?state=x')).text).toContain('has expired')
})

it('gives an unknown state to a sign-in that expects none, and nothing but redirects', async () => {
  const { first } = await setUp()
  onTestFinished(() => first.close())
  // `expect` was not called, so this sign-in takes a redirect with any state and hands the state
  // on to its caller.
  const waiting = first.wait(MINUTE_MS)
  // Neither the POST nor the other path may end the wait, or the redirect after them would come
  // too late.
  expect(await visit(first.redirectUri, '', { method: 'POST' })).toEqual({ status: 404, text: 'Not found' })
  expect((await visit(new URL('/', first.redirectUri).href)).status).toBe(404)
  await visit(first.redirectUri, '?state=x')
  expect((await waiting).get('state')).toBe('x')
})

it('shows that a sign-in has timed out, and frees the port for the next one', async () => {
  const { open, first, preferredPort } = await setUp()
  first.expect('a')
  // One millisecond is enough to let the wait run out before any visit.
  await expect(first.wait(1)).rejects.toEqual(new ConnectorAuthError('Sign-in timed out.', 'timeout'))
  expect((await visit(first.redirectUri, '?state=a&code=1')).text).toContain('has ended')
  // The timed-out sign-in was never closed, yet the port must be available again. The new one
  // expects no state, so it now gets the redirect with state `a` that was answered with "has
  // ended" before.
  const next = await open({ preferredPort })
  onTestFinished(() => next.close())
  expect(next.redirectUri).toBe(first.redirectUri)
  expect((await visit(first.redirectUri, '?state=a&code=1')).text).toContain('Back to Jarn')
})

it('fails on a taken port unless any port will do', async () => {
  const { first, preferredPort } = await setUp()
  onTestFinished(() => first.close())
  // Another program has the port, as far as this one can tell.
  const open = createLoopbackCallbacks()
  // Callbacks made separately don't share their ports, so the same number that worked for a second
  // sign-in above is refused here.
  await expect(open({ preferredPort })).rejects.toMatchObject({ code: 'port_busy' })
  const other = await open({ preferredPort, anyPort: true })
  onTestFinished(() => other.close())
  expect(other.redirectUri).not.toBe(first.redirectUri)
})
