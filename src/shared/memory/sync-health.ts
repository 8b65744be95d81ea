/**
 * Turns the health of memory sync into one sentence for the user: while passes fail, the recorded
 * cause picks its line from a table that holds one for each cause.
 */
export type SyncFailureCause = 'offline' | 'signed-out' | 'forbidden' | 'server' | 'other'

export interface SyncHealth {
  state: 'ok' | 'failing'
  cause?: SyncFailureCause
  /** When the first of the failed passes ended. */
  since?: number
  /** Failed passes in a row. */
  failures: number
}

const NOTICE_LINES: Record<SyncFailureCause, string> = {
  offline: "Memory sync can't reach the internet right now, so your other Macs get this once it's back.",
  'signed-out': 'Memory sync needs you to sign in again before your other Macs get this.',
  forbidden: "Memory sync was refused by the server, so your other Macs won't get this until that's fixed.",
  server: "Memory sync's server is having trouble, so your other Macs get this once it recovers.",
  other: "Memory sync isn't working right now, so your other Macs get this once it recovers.",
}

/**
 * Null means there is nothing to show, for missing health as well as for "ok". A failure without a
 * cause gets the "other" line.
 */
export const memorySyncNoticeLine = (health: SyncHealth | null | undefined): string | null =>
  health?.state === 'failing' ? NOTICE_LINES[health.cause ?? 'other'] : null
