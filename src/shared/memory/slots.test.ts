import { expect, it } from 'vitest'
import type { MemoryItem } from './item.ts'
import { sanitize } from './sanitize.ts'
import { deniedBy } from './slots.ts'

const fact = (text: string) => sanitize({ id: text, kind: 'fact', text, source: 'explicit' }) as MemoryItem

it.each([
  ['I live in Rome', 'My home is tidy', false],
  ['I live in Rome', 'My home is Paris', true],
  ['I live in Rome', 'I live in paris', true],
  ["I can't eat nuts", 'I can eat nuts now', true],
])('after "%s", "%s" denies it: %s', (older, stated, denies) => {
  expect(deniedBy(stated, [fact(older)])).toHaveLength(denies ? 1 : 0)
})
