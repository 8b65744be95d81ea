import type { AppWindow } from '../../../platform/windows.ts'

export interface ConnectionsStopDeps {
  getStageWindow(): AppWindow | null
  /** Returns null when the window is not open. */
  revealConnectionsWindow(): AppWindow | null
  openConnectionsWindow(): AppWindow
  closeConnectionsWindow(): void
}

/** Shows the Connections window above the stage while the tour is there. Without a stage, its tab is enough. */
export function createConnectionsStop(deps: ConnectionsStopDeps) {
  let held: { window: AppWindow; wasOpen: boolean } | null = null

  function leave(): void {
    const left = held
    held = null
    if (!left || left.window.isDestroyed()) return
    if (left.wasOpen) left.window.setAlwaysOnTop(false)
    else deps.closeConnectionsWindow()
  }

  return {
    leave,
    enter(): void {
      const stage = deps.getStageWindow()
      if (held || !stage) return
      const open = deps.revealConnectionsWindow()
      const window = open ?? deps.openConnectionsWindow()
      window.setAlwaysOnTop(true, 'screen-saver', 3)
      window.moveToTop()
      held = { window, wasOpen: open !== null }
      stage.on('closed', leave)
    },
  }
}
