/*
 * Supplies `closeTabs` with the desktop operations it needs, and tidies up once it is done. The
 * app in front is noted before the first tab is touched, since closing tabs can change it.
 */
import { type CloseTabsResult, closeTabs, type TabRef } from '../../loop/os/close-tabs.ts'
import type { OpenerDeps } from './deps.ts'

const FRONT_ROUNDS = 6
const FRONT_POLL_MS = 120

/** Closes browser tabs, and then gives the focus back to the app that had it. */
export async function closeTabsNow(
  { loopOs, apps, windows, userFront, sleep }: OpenerDeps,
  refs: readonly TabRef[],
  signal: AbortSignal,
): Promise<CloseTabsResult> {
  const onWindows = loopOs.platform === 'win32'

  // Makes up to six attempts, 120 ms apart, so about 0.7 s of waiting. The last read catches an
  // activation that took effect during the final pause.
  async function front(pid: number): Promise<boolean> {
    if (onWindows) return true
    for (let round = 0; round < FRONT_ROUNDS && !signal.aborted; round++) {
      if ((await loopOs.frontPid()) === pid) return true
      await loopOs.activate(pid)
      await sleep(FRONT_POLL_MS)
    }
    return (await loopOs.frontPid()) === pid
  }

  function select(pid: number, window: number, tab: number) {
    apps.focusGuard.intendedRaise()
    return apps.focusBrowserTab(pid, window, tab)
  }

  async function mayHaveWindows(pid: number): Promise<boolean> {
    const list = await windows.listWindows({ fresh: true, quiet: true }).catch(() => null)
    // A failed listing counts as "may have windows", so only a successful one can rule them out.
    return !list?.ok || list.windows.some((window) => window.pid === pid)
  }

  const before = await userFront().catch(() => null)
  try {
    const strips = () => apps.browserWindows().catch(() => [])
    return await closeTabs(
      refs,
      { strips, mayHaveWindows, select, front, press: loopOs.closeTab, sleep },
      signal,
    )
  } finally {
    // This also runs after an error or a cancelled close. A browser that lost tabs is not raised
    // again here.
    if (!onWindows && before?.pid && !refs.some(({ pid }) => pid === before.pid)) {
      apps.focusGuard.intendedRaise()
      await loopOs.activate(before.pid, before.app)
    }
    // Both caches may still describe the closed tabs.
    apps.invalidateInventory()
    apps.invalidateBrowserUrlCache()
  }
}
