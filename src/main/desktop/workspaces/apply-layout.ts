import type { DisplayIdentity, Frame } from '../../../shared/ipc/windows.ts'
import { pause } from '../../../shared/util/pause.ts'
import type {
  AppKey,
  SavedWindow,
  SavedWorkspace,
  WorkspaceDisplay,
  WorkspaceGeometryReport,
} from '../../../shared/workspaces/workspaces.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import { matchDisplays, savedDisplayKey } from '../windows/display-match.ts'
import type { Changed } from '../windows/window-changes.ts'
import type { FrameResult, FrameTarget, WindowFrame } from '../windows/window-frames.ts'
import { fitFrame, placeWindow } from '../windows/window-placement.ts'
import { appKeyOf } from './select-apps.ts'

/** More than any two windows on a desktop differ in size. */
const OFF_SCREEN_PAIRING_PENALTY = 1_000_000
/** Until a window that left full screen has its old size again. */
const RECOVERY_SETTLE_MS = 900
const TITLE_BAR_HEIGHT = 28
const TITLE_BAR_GRIP = 40
/** With these, no window can be moved. */
const UNAVAILABLE = new Set(['helper-missing', 'not-trusted', 'privacy-gate'])

export interface ApplyLayoutDeps {
  runningAppsDetailed(): Promise<RunningApp[]>
  listWindowFrames(): Promise<WindowFrame[]>
  currentDisplayIdentities(): Promise<DisplayIdentity[]>
  applyWindowFrame(target: FrameTarget, frame: Frame): Promise<FrameResult>
  unminimizeWindowFrame(target: FrameTarget): Promise<Changed>
  leaveFullscreen(apps: readonly string[]): Promise<{ left: number }>
  /** Whether windows can be read and moved at all. */
  windowGeometryAvailable(): boolean
  sleep?(ms: number): Promise<unknown>
}

/** The live windows of each application, in the order of their numbers. */
function groupByApp(frames: readonly WindowFrame[]): Map<AppKey, WindowFrame[]> {
  const named = frames
    .filter(({ app }) => app.trim() !== '')
    .toSorted((one, other) => one.index - other.index)
  return Map.groupBy(named, ({ app }) => appKeyOf(app))
}

/** The cost of pairing a live window with a saved one: size first, then position. */
function pairingCost(saved: Frame, live: WindowFrame): number {
  const sizes = Math.abs(live.w - saved.w) + Math.abs(live.h - saved.h)
  const places = Math.abs(live.x - saved.x) + Math.abs(live.y - saved.y)
  return (live.onScreen === false ? OFF_SCREEN_PAIRING_PENALTY : 0) + sizes + places / 10_000
}

/** Takes the best live window for a saved one out of the pool. */
export function takeBest(saved: Frame, pool: WindowFrame[]): WindowFrame | undefined {
  const costs = pool.map((live) => pairingCost(saved, live))
  return pool.splice(costs.indexOf(Math.min(...costs)), 1)[0]
}

/** Whether the user could grab the window's title bar. */
export function titleBarOnAnyDisplay(
  frame: Frame,
  displays: readonly Pick<DisplayIdentity, 'bounds'>[],
): boolean {
  const height = Math.min(TITLE_BAR_HEIGHT, Math.max(1, frame.h))
  return displays.some(({ bounds }) => {
    const across = Math.min(frame.x + frame.w, bounds.x + bounds.w) - Math.max(frame.x, bounds.x)
    const down = Math.min(frame.y + height, bounds.y + bounds.h) - Math.max(frame.y, bounds.y)
    return across >= Math.min(TITLE_BAR_GRIP, frame.w) && down > 0
  })
}

/** The plain applications that were saved without a window and run now. */
async function runningWindowless(
  { apps }: SavedWorkspace,
  { runningAppsDetailed }: Pick<ApplyLayoutDeps, 'runningAppsDetailed'>,
): Promise<string[]> {
  const bare = apps.filter(({ role, windows }) => role === 'app' && windows.length === 0)
  const running = bare.length > 0 ? await runningAppsDetailed().catch(() => []) : []
  const keys = new Set(running.map(({ name }) => appKeyOf(name)))
  return bare.map(({ name }) => name).filter((name) => keys.has(appKeyOf(name)))
}

interface Target {
  frame: Frame
  /** The display that held the window, when it isn't connected. */
  missingDisplay?: WorkspaceDisplay
  /** It is placed on a substitute for its saved display. */
  adapted: boolean
}

