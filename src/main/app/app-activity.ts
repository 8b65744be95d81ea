import type { Application } from '../../platform/application.ts'
import type { AppWindow, Windows } from '../../platform/windows.ts'
import { runSteps } from './run-steps.ts'

interface AppActivityDeps {
  application: Pick<Application, 'on'>
  windows: Pick<Windows, 'all'>
  /** Tells when the system makes Jarn the active application, also without a window. */
  onActivated(listener: () => void): unknown
}

/** Gives the way to hear that the user is back in Jarn; it gives the way out. */
export function createAppActivity({ application, windows, onActivated }: AppActivityDeps) {
  const listeners = new Set<() => void>()
  const tell = () => runSteps('coming back to Jarn', ...listeners)
  const follow = (window: AppWindow) => window.on('focus', tell)
  for (const window of windows.all()) follow(window)
  application.on('window-created', follow)
  onActivated(tell)

  return function onAppActive(listener: () => void): () => void {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
}
