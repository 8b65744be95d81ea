/*
 * Keeps at most one floating window that shows the picture for a settings pane, placed beside an
 * anchor rectangle. A show checks the pane, remembers a usable anchor, then creates the window or
 * moves the open one and loads another page if the pane changed. Loading, reloading and the first
 * reveal are left to `revealAndRetry`, and the window's closed event clears the shared state.
 */
import type { Platform } from '../../../../platform/platform.ts'
import type { Rectangle } from '../../../../platform/screen.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { isRehearsalPane, type RehearsalPane } from '../../../../shared/setup/rehearsal-panes.ts'
import { attachRendererLogging } from '../../../logging/log.ts'
import { createFloatingWindow } from '../../../surfaces/floating-window.ts'
import { ownPageAddress } from '../../../surfaces/own-page.ts'
import type { PageGuard } from '../../../surfaces/page-guard.ts'
import { centerOf } from '../../../surfaces/rectangles.ts'
import { revealAndRetry } from '../reveal-and-retry.ts'
import { placeFor, REHEARSAL } from './placement.ts'

const SHOW_FALLBACK_MS = 3000
/**
 * The single delay allows one reload over the window's whole life, not one for each pane.
 */
const LOAD_RETRY_MS = 500

interface RehearsalDeps {
  platform: Pick<Platform, 'application' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
}

interface OpenRehearsal {
  window: AppWindow
  pane: RehearsalPane
  load(address: string): Promise<void>
}

/**
 * Rejects NaN, infinite and missing numbers as well as empty rectangles, which would spoil the
 * placement.
 */
const isUsable = ({ x, y, width, height }: Rectangle) =>
  [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0

export type Rehearsal = ReturnType<typeof createRehearsal>

/** A floating picture that shows which switch to turn on in System Settings. */
export function createRehearsal({ platform, hardenPageContents, registerStealthWindow }: RehearsalDeps) {
  const { os, screen, windows } = platform
  let current: OpenRehearsal | null = null
  let anchor: Rectangle | null = null

  const addressFor = (pane: RehearsalPane) => `${ownPageAddress(platform, 'settings-rehearsal')}#perm=${pane}`

  function create(pane: RehearsalPane, at: { x: number; y: number }): OpenRehearsal {
    const window = createFloatingWindow(windows, {
      title: 'Jarn Settings Rehearsal',
      width: REHEARSAL.width,
      height: REHEARSAL.height,
      ...at,
      movable: true,
      // Keys that are meant for the setup beside it must not land here.
      focusable: false,
      page: { name: 'settings-rehearsal' },
    })
    window.setAlwaysOnTop(true, 'floating')
    attachRendererLogging(window, 'settings-mockup')
    hardenPageContents(window.page, { name: 'settings-mockup' })
    registerStealthWindow(window)
    // Set up before the first load, so that its listeners are there when the page paints or fails.
    const load = revealAndRetry({
      window,
      label: 'settings-mockup',
      system: os.name,
      showAfterMs: SHOW_FALLBACK_MS,
      retryDelaysMs: [LOAD_RETRY_MS],
      reveal: () => window.showInactive(),
      failed(failure) {
        const why =
          failure.kind === 'load'
            ? `renderer failed to load again after retry (${failure.error})`
            : `renderer process gone (${failure.reason})`
        console.error(`[jarn-desktop] settings-mockup: ${why} — tearing the overlay down`)
        window.destroy()
      },
    })
    // Clearing the state here covers a failed page as well as a requested teardown, and the next
    // show then builds a new window. The comparison keeps a late event of an old window from
    // dropping its successor.
    window.on('closed', () => {
      if (current?.window === window) current = null
    })
    // Load errors are caught inside and end up in `failed`, so nothing has to await this.
    void load(addressFor(pane))
    return { window, pane, load }
  }

  return {
    /** Without an anchor, the last one is used. */
    showSettingsMockup(pane: string, beside?: Rectangle): void {
      if (!isRehearsalPane(pane)) {
        console.warn(`[jarn-desktop] settings-mockup: unknown permission "${pane}" — not showing`)
        return
      }
      // An unusable rectangle leaves the previous anchor in force. The copy keeps later changes to
      // the caller's object out.
      if (beside && isUsable(beside)) anchor = { ...beside }
      if (!anchor) {
        console.warn('[jarn-desktop] settings-mockup: no anchor rect yet — not showing')
        return
      }
      const at = placeFor(anchor, screen.displayNearest(centerOf(anchor)).workArea)
      if (!current) {
        current = create(pane, at)
        return
      }
      current.window.setBounds(at)
      if (current.pane === pane) return
      // Recorded before the page has loaded, so that a repeated call for the same pane only moves
      // the window. The new load also makes a pending retry of the old pane give up.
      current.pane = pane
      void current.load(addressFor(pane))
    },

    destroySettingsMockup(): void {
      current?.window.destroy()
    },
  }
}
