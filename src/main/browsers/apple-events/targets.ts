import type { SystemName } from '../../../platform/operating-system.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'

/** A browser that runs page scripts sent through Apple Events. The family chooses the AppleScript dialect. */
export interface BrowserJsTarget {
  app: string
  family: 'safari' | 'chromium'
}

export interface BrowserTabRef extends BrowserJsTarget {
  windowId: number
  /** Safari's tabs have no ids: there it is the index from 1, which shifts when earlier tabs open or close. */
  tabId: number
}

const CHROMIUM_APPS = [
  'Google Chrome',
  'Google Chrome Beta',
  'Google Chrome Canary',
  'Brave Browser',
  'Microsoft Edge',
  'Arc',
  'Vivaldi',
  'Chromium',
  'Comet',
  'Dia',
  'Browser',
]

export const JS_BROWSERS: readonly BrowserJsTarget[] = [
  { app: 'Safari', family: 'safari' },
  { app: 'Safari Technology Preview', family: 'safari' },
  ...CHROMIUM_APPS.map((app) => ({ app, family: 'chromium' as const })),
]

export const isFirefoxFamily = (name: string): boolean =>
  /firefox|librewolf|waterfox|^tor browser$|^zen(?: browser)?$/i.test(name.trim())

export function browserJsTarget(name: string, system: SystemName = 'darwin'): BrowserJsTarget | undefined {
  const app = canonicalBrowserApp(name)
  return system === 'darwin' ? JS_BROWSERS.find((target) => target.app === app) : undefined
}
