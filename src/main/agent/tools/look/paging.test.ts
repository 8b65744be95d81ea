/*
 * Checks how `readByPaging` joins overlapping screens, with a fake pager whose screens write `|`
 * for a line break.
 */
import { expect, it } from 'vitest'
import { readByPaging } from './paging.ts'

it.each([
  ['a toolbar and one common line', ['Tools|Help|a|b|c', 'Tools|Help|c|d|e'], 'Tools|Help|a|b|c|d|e'],
  ['a status line below', ['Bar|1|2|Ready', 'Bar|2|3|Ready'], 'Bar|1|2|Ready|3|Ready'],
  ['a price that occurs again', ['Tea|€4|Cake|€5', 'Cake|€5|Bun|€4'], 'Tea|€4|Cake|€5|Bun|€4'],
])('joins screens with %s', async (_what, screens, joined) => {
  let at = 0
  const pager = {
    async scroll(direction: 'down' | 'up') {
      // The index stops at the last screen, so one more scroll reads the same text again, which
      // `readByPaging` takes as the end.
      at = Math.min(Math.max(at + (direction === 'down' ? 1 : -1), 0), screens.length - 1)
      return true
    },
    read: async () => screens[at]!.replaceAll('|', '\n'),
  }
  const { text } = await readByPaging((await pager.read())!, '', pager, new AbortController().signal)
  expect(text).toBe(joined.replaceAll('|', '\n'))
})
