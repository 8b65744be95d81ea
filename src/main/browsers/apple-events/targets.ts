import type { SystemName } from '../../../platform/operating-system.ts'
import {
  type BrowserFamily,
  canonicalBrowserApp,
  PAGE_SCRIPT_BROWSERS,
} from '../../desktop/focus/browsers.ts'

/** A browser that runs page scripts sent through Apple Events. The family chooses the AppleScript dialect. */
export interface BrowserJsTarget {
  app: string
  family: BrowserFamily
}

export interface BrowserTabRef extends BrowserJsTarget {
  windowId: number
  /** Safari's tabs have no ids: there it is the index from 1, which shifts when earlier tabs open or close. */
  tabId: number
}

export const isFirefoxFamily = (name: string): boolean =>
  /firefox|librewolf|waterfox|^tor browser$|^zen(?: browser)?$/i.test(name.trim())

export function browserJsTarget(name: string, system: SystemName = 'darwin'): BrowserJsTarget | undefined {
  const app = canonicalBrowserApp(name)
  return system === 'darwin' ? PAGE_SCRIPT_BROWSERS.find((target) => target.app === app) : undefined
}
