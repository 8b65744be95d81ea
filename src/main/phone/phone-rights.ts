import { asObject } from '../../shared/util/json.ts'
import { listOf } from '../../shared/util/present.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const ALLOWED = 'allowed'
const REMOVED = 'removed'

export type PhoneRights = ReturnType<typeof createPhoneRights>

/**
 * What the user decided about each phone, by its id. The service's list alone lets no phone in, and it brings no
 * removed phone back.
 */
export function createPhoneRights(store: KeyValueStore) {
  const allowed = () => asObject(store.get(ALLOWED)) ?? {}
  const removed = () => listOf(store.get(REMOVED))

  return {
    /** The yes holds for this key only. */
    allow: (id: string, publicKey: string) => void store.set(ALLOWED, { ...allowed(), [id]: publicKey }),
    isAllowed: (id: string, publicKey: string) => allowed()[id] === publicKey,
    remove(id: string): void {
      store.set(ALLOWED, { ...allowed(), [id]: undefined })
      store.set(REMOVED, [...new Set([...removed(), id])])
    },
    /** Whether the phone was removed here and the service has not confirmed it yet. */
    isRemoved: (id: string) => removed().includes(id),
    /** From then on the same phone can be paired again. */
    removalConfirmed: (id: string) =>
      void store.set(
        REMOVED,
        removed().filter((each) => each !== id),
      ),
  }
}
