/*
 * Runs the account client against a practice auth service and checks what becomes of a session
 * through restarts, expiry, outages, refusals and changes of account. A typical test signs in,
 * moves the client's own `clock.now` or makes the service answer badly, then asks for the session
 * and counts the refresh requests that arrived. Time passes only where a test moves the clock, and
 * timers are run by hand. The service and the keychain are shared by the tests, while the console
 * spies and `log` are set up afresh for each one.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { createKeyValueStores } from '../storage/key-value-store.ts'
import { SESSION_KEY, SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { configOf, createTestClient, keychain, PASSWORD, submitPage } from './client.testing.ts'
import { postEdge } from './edge-post.ts'

const service = serviceForTests()
/**
 * A password session is refreshed at the first path and a browser session at the second. Counts
 * accept both, and tests that sign in with a password alone use `REFRESHES[0]`.
 */
const REFRESHES = ['/auth/v1/token?grant_type=refresh_token', '/auth/v1/oauth/token']
const HOUR_MS = 3_600_000

/**
 * Holds one array of arguments per console call. It is emptied before each test, so that a line
 * from an earlier one can't decide a check.
 */
let log: unknown[][]
beforeEach(() => {
  log = []
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation((...line) => void log.push(line))
})
// The spies sit on shared objects, `console`, `fetch` and `keychain`. Left in place after a failed
// test, a locked keychain or a held reply would spread to the next ones.
afterEach(() => vi.restoreAllMocks())

type Client = ReturnType<typeof createTestClient>

/**
 * The result of `signInWithPassword` is not checked here, and `!` does nothing at run time, so a
 * failed sign-in shows up in the caller as a null session.
 */
async function signIn({ auth }: Client, email = 'ada@example.com') {
  await service.signUp(email)
  await auth.signInWithPassword(email, PASSWORD)
  return (await auth.getCurrentSession())!
}

/**
 * The mock plays the browser: it submits the consent page and hands the resulting address back to
 * the client. It has to be set before `auth.signIn()`, which opens the page and resolves after the
 * callback.
 */
async function signInByBrowser({ auth, deps }: Client) {
  await service.signUp('ada@example.com')
  deps.os.openAddress.mockImplementation(async (address) => {
    const fields = { action: 'sign in', email: 'ada@example.com', password: PASSWORD }
    auth.handleCallbackUrl(await submitPage(address, fields))
  })
  return auth.signIn()
}

/**
 * Counts requests since the last `reset()`, including those that the service was told to answer
 * with an error.
 */
const countRefreshes = async () => {
  const requests = await service.control.requests()
  return requests.filter(({ path }) => REFRESHES.includes(path)).length
}

it('keeps the user signed in across a restart, with no readable token on disk or in the log', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-account-'))
  // Each launch opens the same folder through new stores, so the second client can know the
  // session only from the disk.
  const launch = () => {
    const store = createKeyValueStores(folder).open('jarn-desktop')
    return createTestClient(service.port, { storage: new SealedKeyValueStore({ store, secrets: keychain }) })
  }
  const session = await signIn(launch())
  const next = launch()
  expect(await next.auth.getCurrentSession()).toEqual(session)
  // The expired session is refreshed and stored again, so the search below covers two token pairs,
  // four values in all, in the files and in both logs.
  next.clock.now += HOUR_MS
  const refreshed = (await next.auth.getCurrentSession())!

  const disk = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))
  for (const { access_token, refresh_token } of [session, refreshed])
    for (const secret of [access_token, refresh_token])
      expect(JSON.stringify([disk, log, service.log])).not.toContain(secret)
  rmSync(folder, { recursive: true })
})

