/*
 * Keeps at most one current Connections window and tells the island whether it is there. Opening
 * creates a hidden window, which is shown once its page has loaded, or reuses the one that stays.
 * A request waits in the window's record until the page takes it; a page that has taken one before
 * is told when another arrives. Closing tells the page first and destroys the window after a
 * delay. Handlers compare their own record with the current one, so a replaced window can no
 * longer report anything.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import {
  CONNECTIONS_CLOSING_MS,
  CONNECTIONS_WINDOW_IPC,
  type ConnectionsRequest,
} from '../../../shared/ipc/connections-window.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { bootAdditionalArguments } from '../../ipc/boot-snapshot.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { attachRendererLogging } from '../../logging/log.ts'
import { loadOwnPage } from '../own-page.ts'
import type { PageGuard } from '../page-guard.ts'
import { connectionsWindowBounds, type Notch, notchPlacement } from './placement.ts'

export interface ConnectionsWindowDeps extends Notch {
  platform: Pick<Platform, 'application' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
}

interface OpenWindow {
  window: AppWindow
  /** What the page has yet to take. */
  request: ConnectionsRequest | null
  /** The page has taken a request, so it also listens for later ones. */
  pageReady: boolean
  /**
   * Set from the start of the closing motion, so it also marks the window as about to go.
   */
  closing?: NodeJS.Timeout
}

export type ConnectionsWindow = ReturnType<typeof createConnectionsWindow>

/** The window in which the user connects services. There is at most one, and it stays until the user closes it. */
export function createConnectionsWindow(deps: ConnectionsWindowDeps) {
  const { platform } = deps
  const { connectors } = IPC_DOMAIN
  let current: OpenWindow | null = null

  // Worked out anew each time, because the island may have moved or changed its height since the
  // window was placed.
  function bounds() {
    const { display, notch } = notchPlacement(platform.screen, deps)
    return connectionsWindowBounds(display, notch)
  }
  const tellIsland = (visible: boolean) =>
    emitDomainEvent(deps.getIslandWindow(), connectors, CONNECTIONS_WINDOW_IPC.visible, visible)

  function create(request: ConnectionsRequest | null): AppWindow {
    const window = platform.windows.create({
      title: 'Connections',
      ...bounds(),
      show: false,
      frame: false,
      transparent: true,
      resizable: false,
      minimizable: false,
      maximizable: false,
      fullscreenable: false,
      skipTaskbar: true,
      page: { name: 'connections', bootArguments: bootAdditionalArguments() },
    })
    const opened: OpenWindow = { window, request, pageReady: false }
    // Assigned before the handlers are attached, since they act only for the current record.
    current = opened
    attachRendererLogging(window, 'connections')
    window.setVisibleOnAllWorkspaces(true)
    deps.hardenPageContents(window.page, { name: 'connections' })
    deps.registerStealthWindow(window)
    window.on('show', () => opened === current && tellIsland(true))
    window.on('hide', () => opened === current && tellIsland(false))
    window.on('closed', () => {
      // The window may go before its closing timer fires, for example when a new one replaces it.
      clearTimeout(opened.closing)
      // A replaced window must not clear the record of its successor or tell the island that
      // nothing is open.
      if (opened !== current) return
      current = null
      tellIsland(false)
    })
    // The island hears of the window while that is still hidden and loading, and hears true again
    // when it is shown.
    tellIsland(true)
    loadOwnPage(platform, window).then(
      () => {
        // The user may have turned to another page of the panel before this one was ready.
        if (window.isDestroyed() || opened.closing) return
        // The island may have closed a page meanwhile.
        window.setBounds(bounds())
        window.show()
        window.focus()
      },
      (error) => {
        console.warn('[jarn-connectors] the Connections page could not be loaded:', error)
        // Destroying the window runs the closed handler, which clears the record and tells the
        // island, so the next request starts afresh.
        window.destroy()
      },
    )
    return window
  }

  /** The window, unless it is about to go. */
  const staying = () => (current && !current.closing ? current : null)

  function reveal(): AppWindow | null {
    const open = staying()
    if (!open) return null
    open.window.setBounds(bounds())
    open.window.show()
    // Sent here as well, because showing a window that is already visible may raise no show event.
    tellIsland(true)
    return open.window
  }

  return {
    openConnectionsWindow(request: ConnectionsRequest | null = null): AppWindow {
      const open = staying()
      if (!open) {
        const old = current
        // Cleared before the old window is destroyed. In the other order, its closed handler would
        // still find itself current and send the island a false.
        current = null
        old?.window.destroy()
        return create(request)
      }
      if (request) {
        // A newer request replaces one that was not yet taken. Before the page is ready no event
        // is sent, as the page will find the request when it first asks.
        open.request = request
        if (open.pageReady) emitDomainEvent(open.window, connectors, CONNECTIONS_WINDOW_IPC.requested)
      }
      reveal()
      open.window.focus()
      return open.window
    },

    revealConnectionsWindow: reveal,

    /** Lets the page play its closing motion first. */
    closeConnectionsWindow(): void {
      // A second close during the motion stops here, so there is one closing message and one
      // timer.
      const open = staying()
      if (!open) return
      emitDomainEvent(open.window, connectors, CONNECTIONS_WINDOW_IPC.closing)
      open.closing = setTimeout(() => open.window.destroy(), CONNECTIONS_CLOSING_MS)
    },

    focusConnectionsWindow(): void {
      const open = staying()
      open?.window.show()
      open?.window.focus()
    },

    // Hands over the request and clears it, so it is given out once. The page counts as ready even
    // when nothing was waiting. A window that is closing can still take its request, as this looks
    // at the current record directly.
    takePendingRequest(): ConnectionsRequest | null {
      if (!current) return null
      const { request } = current
      current.request = null
      current.pageReady = true
      return request
    },
  }
}
