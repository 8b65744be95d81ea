import type { HandleRecord, SessionHandle, TabHandle } from '../../names/handles.ts'
import type { FocusDeps, FocusResult, TabBridge } from './deps.ts'

const CANNOT_FOCUS: FocusResult = { ok: false, error: 'cannot_focus' }
const SCRIPTED_TERMINAL = /^(?:terminal|iterm2?)$/i

/** A terminal device is "/dev/ttys003" or "ttys003"; any other id names a tab on Windows. */
const isWinTabId = (tty: string): boolean => !/^(?:\/dev\/|tty|pts\/)/.test(tty)

/** When several tabs fit the title, the handle's own position decides, which the bridge does not know. */
async function focusThroughBridge(bridge: TabBridge, title: string): Promise<boolean> {
  const wanted = title.toLowerCase()
  const { connected, tabs } = await bridge.list_tabs()
  if (!connected || !wanted) return false
  const exact = tabs.filter((tab) => tab.title.toLowerCase() === wanted)
  const fitting = exact.length > 0 ? exact : tabs.filter((tab) => tab.title.toLowerCase().includes(wanted))
  return fitting.length === 1 && (await bridge.focus_tab(fitting[0]!.tabId)).ok
}

async function focusTab(handle: TabHandle, deps: FocusDeps): Promise<FocusResult> {
  const { pid, window, tab, title, twins } = handle
  // Of two tabs with the title, the other one keeps it when a link is pressed in this one.
  const bridge = twins ? undefined : deps.browserBridge
  const bridged = bridge && (await focusThroughBridge(bridge, title).catch(() => false))
  return bridged ? { ok: true } : deps.focusTab(pid, window, tab, handle)
}

async function focusSession(handle: SessionHandle, deps: FocusDeps): Promise<FocusResult> {
  const { app, tty, pid, window, tab, sessionId } = handle
  if (tty && deps.raiseTty && (SCRIPTED_TERMINAL.test(app) || isWinTabId(tty))) return deps.raiseTty(tty, app)
  if (tty && isWinTabId(tty)) return CANNOT_FOCUS
  if (pid && window !== undefined && tab !== undefined && tab >= -1) return deps.focusTab(pid, window, tab)
  return sessionId && deps.raiseSession ? deps.raiseSession(handle) : CANNOT_FOCUS
}

/** Brings a window, tab or session to the front. */
export function focusHandle(handle: HandleRecord, deps: FocusDeps): Promise<FocusResult> {
  if (handle.kind === 'window') return deps.raiseWindow(handle.pid, handle.windowId)
  return handle.kind === 'tab' ? focusTab(handle, deps) : focusSession(handle, deps)
}