// The two kinds of session differ in `flow` and so in the refresh endpoint; what follows must hold
// for both.
describe.each([
  ['a password', signIn],
  ['consent in the browser', signInByBrowser],
])('a session from %s', (_name, enter) => {
  it('is refreshed once for concurrent callers', async () => {
    const client = createTestClient(service.port)
    const old = await enter(client)
    // Drops the requests of the sign-in, so that the count covers only what follows.
    await service.control.reset()
    client.clock.now += 2 * HOUR_MS
    // All twenty calls start before one is awaited. A refresh token is good for one refresh, so
    // they have to share a single request.
    const sessions = await Promise.all(Array.from({ length: 20 }, () => client.auth.getCurrentSession()))
    expect(new Set(sessions.map((session) => session?.access_token)).size).toBe(1)
    // Twenty null sessions would also give a set of size 1; this rules them out.
    expect(sessions[0]).toMatchObject({ user: { email: 'ada@example.com' } })
    expect(sessions[0]?.refresh_token).not.toBe(old.refresh_token)
    expect(await countRefreshes()).toBe(1)
  })

  it('lets twenty refused calls succeed after one refresh and one replay each', async () => {
    const client = createTestClient(service.port)
    await enter(client)
    await service.control.reset()
    // Only the service regards the tokens as expired. The client's clock stands still, so it keeps
    // sending its token and learns of the refusal from the replies.
    await service.control.expireAccessTokens()
    const call = () =>
      postEdge(
        {
          ...configOf(service.port),
          getAccessToken: async () => (await client.auth.getCurrentSession())?.access_token,
          refresh: (rejected) => client.auth.refreshAfterUnauthorized(rejected),
        },
        'desktop-signup-attribution',
        { attribution: {}, source: 'desktop' },
      )
    const replies = await Promise.all(Array.from({ length: 20 }, call))
    expect(replies).toEqual(Array(20).fill({ status: 200, json: { ok: true } }))
    expect(await countRefreshes()).toBe(1)
    // 20 refused calls, 1 refresh and 20 replays make 41 requests.
    expect(await service.control.requests()).toHaveLength(41)
  })

  it('replays a late refusal with the token of the earlier refresh', async () => {
    const client = createTestClient(service.port)
    const { access_token: refused } = await enter(client)
    await service.control.reset()
    const fresh = await client.auth.refreshAfterUnauthorized(refused)
    expect(fresh).not.toBe(refused)
    // The refused token has already been replaced, so the second report gets the current one
    // without another request.
    expect(await client.auth.refreshAfterUnauthorized(refused)).toBe(fresh)
    expect(await countRefreshes()).toBe(1)
  })

  it('stays signed in when the reply to a refresh is lost', async () => {
    const client = createTestClient(service.port)
    const old = await enter(client)
    const plainFetch = fetch
    // The request really reaches the service before the error is thrown, so the refresh has
    // happened there while the client knows nothing of the new tokens. Only this one call is
    // affected.
    vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
      await plainFetch(...request)
      throw new TypeError('terminated')
    })
    client.clock.now += 2 * HOUR_MS
    expect(await client.auth.getCurrentSession()).toEqual(old)
    client.clock.now += 30_000
    // The old session is still past its expiry, so 'signed-in' means that a second refresh with
    // the same refresh token went through.
    expect(await client.auth.lifecycleState()).toBe('signed-in')
  })

  // 503 stands for the server errors and 429 for `PASSING_STATUSES`. For both, `refreshSession`
  // throws a plain `Error`, not `RefreshRefused`, so the session is kept.
  it.each([503, 429])('stays signed in when the auth service answers %i', async (answer) => {
    const client = createTestClient(service.port)
    const { auth, clock } = client
    const session = await enter(client)
    await service.control.reset()
    for (const path of REFRESHES) await service.control.begin({ path, answer })
    clock.now += 2 * HOUR_MS
    expect(await auth.getCurrentSession()).toEqual(session)
    // Asking again right after the failure sends no request: the count stays at 1.
    expect(await auth.lifecycleState()).toBe('expired-offline')
    expect(await countRefreshes()).toBe(1)
    // A refused token is worth a new attempt even during that pause, so the count rises to 2. It
    // fails too, and the caller gets null.
    expect(await auth.refreshAfterUnauthorized(session.access_token)).toBeNull()
    expect(await countRefreshes()).toBe(2)

    await service.control.end()
    clock.now += 30_000
    expect(await auth.lifecycleState()).toBe('signed-in')
    // Two refreshes failed, but the outage is reported once.
    expect(log.filter(([line]) => String(line).includes('unreachable'))).toHaveLength(1)
  })
})

