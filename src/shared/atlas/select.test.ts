import { expect, test } from 'vitest'
import type { AtlasEntry } from './document.ts'
import { atlasEntryKey, compareAtlasVersions, selectAtlasEntries } from './select.ts'

test('orders versions by their numbers, with "*" below all', () => {
  const ordered = ['*', '0.1', '1.0', '1.0.0', '1.0-beta', '1.01', '1.1', '9.9', '10.2', '10.B', '10.a']
  expect([...ordered].reverse().sort(compareAtlasVersions)).toEqual(ordered)
})

const entry = (version: string, more: Partial<AtlasEntry> = {}): AtlasEntry => ({
  app: { bundleId: 'a.b', version, surface: 'native' },
  kind: 'menu',
  goal: ['print'],
  invoke: { menuPath: ['File', 'Print'] },
  params: [],
  sideEffect: 'none',
  landedCheck: null,
  verified: true,
  source: { type: 'manual' },
  ...more,
})

test('selects the verified entries of an application, the newest other versions first', () => {
  const entries = ['1.0', '*', '3.0', '2.0'].map((version) => entry(version))
  const versionsOf = (version?: string) => {
    const { exact, otherVersions } = selectAtlasEntries(
      [...entries, entry('4.0', { verified: false })],
      'a.b',
      version,
    )
    return [exact, otherVersions].map((found) => found.map(({ app }) => app.version))
  }
  expect(versionsOf('2.0')).toEqual([
    ['*', '2.0'],
    ['3.0', '1.0'],
  ])
  expect(versionsOf()).toEqual([[], ['3.0', '2.0', '1.0', '*']])
})

test('tells learned paths apart by their steps', () => {
  const keyOf = (label: string, identifier?: string) =>
    atlasEntryKey(
      entry('*', { kind: 'learnedPath', invoke: { steps: [{ role: 'button', label, identifier }] } }),
    )
  expect(keyOf('New')).not.toBe(keyOf('Open'))
  expect(keyOf('New', 'id')).toBe(keyOf('Neu', 'id'))
})
