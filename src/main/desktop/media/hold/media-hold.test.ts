import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DUCK_TO, DUCK_TO_BLEED } from './ducking.ts'
import { createMacPlayers, playerScripts } from './mac-players.ts'
import { createMediaHold, LOOKS_PAUSED_MS, MAX_HOLD_MS, RESUME_COALESCE_MS } from './media-hold.ts'
import { STRANDED_MAX_AGE_MS } from './record.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = vi.advanceTimersByTimeAsync

/** A Mac on which Spotify plays. Each `launch` is a new run of Jarn with the same store. */
function playingMac() {
  const mac = {
    volume: 0.6,
    state: 'playing',
    position: 42,
    running: ['Spotify'],
    browsers: [] as string[],
    reasons: [] as string[],
    /** The volume is set, but the reply comes too late. */
    setsTimeOut: false,
    scriptsRun: 0,
    notices: 0,
    record: undefined as unknown,
  }
  const scripts = playerScripts('Spotify')

  function runOsa(script: string): string | null {
    mac.scriptsRun += 1
    if (script === scripts.stateAndPosition) return `${mac.state}|${mac.position},0`
    if (script === scripts.resume) {
      mac.state = 'playing'
      return 'resumed'
    }
    if (script !== scripts.detectAndPause || mac.state !== 'playing') return null
    mac.state = 'paused'
    return `paused|${mac.position},0`
  }

  function runAx(command: string, volume?: string): string | null {
    if (command === 'audiomute') return '0'
    if (volume) mac.volume = Number(volume)
    if (volume && mac.setsTimeOut) return null
    return volume ? 'ok' : String(mac.volume)
  }

  function store(record?: unknown) {
    mac.record = record
    return { ok: true } as const
  }

  const launch = () =>
    createMediaHold({
      store: { get: () => mac.record, set: (_key, value) => store(value), delete: () => store() },
      players: createMacPlayers({
        runningApps: async () => mac.running,
        runOsa: async (script) => runOsa(script),
        runOsaDetached: runOsa,
      }),
      runAx: async (command = '', volume) => runAx(command, volume),
      runAxDetached: runAx,
      readMeeting: async () => ({ quiet: mac.reasons.length > 0, reasons: mac.reasons }),
      readBrowsersPlaying: async () => mac.browsers,
      isBenchmarkLoopback: async () => false,
      notice: () => mac.notices++,
    })
  const hold = launch()
  async function release() {
    await hold.resumeMediaAfterVoice()
    await pass(RESUME_COALESCE_MS)
  }
  return { mac, hold, launch, release, sound: () => [mac.state, mac.volume] }
}

test('keeps a volume that the user asked for while it was lowered', async () => {
  const { mac, hold, release } = playingMac()
  await hold.pauseMediaForVoice()
  expect(await hold.changeVolume((before) => before - 0.1)).toEqual({ before: 0.6, after: 0.5 })
  expect(mac.volume).toBe(DUCK_TO)
  await release()
  expect(mac.volume).toBe(0.5)
  expect(await hold.changeVolume(() => 7)).toEqual({ before: 0.5, after: 1 })
  expect(mac.volume).toBe(1)
})

test('restores the volume at the release, and resumes only if no new hold follows', async () => {
  const { mac, hold, release, sound } = playingMac()
  await hold.pauseMediaForVoice()
  expect(sound()).toEqual(['paused', DUCK_TO])
  await hold.resumeMediaAfterVoice()
  await pass(RESUME_COALESCE_MS - 1)
  expect(sound()).toEqual(['paused', 0.6])
  await hold.pauseMediaForVoice()
  await pass(RESUME_COALESCE_MS)
  expect([...sound(), mac.scriptsRun]).toEqual(['paused', DUCK_TO, 1])
  await release()
  expect([...sound(), mac.record]).toEqual(['playing', 0.6, undefined])
})

test.each([
  [false, ['playing', 0.6]],
  [true, ['paused', DUCK_TO]],
])('a release waits for its pause; a newer pause (%s) replaces it', async (pausesAgain, expected) => {
  const { hold, sound } = playingMac()
  void hold.pauseMediaForVoice()
  void hold.resumeMediaAfterVoice()
  if (pausesAgain) void hold.pauseMediaForVoice()
  await pass(2 * RESUME_COALESCE_MS)
  expect(sound()).toEqual(expected)
})

test.each([
  [{ state: 'stopped' }, ['stopped', 0.6]],
  [{ position: 90 }, ['paused', 0.6]],
  [{ running: [] }, ['paused', 0.6]],
  [{ volume: 0.9 }, ['playing', 0.9]],
])('leaves alone what the user changed during the hold: %o', async (change, expected) => {
  const { mac, hold, release, sound } = playingMac()
  await hold.pauseMediaForVoice()
  Object.assign(mac, change)
  await release()
  expect(sound()).toEqual(expected)
})

test('resumes a player that Jarn itself sent to the next song', async () => {
  const { mac, hold, release, sound } = playingMac()
  await hold.pauseMediaForVoice()
  hold.forgetHeldPosition('spotify')
  mac.position = 0
  await release()
  expect(sound()).toEqual(['playing', 0.6])
})

