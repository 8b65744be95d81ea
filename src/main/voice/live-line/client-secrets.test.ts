/*
 * Exercises the minting of client secrets from request to result, with the real voice slot and a
 * fake fetch that plays both the backend and the voice service. Secrets are numbered by request,
 * so a value such as ek_2 shows which request a line was served from, and thereby whether a spare
 * was used. Time is faked and moves only when a test advances it. After each test the console
 * output is searched for secrets and keys.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createVoiceSlot } from '../hold/voice-slot.ts'
import { type ClientSecretDeps, createClientSecrets } from './client-secrets.ts'

/**
 * With the pool's 60 s floor and 15 s lead, a spare of this lifetime is replaced 525 s after its
 * mint.
 */
const LIFETIME_MS = 600_000
const PTT = { pttMode: true }

type Answer = () => Response | Promise<Response>
/**
 * Node's fetch rejects with this kind of error when no response arrives, unlike the 404 below,
 * which is a response.
 */
const offline: Answer = () => Promise.reject(new TypeError('fetch failed'))
const notFound: Answer = () => new Response(null, { status: 404 })

/**
 * The getters read `user` at the time of the call, so a test can change the account or style
 * halfway by altering that object. Overrides are spread last and replace any default.
 */
function setUp(overrides: Partial<ClientSecretDeps> = {}) {
  const requests: { url: string; authorization: string | null; body: Record<string, unknown> }[] = []
  const answers: Answer[] = []
  const user = { id: 'ada', style: 'chill' }
  const fetchImpl: typeof fetch = async (url, { method, headers, body } = {}) => {
    // Answered before anything is recorded, so warming a connection uses up neither a number nor a
    // queued answer.
    if (method === 'OPTIONS') return new Response(null, { status: 204 })
    const authorization = new Headers(headers).get('authorization')
    // push returns the new length, which becomes the number in the secret. Failed requests count
    // too: after three failures the next secret is ek_4.
    const count = requests.push({ url: String(url), authorization, body: JSON.parse(String(body)) })
    const value = `ek_${count}`
    // Queued answers go out first, in order; with the queue empty the request succeeds.
    return answers.shift()?.() ?? Response.json({ value, expiresAt: Date.now() + LIFETIME_MS, model: 'm' })
  }
  const voiceSlot = createVoiceSlot()
  const secrets = createClientSecrets({
    env: {},
    releaseLocked: false,
    packaged: false,
    realtimeUrl: 'https://voice.test',
    fetchImpl,
    access: {
      supabaseUrl: 'https://backend.test',
      supabaseAnonKey: 'public',
      getAccessToken: async () => 'token',
      fetchImpl,
    },
    voiceSlot,
    lineFacts: () => ({ platform: 'darwin', vocabulary: ['Kestrel'], micKind: 'builtin' }),
    getAuthUserId: async () => user.id,
    getDeviceId: async () => 'device',
    getVoiceStyle: async () => user.style,
    ...overrides,
  })
  /** Returns the function that sends the held answer. */
  function holdNextAnswer() {
    // The request stays open until the returned function is called, which lets a test change
    // something while a mint is on its way.
    const { promise, resolve } = Promise.withResolvers<Response>()
    answers.push(() => promise)
    return () => resolve(Response.json({ value: 'ek_held', expiresAt: Date.now() + LIFETIME_MS }))
  }
  // Can be used apart from `secrets` because the method does not rely on `this`.
  const mint = secrets.mintRealtimeClientSecret
  const slotOwner = () => voiceSlot.currentVoiceSlot().owner
  return { secrets, mint, requests, answers, holdNextAnswer, user, voiceSlot, slotOwner }
}

