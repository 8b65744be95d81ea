import type { DesktopWindow, WindowList } from '../../../shared/ipc-windows.ts'

/** The names without blanks around them, and without empty ones. */
export const namesOf = (apps: readonly string[]): string[] => apps.map((name) => name.trim()).filter(Boolean)

export const isNamed = (app: string, name: string): boolean =>
  app.trim().toLowerCase() === name.trim().toLowerCase()

/** How many windows of each application are on the screen, by the names as they were asked for. */
export function countVisibleWindows(
  names: readonly string[],
  windows: readonly DesktopWindow[],
  selfPid: number,
): Record<string, number> {
  const seen = windows.filter(({ pid, onScreen }) => pid > 0 && pid !== selfPid && onScreen)
  return Object.fromEntries(
    namesOf(names).map((name) => [name, seen.filter(({ app }) => isNamed(app, name)).length]),
  )
}

/** Null when the windows can't be read. */
export async function visibleWindowCounts(
  apps: readonly string[],
  listWindows: (options: { fresh: true; quiet: true }) => Promise<WindowList>,
): Promise<Record<string, number> | null> {
  if (namesOf(apps).length === 0) return {}
  const { ok, windows } = await listWindows({ fresh: true, quiet: true })
  if (!ok) return null
  const counts = countVisibleWindows(apps, windows, process.pid)
  const told = Object.entries(counts).map(([name, count]) => `${name}=${count}`)
  console.log(`[jarn-windows] visible: ${told.join(', ')}`)
  return counts
}
