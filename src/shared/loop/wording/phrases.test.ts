import { expect, test } from 'vitest'
import { PHRASES } from './phrase-table.ts'
import { cleanVoiced, NO_REPEAT, type PhraseRotation, phraseId, pickPhrase } from './phrases.ts'

function picks(voiced: string[] | undefined, count: number): string[] {
  const rotation: PhraseRotation = {}
  return Array.from({ length: count }, () => pickPhrase('action', voiced, rotation, () => 0))
}

test('keeps to line 0 and the voiced lines', () => {
  expect(picks(undefined, 2)).toEqual(['On it.', 'On it.'])
  expect(picks(['action:1', 'done:2'], 3)).toEqual(['On it.', 'You got it!', 'On it.'])
})

test('does not repeat a recent line', () => {
  const all = PHRASES.action.map((_, index) => phraseId('action', index))
  expect(new Set(picks(all, NO_REPEAT + 1)).size).toBe(NO_REPEAT + 1)
})

test.each([
  ['darwin', 'Your Mac is offline.'],
  ['win32', "You're offline right now."],
])('on %s the last candidate is "%s"', (platform, line) => {
  expect(pickPhrase('offline', ['offline:7'], {}, () => 1, platform)).toBe(line)
})

test('drops voiced ids that repeat, name no line or come after the first 400', () => {
  const ids = ['done:19', 'done:20', 'other:0', 'done:19', ...Array(400).fill(1), 'done:0']
  expect(cleanVoiced(ids)).toEqual(['done:19'])
})
