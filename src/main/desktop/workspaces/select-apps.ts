import { type AppKey, MAX_APPS } from '../../../shared/workspaces/workspaces.ts'
import { isTransientSurface } from '../apps/app-classes.ts'
import { canonicalBrowserApp } from '../focus/browsers.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import { isSystemAgentApp } from '../focus/system-agents.ts'
import type { WindowFrame } from '../windows/window-frames.ts'
import { MAX_WINDOWS_PER_APP } from './workspace-records.ts'

export interface SelectedApp {
  name: string
  pid: number
  bundle: string
  windows: WindowFrame[]
}

/** A browser has one name, however the system calls it. */
export const canonicalApp = (name: string): string => canonicalBrowserApp(name) || name.trim()
export const appKeyOf = (name: string): AppKey => canonicalApp(name).toLowerCase()

/** Returns a predicate for applications that are part of the system, or Jarn itself. */
export const createJunkTest =
  (isJarnApp: (name: string, bundle: string) => boolean) =>
  (name: string, bundle: string): boolean =>
    isJarnApp(name, bundle) || isSystemAgentApp(name, bundle) || isTransientSurface({ owner: name, bundle })

export function framesByPid(frames: readonly WindowFrame[]): Map<number, WindowFrame[]> {
  return Map.groupBy(frames, ({ pid }) => pid)
}

interface Selection {
  running: readonly RunningApp[]
  frames: ReadonlyMap<number, WindowFrame[]>
  /** False when the windows could not be read. */
  geometryCaptured: boolean
  isJunkApp(name: string, bundle: string): boolean
  /** These terminals are included even from another desktop. */
  terminalsInUse?: ReadonlySet<AppKey>
  /** Empty for every application. */
  chosen?: ReadonlySet<AppKey>
}

/** The running applications that make a workspace, each with its windows. */
export function selectWorkspaceApps(selection: Selection): SelectedApp[] {
  const { running, frames, geometryCaptured, isJunkApp } = selection
  const { terminalsInUse = new Set(), chosen = new Set() } = selection
  const selected = new Map<AppKey, SelectedApp>()
  for (const { name, pid, bundle = '' } of running) {
    const key = appKeyOf(name)
    const skipped = isJunkApp(name, bundle) || selected.has(key) || (chosen.size > 0 && !chosen.has(key))
    if (skipped) continue
    const windows = (frames.get(pid) ?? []).slice(0, MAX_WINDOWS_PER_APP)
    const isThere =
      windows.length > 0
        ? terminalsInUse.has(key) || windows.some(({ onScreen }) => onScreen !== false)
        : chosen.has(key)
    if (geometryCaptured && !isThere) continue
    selected.set(key, { name: canonicalApp(name), pid, bundle, windows })
    if (selected.size === MAX_APPS) break
  }
  return [...selected.values()]
}
