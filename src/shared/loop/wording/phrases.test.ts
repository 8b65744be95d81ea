import { expect, test } from 'vitest'
import { NO_REPEAT, type PhraseRotation, pickPhrase } from './phrases.ts'

test('does not repeat a recent line', () => {
  const rotation: PhraseRotation = {}
  const picks = Array.from({ length: NO_REPEAT + 1 }, () => pickPhrase('action', rotation, () => 0))
  expect(new Set(picks).size).toBe(NO_REPEAT + 1)
})

test('tells only Mac users that their Mac is offline', () => {
  const linesOn = (platform: string) =>
    Array.from({ length: 20 }, (_, at) => pickPhrase('offline', {}, () => at / 20, platform))
  expect(linesOn('darwin')).toContain('Your Mac is offline.')
  expect(linesOn('win32')).not.toContain('Your Mac is offline.')
})
