/*
 * Exercises highlights through the world that overlayForTests returns. A typical test requests a
 * highlight, changes the app or prints a helper line such as "click 210 160", waits, and reads the
 * boxes, signals and running helpers. The 500 ms waits are longer than both the 450 ms poll and
 * the 400 ms recheck after a click or scroll.
 */
import { expect, it } from 'vitest'
import { elementAt, overlayForTests, PID } from '../../overlay.testing.ts'

/** Over nothing but the window, near the buttons. */
const REGION = { region: { x: 200 / 1440, y: 190 / 900, w: 500 / 1440, h: 200 / 900 } }

it('shows a queued target that only the click has brought up, and completes at the last', async () => {
  const { jarn, app, page, print, wait, signals, isShown, running } = await overlayForTests()
  app.elements.push({ ...elementAt('Export', 300, 300), inViewport: true })
  await jarn.overlayHighlight([{ text: 'Save' }, { text: 'Export', note: 'Then this' }])
  // Export was there when the request was interpreted, so it is queued as an element. It must be
  // gone before the click, so that the first attempt to advance fails.
  const exportButton = app.elements.pop()!
  await print('watchclicks', 'click 210 160')
  expect(page.boxes).toMatchObject([{ x: 200 }])
  app.elements.push(exportButton)
  // Lets the pause before the second attempt run out. No signal is sent yet, as only the click on
  // the last target sends one.
  await wait(400)
  expect([page.boxes, signals]).toMatchObject([[{ x: 300, explanation: 'Then this' }], []])

  await print('watchclicks', 'click 310 310')
  expect([page.boxes, signals, isShown(), running()]).toEqual([[], ['clicked'], false, []])
})

it('is veiled during Jarn’s own click, which it does not take for the user’s', async () => {
  const { jarn, app, page, print, wait, signals, overlay } = await overlayForTests()
  await jarn.overlayHighlight([{ text: 'Save' }])
  app.lastSynthInputAt = Date.now()
  overlay.hlVeil('left_click')
  expect(page.boxes).toEqual([])
  await wait(500)
  // The click comes 500 ms after the synthetic input, which is still near enough to count as
  // Jarn's own. By then a recheck has brought the box back.
  await print('watchclicks', 'click 210 160')
  expect([page.boxes.length, signals]).toEqual([1, []])
})

it('keeps the character off the content, and off the card of a line that no voice reads', async () => {
  const { jarn, app, companion } = await overlayForTests()
  app.elements.push({ ...elementAt('Price', 300, 150), bbox: { x: 300, y: 150, w: 80, h: 200 } })
  const spots: (number | undefined)[] = []
  await jarn.overlayHighlight([{ text: 'Save' }])
  for (const ring of [true, false]) {
    // Read before each step, so the three values stand for no step yet, a step with a ring and a
    // step without one.
    spots.push(companion.spot?.x)
    await jarn.showCoachStep({ step: 1, text: 'This saves.', ring })
  }
  expect([...spots, companion.spot?.x]).toEqual([419, 339, 419])
})

it('finds its element again and rebinds after the native binding is lost', async () => {
  const { jarn, app, page, print, wait, running } = await overlayForTests({ binds: true })
  await jarn.overlayHighlight([{ text: 'Save' }])
  // The new element is in place before the loss is reported, so the next recheck can find it at
  // 250, 300.
  app.elements = [elementAt('Save', 250, 300, 'redrawn')]
  await print('watchbounds', { pid: PID, retained: true, status: 'unavailable' })
  expect(page.boxes).toEqual([])
  await wait(500)
  // A count of one shows that the old watch has ended and that the new binding runs alone.
  expect([page.boxes, running('watchbounds').length]).toMatchObject([[{ x: 250, y: 300 }], 1])
})

it('counts a click that has already hidden its native element', async () => {
  const { jarn, print, signals } = await overlayForTests({ binds: true })
  await jarn.overlayHighlight([{ text: 'Save' }])
  await print('watchbounds', { pid: PID, retained: true, status: 'hidden' })
  await print('watchclicks', 'click 210 160')
  expect(signals).toEqual(['clicked'])
})

it('moves a region with its window, hides it during a resize, and clears it when its content moves', async () => {
  const { jarn, app, page, wait, moveWindow, isShown } = await overlayForTests()
  expect(await jarn.overlayHighlight([REGION])).toMatchObject({ drawn: [{ provenance: 'region' }] })
  moveWindow(50)
  await wait(500)
  expect(page.boxes[0]?.x).toBeCloseTo(250)
  // At a width of 700 the region is hidden but not given up: at 800 it is drawn again.
  for (const [w, boxes] of [
    [700, 0],
    [800, 1],
  ] as const) {
    app.window = { ...app.window, w }
    await wait(500)
    expect(page.boxes).toHaveLength(boxes)
  }
  // The elements move while the window stands still. That counts as moved content, which ends the
  // highlight instead of just hiding it.
  app.elements = app.elements.map((each) => ({ ...each, bbox: { ...each.bbox, y: 110 } }))
  await wait(500)
  expect([page.boxes, isShown()]).toEqual([[], false])
})

it('draws nothing, and keeps no helper, when it is cleared during the search', async () => {
  const { jarn, page, running } = await overlayForTests({ binds: true })
  // The empty request raises the generation while the first is still waiting, so the first drops
  // whatever it finds and reports failure.
  const [result] = await Promise.all([jarn.overlayHighlight([{ text: 'Save' }]), jarn.overlayHighlight([])])
  expect([result.ok, page.boxes, running()]).toEqual([false, [], []])
})

it.each([
  [true, 0],
  [false, 1],
])('when the island closes with cancelledRun %s, leaves %i boxes', async (cancelledRun, boxes) => {
  const { jarn, page, overlay, isShown } = await overlayForTests()
  await jarn.overlayHighlight([{ text: 'Save' }])
  overlay.hideOverlayForNotchClose(cancelledRun)
  expect([page.boxes.length, isShown()]).toEqual([boxes, !cancelledRun])
})
