import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { UpdaterState } from '../../shared/ipc/updates.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { forceFirstPaintOnWin32 } from '../surfaces/first-paint.ts'
import { createFloatingWindow } from '../surfaces/floating-window.ts'
import { loadOwnPage } from '../surfaces/own-page.ts'
import type { PageGuard } from '../surfaces/page-guard.ts'

/** The card fills the window: a margin around it would take clicks that are meant for what lies under it. */
const BANNER_W = 580
const BANNER_H = 76
const BANNER_TOP_GAP = 12

export interface BannerWindowDeps {
  platform: Pick<Platform, 'application' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  shutdown: Pick<Shutdown, 'isAppShuttingDown'>
}

/** The small always-on-top window that announces updates. It never takes focus. */
export function createUpdateBanner({ platform, hardenPageContents, shutdown }: BannerWindowDeps) {
  const { os, screen, windows } = platform
  let bannerWindow: AppWindow | undefined
  let state: UpdaterState | undefined

  function sendState(): void {
    if (state) emitDomainEvent(bannerWindow, IPC_DOMAIN.settings, 'jarn:update:state', state)
  }

  /** Banners are rare, so the window is not kept for reuse. */
  function hideBanner(): void {
    bannerWindow?.destroy()
    bannerWindow = undefined
  }

  /** Moves the window to the display with the pointer. */
  function positionTopCenter(window: AppWindow): void {
    try {
      const { workArea } = screen.displayNearest(screen.pointer())
      window.setBounds({
        x: Math.round(workArea.x + (workArea.width - BANNER_W) / 2),
        y: Math.round(workArea.y + BANNER_TOP_GAP),
        width: BANNER_W,
        height: BANNER_H,
      })
    } catch {
      window.center()
    }
  }

  /** The window shows itself as soon as its page has painted. */
  function ensureBanner(): void {
    if (bannerWindow) return
    const window = createFloatingWindow(windows, {
      width: BANNER_W,
      height: BANNER_H,
      shadow: true,
      page: { name: 'update' },
    })
    bannerWindow = window
    hardenPageContents(window.page, { name: 'update-banner' })
    window.page.on('loaded', sendState)
    // After a crash the window would stay on screen, invisible.
    window.page.on('process-gone', window.destroy)
    window.on('ready-to-show', () => {
      positionTopCenter(window)
      window.showInactive()
    })
    window.on('closed', () => {
      if (bannerWindow === window) bannerWindow = undefined
    })
    void forceFirstPaintOnWin32(window, 'update-banner', os.name)
    loadOwnPage(platform, window).catch((error) => {
      console.warn('[updater] the banner could not be loaded:', error)
      window.destroy()
    })
  }

  return {
    showBanner(): void {
      if (!shutdown.isAppShuttingDown()) ensureBanner()
    },
    hideBanner,

    /** Sends the new state to the banner, or closes it when there is nothing to show. */
    broadcast(next: UpdaterState): void {
      state = next
      if (next.phase === 'idle' || (next.phase === 'error' && !next.failure)) hideBanner()
      else sendState()
    },
  }
}
