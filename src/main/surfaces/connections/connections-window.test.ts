/*
 * Checks the Connections window from both ends: the island's client opens and closes it, and the
 * page's own client takes the requests. Messages pass through the registered ops, so the rules on
 * callers are covered too. Loading finishes in promises and closing waits for a timer, so the
 * tests flush the first and advance the second before they look at the result.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createJarnConnectors } from '../../../preload/jarn-connectors.ts'
import { CONNECTIONS_CLOSING_MS } from '../../../shared/ipc/connections-window.ts'
import type { PageName } from '../../ipc/own-pages.ts'
import { fakeDesktop, laptop } from '../desktop.testing.ts'
import { registerConnectionsWindowOps } from './ops.ts'
import { connectionsWindowBounds } from './placement.ts'
import { createConnectionsWindow } from './window.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The island is created first and so is window 0, which makes the first Connections window number
 * 1. The notch is handed out as the same object that the window code reads, so changing its height
 * moves the island.
 */
function setUp() {
  const desktop = fakeDesktop()
  const openPage = (name: PageName) => {
    desktop.platform.windows.create({ width: 400, height: 60, page: { name, bootArguments: [] } })
    return desktop.windows.at(-1)!
  }
  const island = openPage('island')
  const notch = { x: 600, y: 0, width: 240, height: 200 }
  const window = createConnectionsWindow({
    platform: desktop.platform,
    hardenPageContents() {},
    registerStealthWindow() {},
    getIslandWindow: () => island.window,
    getIslandVisibleBounds: () => notch,
  })
  registerConnectionsWindowOps(desktop.platform.messages, window)
  const visible: boolean[] = []
  const fromIsland = createJarnConnectors(island.client)
  fromIsland.onWindowVisible((now) => visible.push(now))
  return { desktop, fromIsland, notch, visible, openPage }
}

it('opens one window below the island, and hands each request to its page once', async () => {
  const { desktop, fromIsland, notch, visible, openPage } = setUp()
  expect(await fromIsland.openWindow({ show: 'service', service: 'linear' })).toBe(true)
  const opened = desktop.windows[1]!
  // Advancing by nothing lets the pending promises run, and with them the step that shows the
  // window once its page has loaded.
  await vi.advanceTimersByTimeAsync(0)
  expect(opened.facts.focused).toBe(true)
  // The island's centre is 720, so x = 720 - 380 = 340, and y = 200 + 48 = 248. The 568 pixels
  // left below that hold the full height of 520.
  expect(opened.window.bounds()).toEqual({ x: 340, y: 248, width: 760, height: 520 })

  const other = createJarnConnectors(openPage('overlay').client)
  // The overlay is not among the permitted callers. Its call is refused with null and must not use
  // up the request that the real page takes next.
  expect(await other.takePending()).toBeNull()
  expect(await other.closeWindow()).toBe(false)
  const page = createJarnConnectors(opened.client)
  const requested = vi.fn()
  page.onWindowRequested(requested)
  expect(await page.takePending()).toEqual({ show: 'service', service: 'linear' })
  expect(await page.takePending()).toBeNull()

  notch.height = 32
  await fromIsland.openWindow({ show: 'request' })
  // The three are the island, the Connections window and the overlay, so the second request reused
  // the open window.
  expect(desktop.windows).toHaveLength(3)
  expect(opened.window.bounds().y).toBe(80)
  // The first request came before the page had taken anything and was not announced; the second
  // one was.
  expect(requested).toHaveBeenCalledOnce()
  expect(await page.takePending()).toEqual({ show: 'request' })
  expect(visible).not.toContain(false)
})

it('lets the page play its closing motion, and opens a new window meanwhile if asked', async () => {
  const { desktop, fromIsland, visible } = setUp()
  await fromIsland.openWindow()
  const first = desktop.windows[1]!
  const onClosing = vi.fn()
  createJarnConnectors(first.client).onWindowClosing(onClosing)
  await fromIsland.closeWindow()
  expect(onClosing).toHaveBeenCalledOnce()
  expect(first.facts.destroyed).toBe(false)

  // Opening during the closing motion destroys the old window at once. Its timer must then not
  // touch the new window, which the advance below would reveal.
  await fromIsland.openWindow()
  expect(first.facts.destroyed).toBe(true)
  vi.advanceTimersByTime(CONNECTIONS_CLOSING_MS)
  const second = desktop.windows[2]!
  expect(second.facts.destroyed).toBe(false)
  // The end of the old window must not reach the island as a false after the new window's true.
  expect(visible.at(-1)).toBe(true)
  await fromIsland.closeWindow()
  vi.advanceTimersByTime(CONNECTIONS_CLOSING_MS)
  expect(second.facts.destroyed).toBe(true)
  expect(visible.at(-1)).toBe(false)
})

it('shows no window that was closed before its page had loaded', async () => {
  const { desktop, fromIsland } = setUp()
  // Neither call is awaited before the other is sent, so the close arrives before the window is
  // shown.
  const opening = fromIsland.openWindow()
  const closing = fromIsland.closeWindow()
  await Promise.all([opening, closing])
  await vi.advanceTimersByTimeAsync(0)
  const { facts } = desktop.windows[1]!
  expect(facts.focused).toBe(false)
  vi.advanceTimersByTime(CONNECTIONS_CLOSING_MS)
  expect(facts.destroyed).toBe(true)
})

const area = (width: number, height: number) => ({ x: 100, y: 24, width, height })
// On the narrow display, 300 - 32 = 268 is raised to the least width of 320, and x stays at the
// left edge. With little room, 712 - 548 = 164 is raised to 360, which pulls y up to 712 - 360 =
// 352, over the island. On the low display, the height is 300 - 24 = 276.
it.each([
  ['a narrow display', area(300, 800), null, { x: 100, y: 36, width: 320, height: 520 }],
  [
    'little room below the island',
    area(1400, 700),
    { x: 700, y: 0, width: 200, height: 500 },
    { x: 420, y: 352, width: 760, height: 360 },
  ],
  ['a low display', area(1400, 300), null, { x: 440, y: 36, width: 760, height: 276 }],
])('fits the window into %s', (_name, workArea, notch, expected) => {
  // Without an island the window is centred on these bounds: 100 + 720 - 380 = 440.
  const bounds = { ...laptop.bounds, x: 100, width: workArea.width === 300 ? 300 : 1440 }
  expect(connectionsWindowBounds({ bounds, workArea }, notch)).toEqual(expected)
})
