import type { Page } from '../../../../platform/pages.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import type { AskHook } from '../base/deps.ts'

/** Stops the running ask when the character page reloads or dies, because nobody could see or stop it any more. */
export function pageWatchHook(getCharacterWindow: () => AppWindow | null, stopActive: () => void): AskHook {
  const watched = new WeakSet<Page>()
  return {
    beforeAsk() {
      const page = getCharacterWindow()?.page
      if (!page || watched.has(page)) return
      watched.add(page)
      for (const event of ['loaded', 'process-gone', 'destroyed'] as const) page.on(event, () => stopActive())
    },
  }
}
