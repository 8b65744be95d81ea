/*
 * Checks step by step whether a task's app may come to the front, then activates it and waits
 * until it is there. A check that fails ends the call with its own kind of result. The window list
 * is consulted first, then the front app and the user's last input, so nothing on screen changes
 * before all checks have passed. A failed raise or activation is swallowed, because the polling at
 * the end decides the result; a rejected read of the windows or the front app reaches the caller.
 */
import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import { awakeTime } from '../../../shared/util/awake-time.ts'
import { isTerminalTarget } from './app-keys.ts'
import type { FocusOwner, WindowOwner, WindowRow } from './focus-owner.ts'
import { type AppRef, labelOf, sameApp } from './same-app.ts'
import { isUserActive } from './user-idle.ts'

const CONFIRM_MS = 2000
const POLL_MS = 100

/** The window that a task works in. */
export type TaskWindow = AppRef & WindowOwner

type RestoreTaskWindowResult =
  | { kind: 'not-front' | 'terminal' | 'window-gone' | 'other-window' | 'user-active' }
  | { kind: 'restored'; activated: boolean; raised: boolean }

export interface RestoreTaskWindowDeps extends Pick<FocusOwner, 'focusOwnerWindow'> {
  /** The app that was asked for; empty for the one of the task's window. */
  app: string
  window: TaskWindow | null
  /** The ask is about a terminal. */
  terminalAllowed: boolean
  frontmost(): Promise<AppRef>
  /** Null when they can't be listed. */
  windows(): Promise<{ rows: readonly WindowRow[]; titlesReadable: boolean } | null>
  idle(): UserIdleReading
  isJarn(app: AppRef): boolean
  selfPid: number
  raise(row: WindowRow): Promise<boolean>
  activate(target: AppRef): Promise<unknown>
  wait(ms: number): Promise<unknown>
  log(line: string): void
  now?(): number
  confirmMs?: number
  pollMs?: number
}

/** Brings a task's window back to the front, unless the user has put it away or is busy elsewhere. */
export async function restoreTaskWindow(deps: RestoreTaskWindowDeps): Promise<RestoreTaskWindowResult> {
  const { selfPid, now = Date.now, confirmMs = CONFIRM_MS, pollMs = POLL_MS } = deps
  const log = (line: string) => deps.log(`[jarn-focus] restore: ${line}`)
  const asked: AppRef = { name: deps.app.trim(), bundle: '' }
  // The task's window counts only if the ask names no app or that window's app. If "Files" is
  // asked for while the window belongs to Notes, this is null, the target is Files without a
  // bundle, and one window of Files on screen is enough below.
  const taskWindow = deps.window && (!asked.name || sameApp(deps.window, asked)) ? deps.window : null
  const target: AppRef = taskWindow ? { name: taskWindow.name, bundle: taskWindow.bundle } : asked
  const name = labelOf(target)
  if (!name) return { kind: 'not-front' }
  if (isTerminalTarget(target.name, target.bundle) && !deps.terminalAllowed) {
    log(`"${name}" is a terminal and this ask is not about one; not bringing it back`)
    return { kind: 'terminal' }
  }

  // Without a listing both window checks are skipped and `row` stays undefined: the app is still
  // activated, but no window is raised.
  const listing = await deps.windows()
  let row: WindowRow | undefined
  if (listing && taskWindow) {
    const { rows, titlesReadable } = listing
    row = rows.find(({ pid, id }) => pid === taskWindow.pid && id === taskWindow.windowId)
    // Compared with false, so a row that doesn't tell whether it is on screen passes.
    if (!row || row.onScreen === false) {
      const where = row ? 'minimized or on another Space' : 'closed'
      log(`the task window of "${name}" is ${where}; not forcing it back`)
      return { kind: 'window-gone' }
    }
    const focused = deps.focusOwnerWindow(rows, target, selfPid, titlesReadable)
    if (focused && focused.windowId !== row.id) {
      log(
        `"${name}" has another of its windows in front of the task window; the user moved there, not forcing it back`,
      )
      return { kind: 'other-window' }
    }
  } else if (listing) {
    const isTarget = ({ app, bundle = '', pid, onScreen }: WindowRow) =>
      pid !== selfPid && onScreen !== false && sameApp({ name: app, bundle }, target)
    if (!listing.rows.some(isTarget)) {
      log(`"${name}" has no window on screen; not forcing it back`)
      return { kind: 'window-gone' }
    }
  }

  const front = await deps.frontmost()
  // Comes before the look at the user's input: an app that is already in front counts as restored
  // even while the user types in it.
  if (sameApp(front, target)) return { kind: 'restored', activated: false, raised: false }
  const over = labelOf(front) || '?'
  const idle = deps.idle()
  // Recent input in one of Jarn's own windows doesn't stop the restore, since the user isn't busy
  // in another app then.
  if (isUserActive(idle) && !deps.isJarn(front)) {
    log(`input ${Math.round(idle.idleMs)}ms ago with "${over}" in front; not taking the front`)
    return { kind: 'user-active' }
  }

  const raised = row ? await deps.raise(row).catch(() => false) : false
  await deps.activate(target).catch(() => {})
  const spentMs = awakeTime(now)
  // Each round waits before it looks. With the defaults of 2000 and 100 that makes about 20 looks
  // at most.
  while (spentMs() < confirmMs) {
    await deps.wait(pollMs)
    if (!sameApp(await deps.frontmost(), target)) continue
    const part = row ? ` (window ${row.id}${raised ? ', raised' : ''})` : ''
    log(`"${name}" back in front over "${over}"${part}`)
    return { kind: 'restored', activated: true, raised }
  }
  log(`"${name}" did not come to the front`)
  return { kind: 'not-front' }
}
