import type { DesktopWindow, WindowList } from '../../../shared/ipc/windows.ts'
import { isSystemAgentApp } from '../focus/system-agents.ts'

export interface FrontWindowDeps {
  listWindows(options: { quiet: true; fresh: true }): Promise<WindowList>
  /** Drops those on the display that only background tasks use. */
  withoutDeskWindows(windows: readonly DesktopWindow[]): DesktopWindow[]
  isJarnApp(name: string, bundle: string): boolean
}

/** The front-most window in which the user can be working. Those of Jarn and of the system lie over it. */
export const frontWindowOf = (
  windows: readonly DesktopWindow[],
  isJarnApp: FrontWindowDeps['isJarnApp'],
): DesktopWindow | undefined =>
  windows
    .filter(({ onScreen, minimized, overlay }) => onScreen && !minimized && !overlay)
    .filter(({ app, bundle = '' }) => !isJarnApp(app, bundle) && !isSystemAgentApp(app, bundle))
    .toSorted((one, other) => one.z - other.z)[0]

/** The process of the window that the user has in front. */
export async function frontWindowPid(deps: FrontWindowDeps): Promise<number | null> {
  const { windows } = await deps.listWindows({ quiet: true, fresh: true })
  return frontWindowOf(deps.withoutDeskWindows(windows), deps.isJarnApp)?.pid ?? null
}
