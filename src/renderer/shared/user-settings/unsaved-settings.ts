import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { PageStorage } from '../memory/store/backing.ts'
import type { UserSettings } from './user-settings.ts'

type Change = Partial<UserSettings>

/** What the user has set on this computer and the backend has not stored yet, by account. It holds until then. */
export function createUnsavedSettings(storage: PageStorage) {
  const keyOf = (account: string) => `${PAGE_KEYS.unsavedSettings.at}.${account || 'signed-out'}`
  const read = (account: string): Change => asObject(parseJson(storage.getItem(keyOf(account)) ?? '')) ?? {}

  function write(account: string, change: Change): void {
    if (Object.keys(change).length > 0) storage.setItem(keyOf(account), JSON.stringify(change))
    else storage.removeItem(keyOf(account))
  }

  return {
    note: (account: string, change: Change) => write(account, { ...read(account), ...change }),

    /** A setting that was changed again meanwhile stays. */
    saved(account: string, change: Change): void {
      const held = Object.entries(read(account))
      write(
        account,
        Object.fromEntries(held.filter(([name, value]) => value !== change[name as keyof Change])),
      )
    },

    /** What was set while nobody was signed in belongs to the account that signs in next. */
    of(account: string): Change {
      const unclaimed = account ? read('') : {}
      if (Object.keys(unclaimed).length > 0) {
        write(account, { ...read(account), ...unclaimed })
        write('', {})
      }
      return read(account)
    },
  }
}
