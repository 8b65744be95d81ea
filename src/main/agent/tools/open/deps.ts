import type { WindowPlacement } from '../../../desktop/windows/tile-plan.ts'
import type { WorldTarget } from '../../../world/facts/open-target.ts'
import type { SessionHandle, TabHandle } from '../../names/handles.ts'

export interface FocusResult {
  ok: boolean
  error?: string
}

export interface OpenResult extends FocusResult {
  /** The app that took the address or file, when it is known. */
  app?: string
}

export interface OpenUrlOptions {
  newTab?: boolean
  /** The address continues the page in the front tab, and may replace it. */
  follow?: boolean
  /** The masked address that was in front when the ask began, if known. `follow` replaces no other page of the user's. */
  followed?: string
  /** The browser that the user named. */
  browser?: string
  signal?: AbortSignal
}

export interface FrontWindow {
  app: string
  title: string
  /** The key of the front window, among the keys of all windows. */
  window?: string
  windows: string[]
}

export interface TabBridge {
  list_tabs(): Promise<{ connected: boolean; tabs: { tabId: string; title: string }[] }>
  focus_tab(tabId: string): Promise<{ ok: boolean }>
}

export interface FocusDeps {
  raiseWindow(pid: number, windowId: number): Promise<FocusResult>
  /** A `tab` of -1 stands for a window without tabs. With its page, a tab that has moved is found again. */
  focusTab(
    pid: number,
    window: number,
    tab: number,
    page?: Pick<TabHandle, 'title' | 'url' | 'tabCount' | 'twins'>,
  ): Promise<FocusResult>
  raiseTty?(tty: string, app: string): Promise<FocusResult>
  raiseSession?(handle: SessionHandle): Promise<FocusResult>
  browserBridge?: TabBridge
}

/** The operations with which one ask opens and raises things. */
export interface OpenDeps extends FocusDeps {
  activateApp(name: string): Promise<OpenResult>
  openApp(name: string): Promise<OpenResult>
  /** Returns false for an app that cannot be asked for another window. */
  newWindow(app: string): Promise<boolean>
  openUrl(url: string, options?: OpenUrlOptions): Promise<OpenResult>
  openLink(url: string, signal?: AbortSignal): Promise<OpenResult>
  openPath(path: string): Promise<OpenResult>
  openWith(app: string, path: string): Promise<OpenResult>
  landedUrl(app: string, asked: string): Promise<string | null>
  /** For browsers whose tabs cannot be listed: the front tab, when it shows the address. */
  frontTabShows(url: string): Promise<{ app: string; url: string } | null>
  /** Only on Windows. */
  frontWindow?(): Promise<FrontWindow | null>
  /** Null while one of Jarn's own windows is in front. */
  frontApp(): Promise<string | null>
  frontTitle(): Promise<string | null>
  isDirectory(path: string): Promise<boolean>
  tileWindow(request: { app?: string; placement: WindowPlacement }): Promise<FocusResult>
  worldTarget(id: string): WorldTarget | null
  /** Drops the cached windows and browser addresses. */
  invalidate(): void
  fileManager: string
}
