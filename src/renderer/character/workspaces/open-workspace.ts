/*
 * Restores a saved workspace in a fixed order: out of fullscreen, then applications, pages and
 * terminals, and last the window layout, which needs the windows to exist. What is already open is
 * read once near the start and decides what can be skipped. A shared tally collects the results
 * for the closing message. Between steps the host is asked whether the user has moved on, and if
 * so the restore ends without an answer.
 */
import { tabKey } from '../../../shared/workspaces/address.ts'
import { terminalAppOf } from '../../../shared/workspaces/terminals.ts'
import type { SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { boundedHost } from './bounded.ts'
import type { CommandHost } from './command-host.ts'
import { applyGeometryWhenSettled, leaveFullscreenFirst } from './restore-layout.ts'
import { type RestoreTally, restoreSummary } from './restore-summary.ts'
import { type RestoreDeps, restoreTerminals } from './restore-terminals.ts'
import {
  appsWithVisibleWindow,
  browsersWithoutVisibleWindow,
  keyOf,
  liveTabKeys,
  visibleWindows,
} from './what-is-open.ts'

/** Brings a workspace back: its applications, pages and terminals, and then their windows to their places. */
export async function openWorkspace(
  workspace: SavedWorkspace,
  given: CommandHost,
  deps: RestoreDeps,
): Promise<void> {
  // From here on, a desktop step that doesn't answer in time counts as failed, so one stuck
  // application can't hold up the rest.
  const host = boundedHost(given)
  const { apps, tabs, terminals } = workspace
  const tally: RestoreTally = {
    appsOpened: 0,
    tabsOpened: 0,
    terminalsOpened: 0,
    terminalsSkipped: 0,
    appsFailed: [],
  }
  host.narrate(`Opening your ${workspace.name} workspace…`)
  await leaveFullscreenFirst(workspace, host, deps)
  const names = apps.map(({ name }) => name)
  // Browsers of saved tabs are counted even if they are not among the saved applications, because
  // the page loop needs their windows.
  const [counts, open] = await Promise.all([
    visibleWindows(deps.jarn, [...names, ...tabs.map(({ browser }) => browser)]),
    liveTabKeys(deps.jarn),
  ])

  // Browsers come with their pages, and terminals with their folders.
  const later = [
    ...tabs.map(({ browser }) => browser),
    ...terminals.map(({ app }) => terminalAppOf(app)),
  ].map(keyOf)
  const shown = appsWithVisibleWindow(names, counts)
  for (const name of names.filter((app) => !later.includes(keyOf(app)))) {
    if (host.stale()) return
    const isThere = shown.has(keyOf(name))
    if (!isThere) host.narrate(`Opening ${name}…`)
    // An application that was already there counts as opened too, since the summary tells what is
    // back, not what was started.
    if (isThere || (await host.openApp(name)).ok) tally.appsOpened++
    else tally.appsFailed.push(name)
  }

  const unseen = browsersWithoutVisibleWindow(workspace, counts)
  // A working copy that grows with each new window, while the original counts stay as they were
  // read.
  const windowCounts = new Map(counts)
  for (const { browser, url } of tabs) {
    if (host.stale()) return
    const key = keyOf(browser)
    // An open page is left alone unless its browser is known to show no window, as it would then
    // be out of sight.
    if (!unseen.has(key) && open.has(tabKey(url))) {
      tally.tabsOpened++
      continue
    }
    const windows = windowCounts.get(key) ?? 0
    // The minimum of 1 below gives a browser without saved windows a first one. With 1 window
    // shown and 3 saved, the next two pages get their own windows and later ones become tabs.
    const saved = apps.find(({ name }) => keyOf(name) === key)?.windows.length ?? 0
    // Without a name, the page goes to the browser that the user has open.
    const newWindow = browser !== '' && windows < Math.max(1, saved)
    const shownName = browser || 'your browser'
    host.narrate(`Opening ${new URL(url).hostname}…`)
    if ((await host.openUrl(url, browser, { newWindow })).ok) {
      tally.tabsOpened++
      // Counted only on success, so that after a failure the next page still tries for that
      // window.
      if (newWindow) windowCounts.set(key, windows + 1)
    } else if (!tally.appsFailed.includes(shownName)) tally.appsFailed.push(shownName)
  }

  if (host.stale()) return
  await restoreTerminals(workspace, host, tally, deps)
  if (host.stale()) return
  // Comes last, as only windows that are open by now can be moved to their places.
  const report = await applyGeometryWhenSettled(workspace, host, deps)
  if (!host.stale()) host.finish(restoreSummary(workspace, tally, report), true)
}
