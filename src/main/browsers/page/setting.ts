import type { KeyValueStore } from '../../storage/key-value-store.ts'

const BROWSER_PAGE_PREF_KEY = 'browserPage.enabled'
const BROWSER_PAGE_PROBED_KEY = 'browserPage.probed'

export type BrowserPagePref = ReturnType<typeof createBrowserPagePref>

/** Whether Jarn may use page scripts. When the store fails, the value in memory holds until the next start. */
export function createBrowserPagePref(store: Pick<KeyValueStore, 'get' | 'set'>) {
  const written = new Map<string, unknown>()

  function read(key: string): unknown {
    try {
      return written.get(key) ?? store.get(key)
    } catch {
      return undefined
    }
  }

  function write(key: string, value: unknown): void {
    written.set(key, value)
    try {
      store.set(key, value)
    } catch {
      // The settings file is unreadable.
    }
  }

  return {
    enabled: () => read(BROWSER_PAGE_PREF_KEY) !== 'off',
    set: (on: boolean) => write(BROWSER_PAGE_PREF_KEY, on ? 'on' : 'off'),
    /** Whether the user has ever asked to turn page scripts on. */
    probed: () => read(BROWSER_PAGE_PROBED_KEY) === true,
    markProbed: () => write(BROWSER_PAGE_PROBED_KEY, true),
  }
}
