/*
 * Puts together the operations that open, raise and tile things, and ties those that open
 * something to the ask they serve. An opening first goes through beforeOpen, which records the
 * windows that were there and announces the raise to the focus guard, and then leaves its traces
 * in the ask's footprint. The page opener, the path opener and the map of starting apps are
 * created once and shared by all asks, while openDeps binds them to one ask id. Focusing needs no
 * ask, so focusDeps is built once and spread into each result.
 */
import { currentTabIndex } from '../../../desktop/apps/browser-tabs.ts'
import { resolveTileTargetWindow } from '../../../desktop/windows/tile-plan.ts'
import { changedTab } from '../../loop/checks/probe/changed-tab.ts'
import type { TabRef } from '../../loop/os/close-tabs.ts'
import { executeWinWindowState } from '../../situation/screen/window-state.ts'
import type { FocusDeps, OpenDeps, OpenResult } from '../../tools/open/deps.ts'
import type { AskFootprints } from '../live/footprints.ts'
import { closeTabsNow } from './close-tabs-now.ts'
import type { OpenerDeps, OpeningAsk } from './deps.ts'
import { createFrontReads } from './front.ts'
import { launchAndActivate } from './launch-app.ts'
import { openAppLink } from './open-link.ts'
import { createPathOpener } from './open-path.ts'
import { createPageOpener } from './open-url.ts'

export type Opener = ReturnType<typeof createOpener>

