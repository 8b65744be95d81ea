import type { MessageBox } from '../dialogs.ts'
import type { FileRequest } from '../file-picker.ts'
import type { MenuRow } from '../menus.ts'
import type { SystemName } from '../operating-system.ts'
import type { ConsoleMessage, NavigationKind, ProcessGone } from '../pages.ts'
import type { Display, Point, Rectangle } from '../screen.ts'
import type { WindowLevel } from '../windows.ts'

/**
 * The RPC protocol between this host and the practice Mac, one interface for each direction. Bytes are sent
 * as base64.
 */

/** One of Jarn's windows as a frame over the practice Mac. */
export interface FrameState {
  title: string
  bounds: Rectangle
  visible: boolean
  /** Null for a window that stacks among the practice apps' windows. */
  onTop: { level: WindowLevel; relative: number } | null
  clickThrough: boolean
  /** The Mac forwards pointer moves to the click-through page as real mouse events. */
  forwardMoves: boolean
  focusable: boolean
  /** Left out of captures. */
  protected: boolean
  /** Ordinary windows get a title bar from the Mac. */
  titleBar: boolean
  shadow: boolean
  /** Unpainted areas of the page are white unless this is set. */
  transparent?: boolean
  /** Takes clicks and keys without making Jarn the front app. */
  panel?: boolean
  /** The page keeps painting while hidden, like a window without background throttling. */
  paintsHidden?: boolean
  /** 1 without a value. */
  opacity?: number
}

export type PermissionId =
  'microphone' | 'screen' | 'accessibility' | 'input' | 'automation' | 'documents' | OwnDataPermission
/** These let an app read the user's data. */
export type OwnDataPermission = 'calendar' | 'reminders' | 'contacts'
export type PermissionWord = 'granted' | 'denied' | 'restricted' | 'not-determined'

/** The state that the host mirrors, so that it can be read synchronously. */
export interface MacState {
  systemVersion: string
  /** Those of the system's settings, the most preferred first. */
  languages: string[]
  displays: Display[]
  /** Updated at every move, also over Jarn's own frames. */
  pointer: Point
  /** When the last key or pointer event was, Jarn's own included, in milliseconds since 1970. */
  lastInputAt: number
  permissions: Record<PermissionId, PermissionWord>
  openAtLogin: boolean
  locked: boolean
  /** Chords that the Mac or a practice app holds, written as the Mac's own shortcuts are ("Alt+Space"). */
  takenShortcuts?: string[]
}

/** A menu row without its callback. An item is identified by its index. */
export type MenuRowShown =
  | Omit<Extract<MenuRow, { kind: 'item' }>, 'click'>
  | { kind: 'separator' }
  | Omit<Extract<MenuRow, { kind: 'checkbox' }>, 'click'>

/** One clipboard entry in all its formats. */
export interface Clips {
  text?: string
  html?: string
  rtf?: string
  /** PNG. */
  image?: string
  /** Paths of copied files. */
  files?: string[]
}

