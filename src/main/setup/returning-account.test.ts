/*
 * Checks the verdict on a returning account against a stubbed fetch, session and settings store.
 * setUp builds these from a few givens, with a signed-in user and no local history as the default,
 * and returns the fetch mock so that a case can inspect or replace the request. The cases cover
 * the reasons for a verdict, the exact query, and a backend that stays silent.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createReturningAccount } from './returning-account.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

interface Given {
  reply?: unknown
  status?: number
  signedIn?: boolean
  hasAsked?: boolean
}

function setUp({ reply, status = 200, signedIn = true, hasAsked = false }: Given) {
  const request = vi.fn(async (_address: string, _options: RequestInit) => Response.json(reply, { status }))
  vi.stubGlobal('fetch', request)
  const session = { access_token: 'token', user: { id: 'ada' } }
  const account = createReturningAccount({
    config: { supabaseUrl: 'https://backend/', supabaseAnonKey: 'key' },
    settings: { get: (key) => key === 'realAskCompleted' && hasAsked },
    getCurrentSession: async () => (signedIn ? session : null),
  })
  return { account, request }
}

test.each<[Given, string]>([
  [{ reply: [{ desktop_first_used_at: '2026-01-02' }] }, 'used_desktop_before'],
  [{ reply: [{ desktop_first_used_at: null }] }, 'new_account'],
  [{ reply: [] }, 'new_account'],
  [{ reply: { message: 'no' }, status: 500 }, 'unknown'],
  [{ signedIn: false }, 'unknown'],
  [{ hasAsked: true }, 'local_ask_history'],
])('with %j the verdict is %s', async (given, reason) => {
  const { account } = setUp(given)
  // Just these two reasons mean a returning user; 'unknown' counts as not returning, like a new
  // account.
  const returning = reason === 'used_desktop_before' || reason === 'local_ask_history'
  expect(await account.returningAtFirstRun()).toEqual({ returning, reason })
})

test('asks only for the record of the signed-in account', async () => {
  const { account, request } = setUp({ reply: [] })
  await account.returningAtFirstRun()
  const [address, options] = request.mock.calls[0]!
  // The configured address ends in a slash, so this also shows that the slash is not doubled
  // before the path.
  expect(address).toBe(
    'https://backend/rest/v1/users?select=desktop_first_used_at&auth_user_id=eq.ada&limit=1',
  )
  expect(options.headers).toMatchObject({ apikey: 'key', authorization: 'Bearer token' })
})

test('a backend that does not answer does not hold the setup up', async () => {
  vi.useFakeTimers()
  const { account, request } = setUp({})
  // This promise never settles and pays no heed to the abort signal, so only the time limit can
  // bring a verdict.
  request.mockReturnValue(new Promise(() => {}))
  const verdict = account.returningAtFirstRun()
  // Must stay above the limit of 4000 ms in the code under test.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await verdict).toEqual({ returning: false, reason: 'unknown' })
})
