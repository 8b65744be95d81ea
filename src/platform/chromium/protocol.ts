import type { MessageBox } from '../dialogs.ts'
import type { FileRequest } from '../file-picker.ts'
import type { MenuRow } from '../menus.ts'
import type { SystemName } from '../operating-system.ts'
import type { ConsoleMessage, NavigationKind, ProcessGone } from '../pages.ts'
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
  /** The Mac gives the pointer's moves to the click-through page as real mouse events; the host does nothing. */
  forwardMoves: boolean
  focusable: boolean
  /** Left out of captures. */
  protected: boolean
  /** Ordinary windows get a title bar from the Mac. */
  titleBar: boolean
  shadow: boolean
  /** White lies behind what the page leaves unpainted, unless this is set. */
  transparent?: boolean
  /** Takes clicks and keys without making Jarn the front app. */
  panel?: boolean
  /** While hidden the page goes on painting, as it does when a window doesn't throttle its hidden page. */
  paintsHidden?: boolean
}

export type PermissionId = 'microphone' | 'screen' | 'accessibility' | 'input' | 'automation'
export type PermissionWord = 'granted' | 'denied' | 'restricted' | 'not-determined'

/** What the host mirrors, so that it can be read without waiting. */
export interface MacState {
  systemVersion: string
  displays: Display[]
  /** Told at every move, also over Jarn's own frames. */
  pointer: Point
  /** When a person last touched the keyboard or the pointer, in milliseconds since 1970. */
  lastInputAt: number
  permissions: Record<PermissionId, PermissionWord>
  openAtLogin: boolean
  locked: boolean
  /** Chords that the Mac or a practice app holds, written as the Mac's own shortcuts are ("Alt+Space"). */
  takenShortcuts?: string[]
}

/** A menu without its functions: an item is named by its place in the list. */
export type MenuRowShown =
  | Omit<Extract<MenuRow, { kind: 'item' }>, 'click'>
  | { kind: 'separator' }
  | Omit<Extract<MenuRow, { kind: 'checkbox' }>, 'click'>

/** One copied thing in the forms that it has. */
export interface Clips {
  text?: string
  html?: string
  rtf?: string
  /** PNG. */
  image?: string
  /** Paths of copied files. */
  files?: string[]
}

/** What Jarn's main process asks of the practice Mac. */
export interface MacCalls {
  /**
   * The first call. `tools` are the system tools that the Mac answers through `toolCommand`: this command is
   * run with the tool and its arguments behind it. Jarn keeps its own files beside the Mac's socket.
   */
  join(who: { pid: number }): { state: MacState; tools: string[]; toolCommand: string[] }
  /**
   * `bridge` is a script that runs in the frame's own document before the page's scripts, in their world, each
   * time a document comes. It asks the host before it lets a page near the microphone, so its frame may use that
   * from every site ("microphone *"); a frame without one (an outside page) gets neither microphone nor camera.
   */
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
  pickFiles(request: FileRequest): string[]
  /** The place of the row that was chosen; null when the menu was left. */
  popUpMenu(menu: { rows: MenuRowShown[] }): number | null
  /** A template is drawn in the colour of the menu bar's text. */
  setTray(
    tray: { rows: MenuRowShown[]; toolTip: string; image: string | null; template?: boolean } | null,
  ): void
  registerShortcut(shortcut: { keys: string }): boolean
  unregisterShortcut(shortcut: { keys: string }): void
  readClipboard(): string
  writeClipboard(clip: { text: string }): void
  readClips(): Clips
  /** All forms at once, as one thing; none empties the clipboard. */
  writeClips(clips: Clips): void
  openAddress(link: { address: string }): void
  /** From now on the headers of what frames request from addresses with this beginning go through `requestHeaders`. */
  watchRequests(addresses: { prefix: string }): void
  clearCaches(): void
  /** What menus, dialogs and title bars look like, and what pages learn as the preferred colour scheme. */
  setTheme(look: { theme: 'dark' | 'light' }): void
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
  /** The frame's address changed, by a new document or within one. */
  frameNavigated(frame: { id: number; address: string }): void
  /** A document has loaded, whoever asked for it. */
  frameLoaded(frame: { id: number }): void
  /** The frame's page wrote to its console, or the engine did for it (an error that nobody caught). */
  frameConsole(said: { id: number; message: ConsoleMessage }): void
  frameRefused(asked: { id: number; what: 'window' | 'guest'; address: string }): void
  /** The headers that a watched request goes out with. */
  requestHeaders(request: { address: string; headers: Record<string, string> }): Record<string, string>
  trayChosen(row: { index: number }): void
  shortcutPressed(shortcut: { keys: string }): void
  /** A link of a scheme that Jarn serves was opened on the Mac. */
  openLink(link: { address: string }): void
  power(event: { event: 'suspend' | 'resume' }): void
}

/** What the native helper and the system's tools ask of the practice Mac, each from a process of its own. */
export interface HelperCalls {
  runTool(run: { tool: string; args: string[]; input: string }): {
    code: number
    stdout: string
    stderr: string
  }
  /**
   * Runs one of the helper's commands: its word and arguments, as the helper's caller gave them. `input` is what
   * the caller wrote to the helper. With a fault the helper is to break off: at once, or within its answer.
   */
  runCommand(asked: { id: number; args: string[]; input?: string; system: SystemName }): {
    reply: unknown
    fault?: 'die' | 'half'
  }
  /** Stops a command of this connection at its next step. */
  cancelCommand(command: { id: number }): void
  /** From now on this connection hears what happens on the Mac. */
  watchMac(): void
}

export interface PointerUse extends Point {
  kind: 'click' | 'scroll'
}

/** What the practice Mac tells a helper that watches it. */
export interface WatcherCalls {
  appCameForward(app: { name: string; bundle: string; pid: number; at: number }): void
  /** A button went down or the wheel turned, whoever did it. */
  pointerUsed(use: PointerUse): void
  /** `pid` is the process whose window got the input. */
  personActed(input: { kind: 'pointer' | 'key'; at: number; pid: number }): void
}

/** How the helper can fail at a command. "late" answers after a while, "half" breaks off within the answer. */
export interface HelperFault {
  /** The command's word ("dump", "daemon"). */
  command: string
  how: 'hang' | 'die' | 'late' | 'half' | null
  /** How late. */
  ms?: number
}

/** What stands in for a person in front of the practice Mac: tests and the picture command. */
export interface PersonCalls {
  movePointer(to: Point): void
  click(at: Point & { button?: 'left' | 'right'; count?: number }): void
  drag(path: { from: Point; to: Point }): void
  typeText(text: { text: string }): void
  /** A chord such as "cmd+shift+k" or "enter". */
  pressKeys(chord: { keys: string }): void
  /** PNG of the whole screen, with everything a person sees. */
  picture(): string
  setPermission(change: { permission: PermissionId; word: PermissionWord }): void
  setPower(event: { event: 'suspend' | 'resume' }): void
  /** Gives the display a camera cutout, as it has at first, or takes it away. */
  setCutout(display: { cutout: boolean }): void
  openApp(app: { name: string }): void
  /** Puts something on the clipboard, as a person does who copies it. */
  copy(clips: Clips): void
  /** Another app's alert, over whatever is in front; answers the index of the pressed button. */
  showAlert(alert: { app: string; message: string; buttons: string[] }): number
  /** From now on the native helper fails at a command; null ends that. */
  breakHelper(fault: HelperFault): void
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
