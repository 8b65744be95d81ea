/*
 * Checks version parsing and comparison against one sorted list, pairs of spellings that count as
 * the same version, and values that must be refused.
 */
import { expect, test } from 'vitest'
import { isNewerVersion, parseSemVer } from './versions.ts'

/** Each comes after the one before it. */
const ASCENDING = [
  '0.9.9',
  '1.0.0-1',
  '1.0.0-2',
  '1.0.0-11',
  '1.0.0--',
  '1.0.0-Beta',
  '1.0.0-alpha',
  '1.0.0-alpha.1',
  '1.0.0-alpha.beta',
  '1.0.0-beta.2',
  '1.0.0-beta.11',
  '1.0.0',
  'v1.0.10',
  '1.2.3',
  '2.0.0-0',
]

test('orders versions consistently', () => {
  for (const [at, version] of ASCENDING.entries()) {
    // For '1.0.0-2' at index 2 the filter must give exactly '0.9.9' and '1.0.0-1'. Over the whole
    // loop this tests each pair in both directions, and that no version is newer than itself.
    const older = ASCENDING.filter((other) => isNewerVersion(version, other))
    expect([version, older]).toEqual([version, ASCENDING.slice(0, at)])
  }
})

test.each([
  ['1.2.3+7', '1.2.3'],
  ['01.2.3', '1.2.3'],
  ['1.2.3-01', '1.2.3-1'],
  [' v1.2.3\n', '1.2.3'],
])('%j and %j are the same version', (a, b) => {
  expect(parseSemVer(a)?.version).toBe(b)
  expect(isNewerVersion(a, b) || isNewerVersion(b, a)).toBe(false)
})

test.each([undefined, '', '1.2', 'V1.2.3', '1.2.3-', '1.2.3-a..b', '1.2.3 4', '1.2.3.4', '-1.2.3'])(
  '%j is no version, neither newer nor older than any',
  (value) => {
    expect(parseSemVer(value)).toBeNull()
    expect(isNewerVersion(value, '0.0.1') || isNewerVersion('9.9.9', value)).toBe(false)
  },
)
