/*
 * Reads which app, window, title and page are in front, for the open tool to compare or report.
 * The reads share one way of asking for the user's front app, which turns a failure into null.
 * Windows gets an extra read that lists the windows.
 */
import { isFirefox } from '../../loop/checks/firefox-title.ts'
import { pageKey } from '../../names/url-key.ts'
import type { FrontWindow } from '../../tools/open/deps.ts'
import type { OpenerDeps } from './deps.ts'

/**
 * A lower `z` is nearer the front, so the first after sorting is the topmost.
 */
const frontToBack = (a: { z: number }, b: { z: number }) => a.z - b.z

/** What the open tool reads of the front. A failed read gives null. */
export function createFrontReads({ loopOs, apps, windows, userFront }: OpenerDeps) {
  const onWindows = loopOs.platform === 'win32'
  const frontOrNull = () => userFront().catch(() => null)

  async function frontWindow(): Promise<FrontWindow | null> {
    // A cached inventory could miss a window that has just opened.
    apps.invalidateInventory()
    const front = await frontOrNull()
    if (!front) return null
    const all = (await apps.desktopInventory().catch(() => null))?.windows ?? []
    const keyOf = ({ pid, id }: { pid: number; id: number }) => `${pid}:${id}`
    // The app's name is compared only when the front has no pid. Window ids are paired with the
    // pid in the key, as in "410:7".
    const [top] = all
      .filter(({ pid, app }) => (front.pid ? pid === front.pid : app === front.app))
      .sort(frontToBack)
    return { app: front.app, title: front.title ?? '', window: top && keyOf(top), windows: all.map(keyOf) }
  }

  // Elsewhere the `frontWindow` key is absent, so callers must test for it.
  return {
    ...(onWindows && { frontWindow }),

    async frontApp(): Promise<string | null> {
      const { name, bundle } = await apps.getFrontmostAppInfo({ quiet: true })
      return name && !apps.isJarnApp(name, bundle) ? name : null
    },

    async frontTitle(): Promise<string | null> {
      const front = await frontOrNull()
      // The window list is consulted only if a front app is known but its title is empty.
      if (!front || front.title) return front?.title ?? null
      const list = await windows.listWindows({ fresh: true, quiet: true })
      return list.windows.filter(({ app }) => app === front.app).sort(frontToBack)[0]?.title || null
    },

    async frontTabShows(url: string): Promise<{ app: string; url: string } | null> {
      // Off Windows, the front is read only while a Firefox is running, and counts only if that
      // Firefox is in front. The addresses are compared by page key, so they need not be identical
      // strings.
      const mayHideTabs = onWindows || (await apps.runningApps()).some((app) => isFirefox(app))
      const front = mayHideTabs ? await frontOrNull() : null
      if (!front?.url || !(onWindows || isFirefox(front.app))) return null
      return pageKey(front.url) === pageKey(url) ? { app: front.app, url: front.url } : null
    },
  }
}
