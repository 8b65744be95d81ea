/*
 * Puts a coach ring on a Save element and checks how it follows, hides, signals and ends. The
 * shared setup rings the element with or without a native binding. A test then moves the window,
 * changes the app's elements or prints a helper line, and waits for the tracker to react. Expected
 * ring positions are relative to the overlay's display, while the companion's spot is in screen
 * coordinates.
 */
import { expect, it } from 'vitest'
import { elementAt, overlayForTests, PID } from '../../overlay.testing.ts'

/**
 * Reaches from x 200 to x 280. The click limits below are counted from that right edge.
 */
const SAVE = elementAt('Save', 200, 150)

async function ringOnSave(binds = false) {
  const world = await overlayForTests({ binds })
  // The untidy explanation shows that spaces at the ends and line breaks are cleaned up before the
  // page gets it.
  const result = await world.jarn.overlayRing(SAVE.bbox, { ...SAVE, explanation: ' Saves\nit ' })
  return { ...world, result }
}

it('follows its element to another display, and hides while another app is in front', async () => {
  const { result, page, app, wait, moveWindow, companion, overlay } = await ringOnSave()
  expect(result).toEqual({ ok: true, anchored: true, provenance: 'ax', rect: SAVE.bbox })
  expect(page.ring).toMatchObject({ ...SAVE.bbox, explanation: 'Saves it' })

  // The element moves from 200 to 1700. The overlay goes to the display that starts at 1440, so
  // the page draws the ring at 1700 - 1440 = 260.
  moveWindow(1500)
  await wait(600)
  expect([overlay.getOverlayWindow()!.bounds().x, page.ring?.x]).toEqual([1440, 260])
  app.front = 'Chat'
  await wait(600)
  expect([page.ring, companion.spot]).toEqual([null, null])
  app.front = 'Notes'
  await wait(600)
  expect(page.ring?.x).toBe(260)
  // The ring ends at 1700 + 80 = 1780 on the screen, so the character stands to the right of it.
  expect(companion.spot?.x).toBeGreaterThan(1780)
})

it('follows a native element at once, even out of the window’s last known rectangle', async () => {
  const { page, print } = await ringOnSave(true)
  // There is no wait after this line: the helper's update alone has to move the ring.
  await print('watchbounds', { pid: PID, retained: true, status: 'matched', bbox: { ...SAVE.bbox, x: 1200 } })
  expect(page.ring?.x).toBe(1200)
})

it.each([
  ['a lost element', { pid: PID, retained: true, status: 'unavailable' }],
  ['another process', { pid: 1, retained: true, status: 'matched', bbox: SAVE.bbox }],
  ['a match without bounds', { pid: PID, retained: true, status: 'matched' }],
  ['a dropped reference', { pid: PID, retained: false, status: 'hidden' }],
  ['a line that is not JSON', 'oops'],
  ['nothing for three seconds', undefined],
])('hides and ends the watch when the helper reports %s', async (_what, line) => {
  const { page, app, print, wait, running } = await ringOnSave(true)
  // With no elements left, the ring can't be found again, which would hide the effect of the lost
  // binding.
  app.elements = []
  // The silent case waits just past the three seconds after which the watch gives up.
  await (line ? print('watchbounds', line) : wait(3100))
  expect([page.ring, running('watchbounds')]).toEqual([null, []])
})

it('rings a native element again when the app shows it anew', async () => {
  const { page, app, print, wait } = await ringOnSave(true)
  app.elements = []
  await print('watchbounds', { pid: PID, retained: true, status: 'unavailable' })
  await wait(600)
  expect(page.ring).toBeNull()
  // The element comes back at another place, so x 240 proves a new find and not the return of the
  // old rectangle.
  app.elements = [elementAt('Save', 240, 150, 'redrawn')]
  await wait(600)
  expect(page.ring?.x).toBe(240)
})

it('does not move to a namesake when its own element has gone', async () => {
  const { page, app, wait } = await ringOnSave()
  const other = elementAt('Save', 500, 400, 'other')
  // Both are listed together first. The one that remains was therefore already there beside the
  // original, and can't be its redrawn form.
  app.elements = [SAVE, other]
  await wait(600)
  app.elements = [other]
  await wait(2000)
  expect(page.ring).toBeNull()
})

it.each([
  ['6 points outside', 'click 286 160', 2000, ['clicked']],
  ['7 points outside', 'click 287 160', 2000, []],
  ['right after Jarn’s own input', 'click 220 160', 100, []],
])('signals for a click %s: %s, %i ms → %j', async (_where, line, sinceInputMs, expected) => {
  const { app, print, signals, wait, isShown, running } = await ringOnSave()
  app.lastSynthInputAt = Date.now() - sinceInputMs
  await print('watchclicks', line)
  // Longer than the 500 ms fade, so after a counted click the overlay is hidden and no helper
  // runs. An ignored click leaves one running.
  await wait(600)
  expect(signals).toEqual(expected)
  expect([isShown(), running().length]).toEqual(expected.length > 0 ? [false, 0] : [true, 1])
})

it('signals the pointer’s entry once, and not while Jarn may be moving it', async () => {
  const { desktop, app, signals, wait } = await ringOnSave()
  app.lastSynthInputAt = Date.now()
  desktop.pointer = { x: 220, y: 160 }
  // The pointer already lies inside the ring, but the input is still too recent for its position
  // to count as the user's.
  await wait(2400)
  expect(signals).toEqual([])
  // The pointer does not move again. Time alone makes its position count, and the whole stay gives
  // one signal.
  await wait(3000)
  expect(signals).toEqual(['cursor-inside'])
})

it('removes the earlier ring after a failed request, but not the ring of a newer one', async () => {
  const { jarn, app, page, isShown } = await ringOnSave()
  const failing = () => jarn.overlayRing(SAVE.bbox, { text: 'Nowhere' })
  expect(await failing()).toEqual({ ok: false, anchored: false, reason: 'text-not-uniquely-grounded' })
  expect([page.ring, isShown()]).toEqual([null, false])

  const { promise, resolve } = Promise.withResolvers<void>()
  // Holds up the slow request while it reads the app. Clearing the field afterwards lets the newer
  // request pass it.
  app.busy = promise
  const slow = failing()
  await Promise.resolve()
  app.busy = undefined
  await jarn.overlayRing(SAVE.bbox, SAVE)
  // The slow request goes on only after the newer ring is drawn. It must fail without removing
  // that ring.
  resolve()
  expect(await slow).toMatchObject({ ok: false })
  expect(page.ring).toMatchObject(SAVE.bbox)
})

it('moves a plain region with its window, and hides it for good after a resize', async () => {
  const { jarn, app, page, wait, moveWindow } = await overlayForTests()
  await jarn.overlayRing({ x: 300, y: 400, w: 50, h: 50 })
  // The region keeps its offset in the window, so x goes from 300 to 340.
  moveWindow(40)
  await wait(600)
  expect(page.ring?.x).toBe(340)
  app.window = { ...app.window, w: 700 }
  // Leaves time for repeated checks, none of which may bring the ring back at the new width.
  await wait(2000)
  expect(page.ring).toBeNull()
})
