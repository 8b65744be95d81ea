import { expect, it } from 'vitest'
import { mergeDisableFeatures } from './engine-features.ts'

it('switches engine features off beside those that are off already', () => {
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
