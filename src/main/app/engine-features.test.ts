import { expect, it } from 'vitest'
import { mergeDisableFeatures } from './engine-features.ts'

it('adds to the engine features that are already disabled', () => {
  let value = 'One, Two'
  const application = {
    engineSwitch: () => value,
    setEngineSwitch(_name: string, next: string) {
      value = next
    },
  }
  expect(mergeDisableFeatures(application, ['Two', 'Three'])).toBe('One,Two,Three')
  expect(value).toBe('One,Two,Three')
})
