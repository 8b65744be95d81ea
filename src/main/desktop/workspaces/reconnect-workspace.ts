import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import type { SavedWindow, SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { matchDisplays, savedDisplayKey } from '../windows/display-match.ts'
import type { RestoredWorkspace } from './workspaces.ts'

/** A workspace restored within this time counts as the current one. */
const RECENT_RESTORE_MS = 12 * 60 * 60 * 1000

interface ReturningDisplay {
  display: DisplayIdentity
  /** All connected displays. */
  current: readonly DisplayIdentity[]
}

/** Whether a workspace has windows on the display, also when its key has changed since. */
function workspaceReferencesDisplay(
  { apps, displays }: SavedWorkspace,
  displayKey: string,
  { display, current }: ReturningDisplay,
): boolean {
  const windows = apps.flatMap((app) => app.windows)
  if (!displayKey) return false
  if (windows.some((window) => window.displayKey === displayKey)) return true
  const matches = matchDisplays(displays, current)
  return displays.some((saved) => {
    const key = savedDisplayKey(saved)
    const isOn = (window: SavedWindow) =>
      window.displayKey ? window.displayKey === key : window.display === saved.id
    return matches.get(key)?.display.id === display.id && windows.some(isOn)
  })
}

/** The workspace to offer now that the display is back. */
export function pickReconnectWorkspace(
  displayKey: string,
  workspaces: readonly SavedWorkspace[],
  restored: RestoredWorkspace | undefined,
  now: number,
  returning: ReturningDisplay,
): SavedWorkspace | undefined {
  const fitting = workspaces.filter((workspace) =>
    workspaceReferencesDisplay(workspace, displayKey, returning),
  )
  const recent = restored && now - restored.at <= RECENT_RESTORE_MS ? restored.id : undefined
  return (
    fitting.find(({ id }) => id === recent) ??
    fitting.toSorted((one, other) => other.updatedAt - one.updatedAt)[0]
  )
}
