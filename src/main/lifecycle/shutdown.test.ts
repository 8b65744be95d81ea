/*
 * Drives the shutdown tracker with emitted app, power and update events and a hand-moved clock,
 * then checks what it answers. `setUp` builds a fresh tracker for each test and subscribes it, so
 * flags set by one test can't reach another. The tracker's time passes only through `pass`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createEvents } from '../../platform/chromium/events.ts'
import type { PowerEvents } from '../../platform/power.ts'
import type { UpdateEvents } from '../../platform/update-client.ts'
import { fakeApplication, fakeWindow } from './application.testing.ts'
import { AFTER_SLEEP_WINDOW_MS, createShutdown } from './shutdown.ts'

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

async function setUp() {
  let now = 1_000_000
  const app = fakeApplication()
  const power = createEvents<PowerEvents>()
  const updates = createEvents<UpdateEvents>()
  const platform = { application: app.application, power, updates } as never
  const shutdown = createShutdown({ platform, now: () => now })
  shutdown.watchShutdownAndSleep()
  // The sleep listeners are added only after `whenReady()` resolves, so a turn of the event loop
  // has to pass before a test emits 'suspend'.
  await new Promise(setImmediate)
  return {
    shutdown,
    app,
    power,
    updates,
    pass(ms: number) {
      now += ms
    },
  }
}

it('distinguishes a process death during sleep from a crash', async () => {
  const { shutdown, app, power, pass } = await setUp()
  const judge = () => ['killed', 'crashed'].map((reason) => shutdown.processGoneDisposition(reason))
  expect(judge()).toEqual(['report', 'report'])
  power.emit('suspend')
  pass(3_600_000)
  expect(judge()).toEqual(['after_sleep', 'report'])
  power.emit('resume')
  // The window includes its last millisecond: 60,000 ms after waking still counts as sleep, 60,001
  // no longer does.
  pass(AFTER_SLEEP_WINDOW_MS)
  expect(judge()).toEqual(['after_sleep', 'report'])
  pass(1)
  expect(judge()).toEqual(['report', 'report'])
  app.emit('before-quit')
  expect(judge()).toEqual(['ignore', 'ignore'])
})

it('cancels the shutdown after a failed update install, but not after a quit', async () => {
  const { shutdown, app, updates } = await setUp()
  const reopened = vi.fn()
  // The throwing hook is registered first, to show that the next one still runs.
  shutdown.onShutdownCalledOff(() => {
    throw new Error('a broken hook')
  })
  shutdown.onShutdownCalledOff(reopened)
  updates.emit('quitting-to-install')
  expect([shutdown.isAppShuttingDown(), shutdown.notedQuitPath()]).toEqual([true, 'update_install'])
  expect(shutdown.updateInstallFailedAppStaysUp()).toBe(true)
  expect(shutdown.updateInstallFailedAppStaysUp()).toBe(false)
  expect([shutdown.isAppShuttingDown(), shutdown.notedQuitPath()]).toEqual([false, 'other'])
  expect(reopened).toHaveBeenCalledOnce()

  updates.emit('quitting-to-install')
  // A real quit is now under way too, so clearing the update flag leaves the app shutting down.
  app.emit('before-quit')
  expect(shutdown.updateInstallFailedAppStaysUp()).toBe(false)
  expect(shutdown.isAppShuttingDown()).toBe(true)
})

it('destroys a window created during the quit, after its creator has returned', async () => {
  const { shutdown, app } = await setUp()
  const { window } = fakeWindow()
  expect(shutdown.destroyWindowCreatedDuringShutdown(window)).toBe(false)
  app.emit('before-quit')
  expect(shutdown.destroyWindowCreatedDuringShutdown(window)).toBe(true)
  expect(window.isDestroyed()).toBe(false)
  // The destruction was queued with `setImmediate` before this one, so it has run when the wait
  // ends.
  await new Promise(setImmediate)
  expect(window.isDestroyed()).toBe(true)
})
