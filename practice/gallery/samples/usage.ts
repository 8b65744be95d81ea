/*
 * Builds the gallery samples of the usage page, reached by a click on the profile page, with 0, 1
 * or 110 days of computed counts. The sample of the examples page takes the same way but needs no
 * answers.
 */
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import { type Main, openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const DAY_MS = 86_400_000

/** Days with different amounts of use, and none at weekends. */
const series = (count: number) =>
  Array.from({ length: count }, (_, ago) => {
    // Starts with today and goes back, so the newest day comes first.
    const date = new Date(Date.now() - ago * DAY_MS)
    // Sunday is 0 and Saturday 6, and both leave 0. The day is read in UTC, like the date string
    // below.
    const isWorkday = date.getUTCDay() % 6 > 0
    // Three days ago, if a workday, gives 25 % 11 = 3 here and 15 % 6 = 3 for `action`, so 6
    // completed.
    const explain = isWorkday ? (ago * 7 + 4) % 11 : 0
    const action = isWorkday ? (ago * 5) % 6 : 0
    return {
      date: date.toISOString().slice(0, 10),
      explain,
      action,
      enhance: 0,
      plan: 0,
      prompt: 0,
      completed: explain + action,
      failed: ago % 4 === 1 ? 1 : 0,
    }
  })

const withUsage = (days: number) => (main: Main) =>
  main.answer(IPC_DOMAIN.memory, 'jarn:usage:series', () => ({ ok: true, days: series(days) }))

export const USAGE: Record<string, Sample> = {
  'page usage empty': openPage('profile', withUsage(0), ['[data-page="usage"]']),
  'page usage one': openPage('profile', withUsage(1), ['[data-page="usage"]']),
  'page usage many': openPage('profile', withUsage(110), ['[data-page="usage"]']),
  'page examples': openPage('profile', () => {}, ['[data-page="examples"]']),
}
