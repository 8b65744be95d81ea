/*
 * Tests the path from a memory's text to the block that a model reads: keywords, conflicts,
 * filters, score and the reference lines. The items come from `memoryItem`, so an id equals its
 * text unless a case sets it. Fixed times keep the expected scores and validity independent of the
 * clock where they matter.
 */
import { describe, expect, it } from 'vitest'
import { CREATED_AT, memoryItem } from './item.testing.ts'
import { keywordsOf, tokenizeForScore } from './keywords.ts'
import { formatMemoryReference } from './reference.ts'
import { type MemoryQuery, retrieveMemoryRecords, scoreMemoryRecord } from './retrieval.ts'
import { conflictingMemoryIds } from './slots.ts'

// "Projects" and "project" fall together into one keyword, while "class" keeps its double "s". The
// path loses its edge punctuation but not its inner dots and slashes.
it('takes keywords without stop words, edge punctuation and plurals', () => {
  expect(keywordsOf('The Projects, my class and ./src/app.tsx. A project in München!')).toEqual([
    'project',
    'class',
    'src/app.tsx',
    'münchen',
  ])
})

// A conflict reports the ids of both items, hence a size of 2.
it.each([
  ['I prefer pnpm', 'I now use Yarn instead of pnpm.', true],
  ['The user prefers dark mode', 'I prefer light mode', true],
  ['My favorite color is blue', 'Your favorite color is green.', true],
  ["My sister's birthday is May 3", "My sister's birthday is May 4", true],
  ['I prefer aisle seats', 'I prefer window seats', true],
  ['I prefer pnpm', 'i prefer PNPM', false],
  ['I prefer pnpm', 'I do not use npm', false],
  ['I use Chrome for work', 'I use Firefox for banking', false],
  ['My sister is Anna', 'My sister is a doctor', false],
  ["My sister's birthday is May 3", "My brother's birthday is May 4", false],
])('"%s" and "%s" conflict: %s', (one, other, conflict) => {
  expect(conflictingMemoryIds([memoryItem(one), memoryItem(other)]).size).toBe(conflict ? 2 : 0)
})

describe('retrieveMemoryRecords', () => {
  // Without a query, the plain facts have equal scores and times, so the stable sort keeps this
  // order. The npm and bun items conflict and drop out unless conflicts are included.
  const items = [
    memoryItem('plain'),
    memoryItem('in shop', { entities: { project: 'Shop', projectId: 'path:/work/shop' } }),
    memoryItem('replaced', { validTo: CREATED_AT }),
    memoryItem('stale', { staleAt: CREATED_AT }),
    memoryItem('script', { kind: 'script' }),
    memoryItem('Notes are in ~/notes', { id: 'local', deviceId: 'other' }),
    memoryItem('I use npm', { id: 'npm' }),
    memoryItem('I use bun', { id: 'bun' }),
  ]

  // An empty `deviceId` still turns on the machine filter, and a project scope without a project
  // matches nothing. The two folders named "shop" differ, because paths decide before names.
  it.each<[MemoryQuery, string[]]>([
    [{}, ['plain', 'in shop', 'local']],
    [{ deviceId: '' }, ['plain', 'in shop']],
    [{ deviceId: 'other', scope: 'global' }, ['plain', 'local']],
    [{ scope: 'project' }, []],
    [{ scope: 'project', project: 'shop' }, ['in shop']],
    [{ scope: 'project-or-global', project: 'Shop', projectId: 'path:/other/shop' }, ['plain', 'local']],
    [{ excludeProjects: ['SHOP'] }, ['plain', 'local']],
    [{ kinds: ['script'] }, ['script']],
    [
      { scope: 'global', includeSuperseded: true, includeStale: true },
      ['plain', 'replaced', 'stale', 'local'],
    ],
    [{ query: 'bun', includeConflicts: true, limit: 1 }, ['bun']],
    [{ limit: -1 }, []],
  ])('filters by %j', (query, ids) => {
    const records = retrieveMemoryRecords(items, { asOf: CREATED_AT + 1, ...query })
    expect(records.map(({ item }) => item.id)).toEqual(ids)
  })

  // 1 base + 100 pinned + 40 explicit + 45 fact + 100 match + 10 for no age = 296.
  it('scores a pinned explicit fact that matches three of three words at 296', () => {
    const item = memoryItem('deploy staging server', { pinned: true })
    expect(scoreMemoryRecord(item, tokenizeForScore('deploy the staging servers'), CREATED_AT)).toBe(296)
  })
})

// The long line comes first and is passed over, so the short one must still get its turn. At a cap
// of 130 the header fits, but no line does.
it('skips a reference line that does not fit, and returns no header without lines', () => {
  const records = retrieveMemoryRecords([memoryItem('x'.repeat(300), { id: 'long' }), memoryItem('short')])
  const [, ...lines] = formatMemoryReference(records, 300).split('\n')
  expect(lines.map((line) => JSON.parse(line).fact)).toEqual(['short'])
  expect(formatMemoryReference(records, 130)).toBe('')
})