/** The operations with which the loop's tools open and raise things. */
export function createOpener(deps: OpenerDeps, footprints: AskFootprints) {
  const { loopOs, apps, windows, world } = deps
  const onWindows = loopOs.platform === 'win32'
  const pages = createPageOpener(deps)
  const paths = createPathOpener(deps)
  const front = createFrontReads(deps)

  /** An ask's first app is often opened ahead of its step. */
  const starting = new Map<string, Promise<OpenResult>>()

  // The focus guard is told before each raise, so that it can know the change of front app as
  // intended when it happens.
  const focusDeps: FocusDeps = {
    browserBridge: deps.browserBridge,

    async raiseWindow(pid, windowId) {
      apps.focusGuard.intendedRaise()
      const raised = await loopOs.raiseWindow(pid, windowId)
      // On Windows the raise alone decides. Elsewhere the app must be activated too, and a window
      // raised without that is reported as not_activated.
      if (!raised.ok || onWindows || (await loopOs.activate(pid))) return raised
      return { ok: false, error: 'not_activated' }
    },

    raiseTty(tty, app) {
      apps.focusGuard.intendedRaise()
      return deps.raiseTty(tty, app)
    },

    raiseSession(handle) {
      apps.focusGuard.intendedRaise()
      return deps.raiseSession(handle)
    },

    async focusTab(pid, window, tab, page = { title: '' }) {
      const { title, url } = page
      // Without a title or with a negative index there is nothing to compare, so the strips are
      // not read and `tab` is used as given. The same happens when the read fails or the window is
      // not listed.
      const strips = title && tab >= 0 ? await apps.browserWindows().catch(() => []) : []
      const strip = strips.find((each) => each.pid === pid && each.window === window)
      // A page has another title while it loads, so the window's selected tab is also known by its address.
      const selected = url && strip?.url === url ? strip.tabs.find((each) => each.selected) : undefined
      // Another tab may have the title that this one had before a link was pressed in it.
      const index = strip
        ? (changedTab({ ...page, pid, window, tab }, strips) ??
          currentTabIndex(strip.tabs, tab, title) ??
          selected?.index)
        : tab
      // Reached only when the window was found but none of the three lookups knew the tab.
      // Focusing by the old index could show another page.
      if (index === undefined) return { ok: false, error: 'tab_gone' }
      apps.focusGuard.intendedRaise()
      const { ok, error } = await apps.focusBrowserTab(pid, window, index)
      if (!ok) return { ok, error }
      // The cached address may be that of the tab that was in front before.
      apps.invalidateBrowserUrlCache()
      if (!onWindows) await loopOs.activate(pid)
      return { ok }
    },
  }

  // An empty inventory counts as unknown, like a failed one, and leads to a fresh listing. Null
  // means that this failed too.
  async function readWindows() {
    const known = (await apps.desktopInventory().catch(() => null))?.windows
    const list = known?.length
      ? { ok: true, windows: known }
      : await windows.listWindows({ fresh: true, quiet: true })
    return list.ok ? list.windows : null
  }

  /** Windows can restore a maximized window to its old size, unlike one that was moved to fill the screen. */
  async function maximizeOnWindows(app: string | undefined) {
    const fill = () => windows.tileWindow({ app }, 'maximize')
    const list = await windows.listWindows({ fresh: true, quiet: true })
    // The windows of this process are left out, so that it does not maximize its own.
    const others = list.windows.filter(({ pid }) => pid !== process.pid)
    const window = resolveTileTargetWindow(others, { app })
    if (!window) return fill()
    return executeWinWindowState(window, 'maximize', {
      windowState: windows.winWindowState,
      moveToWorkArea: fill,
    })
  }

  function openingAsk(askId: string): OpeningAsk {
    const footprint = footprints.of(askId)
    return {
      askId,
      footprint,
      async beforeOpen() {
        // Stores the promise and not its result, so openings that run at once share one read.
        // Later ones keep it too: the list stays that of before the ask's first opening.
        footprint.windowsBefore ??= readWindows()
        await footprint.windowsBefore
        apps.focusGuard.intendedRaise()
      },
    }
  }

  function openDeps(askId: string): OpenDeps {
    const ask = openingAsk(askId)
    const { footprint } = ask

    async function activateApp(name: string) {
      await ask.beforeOpen()
      // There is no await between this lookup and the set below, so two callers cannot both start
      // the app. The entry goes when the launch settles, also on failure, so a later call tries
      // again. Names are compared exactly.
      const opening = starting.get(name) ?? launchAndActivate(deps, name).finally(() => starting.delete(name))
      starting.set(name, opening)
      return opening
    }

    return {
      ...focusDeps,
      ...front,
      activateApp,
      async openApp(name) {
        const opened = await activateApp(name)
        if (opened.ok) footprint.openedApps.add(opened.app ?? name)
        return opened
      },
      async newWindow(app) {
        await ask.beforeOpen()
        const opened = await windows.summonWindowHere(app)
        if (opened) footprint.openedApps.add(app)
        return opened
      },
      openUrl: (url, options) => pages.openUrl(ask, url, options),
      landedUrl: pages.landedUrl,
      // Only https addresses, in upper or lower case, go straight to the page opener. Others, http
      // among them, go through openAppLink.
      openLink: (url, signal) =>
        /^https:/i.test(url) ? pages.openUrl(ask, url, { signal }) : openAppLink(deps, ask, url, signal),
      openWith: (app, path) => paths.openWith(ask, app, path),
      openPath: (path) => paths.openPath(ask, path, front.frontApp),
      isDirectory: paths.isDirectory,
      async tileWindow({ app, placement }) {
        const placed =
          onWindows && placement === 'maximize'
            ? maximizeOnWindows(app)
            : windows.tileWindow({ app }, placement)
        const tiled = await placed.catch(() => ({ ok: false, error: 'tile_failed' }))
        // Once true, this stays true for the ask, even if a later tiling fails.
        footprint.tiledOnRequest ||= tiled.ok
        return tiled
      },
      worldTarget: world.openTarget,
      invalidate() {
        apps.invalidateInventory()
        apps.invalidateBrowserUrlCache()
      },
      fileManager: onWindows ? 'File Explorer' : 'Finder',
    }
  }

  return {
    focusDeps,
    openingAsk,
    openDeps,
    closeTabsNow: (refs: readonly TabRef[], signal: AbortSignal) => closeTabsNow(deps, refs, signal),
  }
}
