import { expect, it } from 'vitest'
import { islandForTests } from './island/island.testing.ts'
import { createUncoveredDialogs } from './uncovered-dialogs.ts'

it('lets clicks through the open panel once a dialog opens', async () => {
  const { island, shown, desktop } = islandForTests()
  const { bridge, facts } = await shown()
  desktop.pointer = { x: 720, y: 30 }
  bridge.pointerOver(true)
  expect(facts.clickThrough).toBe(false)
  const dialogs = createUncoveredDialogs({ showMessage: async () => Number(facts.clickThrough) }, island)
  expect(await dialogs.showMessage({ type: 'question', message: 'Sign in?', buttons: ['No', 'Yes'] })).toBe(1)
})
