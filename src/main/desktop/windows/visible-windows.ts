import type { WindowList } from '../../../shared/ipc/windows.ts'
import { isSameName } from '../apps/app-names.ts'

/** Trims the names and drops empty ones. */
export const namesOf = (apps: readonly string[]): string[] => apps.map((name) => name.trim()).filter(Boolean)

/**
 * How many windows of each application are on the screen, by the names as they were asked for; null when the windows
 * can't be read.
 */
export async function visibleWindowCounts(
  apps: readonly string[],
  listWindows: (options: { fresh: true; quiet: true }) => Promise<WindowList>,
): Promise<Record<string, number> | null> {
  const names = namesOf(apps)
  if (names.length === 0) return {}
  const { ok, windows } = await listWindows({ fresh: true, quiet: true })
  if (!ok) return null
  const seen = windows.filter(({ pid, onScreen }) => pid !== process.pid && onScreen)
  const counts = names.map((name) => [name, seen.filter(({ app }) => isSameName(app, name)).length] as const)
  console.log(`[jarn-windows] visible: ${counts.map((count) => count.join('=')).join(', ')}`)
  return Object.fromEntries(counts)
}
