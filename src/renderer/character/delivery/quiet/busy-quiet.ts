import type { QuietState } from '../../../../shared/ipc/audio.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'

const BUSY_READ_TIMEOUT_MS = 800
const BUSY_STALE_MS = 90_000

/** Whether the user is on a call or sharing the screen. Resolves to null when that is not known in time. */
export const readBusyQuiet = (jarn: Pick<Window['jarn'], 'busyQuiet'>): Promise<QuietState | null> =>
  settledWithin(jarn.busyQuiet, BUSY_READ_TIMEOUT_MS, null)

/** Whether a recent reading still says that Jarn should make no sound. */
export const chimeHeldForBusy = (last: { quiet: boolean; at: number } | null, now: number): boolean =>
  last?.quiet === true && now >= last.at && now - last.at < BUSY_STALE_MS
