import type { UpdateRelease } from '../../platform/update-client.ts'
import { feedInstallerSha512 } from './feed-files.ts'
import type { UpdateLedger } from './ledger.ts'

/** After so many refused downloads no other one starts on that day. */
export const MAX_DOWNLOAD_FAILURES_PER_DAY = 3

/** One file of one version: the feed may replace a file that was refused. */
export interface DownloadKey {
  version?: string
  sha512?: string
}

export function downloadKey(version: string | undefined, release?: UpdateRelease): DownloadKey {
  return { version, sha512: release && feedInstallerSha512(release) }
}

/** Uses UTC, so that changing time zones does not start a new day. */
const utcDay = () => new Date().toISOString().slice(0, 10)

export function refusedNow({ downloadRefused: refused }: UpdateLedger, key: DownloadKey): boolean {
  if (refused?.version !== key.version || refused?.sha512 !== key.sha512) return false
  return refused !== undefined && (refused.day === undefined || refused.day === utcDay())
}

export function downloadFailuresToday({ downloadFailures }: UpdateLedger): number {
  return downloadFailures?.day === utcDay() ? downloadFailures.count : 0
}

/** Returns the ledger after one more download of an unacceptable file. */
export function withFailure(ledger: UpdateLedger): Pick<UpdateLedger, 'downloadFailures'> {
  return { downloadFailures: { day: utcDay(), count: downloadFailuresToday(ledger) + 1 } }
}

/** Returns the ledger after one more refusal. A transient refusal counts for this day only. */
export function withRefusal(ledger: UpdateLedger, key: DownloadKey, transient: boolean): UpdateLedger {
  return { ...withFailure(ledger), downloadRefused: transient ? { ...key, day: utcDay() } : key }
}
