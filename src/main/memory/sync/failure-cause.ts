/*
 * Sorts the message of a sync failure into a cause by the first pattern that matches: "status 503"
 * gives 'server', and text without a match gives 'other'.
 */
import type { SyncFailureCause } from '../../../shared/memory/sync-health.ts'

const CAUSES: [SyncFailureCause, RegExp][] = [
  [
    'offline',
    /fetch failed|ENOTFOUND|EAI_AGAIN|ECONN(?:REFUSED|RESET)|E(?:NET|HOST)UNREACH|net::ERR_|network|offline|socket hang up|timed? ?out/i,
  ],
  ['signed-out', /status 401\b/],
  ['forbidden', /status 403\b/],
  ['server', /status 5\d\d\b/],
]

export const syncFailureCause = (message: string): SyncFailureCause =>
  CAUSES.find(([, pattern]) => pattern.test(message))?.[0] ?? 'other'