/** Calls from Jarn's main process to the practice Mac. */
export interface MacCalls {
  /**
   * The first call. `tools` are the system tools that the Mac simulates: each runs as `toolCommand` followed
   * by the tool and its arguments. Jarn keeps its own files beside the Mac's socket.
   */
  join(who: { pid: number }): { state: MacState; tools: string[]; toolCommand: string[] }
  /**
   * `bridge` is a script that runs in each of the frame's documents before the page's scripts, in their
   * realm. It asks the host before a page may use the microphone, so its frame gets "microphone *". A frame
   * without a bridge (an outside page) gets neither microphone nor camera.
   */
  createFrame(frame: { id: number; bridge: string | null; state: FrameState }): void
  changeFrame(change: { id: number; state: Partial<FrameState> }): void
  /** Resolves once the document has loaded; rejects when it can't. */
  loadFrame(to: { id: number; address: string }): void
  reloadFrame(frame: { id: number }): void
  focusFrame(frame: { id: number }): void
  closeFrame(frame: { id: number }): void
  /** Brings the frame above the others of its level. */
  raiseFrame(frame: { id: number }): void
  /** The pointer carries the file until its button is released. The image is PNG. */
  dragFile(drag: { path: string; image: string }): void
  setDockIcon(icon: { visible: boolean }): void
  runInFrame(script: { id: number; script: string }): unknown
  captureFrame(frame: { id: number }): string
  muteFrame(frame: { id: number; muted: boolean }): void
  captureScreen(size: { width: number; height: number }): { displayId: number; image: string }[]
  showMessage(box: MessageBox): number
  pickFiles(request: FileRequest): string[]
  /** Returns true when the person clicks the notification, and false when they close it. */
  showNotification(notification: { title: string; body: string }): boolean
  /** Returns the index of the chosen row, or null when the menu was dismissed. */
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
  /** Writes all formats as one entry. No formats clears the clipboard. */
  writeClips(clips: Clips): void
  openAddress(link: { address: string }): void
  /** Routes the headers of frames' requests to addresses with this prefix through `requestHeaders`. */
  watchRequests(addresses: { prefix: string }): void
  clearCaches(): void
  /** Sets the theme of menus, dialogs and title bars, and the pages' preferred colour scheme. */
  setTheme(look: { theme: 'dark' | 'light' }): void
  askPermission(asked: { permission: PermissionId }): PermissionWord
  setOpenAtLogin(wish: { on: boolean }): void
  /** Starts Jarn again once its process has ended. */
  relaunch(): void
}

/** Calls from the practice Mac to Jarn's main process. */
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
  /** The frame navigated, to a new document or within one. */
  frameNavigated(frame: { id: number; address: string }): void
  /** A document has loaded, whoever started the load. */
  frameLoaded(frame: { id: number }): void
  /** A console message from the frame's page, or an uncaught error in it. */
  frameConsole(said: { id: number; message: ConsoleMessage }): void
  frameRefused(asked: { id: number; what: 'window' | 'guest'; address: string }): void
  /** Returns the headers to send with a watched request. */
  requestHeaders(request: { address: string; headers: Record<string, string> }): Record<string, string>
  /** Named by its label, because the tray may have got other rows while its menu was open. */
  trayChosen(row: { label: string }): void
  shortcutPressed(shortcut: { keys: string }): void
  /** A link of a scheme that Jarn serves was opened on the Mac. */
  openLink(link: { address: string }): void
  /** The person clicked Jarn's icon in the Dock. */
  dockIconClicked(): void
  power(event: { event: 'suspend' | 'resume' }): void
}

/** Calls to the practice Mac from the native helper and the system tools, each a separate process. */
export interface HelperCalls {
  runTool(run: { tool: string; args: string[]; input: string }): {
    code: number
    stdout: string
    stderr: string
  }
  /**
   * Runs a helper command with the caller's arguments. `input` is the helper's standard input. A fault in the
   * result makes the helper exit, at once or in the middle of its reply.
   */
  runCommand(asked: { id: number; args: string[]; input?: string; system: SystemName }): {
    reply: unknown
    fault?: 'die' | 'half'
  }
  /** Stops a command of this connection at its next step. */
  cancelCommand(command: { id: number }): void
  /** Subscribes this connection to the Mac's events. */
  watchMac(): void
  /** Subscribes this connection to `microphoneSound`. */
  openMicrophone(): void
  closeMicrophone(): void
  /** Subscribes this connection to `sensed`, which is first called with the current state. */
  watchSensors(): void
}

export interface PointerUse extends Point {
  kind: 'click' | 'scroll'
}

export interface HardwareState {
  /** The push-to-talk keys. */
  keysHeld: boolean
  lidClosed: boolean
  /** From 0 to 1. */
  volume: number
  muted: boolean
  /** Whether another app uses the microphone. */
  inCall: boolean
  /** "crash" ends every key monitor at its start. "freeze" and "silence" affect only the one that is running. */
  monitorFault: 'crash' | 'freeze' | 'silence' | 'secure-input' | null
}

export type SensorEvent =
  | ({ kind: 'state'; headset: boolean } & HardwareState & Pick<MacState, 'permissions'>)
  | { kind: 'knock'; count: number; peakMg: number }

/** What a simulated person does to the machine itself. */
export interface HardwareCalls {
  hardware(): HardwareState
  setHardware(change: Partial<HardwareState>): void
  knock(pattern: { count: number }): void
}

