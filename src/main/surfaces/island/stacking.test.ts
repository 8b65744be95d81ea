/*
 * Checks when a click outside or a loss of focus retracts the island, and when it must stay. Each
 * test brings up an island, feeds it clicks, blurs or updates, lets time pass and looks at the
 * window's visibility. Many wait for `LONG_MS` first, because a click soon after a summons is
 * ignored and a recent focus change of the island's own delays the check.
 */
import { expect, it, vi } from 'vitest'
import { LEAVE_MS } from '../../../shared/island/sizes.ts'
import { islandForTests, wait } from './island.testing.ts'
import { CLICK_CHECK_MS, SELF_FOCUS_MS, WATCH_LINGER_MS } from './stacking.ts'

const outside = { x: 100, y: 500 }
/**
 * 5000 ms: well past the blur check (180), the summons grace (300) and the focus settling time
 * (500), but short of the 30 s for which the click watch lingers.
 */
const LONG_MS = 10 * SELF_FOCUS_MS

it('retracts an answer after a click outside and keeps it for the next show', async () => {
  const { island, shown, click, clickWatchers } = islandForTests()
  const { bridge, window, mirror, events } = await shown()
  island.updateIsland({ answer: 'Four' })
  await bridge.setMode('answer')
  await bridge.nudgeFocus(true)
  const { x, width } = window.bounds()
  // The last column inside the window. The right edge itself, `x + width`, already counts as
  // outside.
  click({ x: x + width - 1, y: 100 })
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(true)

  click({ x: x + width, y: 100 })
  await wait(CLICK_CHECK_MS + LEAVE_MS)
  expect([window.isVisible(), mirror.answer]).toEqual([false, 'Four'])
  expect(events).toEqual(['leaving keep=true', 'left'])
  // Hiding does not stop the click watch at once. It lingers so that a quick next show need not
  // start the helper again.
  expect(clickWatchers.size).toBe(1)
  await wait(WATCH_LINGER_MS)
  expect(clickWatchers.size).toBe(0)
})

it('keeps the question of a background task on show until it has its answer', async () => {
  const { island, shown, click } = islandForTests()
  const { bridge, window } = await shown()
  island.updateIsland({ answer: 'Which port?', backgroundResult: { id: 'fix', status: 'waiting_for_input' } })
  await bridge.setMode('answer')
  click(outside)
  // Also outlasts the linger, so if the watch has ended by now, the update to `running` has to
  // start it again for the next click to count.
  await wait(WATCH_LINGER_MS + LONG_MS)
  expect(window.isVisible()).toBe(true)

  island.updateIsland({ backgroundResult: { id: 'fix', status: 'running' } })
  await wait(LONG_MS)
  click(outside)
  await wait(CLICK_CHECK_MS + LEAVE_MS)
  expect(window.isVisible()).toBe(false)
})

it('stays below the dialog while the user chooses a file, and after the click that closes the dialog', async () => {
  const { shown, click, world } = islandForTests()
  const { bridge, window, blur } = await shown()
  await wait(LONG_MS)
  await bridge.nudgeFocus(true)
  await wait(LONG_MS)
  // One ms ahead, so the blur handler takes the dialog for open and lowers the window. Clicks up
  // to 300 ms after this time are ignored, which covers the first click below but not the second,
  // 5000 ms later.
  world.fileDialogAt = Date.now() + 1
  const level = vi.spyOn(window, 'setAlwaysOnTop')
  blur()
  expect(level).toHaveBeenLastCalledWith(false)
  click(outside)
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(true)

  click(outside)
  await wait(CLICK_CHECK_MS + LEAVE_MS)
  expect(window.isVisible()).toBe(false)
})

it('retracts while the user goes on clicking quickly outside', async () => {
  const { shown, click } = islandForTests()
  const { window } = await shown()
  await wait(LONG_MS)
  // A click every 40 ms against a check due after 80 ms. If each click restarted the full delay,
  // the check would never run.
  for (let waitedMs = 0; waitedMs < LONG_MS; waitedMs += CLICK_CHECK_MS / 2) {
    click(outside)
    await wait(CLICK_CHECK_MS / 2)
  }
  expect(window.isVisible()).toBe(false)
})

