import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createJarnIsland } from '../../preload/jarn-island.ts'
import { fakeDesktop, laptop } from './desktop.testing.ts'
import { createIsland, MORPH_MS } from './island.ts'
import type { HardeningOptions } from './page-guard.ts'

const desk = { ...laptop, id: 2, bounds: { x: 1440, y: 0, width: 1920, height: 1080 }, builtIn: false }
desk.workArea = { ...desk.bounds, y: 25, height: 1055 }

beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function setUp() {
  const desktop = fakeDesktop()
  const heard: unknown[] = []
  const hardened: HardeningOptions[] = []
  const isAppShuttingDown = vi.fn(() => false)
  const island = createIsland({
    platform: desktop.platform,
    hardenPageContents: (_page, options) => void hardened.push(options),
    isAppShuttingDown,
    noteIslandState: vi.fn(),
    followUpdate: (change) => heard.push(['before the page', change]),
  })

  /** The page of the latest window begins to listen. */
  function loadPage() {
    const page = createJarnIsland(desktop.windows.at(-1)!.client)
    page.onUpdate((change) => heard.push(['update', change]))
    page.onShown((gesture) => heard.push(['shown', gesture]))
    page.onSafeArea((safeArea) => heard.push(['safe area', safeArea.top]))
    page.listening()
    return page
  }
  /** What the page heard since the last time. */
  const news = () => heard.splice(0)
  return { desktop, island, isAppShuttingDown, hardened, loadPage, news }
}

test('the island comes on screen once its page knows how high it is', async () => {
  const { desktop, island, isAppShuttingDown, loadPage, news } = setUp()
  const whenShown = vi.fn()
  island.updateIsland({ permission: null, task: 'Book a table' })
  expect(island.showIsland({ force: true })).toBe(false)
  expect(island.showIsland({ reason: 'start' })).toBe(false)
  island.whenIslandShown(whenShown)
  news()

  const page = loadPage()
  expect(news()).toEqual([
    ['safe area', 38],
    ['update', { permission: null, task: 'Book a table', active: false, paused: null }],
  ])
  const window = island.getIslandWindow()!
  expect(window.isVisible()).toBe(false)
  expect(await page.setMode('panel', 38)).toBe(38)
  expect(window.isVisible()).toBe(true)
  expect(window.bounds()).toMatchObject({ x: 480, y: 0, width: 480 })
  expect(whenShown).toHaveBeenCalledOnce()
  expect(news()).toContainEqual(['shown', true])

  expect(island.showIsland()).toBe(false)
  expect(news()).toEqual([['shown', false]])
  // The way to System Settings.
  window.setFocusable(false)
  window.hide()
  expect(island.showIsland()).toBe(true)
  expect(desktop.windows).toHaveLength(1)
  expect(desktop.windows[0]!.facts.focusable).toBe(true)

  window.destroy()
  isAppShuttingDown.mockReturnValue(true)
  expect(island.showIsland({ force: true })).toBe(false)
  expect([island.getIslandWindow(), island.notchAvailable()]).toEqual([null, false])
})

test('an update reaches those who watch before it reaches the page', () => {
  const { island, loadPage, news } = setUp()
  island.showIsland()
  loadPage()
  news()
  const change = { paused: { confirmRunId: 'run-1' } }
  island.updateIsland(change)
  expect(news()).toEqual([
    ['before the page', change],
    ['update', change],
  ])
})

test('the window grows at once and shrinks after the page, and keeps to the screen', async () => {
  const { island, loadPage } = setUp()
  island.showIsland()
  const page = loadPage()
  await page.setMode('panel', 38)
  const window = island.getIslandWindow()!
  const height = () => window.bounds().height
  const atRest = height()

  await page.setMode('permission', 300)
  const open = height()
  expect(open - atRest).toBe(262)
  await page.setMode('panel', 38)
  expect(height()).toBe(open)
  vi.advanceTimersByTime(MORPH_MS)
  expect(height()).toBe(atRest)

  // Whoever summons the island resets it; the page then tells what it really shows.
  await page.setMode('permission', 300)
  island.setIslandMode(island.getIslandRestingMode())
  await page.setMode('permission', 300)
  vi.advanceTimersByTime(MORPH_MS)
  expect(height()).toBe(open)

  expect(await page.setMode('permission', 5000)).toBe(804)
  expect(height()).toBeLessThan(laptop.bounds.height)
  expect(island.setIslandMode('elsewhere')).toBeUndefined()
})

test('a visible island stays on its display as long as there is one', async () => {
  const { desktop, island, loadPage, news } = setUp()
  desktop.setDisplays([laptop, desk])
  island.showIsland()
  const page = loadPage()
  await page.setMode('panel', 38)
  const window = island.getIslandWindow()!

  desktop.pointer = { x: 2000, y: 500 }
  await page.setMode('panel', 60)
  expect(window.bounds().x).toBe(480)
  window.hide()
  news()
  island.showIsland()
  expect(window.bounds().x).toBe(2160)
  expect(news()).toContainEqual(['safe area', 0])

  desktop.setDisplays([laptop])
  expect(window.bounds().x).toBe(480)
  expect(news()).toEqual([['safe area', 38]])
})

test('an island whose page died is built again as it was', async () => {
  const { desktop, island, hardened, loadPage, news } = setUp()
  const permission = { missing: [], reason: 'Reopen' } as never
  island.showIsland()
  await loadPage().setMode('panel', 38)
  island.updateIsland({ permission })
  const dead = island.getIslandWindow()!

  hardened[0]!.recreate!()
  expect(dead.isDestroyed()).toBe(true)
  news()
  await loadPage().setMode('panel', 38)
  expect(island.getIslandWindow()!.isVisible()).toBe(true)
  expect(news()).toContainEqual(['update', expect.objectContaining({ permission })])

  // An old window's page has no say any more.
  hardened[0]!.recreate!()
  expect(desktop.windows).toHaveLength(2)
})

test('signing in gives the island the keyboard', async () => {
  const { island, loadPage, news } = setUp()
  island.showNotchSignIn()
  const page = loadPage()
  const window = island.getIslandWindow()!
  expect(window.focus).not.toHaveBeenCalled()
  await page.setMode('panel', 38)
  expect(window.focus).toHaveBeenCalledOnce()
  expect(news()).toContainEqual(['shown', true])
})
