/*
 * Drives a real Lifecycle through connecting, connection loss, idling and deferred stops, against
 * a fake line, a fake voice service and a fake clock. A test starts either from an unopened world
 * or from one that is already live, then injects a fault or moves the clock. The outcome is read
 * mainly from the owner's callbacks, whose order matters as much as their content.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { RealtimeClientSecret } from '../../../../shared/ipc/voice.ts'
import { textItemEvent } from '../../../../shared/voice/realtime/client-events.ts'
import { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import { HANDSHAKE_TIMEOUT_MS } from '../connection/connect.ts'
import { REALTIME_DISCONNECT_GRACE_MS } from '../connection/drop-watch.ts'
import { fakeVoiceService } from '../connection/peer.testing.ts'
import { fakeLine } from '../line.testing.ts'
import { STOP_DEFER_CAP_MS } from './deferred-stop.ts'
import { IDLE_CHECK_INTERVAL_MS, IDLE_LINGER_MAX_MS, IDLE_TIMEOUT_MS } from './idle.ts'
import { Lifecycle } from './lifecycle.ts'
import { seedConversationItems } from './seed.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The async variant also lets promise callbacks run between timers, so pass(0) settles pending
 * awaits without moving the clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function setUp() {
  const { line, callbacks, use } = fakeLine()
  const service = fakeVoiceService()
  const jarn = {
    realtimeToken: vi.fn(
      async (): Promise<RealtimeClientSecret> => ({ value: 'secret', expiresAt: 0, model: 'm' }),
    ),
    busyQuiet: vi.fn(async () => ({ quiet: false, reasons: ['call'] })),
    onAudioServiceGone: () => () => {},
  }
  const recent = new RecentConversation()
  // The cadence agrees to any hello, so only the greet flag and the quiet state decide in these
  // tests.
  const greetingCadence = { eligible: () => true, accepted: vi.fn() }
  line.input.open.mockResolvedValue({ track: null, meterMs: 0 })
  // Puts the real part on the line in place of the mock, so code that reads line.life reaches the
  // object under test.
  const life = use('life', new Lifecycle(line, { ...service.services, jarn, recent, greetingCadence }))
  return {
    ...service,
    line,
    life,
    jarn,
    recent,
    callbacks,
    // Greeting is off here although Lifecycle defaults to on, so a test has to ask for the hello.
    open: (greet = false) => life.open({ pttMode: true, greet }),
    statuses: () =>
      callbacks.onStatus.mock.calls.map(([status, error]) => (error ? `${status}: ${error}` : status)),
  }
}

async function live() {
  const world = setUp()
  await world.open()
  return world
}

describe('connecting', () => {
  it('posts the rewritten offer with the secret, and sends the history before an ask that waited for the line', async () => {
    const { open, line, recent, services, sent, callbacks, statuses } = setUp()
    line.record.pushTurn({ role: 'user', text: 'earlier', at: 1 })
    recent.recordJarnTurn('an answer')
    callbacks.onStatus.mockImplementation((status) => {
      // Plays an owner that sends its kept ask from inside the callback. If "live" were reported
      // before the seeding, the ask would land ahead of the history.
      if (status === 'live') line.channel.send(textItemEvent('user', 'the ask'))
    })
    await open()

    expect(statuses()).toEqual(['connecting', 'live'])
    expect(services.fetch.mock.calls[0]?.[1]).toMatchObject({
      headers: { Authorization: 'Bearer secret' },
      body: expect.stringContaining('usedtx=0'),
    })
    // The skipped first event is the buffer clear that goes out before the seeds.
    expect(sent.slice(1)).toEqual([
      textItemEvent('user', 'earlier'),
      textItemEvent('assistant', 'an answer'),
      textItemEvent('user', 'the ask'),
    ])
    // A recent turn that was sent as a seed also becomes part of the line's own record.
    expect(line.record.holds('assistant', 'an answer')).toBe(true)
  })

  it('connects with a fresh secret when the service refuses the first one', async () => {
    const { open, jarn, services, statuses } = setUp()
    // Only the first request is refused; the next one gets the fake service's normal answer.
    services.fetch.mockResolvedValueOnce(new Response('', { status: 401 }))
    await open()
    expect(statuses()).toEqual(['connecting', 'live'])
    expect(jarn.realtimeToken).toHaveBeenLastCalledWith({ pttMode: true, forceFresh: true })
  })

  it('seeds each turn once, up to the limit, in the order in which they were said', () => {
    const turns = (...times: number[]) => times.map((at) => ({ role: 'user', text: `turn ${at}`, at }))
    // Turns 2, 3 and 4 come from the resumed line. Of the recent ones, 1 is added, 4 is skipped as
    // a duplicate and 5 fills the limit, so 6 is left out. Sorting then moves 1 to the front.
    expect(seedConversationItems(turns(2, 3, 4), turns(1, 4, 5, 6), 5)).toEqual(turns(1, 2, 3, 4, 5))
  })

  it.each([
    { greet: true, quiet: false, hellos: 1 },
    { greet: true, quiet: true, hellos: 0 },
    { greet: false, quiet: false, hellos: 0 },
  ])('says $hellos hello with greet=$greet and quiet=$quiet', async ({ greet, quiet, hellos }) => {
    const { open, jarn, line } = setUp()
    jarn.busyQuiet.mockResolvedValue({ quiet, reasons: [] })
    await open(greet)
    // The hello waits for busyQuiet, which open does not await. Without this step a count of 0
    // would prove nothing.
    await pass(0)
    expect(line.output.narrate).toHaveBeenCalledTimes(hellos)
  })

  it('ends without an error when it is stopped while the secret is awaited', async () => {
    const { open, life, jarn, services, line, statuses } = setUp()
    // This promise never settles, so only the stop can get open to return.
    jarn.realtimeToken.mockReturnValue(new Promise(() => {}))
    const opened = open()
    // Lets open reach the token request. A stop before its first microtask would end the line
    // without "connecting" being reported.
    await pass(0)
    life.stop()
    await opened
    expect(statuses()).toEqual(['connecting', 'ended'])
    expect(services.fetch).not.toHaveBeenCalled()
    expect(line.input.dispose).toHaveBeenCalledOnce()
  })

  type World = ReturnType<typeof setUp>
  // Each row pairs the start of the expected message with a fault that is set before the open. In
  // the last row the peer never opens, so the handshake has to time out.
  it.each<[string, (world: World) => unknown]>([
    ['No microphone', ({ line }) => line.input.open.mockRejectedValue(new Error('No microphone'))],
    [
      'Couldn’t reach the voice service',
      ({ jarn }) => jarn.realtimeToken.mockResolvedValue({ error: 'network' }),
    ],
    [
      'Voice is rate-limited',
      ({ services }) => services.fetch.mockResolvedValue(new Response('', { status: 429 })),
    ],
    [
      'Voice connection failed',
      ({ services }) => services.fetch.mockRejectedValue(new TypeError('Failed to fetch')),
    ],
    ['Voice connection failed', ({ peer }) => Object.assign(peer, { opens: false })],
  ])('reports "%s", gives the microphone back and leaves no timer', async (message, fault) => {
    const world = setUp()
    fault(world)
    // The clock must move while open is pending. Awaiting open alone would hang on the handshake
    // timeout, which runs on fake time.
    await Promise.all([world.open(), pass(HANDSHAKE_TIMEOUT_MS)])
    expect(world.statuses()).toEqual(['connecting', expect.stringContaining(`error: ${message}`)])
    expect(world.line.input.dispose).toHaveBeenCalledOnce()
    expect(vi.getTimerCount()).toBe(0)
  })

  it('reports a backend without a voice as a refusal, not as an error', async () => {
    const { open, jarn, callbacks, statuses, life } = setUp()
    jarn.realtimeToken.mockResolvedValue({ error: '503 no_voice' })
    await open()
    expect(callbacks.onBlocked).toHaveBeenCalledWith(expect.any(String), { reason: '503 no_voice' })
    // Neither "error" nor "ended" follows: the refusal is itself the one report of how the line
    // ended.
    expect([statuses(), life.closed]).toEqual([['connecting'], true])
  })
})

describe('a lost connection', () => {
  it('is forgiven when it recovers within the grace', async () => {
    const { peer, life } = await live()
    peer.becomes('disconnected')
    expect(life.inDropGrace).toBe(true)
    await pass(REALTIME_DISCONNECT_GRACE_MS - 1)
    peer.becomes('connected')
    // Waiting a full grace after the recovery shows that the first timer was cancelled, not just
    // overtaken.
    await pass(REALTIME_DISCONNECT_GRACE_MS)
    expect([life.closed, life.inDropGrace]).toEqual([false, false])
  })

  it('ends the line when the first grace runs out', async () => {
    const { peer, statuses } = await live()
    peer.becomes('disconnected')
    await pass(REALTIME_DISCONNECT_GRACE_MS - 1)
    // A repeated "disconnected" must not restart the grace. If it did, the single millisecond
    // below would not be enough to end the line.
    peer.becomes('disconnected')
    await pass(1)
    expect(statuses().at(-1)).toBe('error: Connection dropped')
  })

  it.each(['failed', 'channel closed'])(
    'hands the interrupted line back after the error (%s)',
    async (how) => {
      const { peer, line, callbacks } = await live()
      const calls: string[] = []
      line.output.lineInProgress = 'It is sunny.'
      // The mock empties the line on dispose, so the text survives only if Lifecycle reads it
      // before the teardown.
      line.output.dispose.mockImplementation(() => Object.assign(line.output, { lineInProgress: '' }))
      callbacks.onTransportDropped.mockImplementation(() => calls.push('dropped'))
      callbacks.onStatus.mockImplementation((status) => calls.push(status))
      callbacks.onSpokenLineLost.mockImplementation((lost) => calls.push(lost))
      if (how === 'failed') peer.becomes('failed')
      else peer.dataChannel.close()
      expect(calls).toEqual(['dropped', 'error', 'It is sunny.'])
    },
  )

  it('is not reported after a stop', async () => {
    const { peer, life, statuses } = await live()
    peer.becomes('disconnected')
    life.stop()
    peer.becomes('failed')
    // Runs past the grace that began before the stop, so a leftover timer would show up as an
    // extra status.
    await pass(REALTIME_DISCONNECT_GRACE_MS)
    expect(statuses()).toEqual(['connecting', 'live', 'ended'])
  })
})

describe('an idle line', () => {
  it('ends while its microphone is open, but not during a task', async () => {
    const { line, life } = await live()
    line.asks.taskActive = true
    // The fake line's microphone is open, so the 45 s limit applies and only the task keeps the
    // line alive.
    await pass(IDLE_TIMEOUT_MS * 2)
    expect(life.closed).toBe(false)
    line.asks.taskActive = false
    // Idle time kept counting during the task, so the next check ends the line at once.
    await pass(IDLE_CHECK_INTERVAL_MS)
    expect(life.closed).toBe(true)
  })

  it('lingers while its microphone is closed, counted from the last activity', async () => {
    const { line, life, callbacks, receive } = await live()
    line.input.deviceOpen = false
    // Going live noted the last activity at this same instant, so the linger deadline counts from
    // now.
    const endsAt = Date.now() + IDLE_LINGER_MAX_MS
    await pass(IDLE_TIMEOUT_MS * 2)
    receive({ type: 'output_audio_buffer.stopped' })
    // The checks between 45 s and 90 s repeat one deadline, yet the owner hears it once. The
    // stopped event counts as activity and withdraws it with null.
    expect(callbacks.onLinger.mock.calls.flat()).toEqual([endsAt, null])
    // The linger starts again at 90 s and runs 300 s. Both are multiples of the 5 s check, so a
    // check falls exactly on the deadline at 390 s.
    await pass(IDLE_LINGER_MAX_MS - 1)
    expect(life.closed).toBe(false)
    await pass(1)
    expect(life.closed).toBe(true)
  })
})

describe('a stop during speech', () => {
  async function deferred() {
    const world = await live()
    world.line.output.speaking = true
    // Not awaited, because it settles only when the deferral is over. It is returned inside an
    // object, as an async function that returned the bare promise would wait for it.
    const over = world.life.stopWhenQuiet('test')
    await pass(1000)
    expect(world.life.closed).toBe(false)
    expect(world.line.input.setMuted).toHaveBeenLastCalledWith(true)
    return { ...world, over }
  }

  it.each([
    ['the speech drains', false, 1000],
    ['the cap is reached', true, STOP_DEFER_CAP_MS],
  ])('ends the line when %s', async (_, speaking, ms) => {
    const { line, over, statuses } = await deferred()
    line.output.speaking = speaking
    // The helper has already used up one second of the cap, so a full cap from here is more than
    // enough.
    await Promise.all([over, pass(ms)])
    expect(statuses().at(-1)).toBe('ended')
  })

  it('keeps the line and unmutes it when it is cancelled', async () => {
    const { line, life, over } = await deferred()
    life.cancelDeferredStop('push-to-talk press')
    line.output.speaking = false
    // Outlasts both the poll and the cap. The 21 s in total stay below the 45 s idle limit, so the
    // idle check cannot end the line either.
    await Promise.all([over, pass(STOP_DEFER_CAP_MS)])
    expect(life.closed).toBe(false)
    expect(line.input.setMuted).toHaveBeenLastCalledWith(false)
  })
})
