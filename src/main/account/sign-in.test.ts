/*
 * Signs in by password and through a provider's page, against a practice service that wants new
 * addresses confirmed by mail. Failures come back as values with `ok: false`, so the tests compare
 * results and then check that the session is untouched. For a provider the tests play the browser:
 * they submit the page, which yields a return address on a loopback server, and fetching that
 * address settles the pending sign-in. Timers don't fire by themselves but are listed in
 * `client.timers` and run by hand.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { createTestClient, openedPage, PASSWORD, submitPage } from './client.testing.ts'
import { listenLoopback } from './loopback.ts'

const service = serviceForTests({ confirmMail: true })
const ADA = 'ada@example.com'
const UNREACHABLE = 'Could not reach Jarn. Check your connection and try again.'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
// A port set through the environment would otherwise stay fixed for the tests that follow.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

describe('with a password', () => {
  it('signs up, confirms by the mailed link and signs in', async () => {
    const { auth, deps, clock } = createTestClient(service.port)
    // The address is wrapped in spaces and invisible text-direction marks, which can come along
    // when text is copied. They must be removed, since the later calls use the plain address.
    expect(await auth.signUpWithPassword(` \u202a${ADA}\u202c `, PASSWORD)).toEqual({
      ok: true,
      needsConfirm: true,
    })
    expect(deps.rememberDesktopSignupCandidate).toHaveBeenCalledWith(expect.any(String), clock.now, clock.now)
    expect(await auth.signInWithPassword(ADA, PASSWORD)).toMatchObject({ ok: false, code: 'not_confirmed' })
    expect(await auth.getCurrentSession()).toBeNull()

    expect(await auth.resendConfirmation(ADA)).toEqual({ ok: true })
    expect(await auth.sendPasswordReset('nobody@example.com')).toEqual({ ok: true })
    // Two mails in all, from the sign-up and the resend. The reset for an unknown address reports
    // ok but sends nothing.
    const [mail, ...older] = await service.control.mail()
    expect(older).toHaveLength(1)
    await fetch(mail!.link)
    expect(await auth.signInWithPassword(ADA, PASSWORD)).toEqual({
      ok: true,
      session: { email: ADA, userId: expect.any(String), expiresAt: expect.any(String) },
    })
    expect(deps.onSignedIn.mock.calls).toEqual([['password']])
    expect(deps.recordDesktopAuth).toHaveBeenCalledWith(expect.objectContaining({ email: ADA }), undefined)
  })

  it('reports the reason for a failure and leaves the session unchanged', async () => {
    const { auth, deps } = createTestClient(service.port)
    await auth.signUpWithPassword(ADA, PASSWORD)
    await fetch((await service.control.mail())[0]!.link)
    await auth.signInWithPassword(ADA, PASSWORD)
    const session = await auth.getCurrentSession()

    expect(await auth.signUpWithPassword(ADA, PASSWORD)).toMatchObject({ ok: false, code: 'exists' })
    expect(await auth.signInWithPassword(ADA, 'a guess')).toMatchObject({ code: 'invalid_credentials' })
    expect(await auth.signInWithPassword(' ', PASSWORD)).toMatchObject({ code: 'invalid_input' })
    expect(await auth.signUpWithPassword(ADA, 'short')).toMatchObject({ code: 'invalid_input' })
    expect(await auth.sendPasswordReset(' ')).toEqual({ ok: false, error: 'Enter your email above first.' })
    // The password is right but the session can't be stored. `SessionStore.replace` then puts the
    // previous session back and throws, which the user sees as a failed sign-in.
    const store = vi.spyOn(deps.storage, 'set').mockRejectedValue(new Error('EIO'))
    expect(await auth.signInWithPassword(ADA, PASSWORD)).toEqual({ ok: false, error: UNREACHABLE })
    store.mockRestore()
    // A sign-up for a taken address can also be answered with a success status and a user without
    // identities. That must not be reported as a new account.
    const taken = vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ id: 'x', identities: [] }))
    expect(await auth.signUpWithPassword(ADA, PASSWORD)).toMatchObject({ ok: false, code: 'exists' })
    taken.mockRestore()
    // A network's sign-in page answers with status 200 but no JSON, so the status alone doesn't
    // prove success. A new `Response` is made for each call because a body can be read only once.
    const portal = () => new Response('<p>Welcome to our hotel</p>')
    const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => portal())
    expect(await auth.signUpWithPassword('bob@example.com', PASSWORD)).toMatchObject({ code: 'network' })
    expect(await auth.sendPasswordReset(ADA)).toEqual({ ok: false, error: UNREACHABLE })
    // An empty 204 holds no JSON either, yet counts as success, unlike the page above.
    network.mockImplementation(async () => new Response(null, { status: 204 }))
    expect(await auth.sendPasswordReset(ADA)).toEqual({ ok: true })
    // The status arrives but reading the body fails; the reason must then come from the 429 alone.
    const broken = new ReadableStream({ pull: (stream) => stream.error(new Error('terminated')) })
    network.mockImplementation(async () => new Response(broken, { status: 429 }))
    expect(await auth.signInWithPassword(ADA, PASSWORD)).toMatchObject({ code: 'rate_limited' })
    network.mockRestore()
    await service.close()
    expect(await auth.signInWithPassword(ADA, PASSWORD)).toEqual({
      ok: false,
      error: UNREACHABLE,
      code: 'network',
    })
    expect(await auth.resendConfirmation(ADA)).toEqual({ ok: false, error: UNREACHABLE })
    // After all these failures the session is still the one from the first sign-in.
    expect(await auth.getCurrentSession()).toEqual(session)
    // The service is closed already, so a later call to close it has nothing left to do.
    service.close = async () => {}
  })
})

describe('with a provider', () => {
  const answer = { action: 'continue', email: ADA, name: 'Ada Hale' }

  // `result` settles only after the page is submitted. It is returned inside an object because an
  // async function would wait for a bare promise, and the test would never get the page.
  async function start(client: ReturnType<typeof createTestClient>, provider: 'google' | 'apple') {
    const result = client.auth.signInWithProvider(provider)
    return { result, page: await openedPage(client, result) }
  }

  it('returns to the application and closes only the sign-in tab', async () => {
    const client = createTestClient(service.port)
    const { auth, deps, timers } = client
    const { result, page } = await start(client, 'google')
    const back = await submitPage(page, answer)
    // Tells the client that the sign-in tab is in front, the condition for closing it with cmd+w.
    deps.frontPageAddress.mockResolvedValue(back)
    expect(await (await fetch(back)).text()).toContain("You're signed in")
    expect(await result).toMatchObject({ ok: true, session: { email: ADA } })
    await soon.passes(() => expect(deps.application.focus).toHaveBeenCalled())
    expect(deps.pressKeyComboOpen.mock.calls).toEqual([['cmd+w']])
    expect(deps.onSignedIn.mock.calls).toEqual([['google']])
    // `refreshSession` chooses the endpoint by `flow`; without it the session would be refreshed
    // as one from the consent page.
    expect(await auth.getCurrentSession()).toMatchObject({
      flow: 'gotrue',
      user: { user_metadata: { full_name: 'Ada Hale' } },
    })

    // The browser may load the page again for a while.
    expect((await fetch(back)).status).toBe(200)
    // The server stays up for two minutes after the sign-in. Running the timer closes it, and the
    // same address can't be reached any more.
    expect(timers.map(({ ms }) => ms)).toEqual([120_000])
    timers[0]!.run()
    await expect(fetch(back)).rejects.toThrow()
  })

  it('leaves another tab in front open', async () => {
    const client = createTestClient(service.port)
    const { result, page } = await start(client, 'apple')
    client.deps.frontPageAddress.mockResolvedValue('https://example.com/a-letter-half-written')
    await fetch(await submitPage(page, answer))
    expect(await result).toMatchObject({ ok: true })
    await soon.passes(() => expect(client.deps.application.focus).toHaveBeenCalled())
    // Checked once the application has the focus, by which time the tab would have been closed in
    // the test above.
    expect(client.deps.pressKeyComboOpen).not.toHaveBeenCalled()
  })

  it('ignores a request for another path, and fails on a malformed one', async () => {
    const client = createTestClient(service.port)
    const { result, page } = await start(client, 'google')
    const { origin } = new URL(await submitPage(page, answer))
    // A browser asks for an icon by itself, so an unknown path gets a 404 and the sign-in goes on
    // waiting.
    expect((await fetch(`${origin}/favicon.ico`)).status).toBe(404)
    // The malformed path `//` ends the attempt: the reply is an empty 500, no timer remains and
    // the server is closed.
    const reply = await fetch(`${origin}//`)
    expect([reply.status, await reply.text()]).toEqual([500, ''])
    expect(await result).toEqual({ ok: false, error: 'Sign-in did not complete. Please try again.' })
    expect(client.timers).toEqual([])
    await expect(fetch(origin)).rejects.toThrow()
  })

  it('ends when the user refuses, cancels, starts another one or never comes back', async () => {
    const failed = { ok: false, error: 'Sign-in did not complete. Please try again.' }
    const cancelled = { ok: false, error: 'Sign-in was cancelled.', code: 'cancelled' }
    // With a fixed port, the next attempt needs the port while the last one is still closing.
    const ended = new AbortController()
    // Opened only to learn a port number that can be used, then aborted so that the attempts below
    // can listen on it.
    const free = await listenLoopback({ signal: ended.signal, page: '', accept: () => true })
    ended.abort()
    vi.stubEnv('JARN_OAUTH_LOOPBACK_PORT', new URL(free).port)
    const client = createTestClient(service.port)
    const refused = await start(client, 'google')
    const reply = await fetch(await submitPage(refused.page, { action: 'cancel' }))
    expect(await reply.text()).toContain('did not finish')
    expect(await refused.result).toEqual(failed)
    expect(console.warn).toHaveBeenLastCalledWith(expect.stringContaining('The user did not sign in'))

    // Starting a second attempt cancels the first; the second is then cancelled by the explicit
    // call.
    const first = await start(client, 'google')
    const second = await start(client, 'apple')
    expect(await first.result).toEqual(cancelled)
    client.auth.cancelProviderSignIn()
    expect(await second.result).toEqual(cancelled)

    const late = await start(client, 'google')
    // The limit is three minutes. A single timer in the list also shows that the ended attempts
    // left none behind.
    expect(client.timers.map(({ ms }) => ms)).toEqual([180_000])
    client.timers[0]!.run()
    expect(await late.result).toEqual({ ...failed, code: 'timeout' })
    // The page can still be submitted after the timeout, but nothing listens at the return
    // address, so a late answer signs nobody in.
    await expect(fetch(await submitPage(late.page, answer))).rejects.toThrow()
    expect(await client.auth.getCurrentSession()).toBeNull()
    // The cast gets a provider past the type check that the client has to refuse at run time.
    expect(await client.auth.signInWithProvider('myspace' as 'google')).toEqual({
      ok: false,
      error: 'That sign-in option is unavailable.',
    })
  })
})
