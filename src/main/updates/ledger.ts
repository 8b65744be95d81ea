import { z } from 'zod'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const text = z.string().optional()
/** The stored record may come from another version, so an invalid field is treated as missing. */
const ledgerSchema = z.object({
  /** The last download that was refused; with a day when it may be tried again on the next one. */
  downloadRefused: z.object({ version: text, sha512: text, day: text }).optional().catch(undefined),
  /** The refused downloads of a day. */
  downloadFailures: z.object({ day: z.string(), count: z.number() }).optional().catch(undefined),
  /** The version whose install the last run started. */
  attemptedVersion: text.catch(undefined),
  /** The accepted download, the version running at that time, and the number of attempts that left it running. */
  staged: z.object({ version: z.string(), from: z.string(), misses: z.number() }).optional().catch(undefined),
  /** The last version whose download was counted. */
  trackedVersion: text.catch(undefined),
  dismissedVersion: text.catch(undefined),
})
export type UpdateLedger = z.infer<typeof ledgerSchema>

const LEDGER_KEY = 'updateLedger'

export type Ledger = ReturnType<typeof openLedger>

/** The update state that persists between launches. It stays in memory when the disk fails. */
export function openLedger(store: Pick<KeyValueStore, 'get' | 'set'>) {
  let ledger: UpdateLedger = {}
  try {
    ledger = ledgerSchema.safeParse(store.get(LEDGER_KEY)).data ?? {}
  } catch (error) {
    console.warn('[updater] what earlier runs noted about updates could not be read:', error)
  }
  return {
    readLedger: (): UpdateLedger => ledger,
    /** A field given as undefined is removed. */
    saveLedger(patch: Partial<UpdateLedger>): void {
      ledger = { ...ledger, ...patch }
      try {
        store.set(LEDGER_KEY, ledger)
      } catch (error) {
        console.warn('[updater] what is known about updates could not be saved:', error)
      }
    },
  }
}
