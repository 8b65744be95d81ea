/*
 * Runs the drag card against a fake desktop and fake timers, with the position of System Settings
 * held in a mutable state object. Each test starts a show, changes that state or the pointer, then
 * advances the clock so that the card's polling and follow interval see the change. Between them
 * the tests cover waiting and following, overlapping shows, and the time limit on bringing System
 * Settings back to the front.
 */
import { posix } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { fakeDesktop } from '../../../surfaces/desktop.testing.ts'
import { createDragCard, DRAG_REFRONT_MS } from './drag-card.ts'

beforeEach(() => {
  // Fake timers replace Date as well, which the card reads through its default `now`.
  vi.useFakeTimers()
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  return () => vi.useRealTimers()
})

function setUp() {
  const desktop = fakeDesktop()
  // The stubs below read this object at each call, so a test can move or reveal System Settings
  // halfway through a show.
  const state = { countedApp: 'Jarn', settings: null as Frame | null, dragged: [] as string[] }
  const card = createDragCard({
    platform: {
      ...desktop.platform,
      application: {
        ...desktop.platform.application,
        paths: { application: '/app', resources: '/res', bundle: '/Applications/Jarn.app' } as never,
      },
      images: { fromFile: () => ({ png: new Uint8Array() }) } as never,
      os: { name: 'darwin', path: posix } as never,
    },
    hardenPageContents() {},
    registerStealthWindow() {},
    findSettings: async () => state.settings,
    focusSettings: async () => {},
    isSetupActive: () => true,
    countedApp: () => state.countedApp,
  })
  return { desktop, card, state }
}

const settings = { x: 100, y: 100, w: 600, h: 400 }

test('waits for System Settings, and follows its window', async () => {
  const { desktop, card, state } = setUp()
  const shown = card.showDragHelper('ax')
  await vi.advanceTimersByTimeAsync(1000)
  state.settings = settings
  // The search polls every 250 ms, so a window that appears at 1000 ms is found by the next poll,
  // well within these 500 ms.
  await vi.advanceTimersByTimeAsync(500)
  expect(await shown).toEqual(settings)
  const { window } = desktop.windows[0]!
  const { x, y } = window.bounds()
  // A shift of 2 pixels equals the follow slop, and only a larger one moves the card.
  state.settings = { ...settings, x: settings.x + 2 }
  await vi.advanceTimersByTimeAsync(1000)
  expect(window.bounds()).toMatchObject({ x, y })
  state.settings = { ...settings, x: settings.x + 50 }
  await vi.advanceTimersByTimeAsync(1000)
  expect(window.bounds()).toMatchObject({ x: x + 50, y })
})

test('only the latest of two shows opens the card, and other permissions have none', async () => {
  const { desktop, card, state } = setUp()
  const first = card.showDragHelper('ax')
  const second = card.showDragHelper('screen')
  // A permission without a card is refused before the turn counter is raised, so this call does
  // not cancel the second show.
  expect(await card.showDragHelper('input')).toBeNull()
  state.settings = settings
  await vi.advanceTimersByTimeAsync(5000)
  expect(await Promise.all([first, second])).toEqual([null, settings])
  expect(desktop.windows).toHaveLength(1)
})

test('System Settings stays in front while the user drags Jarn over it', async () => {
  const { desktop, card, state } = setUp()
  state.settings = settings
  await card.showDragHelper('ax')
  desktop.pointer = { x: 700, y: 500 }
  expect(card.shouldRefrontSettings()).toBe(false)
  Object.assign(desktop.windows[0]!.window.page, { dragFile: (file: string) => state.dragged.push(file) })
  card.dragApp()
  expect(state.dragged).toEqual(['/Applications/Jarn.app'])
  // At 7999 ms the drag still counts; the last millisecond below reaches 8000 and ends it.
  vi.advanceTimersByTime(DRAG_REFRONT_MS - 1)
  expect(card.shouldRefrontSettings()).toBe(true)
  desktop.pointer = { x: 20, y: 20 }
  expect(card.shouldRefrontSettings()).toBe(false)
  desktop.pointer = { x: 700, y: 500 }
  vi.advanceTimersByTime(1)
  expect(card.shouldRefrontSettings()).toBe(false)
})
