/*
 * Checks when a notice closes the island again, with a plain object as the island and a fake
 * clock. Showing and closing only flip `visible`, which the tests then read.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createNoticeIsland, type NoticeSurfaces } from './notice-island.ts'

const LINE = 'Your 5 minute timer is done.'
const LONG_AFTER_MS = 60_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  // The pointer starts outside the bounds of 400 by 80, so it doesn't keep the island open.
  const island = { visible: false, focused: false, mode: 'panel', pointer: { x: 500, y: 500 } }
  const show = createNoticeIsland(
    {
      getIslandWindow: () => ({
        isVisible: () => island.visible,
        isFocused: () => island.focused,
        bounds: () => ({ x: 0, y: 0, width: 400, height: 80 }),
      }),
      getIslandMode: () => island.mode,
      showIsland: () => (island.visible = true),
      whenIslandShown: (run: () => void) => run(),
      endIslandPeek: () => (island.visible = false),
    } as unknown as NoticeSurfaces,
    { pointer: () => island.pointer },
  )
  return { island, show }
}

it('closes the island that it opened, after the last of several lines', () => {
  const { island, show } = setUp()
  show(LINE)
  vi.advanceTimersByTime(5000)
  show(LINE)
  // The line has 28 characters and takes 3820 ms, so the first timer would have closed at 7820.
  // The second line moved that to 12820, after the 10000 reached here.
  vi.advanceTimersByTime(5000)
  expect(island.visible).toBe(true)
  vi.advanceTimersByTime(LONG_AFTER_MS)
  expect(island.visible).toBe(false)
})

it('stays open until the page has shown each of several lines', () => {
  const { island, show } = setUp()
  for (const name of ['tea', 'eggs', 'rice']) show(`Your 5 minute timer for ${name} is done.`)
  // The page shows one line after the other, each for about four seconds.
  vi.advanceTimersByTime(12_000)
  expect(island.visible).toBe(true)
  vi.advanceTimersByTime(LONG_AFTER_MS)
  expect(island.visible).toBe(false)
})

it.each([
  ['has the keyboard', { focused: true }],
  ['is under the pointer', { pointer: { x: 10, y: 10 } }],
  ['shows something else', { mode: 'listening' }],
])('leaves an island open that %s', (_, state) => {
  const { island, show } = setUp()
  show(LINE)
  // Set after the line is shown, because the state counts at the moment of closing.
  Object.assign(island, state)
  vi.advanceTimersByTime(LONG_AFTER_MS)
  expect(island.visible).toBe(true)
})

it('leaves an island open that was open before', () => {
  const { island, show } = setUp()
  // An island that was already visible gets no closing timer at all.
  island.visible = true
  show(LINE)
  vi.advanceTimersByTime(LONG_AFTER_MS)
  expect(island.visible).toBe(true)
})
