import { tabKey } from '../../../shared/workspaces-address.ts'
import { bounded } from './bounded.ts'
import type { WorkspacesBridge } from './command-host.ts'

export const withoutSlash = (folder: string): string => folder.replace(/\/+$/, '')

/** The pages that browsers show now, by their keys. */
export async function liveTabKeys(jarn: WorkspacesBridge): Promise<Set<string>> {
  const inventory = await bounded(jarn.desktopInventory?.(), null)
  const tabs = inventory?.browsers ?? (await bounded(jarn.openBrowserTabs?.(), []))
  return new Set(tabs.map(({ url }) => tabKey(url)).filter(Boolean))
}

/** The folders that terminals are in now. */
export async function liveTerminalDirs(jarn: WorkspacesBridge): Promise<Set<string>> {
  const context = await bounded(jarn.getWorkContext?.(), null)
  return new Set(context?.terminals.map(({ cwd }) => withoutSlash(cwd)))
}

/** How many windows an application shows now; undefined when nobody can tell. */
export async function visibleWindows(
  jarn: WorkspacesBridge,
  apps: readonly string[],
): Promise<(app: string) => number | undefined> {
  const names = [...new Set(apps.map((app) => app.trim()).filter(Boolean))]
  const counts = names.length > 0 ? await bounded(jarn.workspacesVisibleWindows?.(names), null) : null
  return (app) => counts?.[app.trim()]
}
