/*
 * Checks the matching of spoken names in three layers: the raw score, the strict and loose
 * resolutions built on it, and the test for a bare name. The middle table runs each query through
 * both resolvers over the same saved names, so a row shows where they part.
 */
import { expect, test } from 'vitest'
import {
  isNameOnly,
  nameScore,
  resolveLooseWorkspace,
  resolveStrictWorkspace,
  type WorkspaceResolution,
} from './resolve-workspace.ts'

// A score is 0.9 times the share of the name that was said, plus up to 0.1 for a query without
// extra words. "streaks" has one of two words: 0.45 + 0.1 = 0.55. "my mobile app stuff" has the
// whole name in four words: 0.9 + 0.1 × 2/4 = 0.95. "dev" matches fully but has three letters,
// under the minimum of four, so it scores 0.
test.each([
  ['mobile app', 'mobile app', 1],
  ['streaks', 'Streaks dev', 0.55],
  ['my mobile app stuff', 'mobile app', 0.95],
  ['dev', 'dev', 0],
  ['mail', 'mobile app', 0],
])('scores “%s” against “%s” as %f', (query, name, score) => {
  expect(nameScore(query, name)).toBeCloseTo(score)
})

/**
 * Flattens a resolution for comparison: a string is a hit, a list is an ambiguity in ranked order,
 * null is a miss.
 */
const told = (resolution: WorkspaceResolution<{ name: string }>) =>
  resolution.kind === 'hit'
    ? resolution.workspace.name
    : resolution.kind === 'ambiguous'
      ? resolution.candidates.map(({ name }) => name)
      : null

// In "streaks site" both names score 0.55, and the shared last word "site" decides. "work email"
// misses loosely because "email" is one of the other things.
test.each<[string, string[], string | string[] | null, string | string[] | null]>([
  // query, saved names, what a strict ask finds, what a loose one finds
  ['mobile app', ['mobile web', 'mobile app'], 'mobile app', 'mobile app'],
  [
    'mobile',
    ['mobile web', 'mobile app', 'Writing'],
    ['mobile web', 'mobile app'],
    ['mobile web', 'mobile app'],
  ],
  ['streaks', ['Streaks dev', 'Writing'], 'Streaks dev', null],
  ['streaks web', ['Streaks dev', 'Streaks web old'], 'Streaks web old', ['Streaks web old', 'Streaks dev']],
  ['streaks site', ['Streaks dev', 'Spring site'], 'Spring site', 'Spring site'],
  ['dev', ['dev', 'Streaks dev'], 'dev', null],
  ['client notes', ['Client note', 'Client notes'], 'Client notes', ['Client notes', 'Client note']],
  ['dev', ['My dev setup', 'Writing'], 'My dev setup', null],
  ['work email', ['Work'], 'Work', null],
  ['work notes', ['Work', 'Work notes'], 'Work notes', 'Work notes'],
  ['cooking', ['Writing'], null, null],
  ['', ['Writing'], null, null],
])('“%s” among %j', (query, names, strict, loose) => {
  const workspaces = names.map((name) => ({ name }))
  expect(told(resolveStrictWorkspace(query, workspaces))).toEqual(strict)
  expect(told(resolveLooseWorkspace(query, workspaces))).toEqual(loose)
})

test('distinguishes a name from a sentence that mentions it', () => {
  expect(isNameOnly('the streak’s', 'Streaks dev')).toBe(false)
  expect(isNameOnly('streaks', 'Streaks dev')).toBe(true)
  expect(isNameOnly('how is the mobile app doing', 'mobile app')).toBe(false)
  // Numbers have to be equal; the tolerance for a plural "s" needs more than three letters.
  expect(isNameOnly('mobile 2', 'mobile 1')).toBe(false)
})
