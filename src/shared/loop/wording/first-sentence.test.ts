import { expect, test } from 'vitest'
import { firstSentence } from './first-sentence.ts'

test.each([
  ['Sure. Ask **Dr. Lee** first. Then go.', 'Sure. Ask Dr. Lee first.'],
  ['Steps:\n1. Open the lid\n2. Pour', 'Open the lid'],
  ['Run this:\n```\nls\n```', ''],
  ['| a | b |', ''],
  [`The build is green; ${'and more '.repeat(30)}follows.`, 'The build is green.'],
])('the first sentence of %j', (text, sentence) => {
  expect(firstSentence(text)).toBe(sentence)
})
