/*
 * Searches three fixed states through a stubbed store, checking that words, age, a skipped private
 * window and the off switch each shape the answer.
 */
import { expect, it } from 'vitest'
import type { ScreenTimelineEntry } from '../../../../shared/desktop/screen-timeline.ts'
import { createScreenHistory } from './history.ts'

const MINUTE = 60_000
const now = Date.now()
const state = (app: string, minutesAgo: number, digest: string[]): ScreenTimelineEntry => {
  const at = now - minutesAgo * MINUTE
  return { id: app.toLowerCase(), at, lastSeen: at, seen: 1, app, digest, count: 1, key: app, sketch: [] }
}
const states = [
  state('Browser', 70, ['Tides of Brittany']),
  state('Notes', 5, ['Milk']),
  state('Mail', 0, []),
]
/**
 * Stands in for the store with just the three methods that the search reads.
 */
const history = (enabled = true, skip?: { at: number; app: string }) =>
  createScreenHistory({ enabled: () => enabled, list: () => states, lastPrivateSkip: () => skip })

it('finds an earlier state by its words and its time, and names a window that was left out', () => {
  expect(history().search({ query: 'tides' }, now)).toMatch(
    /^\[.*1 h ago\] id=browser Browser .*Tides of Brittany$/,
  )
  // The state from 70 minutes ago falls outside the half hour, and the other two come oldest
  // first.
  expect(
    history()
      .search({ since: '30 min' }, now)
      .match(/id=\w+/g),
  ).toEqual(['id=notes', 'id=mail'])
  // The note follows even when nothing matches, which is when a gap needs explaining.
  expect(history(true, { at: now, app: 'Browser' }).search({ query: 'surprise' }, now)).toMatch(
    /^nothing matches that\nPRIVATE WINDOW/,
  )
})

it('says that it is off', () => {
  expect(history(false).search({ query: 'tides' }, now)).toMatch(/^SCREEN HISTORY: off/)
})
