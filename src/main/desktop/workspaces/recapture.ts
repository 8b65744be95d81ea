/*
 * Reads where the windows of a saved workspace are now and stores that in its row. The row is read
 * once to reject a useless request early and again after the desktop has been queried, so that the
 * update builds on the latest stored state. Live windows are then matched to members by
 * application key; a member without any keeps what was stored. Nothing is written unless at least
 * one window was found, and each expected failure returns a line for the user.
 */
import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import { isTerminalApp, terminalAppOf } from '../../../shared/workspaces/terminals.ts'
import type { AppKey, RecaptureResult, WorkspaceApp } from '../../../shared/workspaces/workspaces.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import type { WindowFrame } from '../windows/window-frames.ts'
import { recaptureFailureLine } from './recapture-line.ts'
import { appKeyOf, framesByPid, selectWorkspaceApps } from './select-apps.ts'
import { toSavedWindows, toWorkspace, toWorkspaceDisplay } from './workspace-records.ts'
import type { WorkspaceStore } from './workspace-store.ts'

export interface RecaptureDeps {
  store: WorkspaceStore
  runningAppsDetailed(): Promise<RunningApp[]>
  listWindowFrames(): Promise<WindowFrame[]>
  currentDisplayIdentities(): Promise<DisplayIdentity[]>
  /** Whether windows can be read and moved at all. */
  windowGeometryAvailable(): boolean
  isJunkApp(name: string, bundle: string): boolean
}

/** Remembers where the windows of a workspace are now. */
export async function recaptureWorkspaceLayout(deps: RecaptureDeps, id: string): Promise<RecaptureResult> {
  const {
    store,
    runningAppsDetailed,
    listWindowFrames,
    currentDisplayIdentities,
    windowGeometryAvailable,
    isJunkApp,
  } = deps

  const failed = (error: string, offDesktop: string[] = [], notRunning: string[] = []): RecaptureResult => ({
    ok: false,
    windows: 0,
    displays: 0,
    missing: [],
    error,
    line: recaptureFailureLine(error, { offDesktop, notRunning }),
  })

  /** The stored row with a member for each terminal application that it has folders for. */
  function read() {
    const row = store.findRawRow(id)
    const workspace = toWorkspace(row)
    if (!row || !workspace) return undefined
    // A Map keeps insertion order, so members stay in their stored order and added terminals
    // follow. A terminal application that is already a member isn't added twice.
    const members = new Map(workspace.apps.map((app) => [appKeyOf(app.name), app]))
    for (const name of workspace.terminals.map(({ app }) => terminalAppOf(app)))
      if (!members.has(appKeyOf(name)))
        members.set(appKeyOf(name), { name, bundle: '', role: 'terminal', windows: [] })
    return { row, members }
  }

  const asked = read()
  if (!asked) return failed('unknown workspace')
  if (asked.members.size === 0) return failed('no apps')

  // A failed read of the applications or frames counts as an empty list and leads to a failure
  // line below. A failed read of the displays rejects the whole call.
  const [running, frames, current] = await Promise.all([
    runningAppsDetailed().catch(() => []),
    listWindowFrames().catch(() => []),
    currentDisplayIdentities(),
  ])
  if (frames.length === 0) return failed(windowGeometryAvailable() ? 'no windows' : 'unavailable')

  // The user may have changed or deleted it meanwhile.
  const found = read()
  if (!found) return failed('unknown workspace')
  const { row, members } = found
  const ofPid = framesByPid(frames)
  const terminals = [...members.values()].filter(
    ({ role, name }) => role === 'terminal' || isTerminalApp(name),
  )
  const selected = selectWorkspaceApps({
    running,
    isJunkApp,
    frames: ofPid,
    geometryCaptured: true,
    terminalsInUse: new Set(terminals.map(({ name }) => appKeyOf(name))),
    chosen: new Set(members.keys()),
  })
  const live = new Map(selected.map((app) => [appKeyOf(app.name), app]))
  // One application may run as several processes, so the frames of all of them are collected.
  const windowsOf = (key: AppKey) =>
    running.filter(({ name }) => appKeyOf(name) === key).flatMap(({ pid }) => ofPid.get(pid) ?? [])

  // `missing` holds every member that was not selected, and the next two lists say why, for the
  // failure line only. `windowless` members were selected but have no window to store.
  const missing: string[] = []
  const offDesktop: string[] = []
  const notRunning: string[] = []
  const windowless: string[] = []
  let windows = 0
  const apps = [...members].map(([key, app]): WorkspaceApp => {
    const now = live.get(key)
    if (!now) {
      missing.push(app.name)
      // What is minimized is neither closed nor on another desktop.
      const hidden = windowsOf(key)
      // With one minimized and one ordinary window the application counts as being on another
      // desktop; with only minimized ones it is in neither list.
      if (hidden.length === 0) notRunning.push(app.name)
      else if (hidden.some(({ minimized }) => !minimized)) offDesktop.push(app.name)
      return app
    }
    if (now.windows.length === 0) {
      windowless.push(app.name)
      return app
    }
    windows += now.windows.length
    return { ...app, windows: toSavedWindows(now.windows, current) }
  })
  // Stopping before the write keeps the old positions when nothing could be captured.
  if (windows === 0) return failed('nothing on screen', offDesktop, notRunning)

  const displays = current.map(toWorkspaceDisplay)
  // `row` comes from the second read, so a name changed during the capture survives. Terminals
  // added by `read` become stored members here.
  const updated = { ...row, apps, displays, geometryCaptured: true, updatedAt: Date.now() }
  if (!store.writeRow(updated)) return failed('store write failed')
  const unseen = missing.length > 0 ? `, ${missing.length} member(s) not on screen` : ''
  console.log(
    `[jarn-workspaces] recaptured "${id}" → ${windows} window(s) on ${displays.length} display(s)${unseen}`,
  )
  // The row differs only in its layout fields from one that `toWorkspace` accepted in `read`,
  // hence the assertion.
  const workspace = toWorkspace(updated)!
  return { ok: true, windows, displays: displays.length, missing, windowless, workspace }
}
