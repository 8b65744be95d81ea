import { expect, test } from 'vitest'
import { modelTierHeaderValue, setModelTier } from './model-tier.ts'

test('keeps the chosen tier when a page names one that there is not', () => {
  expect(modelTierHeaderValue()).toBeUndefined()
  setModelTier('fast')
  setModelTier('fast\r\nx-other: 1')
  expect(modelTierHeaderValue()).toBe('fast')
})
