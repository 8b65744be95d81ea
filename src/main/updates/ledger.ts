import { z } from 'zod'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const text = z.string().optional()
/** What the store holds may be another version's, so a bad field is as good as missing. */
const ledgerSchema = z.object({
  /** The last download that was refused; with a day when it may be tried again on the next one. */
  downloadRefused: z.object({ version: text, sha512: text, day: text }).optional().catch(undefined),
  /** The refused downloads of a day. */
  downloadFailures: z.object({ day: z.string(), count: z.number() }).optional().catch(undefined),
  /** The version whose install the last run started. */
  attemptedVersion: text.catch(undefined),
  /** The accepted download, the version that ran then, and the attempts after which that one still ran. */
  staged: z.object({ version: z.string(), from: z.string(), misses: z.number() }).optional().catch(undefined),
  /** The last version whose download was counted. */
  trackedVersion: text.catch(undefined),
  dismissedVersion: text.catch(undefined),
})
export type UpdateLedger = z.infer<typeof ledgerSchema>

const LEDGER_KEY = 'updateLedger'

export type Ledger = ReturnType<typeof openLedger>

/** What is known of updates from one launch to the next. Within a run it holds whatever the disk does. */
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
