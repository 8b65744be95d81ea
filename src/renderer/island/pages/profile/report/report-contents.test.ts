/*
 * Checks how the items of a report are grouped by ask, and which line a failed report gets.
 */
import { expect, test } from 'vitest'
import type { DiagReportItem, DiagReportResult } from '../../../../../shared/ipc/diagnostics.ts'
import { groupContents, reportFailureLine, USER_SAID_ID } from './report-contents.ts'

const item = (id: string, askId: string, at = '10:00'): DiagReportItem => ({
  id,
  kind: 'ask-text',
  label: id,
  at,
  askId,
  defaultOn: true,
})

test('groups neighbouring items by ask and leaves out the correction', () => {
  // Item 4 belongs to ask a again but comes after b, so it opens a third group. Item 2 is a minute
  // later than item 1, and their group keeps 10:00, the time of the first.
  const items = [
    item('1', 'a'),
    item('2', 'a', '10:01'),
    item('3', 'b'),
    item('4', 'a'),
    item(USER_SAID_ID, ''),
  ]
  expect(groupContents(items).map(({ askId, at, items }) => [askId, at, items.map(({ id }) => id)])).toEqual([
    ['a', '10:00', ['1', '2']],
    ['b', '10:00', ['3']],
    ['a', '10:00', ['4']],
  ])
})

test.each<[Partial<DiagReportResult>, string]>([
  [{ error: 'http', status: 404 }, 'Not sent. Problem reporting is not switched on yet.'],
  [{ error: 'http', status: 500 }, 'Not sent. Try again in a minute.'],
  [{ error: 'network' }, 'Not sent. Jarn could not reach the server.'],
  [{}, 'Not sent. Try again in a minute.'],
])('says of %o: %s', (result, line) => {
  // The base has neither error nor status, so the empty case reaches the general line.
  expect(reportFailureLine({ ok: false, events: 0, bytes: 0, ...result })).toBe(line)
})
