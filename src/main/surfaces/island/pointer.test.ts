import { expect, it, vi } from 'vitest'
import type { Point } from '../../../platform/screen.ts'
import { LEAVE_MS } from '../../../shared/island/sizes.ts'
import { laptop } from '../desktop.testing.ts'
import { HOVER_POLL_MS, HOVER_SUMMON_DWELL_MS, hoverSummonBandHeight } from './hover-summon.ts'
import { islandForTests, wait } from './island.testing.ts'
import { CURSOR_IDLE_POLL_MS } from './pointer.ts'

const onIsland = { x: 720, y: 30 }
const inMargin = { x: 500, y: 30 }
const topCenter = { x: 720, y: 2 }
const DWELL_MS = HOVER_SUMMON_DWELL_MS + 2 * HOVER_POLL_MS

it('takes clicks on the island only, and none while Jarn itself clicks', async () => {
  const { island, shown, desktop, world } = islandForTests()
  const { facts, bridge } = await shown()
  async function takesClickAt(pointer: Point) {
    desktop.pointer = pointer
    await wait(CURSOR_IDLE_POLL_MS)
    return !facts.clickThrough
  }
  island.updateIsland({ active: true })
  await bridge.setMode('working')
  expect(await takesClickAt(onIsland)).toBe(true)
  expect(await takesClickAt(inMargin)).toBe(false)
  // A menu bar icon right beside the strip, which is 312 wide.
  expect(await takesClickAt({ x: 720 + 312 / 2 + 4, y: 10 })).toBe(false)

  // Without waiting for the next poll.
  desktop.pointer = onIsland
  bridge.pointerOver(true)
  expect(facts.clickThrough).toBe(false)

  world.synthInput = true
  expect(await takesClickAt(onIsland)).toBe(false)
  world.synthInput = false
  expect(await takesClickAt(onIsland)).toBe(true)
})

it('reads the pointer once a second while the user is away, but at once when a task begins', async () => {
  const { island, shown, desktop } = islandForTests()
  const { facts } = await shown()
  desktop.idleSeconds = 600
  await wait(1000)
  const reads = vi.spyOn(desktop.platform.screen, 'pointer')
  await wait(10_000)
  // The island's own poll and the hover summon read it.
  expect(reads.mock.calls.length).toBeLessThanOrEqual(30)

  desktop.pointer = onIsland
  island.updateIsland({ active: true })
  await wait(CURSOR_IDLE_POLL_MS)
  expect(facts.clickThrough).toBe(false)
})

it('leaves the menu bar beside the camera to the user while an answer is up below it', async () => {
  const { shown, desktop } = islandForTests()
  const { facts, bridge } = await shown()
  await bridge.setMode('answer', 300, 540)
  for (const [y, passes] of [
    [37, true],
    [60, false],
  ] as const) {
    desktop.pointer = { x: 500, y }
    bridge.pointerOver(true)
    await wait(CURSOR_IDLE_POLL_MS)
    expect(facts.clickThrough).toBe(passes)
  }
})

it('follows the pointer after a cancelled task has shown the window', async () => {
  const { island, hidden, desktop } = islandForTests()
  const { facts, events } = await hidden()
  island.cancelIslandTask()
  desktop.pointer = onIsland
  await wait(CURSOR_IDLE_POLL_MS)
  expect(events).toEqual(['shown'])
  expect(facts.clickThrough).toBe(false)
})

it('sends a near pointer when it moves, and null once when it goes out of range', async () => {
  const { shown, desktop } = islandForTests()
  const { bridge } = await shown()
  const points: unknown[] = []
  bridge.onCursor((point) => points.push(point))
  for (const pointer of [
    { x: 400, y: 100 },
    { x: 400, y: 800 },
    { x: 410, y: 800 },
  ]) {
    desktop.pointer = pointer
    await wait(3 * CURSOR_IDLE_POLL_MS)
  }
  expect(points).toEqual([{ x: -86, y: 102 }, null])
  // The page has taken an old place of the pointer for the current one.
  bridge.pointerOver(true)
  expect(points.slice(2)).toEqual([null])
})

it('appears once for each visit of a pointer that rests at the top centre', async () => {
  const { island, hidden, desktop } = islandForTests()
  const { window, events } = await hidden()
  async function visit(pointer: Point, ms: number) {
    desktop.pointer = pointer
    await wait(ms)
    return window.isVisible()
  }
  expect(await visit(topCenter, HOVER_POLL_MS)).toBe(false)
  expect(await visit({ x: 100, y: 2 }, DWELL_MS)).toBe(false)
  expect(await visit(topCenter, DWELL_MS)).toBe(true)
  expect(events).toEqual(['opened', 'slim'])

  island.dismissIsland()
  expect(await visit(topCenter, 5 * DWELL_MS)).toBe(false)
  await visit({ x: 720, y: 400 }, HOVER_POLL_MS)
  expect(await visit(topCenter, DWELL_MS)).toBe(true)
})

it('appears again when the pointer comes to rest at the top centre during the exit animation', async () => {
  const { island, shown, desktop } = islandForTests()
  desktop.pointer = { x: 720, y: 400 }
  const { window, events } = await shown()
  desktop.pointer = topCenter
  await wait(HOVER_SUMMON_DWELL_MS - HOVER_POLL_MS)
  island.dismissIsland()
  await wait(DWELL_MS + LEAVE_MS)
  expect(events).toEqual(['leaving keep=false', 'left', 'opened', 'slim'])
  expect(window.isVisible()).toBe(true)
})

it('narrows the hover band at a bare screen edge only', () => {
  const bare = { ...laptop, workArea: laptop.bounds }
  const above = { ...bare, bounds: { ...laptop.bounds, y: -900 } }
  const full = hoverSummonBandHeight(laptop, [laptop])
  expect(hoverSummonBandHeight(bare, [bare])).toBeLessThan(full)
  expect(hoverSummonBandHeight(bare, [bare, above])).toBe(full)
})
