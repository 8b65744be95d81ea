import { expect, it } from 'vitest'
import { type IslandSafeArea, MORPH_MS } from '../../../shared/island/sizes.ts'
import { laptop } from '../desktop.testing.ts'
import { islandForTests, wait } from './island.testing.ts'
import { DISPLAY_POLL_MS } from './pointer.ts'

const bounds = { x: 1440, y: 0, width: 2000, height: 1200 }
const external = { ...laptop, id: 2, builtIn: false, bounds, workArea: bounds }

it('grows at once, keeps its width, and shrinks only after the morph', async () => {
  const { shown } = islandForTests()
  const { bridge, window } = await shown()
  const resting = window.bounds()
  expect(await bridge.setMode('answer', 400)).toBe(440)
  expect(window.bounds()).toEqual({ ...resting, height: 440 })
  await bridge.setMode('panel')
  await wait(MORPH_MS - 1)
  expect(window.bounds().height).toBe(440)
  await wait(1)
  expect(window.bounds()).toEqual(resting)
})

it('drops a pending shrink when a newer size is asked for', async () => {
  const { shown } = islandForTests()
  const { bridge, window } = await shown()
  await bridge.setMode('answer', 400)
  await bridge.setMode('panel')
  await wait(MORPH_MS / 2)
  await bridge.setMode('answer', 400)
  await wait(2 * MORPH_MS)
  expect(window.bounds().height).toBe(440)
})

it('follows the user to another display after two polls, and reports its safe area once', async () => {
  const { shown, desktop } = islandForTests([laptop, external])
  const { bridge, window } = await shown()
  const safeAreas: IslandSafeArea[] = []
  bridge.onSafeArea((safeArea) => safeAreas.push(safeArea))
  desktop.pointer = { x: 2000, y: 500 }
  await wait(DISPLAY_POLL_MS)
  expect(window.bounds().x).toBeLessThan(1440)
  await wait(DISPLAY_POLL_MS)
  expect(window.bounds()).toMatchObject({ x: 2126, width: 628 })
  await bridge.setMode('answer')
  expect(safeAreas).toMatchObject([{ top: 0, halfWidth: 0, fit: null }])

  desktop.setDisplays([laptop])
  expect(window.bounds()).toMatchObject({ x: 486, width: 468 })
})

it.each(['focused', 'showing an answer'])('stays on its display while %s', async (why) => {
  const { shown, desktop } = islandForTests([laptop, external])
  const { bridge, window } = await shown()
  await (why === 'focused' ? bridge.nudgeFocus(true) : bridge.setMode('answer'))
  desktop.pointer = { x: 2000, y: 500 }
  await wait(5 * DISPLAY_POLL_MS)
  await bridge.setMode('answer', 200)
  expect(window.bounds().x).toBeLessThan(1440)
})

it('simulates a cutout only in a debug run', async () => {
  const { shown, island, world } = islandForTests()
  await shown()
  island.setIslandMode('working')
  expect(island.setSimulatedNotchInsets({ top: 999, halfWidth: 50 })).toEqual({ top: 38, halfWidth: 105 })
  world.debug = true
  expect(island.setSimulatedNotchInsets({ top: 999, halfWidth: 50 })).toEqual({ top: 200, halfWidth: 50 })
  expect(island.getIslandVisibleBounds()).toEqual({ x: 564, y: 0, width: 312, height: 212 })
})
