import { settledWithin } from '../../../shared/util/settled-within.ts'
import { tabKey } from '../../../shared/workspaces/address.ts'
import type { SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { RESTORE_STEP_MS } from './bounded.ts'
import type { WorkspacesBridge } from './command-host.ts'

export const withoutSlash = (folder: string): string => folder.replace(/\/+$/, '')

/** The pages that browsers show now, by their keys. */
export async function liveTabKeys(jarn: WorkspacesBridge): Promise<Set<string>> {
  const inventory = await settledWithin(jarn.desktopInventory?.(), RESTORE_STEP_MS, null)
  const tabs = inventory?.browsers ?? (await settledWithin(jarn.openBrowserTabs?.(), RESTORE_STEP_MS, []))
  return new Set(tabs.map(({ url }) => tabKey(url)).filter(Boolean))
}

/** The folders that terminals are in now. */
export async function liveTerminalDirs(jarn: WorkspacesBridge): Promise<Set<string>> {
  const context = await settledWithin(jarn.getWorkContext?.(), RESTORE_STEP_MS, null)
  return new Set(context?.terminals.map(({ cwd }) => withoutSlash(cwd)))
}

/** The number of visible windows of each application, by lower-case name; empty when unknown. */
type WindowCounts = ReadonlyMap<string, number>

export const keyOf = (app: string): string => app.trim().toLowerCase()

export async function visibleWindows(jarn: WorkspacesBridge, apps: readonly string[]): Promise<WindowCounts> {
  const names = [...new Set(apps.map((app) => app.trim()).filter(Boolean))]
  const counts =
    names.length > 0
      ? await settledWithin(jarn.workspacesVisibleWindows?.(names), RESTORE_STEP_MS, null)
      : null
  return new Map(counts ? names.map((name) => [keyOf(name), counts[name] ?? 0]) : [])
}

export const appsWithVisibleWindow = (apps: readonly string[], counts: WindowCounts): Set<string> =>
  new Set(apps.map(keyOf).filter((app) => counts.get(app)))

/** Their pages are on another desktop or in the Dock, if they are open at all. */
export const browsersWithoutVisibleWindow = ({ tabs }: SavedWorkspace, counts: WindowCounts): Set<string> =>
  new Set(tabs.map(({ browser }) => keyOf(browser)).filter((browser) => counts.get(browser) === 0))