/**
 * With 0 it moves no time, but lets work that has already started run on through its promises.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  // Date has to be faked together with the timers, because the pool computes its delays from
  // Date.now().
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  // The calls are collected before the spies are restored. The check itself comes last, so a
  // failure cannot leave fake timers behind for the next test.
  const logged = vi.mocked(console.log).mock.calls.join('\n')
  vi.useRealTimers()
  vi.restoreAllMocks()
  expect(logged).not.toMatch(/ek_|sk-/)
})

describe('a mint through the backend', () => {
  it('sends what the session is built from, as the signed-in user', async () => {
    const { mint, requests } = setUp()
    expect(await mint(PTT)).toMatchObject({ value: 'ek_1', model: 'm' })
    expect(requests).toEqual([
      {
        url: 'https://backend.test/functions/v1/realtime-token',
        authorization: 'Bearer token',
        body: {
          distinctId: 'ada',
          authUserId: 'ada',
          surface: 'desktop',
          voiceStyle: 'chill',
          platform: 'darwin',
          pttMode: true,
          vocabulary: ['Kestrel'],
          micKind: 'builtin',
        },
      },
    ])
  })

  // Expiry may come in seconds or milliseconds, as a number or as text, at the top level or
  // nested: 1767225600 becomes 1767225600000, while a value already in milliseconds stays as it
  // is. A `skipped` reply is normal for a pre-warm, but a line that is waiting gets an error.
  it.each([
    [200, { value: 'ek_a', expires_at: 1767225600 }, { value: 'ek_a', expiresAt: 1767225600000 }],
    [200, { value: 'ek_a', expiresAt: 1767225600000 }, { expiresAt: 1767225600000 }],
    [200, { client_secret: { value: 'ek_a', expires_at: '1767225600' } }, { expiresAt: 1767225600000 }],
    [200, { value: 'ek_a', expiresAt: -1 }, { expiresAt: 0 }],
    [200, {}, { error: 'malformed_response' }],
    [200, { skipped: 'busy' }, { error: 'malformed_response' }],
    [503, { error: 'no_voice' }, { error: '503 no_voice' }],
    [
      503,
      { error: 'x', lasting: true, message: 'Set the key.' },
      { error: '503 x', message: 'Set the key.' },
    ],
    [500, null, { error: '500' }],
  ])('reads the reply %i %j', async (status, body, expected) => {
    const { mint, answers } = setUp()
    answers.push(() => Response.json(body, { status }))
    expect(await mint(PTT)).toMatchObject(expected)
  })

  it('retries once without a response, and a packaged build then reports "network"', async () => {
    const { mint, answers, requests } = setUp({ packaged: true, env: { JARN_OPENAI_API_KEY: 'sk-own' } })
    // The first mint uses up two failures, its try and its retry. The second meets the third
    // failure and succeeds on its retry, the fourth request, hence ek_4.
    answers.push(offline, offline, offline)
    expect(await mint(PTT)).toEqual({ error: 'network' })
    expect(await mint(PTT)).toMatchObject({ value: 'ek_4' })
    // Although a key is set, a packaged build does not turn to the voice service when the network
    // is down.
    expect(requests.filter(({ url }) => url.includes('voice.test'))).toEqual([])
  })
})

describe('spare secrets', () => {
  it('hands out a spare once, to its own kind of line, and mints the next', async () => {
    const { secrets, mint, requests } = setUp()
    expect(secrets.prewarmRealtimeOnActivation('launch')).toBe(true)
    await pass()
    expect(requests[0]!.body.prewarm).toBe(true)
    // The spare is for push-to-talk, so the hands-free line has to mint its own.
    expect(await mint()).toMatchObject({ value: 'ek_2' })
    expect(await mint(PTT)).toMatchObject({ value: 'ek_1' })
    await pass(5000)
    // Two requests so far, then one pre-warm for each kind of line: the hands-free one was
    // scheduled first and gets ek_3, the push-to-talk one ek_4.
    expect(requests).toHaveLength(4)
    expect(await mint(PTT)).toMatchObject({ value: 'ek_4' })
  })

  it('replaces a spare before it goes stale', async () => {
    const { secrets, mint, requests } = setUp()
    secrets.prewarmRealtimeOnActivation('launch')
    // The refresh comes at 525 s. Its own replacement would be due 525 s later, beyond the time
    // passed here, so there are exactly two requests.
    await pass(LIFETIME_MS)
    expect(requests).toHaveLength(2)
    expect(await mint(PTT)).toMatchObject({ value: 'ek_2' })
  })

  // In the sleep case the clock jumps without firing the refresh timer, as on a machine that wakes
  // up. Exactly 60 000 ms are then left, and the floor itself already counts as stale.
  it.each<[string, (world: ReturnType<typeof setUp>) => unknown]>([
    ['the machine slept until it was stale', () => vi.setSystemTime(Date.now() + LIFETIME_MS - 60_000)],
    ['the account changed', ({ user }) => Object.assign(user, { id: 'bob' })],
    ['the voice style changed', ({ user }) => Object.assign(user, { style: 'energetic' })],
    ['the pool was invalidated', ({ secrets }) => secrets.invalidateRealtimeTokenCache()],
  ])('does not use a spare after %s', async (_name, change) => {
    const world = setUp()
    world.secrets.prewarmRealtimeOnActivation('launch')
    await pass()
    change(world)
    expect(await world.mint(PTT)).toMatchObject({ value: 'ek_2' })
  })

  it('replaces the spare, or one on its way, when the user has new names', async () => {
    const { secrets, mint, requests, holdNextAnswer } = setUp()
    // With no spare kept, scheduled or on its way there is nothing to renew, so no request
    // follows.
    secrets.renewSpares('new names')
    await pass(5000)
    expect(requests).toEqual([])
    const answer = holdNextAnswer()
    secrets.prewarmRealtimeOnActivation('launch')
    await pass()
    // The open pre-warm carries the old names. Renewal makes its answer void and schedules
    // another, so ek_held does not reach a line.
    secrets.renewSpares('new names')
    answer()
    await pass(5000)
    expect(await mint(PTT)).toMatchObject({ value: 'ek_2' })
    expect(requests).toHaveLength(2)
  })

  it('drops a pre-warm that completes after a forced fresh mint', async () => {
    const { secrets, mint, holdNextAnswer } = setUp()
    const answer = holdNextAnswer()
    secrets.prewarmRealtimeOnActivation('launch')
    await pass()
    // Forcing a fresh mint empties the pool and moves its epoch on, so the answer released
    // afterwards is dropped. This mint is ek_2 and the next one ek_3.
    await mint({ ...PTT, forceFresh: true })
    answer()
    await pass()
    expect(await mint(PTT)).toMatchObject({ value: 'ek_3' })
  })

  it('neither retries a failed pre-warm nor repeats it at the next activation', async () => {
    const { secrets, answers, requests } = setUp()
    answers.push(offline)
    secrets.prewarmRealtimeOnActivation('launch')
    await pass(1000)
    // Only 1 s has passed since the last activation, well inside the pool's 20 s gap.
    expect(secrets.prewarmRealtimeOnActivation('push-to-talk')).toBe(false)
    expect(requests).toHaveLength(1)
  })
})

describe('the voice slot', () => {
  it('is held by a hands-free line until it ends, and not after a failure or by a push-to-talk line', async () => {
    const { secrets, mint, answers, slotOwner } = setUp()
    await mint(PTT)
    expect(slotOwner()).toBe('free')
    await mint()
    expect(slotOwner()).toBe('realtime_ambient')
    secrets.endHandsFreeLine()
    expect(slotOwner()).toBe('free')
    // No time has passed, so the pre-warms scheduled by the earlier mints have not run and this
    // answer goes to the next mint.
    answers.push(() => new Response(null, { status: 500 }))
    await mint()
    expect(slotOwner()).toBe('free')
  })

  it('refuses a hands-free line when the keys take the slot during or before its mint', async () => {
    const { secrets, mint, holdNextAnswer, requests, voiceSlot, slotOwner } = setUp()
    const answer = holdNextAnswer()
    const minted = mint()
    await pass()
    // Taken while the first mint waits for its answer. That mint finds its slot lost when the
    // answer arrives, and the second is refused before it sends anything, which leaves one
    // request.
    voiceSlot.acquireVoiceSlot('ptt_mic')
    answer()
    expect([await minted, await mint()]).toEqual([{ error: 'voice_slot_busy' }, { error: 'voice_slot_busy' }])
    // Ending a line that lost its slot must not free the slot for its new owner.
    secrets.endHandsFreeLine()
    expect([slotOwner(), requests.length]).toEqual(['ptt_mic', 1])
  })
})

describe('the development path', () => {
  // The second row has only a general key in a release, which is not spent without the direct
  // flag, so no request reaches the voice service. The last row shows the app's own key winning
  // over the general one.
  it.each([
    [false, { OPENAI_API_KEY: 'sk-general' }, 'Bearer sk-general'],
    [true, { OPENAI_API_KEY: 'sk-general' }, undefined],
    [true, { OPENAI_API_KEY: 'sk-general', JARN_REALTIME_DIRECT: '1' }, 'Bearer sk-general'],
    [true, { OPENAI_API_KEY: 'sk-general', JARN_OPENAI_API_KEY: 'sk-own' }, 'Bearer sk-own'],
  ])('with release=%s and %j it spends the key %s', async (releaseLocked, env, authorization) => {
    const { mint, answers, requests } = setUp({ releaseLocked, env })
    // In direct mode the backend is not asked, so a queued 404 would be taken by the voice
    // service's request instead.
    if (!('JARN_REALTIME_DIRECT' in env)) answers.push(notFound)
    expect(await mint(PTT)).toMatchObject(
      authorization ? { value: expect.any(String) } : { error: 'missing_api_key' },
    )
    expect(requests.find(({ url }) => url.includes('voice.test'))?.authorization).toBe(authorization)
  })

  it('keeps the key out of a failure that quotes it', async () => {
    const { mint, answers } = setUp({ env: { JARN_OPENAI_API_KEY: 'sk-own', JARN_REALTIME_DIRECT: '1' } })
    answers.push(() => new Response('Incorrect key: sk-own', { status: 401 }))
    expect(await mint(PTT)).toEqual({ error: '401 Incorrect key: [key]' })
  })
})