/** Plans where each saved window goes on the current displays. */
function planTargets({ displays: saved }: SavedWorkspace, current: readonly DisplayIdentity[]) {
  const matches = matchDisplays(saved, current)
  const primary = current.find((display) => display.primary) ?? current[0]

  return (window: SavedWindow): Target => {
    const { x, y, w, h } = window
    const asSaved = { x, y, w, h }
    const display =
      saved.find((each) => window.displayKey && savedDisplayKey(each) === window.displayKey) ??
      saved.find(({ id }) => id === window.display)
    const match = display && matches.get(savedDisplayKey(display))
    if (!primary) return { frame: asSaved, adapted: false }
    if (match) {
      const { frame, remapped } = placeWindow(window, display, match.display, match.how)
      return { frame, adapted: remapped && match.how === 'slot' && (frame.w !== w || frame.h !== h) }
    }
    if (display) {
      const { frame } = placeWindow(window, display, primary, 'primary')
      return { frame, missingDisplay: display, adapted: frame.w !== w || frame.h !== h }
    }
    const reachable = titleBarOnAnyDisplay(asSaved, current)
    return { frame: reachable ? asSaved : fitFrame(asSaved, primary.workArea), adapted: false }
  }
}

/** Puts the windows of a workspace where they were when it was saved. */
export async function applyWorkspaceGeometryTo(
  workspace: SavedWorkspace,
  deps: ApplyLayoutDeps,
): Promise<WorkspaceGeometryReport> {
  const { listWindowFrames, currentDisplayIdentities, applyWindowFrame, unminimizeWindowFrame } = deps
  const { leaveFullscreen, windowGeometryAvailable, sleep = pause } = deps
  const [frames, displays, windowless] = await Promise.all([
    listWindowFrames(),
    currentDisplayIdentities(),
    runningWindowless(workspace, deps),
  ])
  const live = groupByApp(frames)
  const targetOf = planTargets(workspace, displays)
  const missingDisplays = new Set<WorkspaceDisplay>()
  const report: WorkspaceGeometryReport = {
    available: frames.length > 0 || windowGeometryAvailable(),
    windowless,
    wanted: 0,
    applied: 0,
    displaysMissingWindows: 0,
    adapted: 0,
    missing: [],
    otherSpace: [],
    imprecise: [],
    displaysMissing: [],
    leftFullscreen: [],
  }
  const note = (apps: string[], app: string) => {
    if (!apps.includes(app)) apps.push(app)
  }

  /** One attempt for each application, however many of its windows need it. */
  const leaving = new Map<string, Promise<boolean>>()
  async function leave(app: string): Promise<boolean> {
    const { left } = await leaveFullscreen([app]).catch(() => ({ left: 0 }))
    if (left === 0) return false
    note(report.leftFullscreen, app)
    await sleep(RECOVERY_SETTLE_MS)
    return true
  }

  async function place(app: string, window: WindowFrame, { frame, missingDisplay, adapted }: Target) {
    const { pid, index, id, minimized } = window
    const apply = () => applyWindowFrame({ pid, index, id }, frame)
    let isHere = minimized ? (await unminimizeWindowFrame({ pid, id })).ok : window.onScreen !== false
    let result = await apply()
    if (!result.ok && result.error === 'fullscreen') {
      if (!leaving.has(app)) leaving.set(app, leave(app))
      if (await leaving.get(app)) {
        isHere = true
        result = await apply()
      }
    }
    if (UNAVAILABLE.has(result.error ?? '')) report.available = false
    if (!isHere && !minimized) note(report.otherSpace, app)
    if (!isHere || !result.ok) return note(report.missing, app)
    report.applied++
    if (!result.exact) note(report.imprecise, app)
    if (adapted) report.adapted++
    if (!missingDisplay) return
    missingDisplays.add(missingDisplay)
    report.displaysMissingWindows++
  }

  const placing: Promise<void>[] = []
  for (const { name, windows } of workspace.apps) {
    const pool = live.get(appKeyOf(name)) ?? []
    for (const saved of windows) {
      report.wanted++
      const window = takeBest(saved, pool)
      if (window) placing.push(place(name, window, targetOf(saved)))
      else note(report.missing, name)
    }
  }
  // The window list serves them all in one round.
  await Promise.all(placing)
  return { ...report, displaysMissing: [...missingDisplays].map(({ label }) => label) }
}
