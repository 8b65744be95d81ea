import { textOr } from '../../shared/util/json.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { track } from '../telemetry/analytics/track.ts'

const LAST_RUN_VERSION_KEY = 'lastRunVersion'

/** The version that ran last, until the running one is recorded; empty when none is known. */
export function lastRunVersion(store: Pick<KeyValueStore, 'get'>): string {
  try {
    const version = store.get(LAST_RUN_VERSION_KEY)
    return textOr(version, '')
  } catch {
    return ''
  }
}

/** Records the running version; to be called once, at launch. */
export function trackVersionChange(store: Pick<KeyValueStore, 'get' | 'set'>, running: string): void {
  const previous = lastRunVersion(store)
  if (previous === running) return
  if (previous) track('app_updated', { from: previous, to: running })
  try {
    store.set(LAST_RUN_VERSION_KEY, running)
  } catch {
    // The next launch records it.
  }
}
