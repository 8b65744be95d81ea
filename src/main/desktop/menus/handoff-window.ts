/*
 * Chooses a window of a named application for a task to continue in, or returns why there is none.
 * Settings and platform are checked first, since they need no request. One fresh window list then
 * serves both to choose the window and to tell whether the user is in that application, and the
 * probe comes last. Nothing is kept between calls, so an answer describes only the moment at which
 * it was given.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'
import type { WindowHandoffMiss } from '../../../shared/speech/tasks/hand-off.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { isCalled, isSameName } from '../apps/app-names.ts'
import { canonicalBrowserApp } from '../focus/browsers.ts'
import { type FrontWindowDeps, frontWindowOf } from './front-window.ts'
import { menuAppRefusal } from './menu-apps.ts'

export interface HandoffWindow {
  app: string
  pid: number
  windowId: number
}

export type HandoffWindowResult =
  | { ok: true; window: HandoffWindow }
  /** `detail` is the helper's own reason. */
  | { ok: false; reason: WindowHandoffMiss; detail?: string }

export interface HandoffWindowDeps extends FrontWindowDeps {
  os: { name: SystemName }
  backgroundMutationEnabled(): boolean
  axControlAllowed(): boolean
  /** Whether the window can be read and changed while another one is in front. */
  probe(window: { pid: number; windowId: number }): Promise<{ ok: true } | { ok: false; reason: string }>
}

/**
 * Translates the refusals of `menuAppRefusal`, whose own word still goes out as `detail`. A new
 * refusal there needs an entry here.
 */
const APP_REFUSALS = {
  'credential-app-denied': 'credential-app',
  'terminal-app-denied': 'terminal',
  'app-unknown': 'cannot-act',
} as const

/**
 * Probe reasons that the caller gets unchanged. Others become `cannot-act`, with the probe's word
 * in `detail`.
 */
const PROBE_REFUSALS: readonly WindowHandoffMiss[] = ['input-monitoring-off', 'private-api-unavailable']

const isUsable = ({ onScreen, minimized, pid, id }: DesktopWindow): boolean =>
  onScreen && !minimized && pid > 0 && id > 0

/** Returns a function that finds the window of an application in which a background task can go on. */
export function createHandoffWindow(deps: HandoffWindowDeps) {
  const refuse = (reason: WindowHandoffMiss, detail?: string): HandoffWindowResult => ({
    ok: false,
    reason,
    ...(detail && { detail }),
  })

  /** `observed` is the window that was used until now. It comes before the application's others. Never rejects. */
  return async function resolveHandoffWindow(
    app: string,
    observed?: { pid: number; windowId?: number },
  ): Promise<HandoffWindowResult> {
    if (!deps.backgroundMutationEnabled()) return refuse('background-acting-off')
    if (deps.os.name !== 'darwin') return refuse('unsupported-platform')
    if (!deps.axControlAllowed()) return refuse('accessibility-off')
    // A task has better ways to use a page.
    if (canonicalBrowserApp(app)) return refuse('cannot-act')
    // A rejected listing is treated like one that reports failure, which keeps the promise never
    // to reject.
    const list = await deps.listWindows({ quiet: true, fresh: true }).catch(() => undefined)
    if (!list?.ok) return refuse('no-window-list')
    const windows = deps.withoutDeskWindows(list.windows)

    const usable = windows
      .filter((each) => isUsable(each) && (isSameName(each.app, app) || isCalled(each.app, app)))
      .toSorted((one, other) => one.z - other.z)
    // Process and window must both match, and only among the usable windows of this application.
    // If the observed window has been closed or minimized since, the one with the lowest `z` is
    // taken.
    const window =
      usable.find(({ pid, id }) => pid === observed?.pid && id === observed.windowId) ?? usable[0]
    if (!window) return refuse('no-window-here')
    const { pid, id: windowId, bundle = '' } = window
    // Judged by the name and bundle of the window found, not by the name that was asked for. A
    // window without a bundle ends as `cannot-act`.
    const appRefusal = menuAppRefusal({ name: window.app, bundle })
    if (appRefusal) return refuse(APP_REFUSALS[appRefusal], appRefusal)
    // Compares processes, so the user being in another window of the same application also
    // refuses. It needs the whole list, because `usable` holds no windows of other applications.
    if (frontWindowOf(windows, deps.isJarnApp)?.pid === pid) return refuse('user-in-app')

    const probed = await deps
      .probe({ pid, windowId })
      .catch((error) => ({ ok: false as const, reason: messageOf(error) || 'probe-failed' }))
    if (!probed.ok)
      return refuse(PROBE_REFUSALS.find((known) => known === probed.reason) ?? 'cannot-act', probed.reason)
    return { ok: true, window: { app: window.app, pid, windowId } }
  }
}
