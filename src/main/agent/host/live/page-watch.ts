import type { Page } from '../../../../platform/pages.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import type { AskHook } from '../base/deps.ts'

interface PageWatchDeps {
  getCharacterWindow(): AppWindow | null
  /** Calls back when a character page has begun to take asks. */
  onCharacterListening(callback: () => void): unknown
}

/** Stops the running ask when the character page reloads or dies, because nobody could see or stop it any more. */
export function pageWatchHook(
  { getCharacterWindow, onCharacterListening }: PageWatchDeps,
  stopActive: () => void,
): AskHook {
  const watched = new WeakSet<Page>()
  // The "loaded" event would also stop an ask that began before the page had all its pictures.
  onCharacterListening(stopActive)
  return {
    beforeAsk() {
      const page = getCharacterWindow()?.page
      if (!page || watched.has(page)) return
      watched.add(page)
      for (const event of ['process-gone', 'destroyed'] as const) page.on(event, () => stopActive())
    },
  }
}