test('tells for some seconds longer that music only looks paused, unless the user pauses it', async () => {
  const { mac, hold, release } = playingMac()
  expect(hold.onlyLooksPaused()).toBe(false)
  await hold.pauseMediaForVoice()
  expect(hold.onlyLooksPaused()).toBe(true)
  await release()
  expect(hold.onlyLooksPaused()).toBe(true)
  await pass(LOOKS_PAUSED_MS)
  expect(hold.onlyLooksPaused()).toBe(false)

  for (const pausesBefore of [true, false]) {
    await hold.pauseMediaForVoice()
    if (!pausesBefore) await release()
    const cancelled = hold.cancelVoiceMediaResume('Spotify')
    expect(hold.onlyLooksPaused()).toBe(false)
    await pass(0)
    await cancelled
    await release()
    expect(hold.onlyLooksPaused()).toBe(false)
    mac.state = 'playing'
  }
})

test('keeps players paused while Jarn answers, at the volume of the user', async () => {
  const { hold, release, sound } = playingMac()
  await hold.pauseMediaForVoice()
  await hold.resumeMediaAfterVoice()
  hold.holdMediaForAnswer()
  await pass(2 * RESUME_COALESCE_MS)
  expect(sound()).toEqual(['paused', 0.6])
  await hold.pauseMediaForVoice()
  expect(sound()).toEqual(['paused', DUCK_TO])
  await release()
  expect(sound()).toEqual(['playing', 0.6])
})

test('does not raise a low volume, and sends no script to a player that is not running', async () => {
  const { mac, hold } = playingMac()
  Object.assign(mac, { volume: 0.1, running: [] })
  await hold.pauseMediaForVoice()
  expect(mac).toMatchObject({ volume: 0.1, scriptsRun: 0, record: undefined })
})

test('touches nothing in a call and says so once, but a calendar event is no call', async () => {
  const { mac, hold, release, sound } = playingMac()
  mac.reasons = ['mic']
  for (let round = 0; round < 2; round++) {
    await hold.pauseMediaForVoice()
    expect([...sound(), mac.notices]).toEqual(['playing', 0.6, 1])
    await release()
  }
  mac.reasons = ['calendar']
  await hold.pauseMediaForVoice()
  expect(mac.state).toBe('paused')
})

test.each([true, false])(
  'restores the volume after the only held player was cancelled (settled: %s)',
  async (settled) => {
    const { hold, release, sound } = playingMac()
    const paused = hold.pauseMediaForVoice()
    if (settled) await paused
    expect(hold.isVoiceHoldingPlayer(' spotify')).toBe(settled)
    const cancelled = hold.cancelVoiceMediaResume('spotify')
    await pass(0)
    await cancelled
    await release()
    expect(sound()).toEqual(['paused', 0.6])
  },
)

test('a player that the user pauses at any moment of the resume stays paused', async () => {
  for (let moment = 0; moment < 40; moment++) {
    const { mac, hold } = playingMac()
    await hold.pauseMediaForVoice()
    void hold.resumeMediaAfterVoice({ immediate: true })
    for (let tick = 0; tick < moment; tick++) await null
    await hold.cancelVoiceMediaResume('Spotify')
    mac.state = 'paused'
    await pass(0)
    expect([moment, mac.state]).toEqual([moment, 'paused'])
  }
})

test('lowers and restores the volume in every hold when those commands time out but take effect', async () => {
  const { mac, hold } = playingMac()
  mac.setsTimeOut = true
  for (let round = 0; round < 2; round++) {
    await hold.pauseMediaForVoice()
    expect(mac.volume).toBe(DUCK_TO)
    await hold.resumeMediaAfterVoice({ immediate: true })
    expect(mac.volume).toBe(0.6)
  }
})

test('releases a hold that the page never ends, but only long after its last turn', async () => {
  const { hold, sound } = playingMac()
  await hold.pauseMediaForVoice()
  await pass(MAX_HOLD_MS - 1000)
  await hold.pauseMediaForVoice()
  await pass(MAX_HOLD_MS - 1000)
  expect(sound()[0]).toBe('paused')
  await pass(1000)
  expect(sound()).toEqual(['playing', 0.6])
})

test('restores the player and the volume at quit', async () => {
  const { mac, hold, sound } = playingMac()
  await hold.pauseMediaForVoice()
  hold.releaseMediaHoldSync()
  expect([...sound(), mac.record]).toEqual(['playing', 0.6, undefined])
})

test.each([
  [1000, ['playing', 0.6]],
  [STRANDED_MAX_AGE_MS + 1, ['paused', DUCK_TO_BLEED]],
])('recovers from a crash during a deep duck, %i ms later', async (laterMs, expected) => {
  const { mac, hold, launch, sound } = playingMac()
  mac.browsers = ['Safari']
  await hold.pauseMediaForVoice()
  vi.clearAllTimers()
  await pass(laterMs)
  await launch().recoverStrandedMedia()
  expect([...sound(), mac.record]).toEqual([...expected, undefined])
})