// `readStoredSession` turns both into null: the first has tokens but no `user`, the second is not
// an object.
it.each([
  ['without its user', { access_token: 'a', refresh_token: 'r', expires_at: '2030-01-01' }],
  ['that is a text', 'a session'],
])('ignores a stored session %s, which a link may replace', async (_what, stored) => {
  const { auth, deps } = createTestClient(service.port)
  await deps.storage.set(SESSION_KEY, stored)
  expect(await auth.getCurrentSession()).toBeNull()
  // The store does return a value here, so it must not be taken for a locked keychain, where `get`
  // gives undefined for a key that exists.
  expect(await auth.sessions.isUnreadable()).toBe(false)
})

it('signs the user in once the keychain is unlocked', async () => {
  const client = createTestClient(service.port)
  const { user } = await signIn(client)
  const available = vi.spyOn(keychain, 'available').mockReturnValue(false)
  const { storage } = client.deps
  // Shares the storage but has no session in memory, as after a restart.
  const restarted = createTestClient(service.port, { storage })
  const { sessions } = restarted.auth
  expect([await sessions.read(), await sessions.isUnreadable()]).toEqual([null, true])
  expect(restarted.deps.onUnlocked).not.toHaveBeenCalled()
  available.mockReturnValue(true)
  expect((await sessions.read())?.user.id).toBe(user.id)
  // The read before this one found the session after a miss and called `onUnlocked`. This one is
  // answered from memory and must not call it again.
  await sessions.read()
  expect(restarted.deps.onUnlocked).toHaveBeenCalledOnce()
})

it('signs out once when the refresh is refused', async () => {
  const client = createTestClient(service.port)
  const { auth, deps, clock } = client
  const { access_token: token } = await signIn(client)
  await service.call('/auth/v1/logout', { method: 'POST', token })
  clock.now += HOUR_MS
  // One caller finds the session expired, the other reports a refused token. Both meet the same
  // refusal, which must be handled once.
  expect(await Promise.all([auth.getCurrentSession(), auth.refreshAfterUnauthorized(token)])).toEqual([
    null,
    null,
  ])
  expect([deps.onSignedOut, deps.resetAnalytics].map((told) => told.mock.calls.length)).toEqual([1, 1])
  expect(await createTestClient(service.port, { storage: deps.storage }).auth.getCurrentSession()).toBeNull()
})

// With undefined the service answers as usual and sends new tokens; 400 is a refusal and 503 a
// passing failure. None of the three outcomes may touch the account that signed in meanwhile.
it.each([undefined, 400, 503])(
  'forgets a refresh that ends after a change of account (answer %s)',
  async (answer) => {
    const client = createTestClient(service.port)
    const { auth, clock, deps } = client
    const old = await signIn(client)
    if (answer) await service.control.begin({ path: REFRESHES[0]!, answer, times: 1 })
    const accountChanged = Promise.withResolvers<void>()
    const plainFetch = fetch
    // Holds back the service's reply until the account has changed. Later calls, such as the
    // second sign-in, use the real `fetch`.
    vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
      const reply = await plainFetch(...request)
      await accountChanged.promise
      return reply
    })

    clock.now += HOUR_MS
    const readers = [auth.getCurrentSession(), auth.refreshAfterUnauthorized(old.access_token)]
    // The refresh must be under way before the sign-out, or there would be no late reply to test.
    await soon.passes(() => expect(fetch).toHaveBeenCalled())
    await auth.signOut()
    const next = await signIn(client, 'bob@example.com')
    accountChanged.resolve()
    // The old account's call must not be sent again with the new one's token.
    expect(await Promise.all(readers)).toEqual([next, null])
    expect(await auth.refreshAfterUnauthorized(old.access_token)).toBeNull()
    expect(await auth.getCurrentSession()).toEqual(next)
    // The one call comes from `signOut()` itself; a refusal meant for the old account must not add
    // a second.
    expect(deps.onSignedOut).toHaveBeenCalledTimes(1)
    expect(log.join()).not.toMatch(/unreachable|refused/)
  },
)

