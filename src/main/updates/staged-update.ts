import { track } from '../telemetry/analytics/track.ts'
import type { Ledger } from './ledger.ts'
import { isNewerVersion } from './versions.ts'

/** An update that still does not run after this many attempts is given up. */
export const NOT_APPLIED_LAUNCHES = 2

interface GivenUpUpdate {
  version: string
  /** Whether the user still has to be notified, which happens once. */
  isNews: boolean
}

/** Checks at launch whether the previous run's update took effect. Returns the update if it is abandoned. */
export function reconcileStagedUpdate(
  { readLedger, saveLedger }: Ledger,
  running: string,
): GivenUpUpdate | undefined {
  const { staged, attemptedVersion } = readLedger()
  if (!staged) return undefined
  const { version } = staged
  if (!isNewerVersion(version, running)) {
    saveLedger({ staged: undefined, attemptedVersion: undefined })
    return undefined
  }
  if (staged.misses >= NOT_APPLIED_LAUNCHES) return { version, isNews: false }
  if (attemptedVersion !== version) {
    console.log(
      `[updater] ${version} is staged; the last run did not try to install it, so this launch does not count against it`,
    )
    return undefined
  }
  const misses = staged.misses + 1
  saveLedger({ staged: { ...staged, misses }, attemptedVersion: undefined })
  track('update_not_applied', { from_version: running, to_version: version, misses, after_restart: true })
  if (misses < NOT_APPLIED_LAUNCHES) return undefined
  console.log(
    `[updater] ${version} was staged but is still not running after ${misses} launches; not offering it again`,
  )
  return { version, isNews: true }
}
