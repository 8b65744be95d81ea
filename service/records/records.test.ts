/*
 * Checks on a temporary database that keeping a record also clears the expired reports.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../tests/temp-folder.testing.ts'
import { openDatabase } from '../tables/database.ts'
import { createRecords, REPORT_LIFETIME_MS } from './records.ts'

it('deletes a problem report when its time is over, and keeps the other records', () => {
  // Only the date is faked, so real timers go on working.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { sql, close } = openDatabase(tempFolder())
  onTestFinished(close)
  const records = createRecords(sql)
  records.keep({ kind: 'report', name: 'old', body: {} })
  records.keep({ kind: 'event', name: 'start', body: {} })
  // The extra millisecond is needed because a report exactly as old as the limit is still kept.
  vi.advanceTimersByTime(REPORT_LIFETIME_MS + 1)
  records.keep({ kind: 'report', name: 'new', body: {} })
  expect(records.find({}).map(({ name }) => name)).toEqual(['new', 'start'])
})
