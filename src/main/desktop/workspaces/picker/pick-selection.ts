/*
 * Checks what picker pages send against the windows on offer, so that a page can neither select an
 * unknown application nor break the run with malformed data.
 */
import type { PickTarget } from '../../../../shared/ipc/workspaces.ts'
import { asObject } from '../../../../shared/util/json.ts'
import type { AppKey } from '../../../../shared/workspaces/workspaces.ts'

/**
 * Matches the form of the target keys: ' NOTES ' becomes 'notes'. A value that is no string
 * becomes the empty key.
 */
const keyOf = (value: unknown): AppKey => (typeof value === 'string' ? value.trim().toLowerCase() : '')

/** Adds an application to the selection or removes it. Returns false when nothing changes. */
export function applyPickToggle(
  selection: Set<AppKey>,
  toggle: unknown,
  targets: readonly PickTarget[],
): boolean {
  const { key: given, selected } = asObject(toggle) ?? {}
  const key = keyOf(given)
  if (!targets.some((target) => target.key === key)) return false
  // Anything but true deselects; delete returns false if the key wasn't selected.
  if (selected !== true) return selection.delete(key)
  if (selection.has(key)) return false
  selection.add(key)
  return true
}

/** Returns the chosen applications among those offered, each once. */
export function chosenApps(
  lists: readonly unknown[],
  targets: readonly PickTarget[],
): { apps: AppKey[]; names: string[] } {
  const offered = new Map(targets.map(({ key, app }) => [key, app]))
  const keys = lists.flatMap((list) => (Array.isArray(list) || list instanceof Set ? [...list] : []))
  // Keys keep the order of their first appearance across the lists.
  const apps = [...new Set(keys.map(keyOf))].filter((key) => offered.has(key))
  return { apps, names: apps.map((key) => offered.get(key)!) }
}
