import type { Objects } from '../system/objects.ts'
import { type Attributes, ENHANCED } from './attributes.ts'

/** By the beginnings of their names: "Google Chrome Beta" is one too. */
export const CHROMIUM_BROWSERS =
  /^(arc|brave|chromium|comet|dia|google chrome|microsoft edge|opera|vivaldi)\b/i
const FIREFOX_BROWSERS = /^(?:firefox|floorp|librewolf|waterfox|zen)\b/i
/** The pages have their elements 2 s after the last request, which may come from another process. */
const BUILD_MS = 4000

interface AskedApp {
  /** When its pages may have begun to build their elements. */
  since: number
  /** The windows in which a page was found. */
  withPage: Set<number | undefined>
}

interface PageTreesDeps {
  objects: Objects
  attributes: Attributes
  nameOf(pid: number): string | undefined
}

export type PageTrees = ReturnType<typeof createPageTrees>

/** Firefox and the apps that are built on Chromium have elements for their pages only after a client has asked for them. */
export function createPageTrees({ objects, attributes, nameOf }: PageTreesDeps) {
  /** By process; undefined for an app that has no such pages. */
  const asked = new Map<number, AskedApp | undefined>()

  return {
    /** Asks once, because each further request delays the elements. */
    request(pid: number): void {
      if (asked.has(pid)) return
      const app = attributes.app(pid)
      const appName = nameOf(pid) ?? ''
      const isBrowser = CHROMIUM_BROWSERS.test(appName) || FIREFOX_BROWSERS.test(appName)
      const name = isBrowser ? ENHANCED : 'AXManualAccessibility'
      try {
        if (objects.booleanOf(attributes.read(app, name)) !== true) attributes.set(app, name, objects.yes())
        asked.set(pid, { since: performance.now(), withPage: new Set() })
      } catch (error) {
        // An app that hangs is asked again.
        if ((error as Error).message === 'failed') asked.set(pid, undefined)
      }
    },

    /** Whether the app may still be building its pages, after these windows were read. */
    isBuilding(pid: number, windows: readonly { id: number | undefined; hasPage: boolean }[]): boolean {
      const app = asked.get(pid)
      if (!app) return false
      const withPage = windows.filter(({ hasPage }) => hasPage)
      for (const { id } of withPage) app.withPage.add(id)
      if (withPage.length > 0) return false
      // A move of the window makes the app build its pages again.
      const lost = windows.filter(({ id }) => app.withPage.delete(id))
      if (lost.length > 0) app.since = performance.now()
      return performance.now() - app.since < BUILD_MS
    },
  }
}
