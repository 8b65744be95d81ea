import type { AppWindow, WindowOptions, Windows } from '../../platform/windows.ts'
import { bootAdditionalArguments } from '../ipc/boot-snapshot.ts'
import type { PageName } from '../ipc/own-pages.ts'

interface FloatingWindowOptions extends Omit<WindowOptions, 'page'> {
  page: Omit<WindowOptions['page'], 'bootArguments'> & { name: PageName }
}

/** Creates a hidden, transparent, always-on-top window that is present on every workspace. */
export function createFloatingWindow(
  windows: Pick<Windows, 'create'>,
  { page, ...options }: FloatingWindowOptions,
): AppWindow {
  const window = windows.create({
    show: false,
    frame: false,
    transparent: true,
    // The page draws the shadow around its visible content instead.
    shadow: false,
    panel: true,
    skipTaskbar: true,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    ...options,
    page: { ...page, bootArguments: bootAdditionalArguments() },
  })
  window.setAlwaysOnTop(true, 'screen-saver')
  window.setVisibleOnAllWorkspaces(true)
  return window
}