it('makes room for a menu that is opened beside the camera, above an answer', async () => {
  const { shown, click } = islandForTests()
  const { bridge, window } = await shown()
  await bridge.setMode('answer')
  await wait(LONG_MS)
  // A point within the bounds still counts as outside where the menu bar shows through the window.
  click({ x: 600, y: 10 })
  await wait(CLICK_CHECK_MS + LEAVE_MS)
  expect(window.isVisible()).toBe(false)
})

it.each([
  ['panel', false],
  ['working', true],
  ['question', true],
  ['permission', true],
] as const)('when the user turns away from the %s mode, stays: %s', async (mode, stays) => {
  const { shown } = islandForTests()
  const { bridge, window, blur } = await shown()
  await wait(LONG_MS)
  await bridge.setMode(mode)
  await bridge.nudgeFocus(true)
  blur()
  // Long enough for the check 180 ms after the blur and for its repeat, should a focus change of
  // the island's own still be settling.
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(stays)
})

it("stays while another of Jarn's windows has the focus", async () => {
  const { shown, click, character } = islandForTests()
  const { window } = await shown()
  await wait(LONG_MS)
  character.facts.focused = true
  click(outside)
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(true)
})

it('keeps an answer that arrives right after the ask gave up the keyboard', async () => {
  const { shown, character } = islandForTests()
  const { bridge, window, facts } = await shown()
  await wait(LONG_MS)
  character.jarn.onGuideAsk(() => {})
  await bridge.nudgeFocus(true)
  await bridge.submitAsk('2 + 2')
  // Confirms that the ask gave up the keyboard. The blur from that must not schedule a retract.
  expect(facts.focused).toBe(false)
  await bridge.setMode('answer')
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(true)
})

it('retracts an answer when the user presses another app in the moment in which it comes up', async () => {
  const { shown, click, character } = islandForTests()
  const { bridge, window } = await shown()
  character.jarn.onGuideAsk(() => {})
  await bridge.nudgeFocus(true)
  await wait(LONG_MS)
  await bridge.submitAsk('2 + 2')
  await character.jarn.islandUpdate({ answer: '4', active: false })
  await character.jarn.islandShow()
  await bridge.setMode('answer')
  await wait(0)
  expect(window.isFocused()).toBe(true)
  // This show must not count as a summons, or the grace would swallow the click. The click also
  // counts although the island still has the focus; the check merely waits for that focus change
  // to settle.
  click(outside)
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(false)
})

it('stays for a summons from the tray, whose clicks are reported before and after it', async () => {
  const { island, shown, click } = islandForTests()
  const { window } = await shown()
  await wait(LONG_MS)
  // Click first: the check at 80 ms finds a summons made 40 ms after the click. Summons first: the
  // click comes 40 ms later, within the 300 ms of grace. Both are ignored.
  for (const order of [
    [() => click(outside), island.showIsland],
    [island.showIsland, () => click(outside)],
  ]) {
    for (const step of order) {
      step()
      await wait(CLICK_CHECK_MS / 2)
    }
    await wait(LONG_MS)
    expect(window.isVisible()).toBe(true)
  }
})

it('stays for a summons from the tray, whose click a busy process handles seconds later', async () => {
  const { island, shown, click } = islandForTests()
  const { window } = await shown()
  await wait(LONG_MS)
  island.showIsland()
  // Moves the clock without running what is queued. Measured from the first stamp the click would
  // be 5000 ms late, so the stamp that `noteSummons` renews in `setImmediate` must be the one that
  // counts.
  vi.setSystemTime(Date.now() + 5000)
  click(outside)
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(true)
})

it('calls off the retract when a task starts during it', async () => {
  const { island, shown, click } = islandForTests()
  const { window, events } = await shown()
  await wait(LONG_MS)
  click(outside)
  await wait(CLICK_CHECK_MS)
  island.updateIsland({ active: true })
  await wait(LONG_MS)
  expect(window.isVisible()).toBe(true)
  // No 'left' follows: the exit was called off before the window was hidden.
  expect(events).toEqual(['leaving keep=true', 'shown'])
})
