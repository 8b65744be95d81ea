/*
 * Checks how the offered providers follow from the auth service's settings. The first test asks a
 * practice service that has only Apple; the table replaces fetch to supply single replies. The
 * line it draws is between a usable answer that enables neither provider, which gives an empty
 * list, and no usable answer, which gives both.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { configOf } from './client.testing.ts'
import { offeredProviders } from './offered-providers.ts'

const BOTH = ['google', 'apple']
const service = serviceForTests({ providers: ['apple'] })
afterEach(() => vi.restoreAllMocks())

it('names the providers that the service has, and all when it gives no answer in time', async () => {
  expect(await offeredProviders(configOf(service.port))).toEqual(['apple'])
  // A signal that has already aborted makes fetch reject at once, so the test need not sit out the
  // real limit.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort())
  expect(await offeredProviders(configOf(service.port))).toEqual(BOTH)
})

// Only a literal true enables a provider, so 'yes' does not. The 404 case has a well-formed body,
// which shows that the status counts as well.
it.each<[string, Response | Error, string[]]>([
  ['without providers', Response.json({ external: { email: true, google: false } }), []],
  ['with others only', Response.json({ external: { github: true, google: 'yes' } }), []],
  ['that does not say', Response.json({}), BOTH],
  ['without the endpoint', Response.json({ external: {} }, { status: 404 }), BOTH],
  ['behind the sign-in page of a Wi-Fi', new Response('<p>Welcome to our hotel</p>'), BOTH],
  ['that is out of reach', new TypeError('fetch failed'), BOTH],
])('reads the settings of a service %s', async (_, answer, providers) => {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    // Thrown inside an async function, this becomes a rejected promise, just as a network failure
    // does.
    if (answer instanceof Error) throw answer
    return answer
  })
  expect(await offeredProviders(configOf(1))).toEqual(providers)
})
