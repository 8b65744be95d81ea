/*
 * Checks that each list of scenes keeps the order of `SCENES` and starts with its first scene.
 */
import { expect, test } from 'vitest'
import { FIRST_RUN_PREFIX, FIRST_RUN_SCENES, FIRST_RUN_SUFFIX, ICP_DEMO_SCENES, SCENES } from './scenes.ts'

test('every list of scenes follows the one order of all scenes', () => {
  expect(new Set(SCENES).size).toBe(SCENES.length)
  const lists = Object.values(ICP_DEMO_SCENES).map((demos) => [
    ...FIRST_RUN_PREFIX,
    ...demos,
    ...FIRST_RUN_SUFFIX,
  ])
  for (const list of [FIRST_RUN_SCENES, ...lists]) {
    const places = list.map((scene) => SCENES.indexOf(scene))
    expect(places).toEqual([...places].sort((one, other) => one - other))
    // A scene that `SCENES` lacks gives -1, which in first place would still pass as sorted.
    expect(places[0]).toBe(0)
  }
})
