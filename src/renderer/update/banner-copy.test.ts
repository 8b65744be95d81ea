/*
 * Checks which title, line and button the banner gets for an updater state. The first table covers
 * the order in which manual updates, failures, phases and a queued install are considered; the
 * second covers the warning about background tasks.
 */
import { expect, test } from 'vitest'
import type { UpdaterState } from '../../shared/ipc/updates.ts'
import { bannerContent } from './banner-copy.ts'

test.each<[Partial<UpdaterState>, string, string | undefined]>([
  [{ phase: 'downloaded' }, 'Jarn 1.4.0 is ready', 'Restart'],
  [{ phase: 'downloaded', required: true }, 'Update required', 'Restart'],
  [{ phase: 'needed', required: true, manual: true }, 'Update required', 'Download'],
  // The phase that "Try again" starts.
  [{ phase: 'checking' }, 'Downloading Jarn 1.4.0', undefined],
  [{ phase: 'downloaded', installQueued: true }, 'Jarn 1.4.0 is ready', undefined],
  [
    { phase: 'error', failure: 'install', required: true },
    'Jarn 1.4.0 could not restart into the update',
    'Try again',
  ],
  [{ phase: 'error', failure: 'apply', version: undefined }, 'The update did not install', 'Try again'],
])('with %j the banner says %j and offers %j', (state, title, action) => {
  // Each row overrides these defaults. An explicit `version: undefined` also overrides the default
  // version, which is how the last row gets the title without a number.
  const content = bannerContent({ phase: 'idle', version: '1.4.0', backgroundWork: false, ...state })
  expect([content.title, content.action]).toEqual([title, action])
})

test.each([
  [false, 'Restart to finish updating.'],
  [true, 'Restart Jarn to keep going.'],
])('a ready update (required: %j) warns of the background tasks that a restart stops', (required, line) => {
  const lineWith = (backgroundWork: boolean) =>
    bannerContent({ phase: 'downloaded', required, backgroundWork }).line
  // The warning replaces the usual line whether or not the update is required.
  expect([lineWith(false), lineWith(true)]).toEqual([line, 'Restarting stops your background tasks.'])
})
