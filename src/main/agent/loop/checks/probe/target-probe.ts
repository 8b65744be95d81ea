import type { TurnFront } from '../../../../../shared/loop/planner.ts'
import type { TabRow, WindowRow } from '../../../../../shared/loop/situation.ts'
import type { SessionHandle, TabHandle, WindowHandle } from '../../../names/handles.ts'

export interface ProbeFront extends TurnFront {
  /** The handle id of the front window. */
  window?: string
}

export interface ProbeFile {
  exists: boolean
  mtime_ms?: number
  /** The first bytes of a small file that the user's folders allow. */
  head?: string
}

export interface SessionTail {
  /** The last prompt that the session received. */
  last_human?: string
  live: boolean
  cwd?: string
  /** The prompt came from a terminal title and may be cut. */
  truncated?: boolean
}

export interface PageText {
  text: string
  /** Nothing is cut or scrolled out of sight. */
  whole: boolean
}

/** Answers the questions of step checks. Never rejects; null means unknown, never false. */
export interface TargetProbe {
  front(): Promise<ProbeFront | null>
  isFront(target: string): Promise<boolean | null>
  windows(): Promise<WindowRow[] | null>
  tabs(): Promise<TabRow[] | null>
  text(target?: string): Promise<string | null>
  /** The page in front, when the target is there and is a web page. */
  pageText?(target?: string): Promise<PageText | null>
  file(path: string): Promise<ProbeFile | null>
  sessionTail(target: string): Promise<SessionTail | null>
  memory(query: string): Promise<boolean | null>
  fieldText?(target?: string): Promise<string | null>
}

export interface FrontReading {
  app?: string
  bundle?: string
  title?: string
  url?: string
  pid?: number
  windowId?: number
}

export interface InventoryWindow {
  id: number
  app: string
  pid: number
  title?: string
  onScreen?: boolean
  minimized?: boolean
  /** Smaller is nearer the front. */
  z?: number
}

export interface InventoryTab {
  index: number
  title?: string
  url?: string
  selected?: boolean
}

export interface InventoryBrowser {
  app: string
  pid: number
  window: number
  frontmost?: boolean
  /** The address of the selected tab. */
  url?: string
  tabs: readonly InventoryTab[]
}

export interface Inventory {
  windows: readonly InventoryWindow[]
  browsers: readonly InventoryBrowser[]
}

export interface TerminalTab {
  app: string
  pid?: number
  /** 0 for the app's front window. */
  window: number
  tab: number
  tty?: string
  selected?: boolean
}

type Reading<Value> = Promise<Value | null | undefined>

/** Each reader may reject or return nothing. */
export interface ProbeReaders {
  front(): Reading<FrontReading>
  inventory(): Reading<Inventory>
  screenText(): Reading<string>
  /** The web page in front, with what is scrolled out of sight; nothing for another app. */
  pageText?(): Reading<PageText>
  windowText(
    handle: WindowHandle | TabHandle | SessionHandle,
    options?: { background: boolean },
  ): Reading<string>
  fieldText?(): Reading<string>
  termTabs(): Reading<readonly TerminalTab[]>
  frontTty?(app: string): Reading<string>
  sessionTail?(handle: SessionHandle): Reading<SessionTail>
  sessionTailByTarget?(target: string): Reading<SessionTail>
  /** Returns nothing when there is no such file, and rejects when it cannot tell. */
  stat(path: string): Reading<{ size: number; mtimeMs: number }>
  /** Returns nothing for a file that the user's folders do not allow. */
  readHead(path: string, bytes: number): Reading<string>
  memoryHas(query: string): Reading<boolean>
}