/** Events from the practice Mac to a subscribed helper. */
export interface WatcherCalls {
  sensed(event: SensorEvent): void
  /** The person or the helper has done something, or another app has come forward. */
  screenMayChange(): void
  /** 20 ms of mono 16-bit PCM at 24 kHz. */
  microphoneSound(chunk: { b64: string; rms: number; endAt: number }): void
  appCameForward(app: { name: string; bundle: string; pid: number; at: number }): void
  /** A button went down or the wheel turned, whoever did it. */
  pointerUsed(use: PointerUse): void
  /** `pid` is the process whose window got the input. */
  personActed(input: { kind: 'pointer' | 'key'; at: number; pid: number }): void
}

/** A simulated helper failure. "late" delays the reply, "half" exits in the middle of it. */
export interface HelperFault {
  /** The command's name ("dump", "daemon"). */
  command: string
  how: 'hang' | 'die' | 'late' | 'half' | null
  /** The delay of a late reply. */
  ms?: number
}

/** What Jarn's pages played, mixed. Times are in milliseconds since 1970. */
export interface SpeakerSound {
  wav: string
  startAt: number
  endAt: number
}

/** Calls that simulate a person at the practice Mac, for tests and the picture command. */
export interface PracticeAccount {
  /** The address of the service. */
  address: string
  email: string
  password: string
}

export interface PersonCalls extends HardwareCalls {
  movePointer(to: Point): void
  click(at: Point & { button?: 'left' | 'right'; count?: number }): void
  drag(path: { from: Point; to: Point }): void
  /** Turns the wheel; a positive `by.y` goes down the page. */
  scroll(wheel: { at: Point; by: Point }): void
  typeText(text: { text: string }): void
  /** A chord such as "cmd+shift+k" or "enter". */
  pressKeys(chord: { keys: string }): void
  /** Speaks in front of the microphone. Returns when the words have ended. */
  say(words: { text: string }): void
  /** Connects or removes a wireless headset, which becomes the default input and output. */
  setHeadset(headset: { plugged: boolean }): void
  /** Who has the microphone open: "helper", or a page's file name. */
  microphoneUsers(): string[]
  /** Returns what was played since the last call, or null when all was silent. */
  takeSpeakerSound(): SpeakerSound | null
  /** PNG of the whole screen, with everything a person sees. */
  picture(): string
  setPermission(change: { permission: PermissionId; word: PermissionWord }): void
  setPower(event: { event: 'suspend' | 'resume' }): void
  /** Gives the display a camera cutout, as it has at first, or takes it away. */
  setCutout(display: { cutout: boolean }): void
  /** Plugs in a second display to the right of the built-in one, or unplugs it. */
  setSecondDisplay(display: { on: boolean }): void
  openApp(app: { name: string }): void
  /** Puts something on the clipboard, as if a person had copied it, or a password manager had for them. */
  copy(clips: Clips & { concealed?: boolean }): void
  /** Shows another app's alert in front. Returns the index of the pressed button. */
  showAlert(alert: { app: string; message: string; buttons: string[] }): number
  /** Makes the native helper fail at a command; null clears the fault. */
  breakHelper(fault: HelperFault): void
  /** Runs a script in the screen's page, to inspect the practice apps. */
  run(script: { script: string }): unknown
  /** Runs a script in one of Jarn's pages, named by its file ("island.html"). */
  runInPage(script: { page: string; script: string }): unknown
  /** Runs a script in a tab of the practice browser, whether or not it allows scripts. */
  runInTab(run: { tab: number; script: string }): unknown
  /** The JavaScript heap of one of Jarn's pages after a garbage collection. */
  pageHeapMb(frame: { page: string }): number
  /** Kills the process of one of Jarn's pages. */
  crashPage(frame: { page: string }): void
  launchJarn(launch: { args?: string[] }): { pid: number }
  jarnRuns(): boolean
  /** With which the user's other devices sign in; null when the world signed nobody in. */
  practiceAccount(): PracticeAccount | null
  /** Ends the practice world and everything that it started. */
  shutDown(): void
}
