import { expect, it } from 'vitest'
import type { FireReason, TimerEntry } from './entry.ts'
import { durationAdjective, spokenDuration, spokenWhen, timerFireLine } from './lines.ts'

const MINUTE = 60_000
/** A Friday. */
const at = (day: number, hours: number, minutes = 0) => new Date(2027, 2, 5 + day, hours, minutes).getTime()

it.each([
  [1000, '1 second', '1 second'],
  [89_000, '1 minute', '1 minute'],
  [90_000, '2 minutes', '2 minute'],
  [59.5 * MINUTE, '1 hour', '1 hour'],
  [150 * MINUTE, '2 hours and 30 minutes', '2 hour 30 minute'],
])('says %d ms as "%s"', (ms, spoken, adjective) => {
  expect([spokenDuration(ms), durationAdjective(ms)]).toEqual([spoken, adjective])
})

it.each<[Partial<TimerEntry>, FireReason, number, string, string?]>([
  [{}, 'on-time', 0, 'Your 10 minute timer is done.'],
  [{ label: 'tea' }, 'asleep', 10_000, 'Your 10 minute timer for tea is done.'],
  [{ label: 'to rest' }, 'on-time', 0, 'Your 10 minute timer to rest is done.'],
  [
    { label: 'tea' },
    'asleep',
    5 * MINUTE,
    'Your 10 minute timer for tea went off at 12:05 PM while your Mac was asleep.',
  ],
  [{}, 'asleep', 5 * MINUTE, 'Your 10 minute timer went off at 12:05 PM while your PC was asleep.', 'win32'],
  [{}, 'signed-out', 5 * MINUTE, 'Your 10 minute timer went off at 12:05 PM while you were signed out.'],
  [{ label: 'call', reminder: true }, 'on-time', 0, 'This is your reminder to call.'],
  [
    { label: 'call', reminder: true },
    'closed',
    5 * MINUTE,
    'I missed your reminder at 12:05 PM while I was closed. It was to call.',
  ],
  [
    { label: 'call', reminder: true },
    'closed',
    3 * 24 * 60 * MINUTE,
    'I missed your reminder on March 5 at 12:05 PM while I was closed. It was to call.',
  ],
])('words the end of %o, fired %s and %d ms late', (fields, reason, lateMs, line, platform) => {
  const timer = { id: 'a', durationMs: 10 * MINUTE, createdAt: 0, dueAt: at(0, 12, 5), ...fields }
  expect(timerFireLine(timer, timer.dueAt + lateMs, reason, platform)).toBe(line)
})

it.each([
  [at(0, 23, 30), 'at 11:30 PM'],
  [at(1, 0), 'tomorrow at 12 AM'],
  [at(6, 9), 'on Thursday at 9 AM'],
  [at(7, 9), 'on March 12 at 9 AM'],
  [at(-1, 9), 'on March 4 at 9 AM'],
])('says the moment %d as "%s"', (moment, words) => {
  expect(spokenWhen(moment, at(0, 23))).toBe(words)
})
