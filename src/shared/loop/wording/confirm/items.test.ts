import { expect, test } from 'vitest'
import { boundItems, CONFIRM_ITEMS_MAX, commonDir, countItems, itemsPreview } from './items.ts'

test('drops empty and repeated items', () => {
  expect(boundItems(['/a\n b', '/a b', '', null])).toEqual(['/a b'])
})

test('a list over the limit is still counted in full', () => {
  const all = Array.from({ length: CONFIRM_ITEMS_MAX + 30 }, (_, index) => `~/old/${index}`)
  expect(boundItems(all)).toHaveLength(CONFIRM_ITEMS_MAX)
  expect(itemsPreview(boundItems(all), 45, countItems(all))).toBe('80 items: ~/old/0, ~/old/1, and 78 more')
})

test.each([
  [['/a', '/b'], '', ['/a', '/b']],
  [['/x/a', '/x/a/b'], '/x', ['a', 'a/b']],
  [['~/x/a'], '', ['~/x/a']],
  [['x/a', 'x/b'], '', ['x/a', 'x/b']],
])('the shared folder of %j is %j', (items, dir, names) => {
  expect(commonDir(items)).toEqual({ dir, names })
})

test.each([
  [400, '2 items in ~/Docs: a.pdf, a-long-report.pdf'],
  [40, '2 items in ~/Docs: a.pdf, and 1 more'],
  [30, '2 items in ~/Docs: and 2 more'],
])('previews two files within %i characters', (limit, line) => {
  expect(itemsPreview(['~/Docs/a.pdf', '~/Docs/a-long-report.pdf'], limit)).toBe(line)
})