it('ends the work of an account before another one replaces it, and not when the same one signs in again', async () => {
  // Runs in the middle of a sign-in and requires the store to still name the old user. `client`
  // and `ada` are assigned further down, which works because the first sign-in doesn't call it.
  const onLeaveAccount = vi.fn(() => expect(client.auth.sessions.userId).toBe(ada.user.id))
  const client = createTestClient(service.port, { onLeaveAccount })
  const ada = await signIn(client)
  await client.auth.signInWithPassword('ada@example.com', PASSWORD)
  expect(onLeaveAccount).not.toHaveBeenCalled()
  await signIn(client, 'bob@example.com')
  expect(onLeaveAccount).toHaveBeenCalledOnce()
})

it('keeps a refreshed session that can not be stored, and stores it later', async () => {
  const client = createTestClient(service.port)
  const { auth, clock, deps } = client
  await signIn(client)
  // Fails from here on, so the disk keeps the session of the sign-in, whose refresh token the next
  // refresh uses up.
  const failing = vi.spyOn(deps.storage, 'set').mockRejectedValue(new Error('EIO'))
  clock.now += HOUR_MS
  const session = await auth.getCurrentSession()
  expect(session?.expires_at).toBe(new Date(clock.now + HOUR_MS).toISOString())
  failing.mockRestore()
  // `SessionStore.read` first saves what is still unsaved, so a plain read is enough to store the
  // session.
  await auth.getCurrentSession()
  expect(await createTestClient(service.port, { storage: deps.storage }).auth.getCurrentSession()).toEqual(
    session,
  )
})

it('stops refreshing while even fresh tokens are refused, and reports that once', async () => {
  const client = createTestClient(service.port)
  const { auth, clock, deps } = client
  const { access_token: first } = await signIn(client)
  const second = await auth.refreshAfterUnauthorized(first)
  expect(second).toEqual(expect.any(String))
  // `second` came from a refresh moments ago, so another one would hardly help: the client gives
  // up without a request, for the older token as well.
  expect(await auth.refreshAfterUnauthorized(second!)).toBeNull()
  expect(await auth.refreshAfterUnauthorized(first)).toBeNull()
  expect(await countRefreshes()).toBe(1)
  expect(deps.notice).toHaveBeenCalledTimes(1)

  // A quarter of an hour later a refresh is tried again.
  clock.now += HOUR_MS / 4
  expect(await auth.refreshAfterUnauthorized(second!)).toEqual(expect.any(String))
})

it('refreshes some minutes before expiry, and resumes after an outage', async () => {
  const client = createTestClient(service.port)
  const { auth, clock, timers } = client
  await signIn(client)
  // Waits until exactly one timer is pending and returns its delay in minutes.
  const nextWait = async () => {
    await soon.passes(() => expect(timers).toHaveLength(1))
    return timers[0]!.ms / 60_000
  }
  // Takes the timer off the list first, so that `nextWait` can't find the spent one, and moves the
  // clock before running it, as the callback reckons from the current time.
  const passTime = () => {
    const [timer] = timers.splice(0)
    clock.now += timer!.ms
    timer!.run()
  }
  auth.startProactiveRefresh()
  expect(await nextWait()).toBe(30)
  passTime()
  // After 30 of the token's 60 minutes, a wait of 25 leads to a refresh 5 minutes before expiry.
  expect(await nextWait()).toBe(25)
  await service.control.begin({ path: REFRESHES[0]!, answer: 500 })
  passTime()
  // A sixth of a minute: after a failed refresh the next attempt comes in 10 seconds.
  expect(await nextWait()).toBeCloseTo(1 / 6)
  await service.control.end()
  passTime()
  expect(await nextWait()).toBe(30)
  auth.stopProactiveRefresh()
  expect(timers).toHaveLength(0)
})
