/*
 * Drives the controller with fake helper processes and a fake clock, from the sensor probe through
 * the knock stream to the gestures. The world object stands for the stored switch and the busy
 * reason, which a test can change midway. Since the probe is itself a spawned child, it counts in
 * the expected numbers of children.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeChildren } from '../fake-child.testing.ts'
import { KnockController } from './controller.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp(enabled: boolean) {
  const { children, child, spawn } = fakeChildren()
  const world = { enabled: enabled as unknown, busy: undefined as string | undefined }
  const gestures: unknown[] = []
  const controller = new KnockController({
    storage: {
      get: () => world.enabled,
      set(_key, value) {
        world.enabled = value
        return { ok: true }
      },
    },
    spawnHelper: spawn,
    busy: () => world.busy,
    talk: (peakMg) => gestures.push(peakMg),
    workspace: () => gestures.push('workspace'),
  })
  // The zero advance lets the pending promises settle, so the stream has been started when this
  // returns.
  async function answerProbe(available: boolean) {
    child().print('starting', JSON.stringify({ available }))
    child().exit(0)
    await vi.advanceTimersByTimeAsync(0)
  }
  return { controller, world, gestures, children, child, answerProbe }
}

test('acts on double and triple knocks only, and on none while busy or switched off', async () => {
  const { controller, world, gestures, child, answerProbe } = setUp(true)
  void controller.load()
  await answerProbe(true)
  // Two of these lines act: 2.4 is taken as a double with its peak rounded to 813, and 3 as a
  // triple. The counts 1 and 4 and the text "2" do nothing.
  child().print('{"knock":2.4,"peakMg":812.6}', '{"knock":3}', '{"knock":1}', '{"knock":4}', '{"knock":"2"}')
  child().print('{"knock":2,"ignored":"typing"}', 'not JSON')
  world.busy = 'an ask is running'
  child().print('{"knock":2}')
  world.busy = undefined
  expect(await controller.setEnabled(false)).toEqual({ enabled: false, available: true })
  // The stream has been ended by now, so this double must add no gesture.
  child().print('{"knock":2}')
  expect([gestures, child().signals, world.enabled]).toEqual([[813, 'workspace'], ['SIGTERM'], false])
})

// Both calls wait for the same probe. When it succeeds the switch is already off, so the probe
// stays the single child.
test('starts no stream when the switch goes off during the probe', async () => {
  const { controller, children, answerProbe } = setUp(false)
  void controller.setEnabled(true)
  void controller.setEnabled(false)
  await answerProbe(true)
  expect(children).toHaveLength(1)
})

test('a probe that hangs is killed and counts as no sensor', async () => {
  const { controller, child } = setUp(false)
  const state = controller.state()
  await vi.advanceTimersByTimeAsync(3000)
  expect([(await state).available, child().signals]).toEqual([false, ['SIGTERM']])
})

// The first probe fails after 3000 ms and is forgotten, so the state query within setEnabled
// probes again, and that answer starts the stream.
test('listens after the switch went on although the first probe timed out', async () => {
  const { controller, child, answerProbe } = setUp(false)
  const state = controller.setEnabled(true)
  await vi.advanceTimersByTimeAsync(3000)
  await answerProbe(true)
  expect([await state, child().args]).toEqual([{ enabled: true, available: true }, ['knock']])
})

test('restarts a failing stream three times, and again after a wake', async () => {
  const { controller, children, child, answerProbe } = setUp(true)
  void controller.load()
  await answerProbe(true)
  // Each advance covers the longest delay of 30,000 ms, yet no stream lives the 60,000 ms that
  // would clear the failures. Rounds after the last restart exit a child that the controller no
  // longer holds.
  for (let round = 0; round < 6; round++) {
    child().exit(1)
    await vi.advanceTimersByTimeAsync(30_000)
  }
  // One probe, the first stream and three restarts make five. The restart below reuses the
  // positive probe, so it adds just one stream.
  expect(children).toHaveLength(5)
  await controller.restart()
  expect(children).toHaveLength(6)
})
