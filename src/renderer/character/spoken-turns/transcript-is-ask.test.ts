/*
 * Pins that hesitations or punctuation alone ask nothing, while "uh-huh" and Japanese words do.
 */
import { expect, test } from 'vitest'
import { transcriptIsAnAsk } from './transcript-is-ask.ts'

test.each([
  ['uh, hmm...', false],
  ['Oh!', false],
  [' … ', false],
  ['um, play it', true],
  ['uh-huh', true],
  ['はい', true],
])('%j is an ask: %s', (text, isAsk) => expect(transcriptIsAnAsk(text)).toBe(isAsk))
