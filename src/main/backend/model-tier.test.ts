import { expect, test } from 'vitest'
import { forgetModelTier, modelTierHeaderValue, setModelTier } from './model-tier.ts'

test('keeps the chosen tier until the account changes, also when a page sends an unknown one', () => {
  expect(modelTierHeaderValue()).toBeUndefined()
  setModelTier('fast')
  setModelTier('fast\r\nx-other: 1')
  expect(modelTierHeaderValue()).toBe('fast')
  forgetModelTier()
  expect(modelTierHeaderValue()).toBeUndefined()
})
