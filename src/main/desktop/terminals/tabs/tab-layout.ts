import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { parseJson, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { RunHelper } from '../../helper/run-result.ts'
import { normalFolder } from '../host-terminal.ts'
import type { TabGroup } from './tab-row.ts'

const MAX_WINDOWS = 24
const HELPER_LIMITS = { timeout: 3000, maxBuffer: 1024 * 1024 }

/** A tab whose title names a folder. Both indexes count from 0. */
export interface TerminalSlot {
  cwd: string
  window: number
  tab: number
}

/** The folder that a title such as "~/code — -zsh — 80×24" names, or an empty string. */
export function cwdFromTabTitle(title: string, home: string): string {
  const folder = title.trim().split(' — ')[0]!.trim()
  if (folder === '~' || folder.startsWith('~/')) return home + folder.slice(1)
  return folder.startsWith('/') ? folder : ''
}

/** Maps each folder to the first window that shows it. Windows without slots are not counted. */
export function windowIndexByDir(slots: readonly TerminalSlot[]): Map<string, number> {
  const sorted = slots.toSorted((a, b) => a.window - b.window || a.tab - b.tab)
  const windows = [...new Set(sorted.map(({ window }) => window))]
  const indexes = new Map<string, number>()
  for (const { cwd, window } of sorted) {
    const key = normalFolder(cwd)
    if (key && !indexes.has(key)) indexes.set(key, windows.indexOf(window))
  }
  return indexes
}

interface TabLayoutDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  /** Asks the daemon first, and prints an empty list when the permission is missing. */
  runHelper: RunHelper
  axControlAllowed(): boolean
}

/** Returns the reader of an application's windows and their tabs. A failed read gives none. */
export function createTabGroups({ os, runHelper, axControlAllowed }: TabLayoutDeps) {
  return async function tabGroups(pid: number): Promise<TabGroup[]> {
    if (os.name !== 'darwin' || !axControlAllowed() || !(Number.isFinite(pid) && pid > 0)) return []
    const read = await runHelper(['apptabs', `${Math.round(pid)}`], HELPER_LIMITS).catch(() => null)
    return objectsOf(parseJson(read?.stdout ?? ''))
      .slice(0, MAX_WINDOWS)
      .map(({ title, tabs }) => ({
        title: textOr(title, ''),
        tabs: objectsOf(tabs).map((tab) => ({
          title: textOr(tab.title, ''),
          selected: tab.selected === true,
        })),
      }))
  }
}

export function createTerminalSlots(deps: TabLayoutDeps) {
  const tabGroups = createTabGroups(deps)

  return async function terminalSlots(pid: number): Promise<TerminalSlot[]> {
    const slots = (await tabGroups(pid)).flatMap((group, window) =>
      (group.tabs.length > 0 ? group.tabs : [group])
        .map(({ title }, tab) => ({ cwd: cwdFromTabTitle(title, deps.os.homeFolder), window, tab }))
        .filter(({ cwd }) => cwd),
    )
    const windows = new Set(slots.map(({ window }) => window)).size
    if (windows > 0)
      console.log(`[jarn-terminal] layout: ${slots.length} session(s) across ${windows} window(s)`)
    return slots
  }
}
