// A background worker's own window, or its own tabs, in the user's browser.
import type { BrowserFallback, ScreenTile } from '../../../shared/crews/crew.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { LeaseHolder } from '../../leases/surface-leases.ts'
import type { TabIdentity } from '../page-scripts/contract.ts'

/** What a session knows of the worker that it serves. `layout` and `watch` may change while it lives. */
export interface WorkerSurface {
  link: { crewId: string; workerId: string }
  holder: LeaseHolder
  /** Pictures of pages go into its folder "screens". */
  artifactDir: string
  /** Has the places beside the user's window. */
  layout?: {
    claimTile(workerId: string, kind: 'browser-window', holder?: LeaseHolder): ScreenTile | undefined
    releaseTile(workerId: string, kind: 'browser-window'): void
  }
  /** Learns what the worker does, so that it can explain a change of the front application. */
  watch?: { noteAction(action: { workerId: string; tool: string; action: string }): void }
}

export interface BrowserWindow {
  app: string
  family: 'safari' | 'chromium' | 'firefox'
  /** The browser's process when the window was opened. This and `windowId` are 0 over WebDriver BiDi. */
  pid: number
  windowId: number
  /** The worker has only tabs of its own, in a window of the user's. */
  inUserWindow?: true
}

/** A text, or blocks as the model takes them in a tool result. */
export type BrowserToolOutput =
  | string
  | (
      | { type: 'text'; text: string }
      | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } }
    )[]

/** Its message is the sentence that the worker's model reads. */
export class BrowserRefusal extends Error {
  override name = 'BrowserRefusal'
  /** "firefox-front" and "keyboard-unproven": the window takes no address while the user works in that browser. */
  readonly code?: string

  constructor(message: string, code?: string) {
    super(message)
    this.code = code
  }
}

export interface UserBrowserSession {
  readonly window: BrowserWindow
  /** Runs one call of the worker's tool "browser". Rejects with a `BrowserRefusal`. */
  tool(input: JsonObject): Promise<BrowserToolOutput>
  /** The web address that the newest page showed when it was last read. */
  currentUrl(): string | undefined
  /** The window server's id, for pictures of the window. */
  captureWindowId(): Promise<number | undefined>
  /** Closes what the worker has opened, and never rejects. Later calls return the same. */
  close(): Promise<void>
  /** Ends the session, and leaves what the worker has opened to the user. */
  leave(): void
}

export type SessionOpening =
  { ok: true; session: UserBrowserSession } | { ok: false; reason: BrowserFallback; detail: string }

/** One of the worker's tabs. Each driver adds how it finds the tab again. */
export interface WorkerTab {
  /** The page that the session has last read in the tab. */
  identity?: TabIdentity
}

/**
 * How a page session (`page-session.ts`) reaches its tabs: through Apple Events or over WebDriver BiDi. Operations reject
 * with a `BrowserRefusal`, and none may bring the browser to the front.
 */
export interface TabDriver<Tab extends WorkerTab = WorkerTab> {
  readonly window: BrowserWindow
  /** The empty tab with which the session begins. */
  readonly firstTab: Tab
  /** Throws when the window is no longer the worker's. Called before every action. */
  checkOwned?(): void
  /** Rejects when the tab can't be told from one of the user's. Called before it is read, navigated or closed. */
  checkTab?(tab: Tab): Promise<void>
  /** The worker's tabs that are still open. Rejects when they can't be read. */
  listTabs(): Promise<ReadonlyMap<Tab, { url: string; title?: string }>>
  /** Adds an empty tab. */
  createTab(): Promise<Tab>
  /** Resolves when the page has loaded, or has had its time to. */
  navigate(tab: Tab, url: string): Promise<void>
  closeTab(tab: Tab): Promise<void>
  /** Returns the text to which the script evaluates. `asUser` lets the page open windows, as after the user's click. */
  evaluate(tab: Tab, script: string, timeoutMs: number, asUser?: boolean): Promise<string>
  readonly pictureType: 'jpeg' | 'png'
  /** Writes a picture of the page into the file. */
  capture(tab: Tab, file: string): Promise<void>
  captureWindowId(): Promise<number | undefined>
  /** Closes the worker's tabs, and the window if it holds nothing else. */
  close(): Promise<void>
  /** Forgets the worker's tabs without closing them. */
  leave(): void
}
