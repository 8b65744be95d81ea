/*
 * Exercises the whole overlay through the calls that a page or another area would make, on a fake
 * clock. Each test sets up its own overlay, starts drawings such as highlights, snow, the pointer
 * or a trail, moves time on and then compares what the page would draw and whether the window is
 * shown. The themes are which drawing keeps the overlay open, which display it is on, and what
 * survives a crash or a late page.
 */
import { expect, it, vi } from 'vitest'
import type { Page } from '../../../platform/pages.ts'
import { createJarnOverlay } from '../../../preload/jarn-overlay.ts'
import { overlayMembers } from '../../../preload/overlay.ts'
import { laptop } from '../desktop.testing.ts'
import { FOCUS_TARGET_TTL_MS } from './agent-pointer/foreground-pointer.ts'
import { AGENT_CURSOR_IDLE_MS } from './agent-pointer/tracker.ts'
import { overlayForTests } from './overlay.testing.ts'
import { createPageReadiness, OVERLAY_READY_FALLBACK_MS, OVERLAY_SEND_QUEUE_MAX } from './page-readiness.ts'

/**
 * Without `durationMs` the snow has no end of its own.
 */
const SNOW = { action: 'start', active: true } as const

it('hides the overlay only when the last of its layers has ended', async () => {
  const { jarn, overlay, wait, isShown } = await overlayForTests()
  let hasCard = true
  // Stands in for a card: the layer counts as in use for as long as `hasCard` is true.
  overlay.canvas.addLayer({ isInUse: () => hasCard })
  await jarn.overlayHighlight([{ text: 'Save' }])
  // A request for 500 ms is answered with 2000, so the wait of 3000 below outlasts the snow and
  // leaves only the card to hold the overlay open.
  expect(await jarn.overlaySnow({ ...SNOW, durationMs: 500 })).toEqual({
    ok: true,
    active: true,
    durationMs: 2000,
  })
  await jarn.overlayHighlight([])
  await wait(3000)
  expect(isShown()).toBe(true)

  hasCard = false
  await jarn.overlaySnow(SNOW)
  await jarn.overlaySnow({ action: 'stop', active: false })
  overlay.hideOverlayForNotchClose(false)
  // The stopped snow still fades: the overlay is there after 1200 ms and gone after 1300, even
  // though a hide was asked for at once.
  await wait(1200)
  expect(isShown()).toBe(true)
  await wait(100)
  expect(isShown()).toBe(false)
})

it('keeps snowing when the snow is started again during its fade', async () => {
  const { jarn, wait, isShown } = await overlayForTests()
  // The last start must cancel whatever ending the one with a duration of 0 set going, or the
  // overlay would be hidden within the long wait.
  for (const snow of [SNOW, { ...SNOW, durationMs: 0 }, SNOW]) await jarn.overlaySnow(snow)
  await wait(100_000)
  expect(isShown()).toBe(true)
})

it('draws Jarn’s pointer on the display of the act, until it has been idle', async () => {
  const { overlay, page, wait, isShown } = await overlayForTests()
  overlay.pointer.point({ x: 1940, y: 300 })
  // The page gets fractions of the display: (1940 - 1440) / 2000 and 300 / 1200 are both 0.25.
  expect(page.cursor).toMatchObject({ x: 0.25, y: 0.25, seq: 1 })
  await wait(AGENT_CURSOR_IDLE_MS)
  expect([page.cursor, isShown()]).toEqual([null, false])

  // The idle pointer is gone from the page but its point is remembered, so typing shows it there
  // again. Once the point is older than its lifetime, typing draws nothing.
  overlay.pointer.pointFocused('type')
  expect(page.cursor).toMatchObject({ x: 0.25, seq: 2 })
  await wait(FOCUS_TARGET_TTL_MS + 1)
  overlay.pointer.pointFocused('type')
  expect([page.cursor, overlay.pointer.lastPoint()]).toEqual([null, null])
})

it('leaves the overlay with a highlight when Jarn acts on another display', async () => {
  const { jarn, overlay, page } = await overlayForTests()
  await jarn.overlayHighlight([{ text: 'Save' }])
  overlay.pointer.point({ x: 100, y: 100 })
  // The first point is on the laptop, beside the highlight. The second is on the monitor, and
  // there the pointer gives way instead of taking the overlay along.
  overlay.pointer.point({ x: 1940, y: 300 })
  expect([overlay.getOverlayWindow()!.bounds(), page.cursor]).toEqual([laptop.bounds, null])
})

