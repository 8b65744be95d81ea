import type { MessageBox } from '../dialogs.ts'
import type { MenuRow } from '../menus.ts'
import type { NavigationKind, ProcessGone } from '../pages.ts'
import type { Display, Point, Rectangle } from '../screen.ts'
import type { WindowLevel } from '../windows.ts'

/**
 * What this host and the practice Mac say to each other over the Mac's socket. One table a direction:
 * the key is the method, its parameter is what travels, its result is the answer. Bytes travel as base64.
 */

/** One of Jarn's windows as a frame over the practice Mac. */
export interface FrameState {
  title: string
  bounds: Rectangle
  visible: boolean
  /** Null for a window that stacks among the practice apps' windows. */
  onTop: { level: WindowLevel; relative: number } | null
  clickThrough: boolean
  forwardMoves: boolean
  focusable: boolean
  /** Left out of captures. */
  protected: boolean
  /** Ordinary windows get a title bar from the Mac. */
  titleBar: boolean
  shadow: boolean
}

export type PermissionId = 'microphone' | 'screen' | 'accessibility' | 'input' | 'automation'
export type PermissionWord = 'granted' | 'denied' | 'restricted' | 'not-determined'

/** What the host mirrors, so that it can be read without waiting. */
export interface MacState {
  systemVersion: string
  displays: Display[]
  pointer: Point
  /** When a person last touched the keyboard or the pointer, in milliseconds since 1970. */
  lastInputAt: number
  permissions: Record<PermissionId, PermissionWord>
  openAtLogin: boolean
  locked: boolean
}

/** A menu without its functions: an item is named by its place in the list. */
export type MenuRowShown =
  | Omit<Extract<MenuRow, { kind: 'item' }>, 'click'>
  | { kind: 'separator' }
  | Omit<Extract<MenuRow, { kind: 'checkbox' }>, 'click'>

/** What Jarn's main process asks of the practice Mac. */
export interface MacCalls {
  /** The first call. `tools` are the system tools that the Mac answers through `toolCommand`. */
  join(who: { pid: number }): { state: MacState; tools: string[]; toolCommand: string[] }
  createFrame(frame: { id: number; bridge: string | null; state: FrameState }): void
  changeFrame(change: { id: number; state: Partial<FrameState> }): void
  /** Answers once the document has loaded; fails when it can't. */
  loadFrame(to: { id: number; address: string }): void
  reloadFrame(frame: { id: number }): void
  focusFrame(frame: { id: number }): void
  closeFrame(frame: { id: number }): void
  runInFrame(script: { id: number; script: string }): unknown
  captureFrame(frame: { id: number }): string
  muteFrame(frame: { id: number; muted: boolean }): void
  captureScreen(size: { width: number; height: number }): { displayId: number; image: string }[]
  showMessage(box: MessageBox): number
  /** The place of the row that was chosen; null when the menu was left. */
  popUpMenu(menu: { rows: MenuRowShown[] }): number | null
  setTray(tray: { rows: MenuRowShown[]; toolTip: string; image: string | null } | null): void
  registerShortcut(shortcut: { keys: string }): boolean
  unregisterShortcut(shortcut: { keys: string }): void
  readClipboard(): string
  writeClipboard(clip: { text: string }): void
  openAddress(link: { address: string }): void
  askPermission(asked: { permission: PermissionId }): PermissionWord
  setOpenAtLogin(wish: { on: boolean }): void
  /** Starts Jarn again once its process has ended. */
  relaunch(): void
}

/** What the practice Mac tells or asks Jarn's main process. */
export interface HostCalls {
  /** Fields of the mirrored state that changed. */
  stateChanged(change: Partial<MacState>): void
  framePainted(frame: { id: number }): void
  frameFocused(frame: { id: number; focused: boolean }): void
  /** The person moved or closed a window that has a title bar. */
  frameMoved(frame: { id: number; bounds: Rectangle }): void
  frameClosed(frame: { id: number }): void
  frameGone(frame: { id: number; details: ProcessGone }): void
  /** Whether the frame may move to another document. */
  frameNavigates(move: { id: number; address: string; kind: NavigationKind }): boolean
  frameNavigated(frame: { id: number; address: string }): void
  frameRefused(asked: { id: number; what: 'window' | 'guest'; address: string }): void
  trayChosen(row: { index: number }): void
  shortcutPressed(shortcut: { keys: string }): void
  /** A link of a scheme that Jarn serves was opened on the Mac. */
  openLink(link: { address: string }): void
  power(event: { event: 'suspend' | 'resume' }): void
}

/** What the native helper and the system's tools ask of the practice Mac, each from a process of its own. */
export interface HelperCalls {
  permissionStates(): Record<PermissionId, PermissionWord>
  requestPermission(asked: { permission: PermissionId }): PermissionWord
  runTool(run: { tool: string; args: string[]; input: string }): {
    code: number
    stdout: string
    stderr: string
  }
}

/** What stands in for a person in front of the practice Mac: tests and the picture command. */
export interface PersonCalls {
  movePointer(to: Point): void
  click(at: Point & { button?: 'left' | 'right'; count?: number }): void
  typeText(text: { text: string }): void
  /** A chord such as "cmd+shift+k" or "enter". */
  pressKeys(chord: { keys: string }): void
  /** PNG of the whole screen, with everything a person sees. */
  picture(): string
  setPermission(change: { permission: PermissionId; word: PermissionWord }): void
  setPower(event: { event: 'suspend' | 'resume' }): void
  openApp(app: { name: string }): void
  /** A script in the screen's own page, for looking at the practice apps. */
  run(script: { script: string }): unknown
  /** A script in the page of one of Jarn's windows, found by its file name ("island.html"). */
  runInPage(script: { page: string; script: string }): unknown
  /** Ends the process behind one of Jarn's pages. */
  crashPage(frame: { page: string }): void
  launchJarn(launch: { args?: string[] }): { pid: number }
  /** Ends the practice world and everything that it started. */
  shutDown(): void
}
