/*
 * Runs a gated helper on a range of ops and checks which of them still get through while app use
 * is off, and that app use switched on lets them all pass.
 */
import { expect, it } from 'vitest'
import { withoutApps } from './without-apps.ts'

it.each([
  ['calendar_list_events', {}, true],
  ['contacts_search', {}, true],
  ['reminders_list', {}, true],
  ['request', { source: 'events' }, true],
  ['request', { source: 'notes' }, false],
  ['reminders_create', {}, false],
  ['notes_search', {}, false],
  ['messages_recent', {}, false],
  ['mail_search', {}, false],
  ['spotify_play', {}, false],
  ['maps_search', {}, true],
  ['obsidian_search', {}, false],
])('while Jarn may use no apps, runs %s with %j: %s', async (op, input, runs) => {
  const gated = (mayUseApps: boolean) =>
    withoutApps(
      async () => ({ ok: true }),
      () => mayUseApps,
    )
  // A refusal also carries an error, so only ok is compared here.
  expect(await gated(false)(op, input)).toMatchObject({ ok: runs })
  expect(await gated(true)(op, input)).toEqual({ ok: true })
})
