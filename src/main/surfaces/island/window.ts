/*
 * Builds the island's window and starts loading its page. The window starts out unfocusable and
 * click-through, so it takes no input until other code changes that. The caller gets it before the
 * page has loaded and must expect it to be destroyed later if loading fails.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { MODE_SIZES } from '../../../shared/island/sizes.ts'
import { attachRendererLogging } from '../../logging/log.ts'
import { createFloatingWindow } from '../floating-window.ts'
import { loadOwnPage } from '../own-page.ts'
import type { PageGuard } from '../page-guard.ts'

export interface IslandWindowDeps {
  platform: Pick<Platform, 'application' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
}

/** Creates the hidden window and loads its page. A window whose page fails to load is destroyed. */
export function createIslandWindow(deps: IslandWindowDeps, onRendererGone: () => void): AppWindow {
  const window = createFloatingWindow(deps.platform.windows, {
    title: 'Jarn island',
    ...MODE_SIZES.panel,
    focusable: false,
    page: { name: 'island' },
  })
  attachRendererLogging(window, 'island')
  deps.registerStealthWindow(window)
  window.setClickThrough(true, true)
  // Set up before the load starts, so that it is in place when the page first runs.
  // `onRendererGone` is handed over as the way to recreate the window.
  deps.hardenPageContents(window.page, { name: 'notch', recreate: onRendererGone })
  loadOwnPage(deps.platform, window).catch((error) => {
    console.warn('[jarn-island] the island could not be loaded:', error)
    window.destroy()
  })
  return window
}
