/*
 * Checks that holding the keys pauses the music and lowers the volume, and that both come back
 * after a release, a quit or a kill, on a practice Mac whose music plays throughout. Each test
 * starts from the playing state, which beforeEach waits for, so a test that stops the music or
 * Jarn has to start it again. Other tests check what the planner is told about the music, and that
 * a call keeps Jarn from touching it.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const PLAYING = { music: 'playing', volume: 0.6 }
const HELD = { music: 'paused', volume: 0.15 }

const sound = async () => ({
  music: await jarn.person.call('run', { script: `document.querySelector('.music').dataset.state` }),
  volume: (await jarn.person.call('hardware')).volume,
})

beforeAll(async () => {
  for (const permission of ['accessibility', 'microphone'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await jarn.person.call('openApp', { name: 'Music' })
  await jarn.press('Play', '[data-app=Music]')
})

beforeEach(async () => {
  await soon(jarn.keysHealth).toBe('ok')
  // The hold gives up on a helper that is still starting.
  await soon(() => jarn.run('index.html', 'jarn.outputState()')).toEqual({
    muted: false,
    volume: PLAYING.volume,
  })
  await soon(() => jarn.run('index.html', 'jarn.runningApps()')).toContain('Music')
  await soon(sound).toEqual(PLAYING)
})

afterEach(jarn.releaseKeys)

const MET_WITHIN_MS = 10_000
const MAX_HOLDS = 4

/**
 * Holds the keys until the condition is met. Jarn gives the system a second or two to say what plays, which may be too
 * little on a busy machine, and the user then presses again.
 */
async function holdUntil(isMet: () => boolean | Promise<boolean>) {
  // A hold that works leaves the keys down, and the caller releases them. Four holds of up to ten
  // seconds each bound the wait.
  for (let holds = 0; holds < MAX_HOLDS && !(await isMet()); holds++) {
    await jarn.releaseKeys()
    // Each attempt starts from the full sound, so what a failed hold left half done cannot count
    // for the next.
    await soon(sound).toEqual(PLAYING)
    await jarn.holdKeys()
    for (const until = Date.now() + MET_WITHIN_MS; Date.now() < until && !(await isMet()); ) await sleep(50)
  }
  expect(await isMet()).toBe(true)
}
/**
 * Both values must match in the same reading, with the volume at exactly 0.15, a quarter of what
 * it was.
 */
const holdUntilQuiet = () => holdUntil(async () => isDeepStrictEqual(await sound(), HELD))

it('pauses the music and lowers the volume for a hold, and brings both back', async () => {
  await holdUntilQuiet()
  await jarn.releaseKeys()
  await soon(sound).toEqual(PLAYING)
})

it('brings them back at the next start when Jarn was killed during the hold', async () => {
  await holdUntilQuiet()
  await jarn.kill('SIGKILL')
  await jarn.releaseKeys()
  // With Jarn killed, letting go of the keys changes nothing, so it is the next start that has to
  // bring the sound back.
  expect(await sound()).toEqual(HELD)
  await jarn.start()
  await soon(sound).toEqual(PLAYING)
})

it('brings them back when Jarn quits during the hold', async () => {
  await holdUntilQuiet()
  // Quits while the keys are still down, so that the release cannot be what restores the sound.
  await jarn.quit()
  await jarn.releaseKeys()
  await soon(sound).toEqual(PLAYING)
  await jarn.start()
})

it('plays on after "next song"', async () => {
  const song = () => jarn.person.call('run', { script: `document.querySelector('.music').dataset.name` })
  const before = await song()
  await jarn.holdAndSay('next song')
  // Waits for the new song first, as the sound may still be as before when the hold has barely
  // begun.
  await soon(song).not.toBe(before)
  await soon(sound).toEqual(PLAYING)
})

it('tells the planner how fast the song is that it has paused to hear the question, and when nothing plays', async () => {
  const listen = {
    json: wirePlan({
      interpretation: emptyInterpretation('answer', 'answer'),
      steps: [wireStep({ id: 'listen', tool: 'service', target: 'listen_audio', input: '{"seconds":4}' })],
      next: 'continue',
    }),
  }
  const plans = () => jarn.model.requests('plan')
  /** Returns what the planner is told after it has listened. */
  async function listenFor(ask: (said: string) => Promise<unknown>) {
    const before = plans().length
    jarn.model.queue(listen, answerWith('Noted.'))
    await ask('How fast is this song?')
    // Two more requests: one that is answered with the plan to listen, and one that carries what
    // was heard. The last one is therefore the one to return.
    await soon(() => plans().length).toBe(before + 2)
    await soon(jarn.island).toContain('Noted.')
    return plans().at(-1)!.text
  }
  expect(await listenFor(jarn.ask)).toContain('System Audio Recording')
  await jarn.person.call('setPermission', { permission: 'screen', word: 'granted' })
  // Asked by holding the keys, so Jarn itself has paused the song whose speed it must tell. The
  // first ask lacked the permission, and the third finds the music stopped by the user.
  expect(await listenFor(jarn.holdAndSay)).toContain('~112 BPM')
  await jarn.press('Pause', '[data-app=Music]')
  expect(await listenFor(jarn.ask)).toContain('SILENT')
  await jarn.press('Play', '[data-app=Music]')
})

it('tells the planner that the music plays which it has paused to hear the ask', async () => {
  await jarn.press('Music', '#dock')
  jarn.model.queue(answerWith('De acuerdo.'))
  await jarn.holdAndSay('Para la música')
  await soon(jarn.island).toContain('De acuerdo.')
  expect(jarn.model.requests('plan').at(-1)!.text).toContain('music is playing: Jarn pauses it only')
  await soon(sound).toEqual(PLAYING)
})

it('touches nothing during a call', async () => {
  await jarn.person.call('setHardware', { inCall: true })
  await soon(() => jarn.run('index.html', 'jarn.busyQuiet()')).toEqual({ quiet: true, reasons: ['mic'] })
  // Waits for the log, because a sound that stays as it was would look the same before Jarn has
  // noticed the hold.
  await holdUntil(() => jarn.log().includes('in a call (mic): no pause, no duck'))
  expect(await sound()).toEqual(PLAYING)
})
