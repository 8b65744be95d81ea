/*
 * Handles the windows of a workspace that is being reopened: one function takes its applications
 * out of full screen, the other places the windows and asks again while the report still improves.
 * Both call optional bridge methods under a time limit, with null standing for no answer, and both
 * look at host.stale() before going on, so that a newer request is not held up by this one.
 */
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { terminalAppOf } from '../../../shared/workspaces/terminals.ts'
import type { SavedWorkspace, WorkspaceGeometryReport } from '../../../shared/workspaces/workspaces.ts'
import { type BoundedHost, RESTORE_STEP_MS } from './bounded.ts'
import type { RestoreDeps } from './restore-terminals.ts'

const LEAVE_FULLSCREEN_SETTLE_MS = 1000
/** Until applications that were just opened show their windows. */
const GEOMETRY_SETTLE_MS = 1200
const GEOMETRY_RETRY_MS = 1500
const GEOMETRY_MAX_RETRIES = 6
const FLAT_PASSES_MAX = 2

/** Takes the workspace's applications out of full screen, since their windows can't be placed there. */
export async function leaveFullscreenFirst(
  { apps, terminals }: SavedWorkspace,
  host: BoundedHost,
  { jarn, sleep }: RestoreDeps,
): Promise<void> {
  // Only the first terminal's application is added. It may also be among the apps, hence the Set
  // below.
  const names = [
    ...apps.map(({ name }) => name),
    ...terminals.slice(0, 1).map(({ app }) => terminalAppOf(app)),
  ]
  if (names.length === 0) return
  const reply = await settledWithin(
    jarn.workspacesLeaveFullscreen?.([...new Set(names)]),
    RESTORE_STEP_MS,
    null,
  )
  if (!reply?.left) return
  console.log(`[jarn-workspaces] left fullscreen: ${reply.apps.join(', ')}`)
  // The pause is skipped when nothing left full screen or the restore is stale.
  if (!host.stale()) await sleep(LEAVE_FULLSCREEN_SETTLE_MS)
}

/**
 * Restores the windows, repeating while applications are still starting. Returns null when the outcome is
 * unknown.
 */
export async function applyGeometryWhenSettled(
  { id, apps }: SavedWorkspace,
  host: BoundedHost,
  { jarn, sleep }: RestoreDeps,
): Promise<WorkspaceGeometryReport | null> {
  const apply = () => settledWithin(jarn.workspacesApplyGeometry?.(id), 2 * RESTORE_STEP_MS, null)
  // Also true for an empty list of apps. Returning here comes before the narration, so nothing is
  // announced that won't be tried.
  if (apps.every(({ windows }) => windows.length === 0) || !jarn.workspacesApplyGeometry) return null
  host.narrate('Putting your windows back…')
  await sleep(GEOMETRY_SETTLE_MS)
  if (host.stale()) return null

  let report = await apply()
  let flatPasses = 0
  // The first attempt is outside the loop, so there are at most seven calls.
  for (let pass = 0; report && !host.stale() && pass < GEOMETRY_MAX_RETRIES; pass++) {
    const { available, wanted, applied, missing, otherSpace } = report
    // A missing application that is not on another desktop may still be starting, which is worth
    // another pass.
    const isStarting = missing.some((app) => !otherSpace.includes(app))
    if (!available || applied >= wanted || (!isStarting && otherSpace.length > 0)) break
    await sleep(GEOMETRY_RETRY_MS)
    if (host.stale()) break
    const next = await apply()
    if (!next) break
    // Progress is measured against the best report so far. With 3, 2 and 3 windows applied, both
    // later passes count as flat and the loop ends.
    flatPasses = next.applied > applied ? 0 : flatPasses + 1
    // A worse pass never replaces a better report.
    if (next.applied >= applied) report = next
    if (flatPasses === FLAT_PASSES_MAX) break
  }
  return report
}
