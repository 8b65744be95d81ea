import type { Application } from '../../platform/application.ts'
import type { AppWindow, Windows } from '../../platform/windows.ts'
import { createListeners } from '../../shared/listeners.ts'

interface AppActivityDeps {
  application: Pick<Application, 'on'>
  windows: Pick<Windows, 'all'>
  /** Tells when the system makes Jarn the active application, also without a window. */
  onActivated(listener: () => void): unknown
}

/** Gives the way to hear that the user is back in Jarn; it gives the way out. */
export function createAppActivity({ application, windows, onActivated }: AppActivityDeps) {
  const { add: onAppActive, tell } = createListeners<[]>('[jarn-desktop] coming back to Jarn')
  const follow = (window: AppWindow) => window.on('focus', tell)
  for (const window of windows.all()) follow(window)
  application.on('window-created', follow)
  onActivated(tell)
  return onAppActive
}
