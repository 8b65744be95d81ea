/*
 * Checks which new statements push out a saved one. Each row saves its first text as a fact,
 * states the second, and expects the saved fact to be returned or left alone.
 */
import { expect, it } from 'vitest'
import type { MemoryItem } from './item.ts'
import { sanitize } from './sanitize.ts'
import { deniedBy } from './slots.ts'

/**
 * The text doubles as the id, and the cast relies on every sample passing the sanitiser.
 */
const fact = (text: string) => sanitize({ id: text, kind: 'fact', text, source: 'explicit' }) as MemoryItem

// Many rows come in close pairs that mark a border: "German" alone is a nationality and denies
// nothing, while "German Ruiz" is read as another manager's name.
it.each([
  ['I live in Rome', 'My home is tidy', false],
  ['I live in Rome', 'My home is Paris', true],
  ['I live in Rome', 'I live in paris', true],
  ['My car is parked on level 3', 'I parked on level 5', true],
  ['My car is parked on level 3', 'My car is red', false],
  ['My name is Sam', 'My name is spelled S-a-m', false],
  ['My name is Sam', 'My name is short for Samuel', false],
  ['My manager is Jo', 'My manager is vegetarian', false],
  ['My manager is Jo', 'My manager is 45', false],
  ['My manager is Jo', 'My manager is in Rome', false],
  ['My manager is Jo', 'My manager is German', false],
  ['My manager is Jo', 'My manager is German Ruiz', true],
  ['My manager is Jo', 'My manager is angry about the report', false],
  ['My city is Rome', 'My city is hot in summer', false],
  ['My favourite colour is blue', 'My favorite color is green', true],
  ["I can't eat nuts", 'I can eat nuts now', true],
  ['Ben comes on Friday (as of 2026-12-30)', 'Ben doesn’t come on Friday (as of 2027-01-02)', true],
  ['Ben comes on Friday (as of 2026-12-30)', 'Ben comes on Friday (as of 2027-01-06)', false],
])('after "%s", "%s" denies it: %s', (older, stated, denies) => {
  expect(deniedBy(stated, [fact(older)])).toHaveLength(denies ? 1 : 0)
})
