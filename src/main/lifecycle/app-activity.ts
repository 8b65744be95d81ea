import type { Application } from '../../platform/application.ts'
import type { AppWindow, Windows } from '../../platform/windows.ts'
import { createListeners } from '../../shared/util/listeners.ts'

interface AppActivityDeps {
  application: Pick<Application, 'on'>
  windows: Pick<Windows, 'all'>
}

/**
 * Returns a subscribe function for the user's return to Jarn, including windows that don't activate the
 * application.
 */
export function createAppActivity({ application, windows }: AppActivityDeps) {
  const { add: onAppActive, emit } = createListeners<[]>('[jarn-desktop] coming back to Jarn')
  const follow = (window: AppWindow) => window.on('focus', emit)
  for (const window of windows.all()) follow(window)
  application.on('window-created', follow)
  application.on('activated', emit)
  return onAppActive
}