it('removes Jarn’s pointer when a highlight takes the overlay to another display', async () => {
  const { jarn, overlay, page, wait } = await overlayForTests()
  overlay.pointer.point({ x: 1940, y: 300 })
  await wait(10)
  expect(page.cursor).not.toBeNull()
  await jarn.overlayHighlight([{ text: 'Save' }])
  await wait(10)
  expect([page.boxes.length, page.cursor]).toEqual([1, null])
})

it('hides the overlay after the workspace picker when the last drawing ended during it', async () => {
  const { overlay, picker, wait, isShown } = await overlayForTests()
  overlay.pointer.point({ x: 100, y: 100 })
  // Opened before the pointer goes idle, so that its end falls within the picker and the hiding
  // has to wait for `onEnd`.
  picker.isOpen = true
  await wait(AGENT_CURSOR_IDLE_MS)
  expect(isShown()).toBe(true)
  picker.isOpen = false
  picker.onEnd()
  await wait(0)
  expect(isShown()).toBe(false)
})

it('shows the highlight and endless snow again after a crash of the page', async () => {
  const { jarn, page, rebuildOverlay, wait, isShown } = await overlayForTests()
  await jarn.overlayHighlight([{ text: 'Save' }])
  await jarn.overlaySnow(SNOW)
  await wait(10)
  // Empties the page's record as well, so what is found afterwards must have been sent again.
  rebuildOverlay()
  await wait(10)
  expect([page.boxes.length, page.isSnowing, isShown()]).toEqual([1, true, true])
})

it('moves a pointing trail between displays, and destroys the overlay of a display that is unplugged', async () => {
  const { desktop, surfaces } = await overlayForTests()
  surfaces.showPointingTrail([{ x: 10, y: 10 }])
  const onLaptop = vi.fn()
  // Subscribes after the first trail was shown, so the one call it expects is the null that clears
  // the laptop.
  createJarnOverlay(desktop.windows.at(-1)!.client).onSwirlTrail(onLaptop)
  surfaces.showPointingTrail([{ x: 1500, y: 10 }])
  const external = desktop.windows.at(-1)!
  const onMonitor = vi.fn()
  createJarnOverlay(external.client).onSwirlTrail(onMonitor)
  // The point is measured from the window's real place: 1500 - 1450 = 50, where the display's own
  // edge at 1440 would give 60.
  external.window.setBounds({ x: 1450 })
  expect([onLaptop.mock.calls, onMonitor.mock.calls]).toEqual([[[null]], [[[{ x: 50, y: 10 }]]]])
  expect(external.facts).toMatchObject({ clickThrough: true, focusable: false })

  const larger = { ...laptop, bounds: { ...laptop.bounds, width: 1728 } }
  // The monitor is missing from the new list and the laptop is wider, so one overlay must remain,
  // with the new bounds.
  desktop.setDisplays([larger])
  expect(surfaces.overlays.getAllOverlayWindows().map((window) => window.bounds())).toEqual([larger.bounds])
})

it('refuses a page that is neither a task surface nor the overlay', async () => {
  const { desktop } = await overlayForTests()
  desktop.platform.windows.create({ width: 1, height: 1, page: { name: 'update', bootArguments: [] } })
  await expect(overlayMembers(desktop.windows.at(-1)!.client).overlayHighlight([])).rejects.toThrow('may not')
})

it('sends the newest held events, in order, to a page that never reports that it is ready', async () => {
  const { wait } = await overlayForTests()
  const [send, listeners] = [vi.fn(), new Map<string, () => void>()]
  // `on` stores each listener under its event name, which lets the test fire `loaded` by hand.
  const page = { send, on: listeners.set.bind(listeners) } as unknown as Page
  createPageReadiness().queueSendsUntilReady(page)
  // Two more than the queue holds: with a limit of 200 these are 0 to 201, and 0 and 1 are
  // dropped.
  const numbers = Array.from({ length: OVERLAY_SEND_QUEUE_MAX + 2 }, (_, number) => number)
  for (const number of numbers) page.send('channel', number)
  listeners.get('loaded')!()
  expect(send).not.toHaveBeenCalled()
  await wait(OVERLAY_READY_FALLBACK_MS)
  expect(send.mock.calls.map(([, number]) => number)).toEqual(numbers.slice(2))
})
