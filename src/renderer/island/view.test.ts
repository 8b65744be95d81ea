/*
 * Checks which card hangs open after a series of island events. Each row starts afresh from
 * atStart and runs its events in order through nextView, and only the card of the last view is
 * compared. The events are plain constants that rows can share, because nextView returns new views
 * and does not write to what it is given.
 */
import { expect, test } from 'vitest'
import type { PermissionCardPayload } from '../../shared/ipc/permissions.ts'
import { atStart, type IslandEvent, nextView } from './view.ts'

/**
 * The cast lets one field do: nextView only checks whether a permission is there and hands it on.
 */
const permission = { reason: 'To see this page.' } as PermissionCardPayload
const asks: IslandEvent = { kind: 'update', change: { permission } }
/**
 * Null says that nothing is missing any more. An update without the field leaves the view as it
 * was, which the last row relies on.
 */
const asksNoMore: IslandEvent = { kind: 'update', change: { permission: null } }
const signedOut: IslandEvent = { kind: 'session', signedIn: false }
const signedIn: IslandEvent = { kind: 'session', signedIn: true }
const summoned: IslandEvent = { kind: 'shown', gesture: true }
const shown: IslandEvent = { kind: 'shown', gesture: false }
const pressed: IslandEvent = { kind: 'strip pressed' }
const rest: IslandEvent = { kind: 'rest' }

// Order matters within a row. For "which follow it", asks opens the permission card, summoned puts
// the sign-in in its place, and signedIn swaps that for the permission still waiting.
test.each<[string, IslandEvent[], 'sign-in' | 'permission' | null]>([
  ['a new permission card opens', [signedIn, asks], 'permission'],
  ['it goes when nothing is missing any more', [asks, asksNoMore], null],
  ['once folded away it stays so while it is looked after', [asks, rest, asks, { ...asks }], null],
  ['it opens again when Jarn needs it again', [asks, rest, shown], 'permission'],
  ['and when the user presses the strip', [asks, rest, pressed], 'permission'],
  ['a second press folds it', [asks, pressed], null],
  ['showing the island opens nothing by itself', [signedOut, shown], null],
  ['whoever summons it while signed out can sign in', [signedOut, summoned], 'sign-in'],
  ['also before it is known whether they are', [summoned, signedOut], 'sign-in'],
  ['but not whoever turns out to be signed in', [summoned, signedIn], null],
  ['signing in comes before permissions', [signedOut, asks, summoned, asks], 'sign-in'],
  ['which follow it', [signedOut, asks, summoned, signedIn], 'permission'],
  ['permissions that go leave the sign-in alone', [signedOut, asks, summoned, asksNoMore], 'sign-in'],
  ['the strip leads to the sign-in', [signedOut, pressed], 'sign-in'],
  ['and nowhere for the others', [signedIn, pressed], null],
  [
    'an update of something else changes nothing',
    [asks, { kind: 'update', change: { task: 'x' } }],
    'permission',
  ],
])('%s', (_rule, events, card) => {
  expect(events.reduce(nextView, atStart).card).toBe(card)
})
