import type { Frame, Point } from '../../shared/desktop/frame.ts'
import type { HelperElement, HelperHit, HelperReplies } from '../../shared/desktop/helper/commands.ts'
import type { Command } from './commands/command.ts'
import type { Chord, Modifiers } from './keys.ts'
import type { ChooseElement } from './meant-element.ts'

/** What a command answers, apart from its `ok`. */
export type Facts<Word extends keyof HelperReplies> = Omit<HelperReplies[Word], 'ok'>

/**
 * One system, as the helper's commands use it. The commands of an absent group answer "unknown-command", on which
 * Jarn's fallbacks rest. An operation that fails throws a `Refusal` with the error word of its command; it never
 * waits for a permission. Places are in screen points, from the top left of the primary display.
 */
export interface Back {
  system: 'darwin' | 'win32'
  /** Whether the system lets the helper read and control other apps. */
  isTrusted(): boolean
  permissions?: Permissions
  apps?: Apps
  windows?: Windows
  windowChanges?: WindowChanges
  elements?: Elements
  elementActions?: ElementActions
  holdElement?: HoldElement
  backgroundWindows?: BackgroundWindows
  pointer?: Pointer
  keyboard?: Keyboard
  texts?: Texts
  menus?: Menus
  clipboard?: Clipboard
  systemDialogs?: SystemDialogs
  keyWatch?: KeyWatch
  microphone?: Microphone
  microphoneUse?: MicrophoneUse
  pointerWatch?: PointerWatch
  screenWatch?: ScreenWatch
  followDisplay?: FollowDisplay
  desktopWatch?: DesktopWatch
  watchInput?: WatchInput
  /** The commands that fit none of the groups. */
  more?: Record<string, Command>
}

export interface Permissions {
  check(): Facts<'permcheck'>
  /** Makes the system ask the user, and answers at once. */
  request(permission: 'mic' | 'screen' | 'ax' | 'input'): Promise<Facts<'permrequest'>>
}

export interface Apps {
  front(): Promise<Facts<'frontapp'>>
  /** The app in front comes first. */
  running(): Promise<Facts<'runningapps'>>
}

/** An app's window; without an id or a place, the app's front window. */
export interface WindowChoice {
  pid: number
  id?: number
  /** Where the window is now. */
  at?: Frame
}

export interface Windows {
  /** `probe` false leaves out what only the accessibility tree tells. */
  list(probe: boolean): Promise<Facts<'listwindows'>>
  displays(): Promise<Facts<'displays'>>
  /** The front window of the app in front. */
  front(): Promise<Frame>
  raise(window: WindowChoice): Promise<Facts<'raisewindow'>>
}

export interface WindowChanges {
  move(window: WindowChoice, to: Frame): Promise<Facts<'movewindow'>>
  setState(window: WindowChoice, state: 'minimize' | 'maximize' | 'restore'): Promise<Facts<'windowstate'>>
  /** Returns how many windows left the full screen. */
  leaveFullScreen(pid: number): Promise<number>
  /** Resolves with whether the window closed; an app may ask the user first. */
  close(window: WindowChoice, signal: AbortSignal): Promise<boolean>
}

export interface DumpRequest {
  /** The app in front when neither is named. */
  pid?: number | undefined
  window?: number | undefined
  /** Only the front window, without the app's others. */
  focusedWindow: boolean
  /** Also what is scrolled out of view, as far as the system tells. */
  scrolled?: boolean
  /** After this time the reading ends with what it has. */
  budgetMs?: number
  /** How many characters of text the rows may hold. */
  textMax?: number
}

/** An element of another app. */
export interface FoundElement extends HelperHit {
  /** The same for as long as the element lives. */
  id: string
  /** "button", "textfield", "text" … and "window" where a window has no element. */
  tag: string
  subrole?: string
  /** Never a password. Absent when the app doesn't tell. */
  value?: string
  frame?: Frame
  pid: number
  window?: number
  enabled: boolean
  /** It accepts text. */
  editable: boolean
  /** A password field. */
  secure: boolean
  inDialog?: boolean
  autocomplete?: string
}

export interface Elements {
  dump(asked: DumpRequest, signal: AbortSignal): Promise<Facts<'dump'>>
  /** The element with the keyboard focus. */
  focused(): Promise<FoundElement | undefined>
  /** What a click would hit: the innermost element, then those around it. Empty outside of every window. */
  around(point: Point): Promise<FoundElement[]>
}

export type ElementAction =
  | { kind: 'press' | 'focus' | 'select' | 'scroll-to-visible' | 'show-menu' }
  | { kind: 'set-value'; text: string }

export interface ElementActions {
  /** Acts on the element that `choose` takes of those at the point, without the pointer or the keyboard. */
  act(at: Point, action: ElementAction, choose?: ChooseElement): Promise<FoundElement>
}

/**
 * Finds the element with this frame, and returns a function that reads where it is now: undefined while it is out of
 * view. Both throw when there is none any more.
 */
export type HoldElement = (pid: number, frame: Frame) => () => Frame | undefined

export interface WindowRows {
  rows: HelperElement[]
  /** Some of the window is missing. */
  partial: boolean
  /** How many elements were read. */
  visited: number
}

export type BackgroundAction =
  | { kind: 'set-value' | 'insert-text'; text: string }
  | { kind: 'press' }
  | { kind: 'keys'; chord: Chord }
  /** Presses a menu item of the window's app, by its titles. */
  | { kind: 'menu'; path: readonly string[] }

/** A window whose elements stay known, also when they move or are scrolled out of view. */
export interface HeldWindow extends WindowRows {
  /** Refuses with "window-not-found" when the window has closed. */
  readAgain(): Promise<WindowRows>
  /** The element of a row as it is now. Refuses with "target-gone". */
  find(row: number): Promise<FoundElement>
  /** Acts on the element of a row, and leaves the app in front and the user's pointer as they are. */
  act(row: number, action: BackgroundAction): Promise<void>
  release(): void
}

/** The windows behind the front one, for changes that don't bring them forward. */
export interface BackgroundWindows {
  /** Reads a window, and keeps its elements until `release`. Refuses with "window-not-found". */
  hold(window: { pid: number; id: number }): Promise<HeldWindow>
  /** Which of the functions for it this version of the system has. */
  functions(): {
    /** A window can get its app's keys without coming forward. */
    records: boolean
    getWindow: boolean
    postToPid: boolean
  }
}

export interface Texts {
  /** What is selected in the field or page that has the keyboard; never a password. */
  selected(): Promise<string>
  /** The text of a terminal's front window. Refuses with "not-a-terminal". */
  terminal(pid: number): Promise<Facts<'terminaltext'>>
}

export type MenuItem = NonNullable<Facts<'menu'>['items']>[number]

export interface Menus {
  /** With `open`, menus that can be read only while they are open are opened for it. */
  list(
    pid: number,
    open?: boolean,
  ): Promise<{ items: MenuItem[]; partial: boolean } & Pick<Facts<'menu'>, 'skipped' | 'route'>>
  /** Presses the item with these titles. Refuses with "not-found", and the first title that is `missing`. */
  press(pid: number, path: readonly string[]): Promise<void>
}

export interface Clipboard {
  /** Changes with each copy, whoever makes it. */
  changeCount(): number | Promise<number>
  /** The system's names of the formats of its first item. */
  types(): string[] | Promise<string[]>
  /** Replaces what the clipboard holds. */
  write?(text: string): void | Promise<void>
}

export type Button = 'left' | 'right' | 'middle'

export interface Pointer {
  /** Where the pointer is. */
  place(): Point
  /** `held` is the button that is down during a drag. */
  move(to: Point, held?: Button): Promise<void>
  /** Sends the press and the release at once, so that no failure leaves the button or a modifier down. */
  click(at: Point, button: Button, count: number, modifiers: Modifiers): Promise<void>
  press(at: Point, button: Button): Promise<void>
  release(at: Point, button: Button): Promise<void>
  /** In notches of the wheel; positive ones scroll right and down. */
  scroll(at: Point, by: Point, modifiers: Modifiers): Promise<void>
}

export interface Keyboard {
  /** Sends the presses and the releases at once, so that no failure leaves a key down. */
  press(chord: Chord): Promise<void>
  /** Presses the chord and keeps it down. */
  hold(chord: Chord): Promise<void>
  release(chord: Chord): Promise<void>
  /** Types one character, which may have several code units, whatever the keyboard's layout. */
  type(character: string): Promise<void>
}

export interface SystemDialogs {
  /** The windows on screen from front to back, and the system's own dialogs. */
  read(): Promise<Facts<'sysmodal'>>
}

/** The keys that push-to-talk distinguishes; any other is "other". */
export type WatchedKey =
  | 'fn'
  | 'ctrl'
  | 'right-ctrl'
  | 'alt'
  | 'right-alt'
  | 'shift'
  | 'right-shift'
  | 'caps-lock'
  | 'space'
  | 'other'

export interface KeyWatch {
  /**
   * Reports each press and release by the user, until the program ends. Throws a `Refusal` when the system doesn't
   * allow it: "not-trusted" or "input-monitoring-denied". `lost` is called with such a word when it ends later.
   */
  start(changed: (key: WatchedKey, down: boolean) => void, lost: (reason: string) => void): Promise<void>
  /** Whether the system hides the keys because a password is being typed. */
  isHidden(): boolean
  /** Switches the capitals back after Caps Lock was held to talk. */
  pressCapsLock?(): void
}

export interface PointerWatch {
  /** Reports each press of a button and each turn of the wheel, whoever causes it, until the program ends. */
  start(used: (kind: 'click' | 'scroll', at: Point) => void): Promise<void>
}

/** What the screen shows, as it is read many times a second. */
export interface ScreenLook {
  /** The process whose window is in front, and whether that window belongs to another, as a dialog does. */
  front: { pid: number; owned: boolean }
  windows: { id: number; pid: number; modal: boolean; top: boolean }[]
  /** Where the picture has changed since the last look. */
  changed: { areas: Frame[]; monitor: Frame }[]
}

export interface ScreenWatch {
  /** Leaves out what changes within the windows of the process, and within the windows with these ids. */
  look(ignored: { pid?: number; windows: readonly number[] }): ScreenLook
}

/**
 * Follows what a display shows, without the windows of one process. Resolves once there is a picture. Refuses with
 * "screen-recording-denied", "unsupported" and the like, and calls `ended` with such a word when it ends later.
 */
export type FollowDisplay = (
  asked: { display: number; withoutPid: number; fps: number },
  events: {
    /** The display itself stands for a change whose place isn't known. */
    changed(areas: Frame[]): void
    ended(reason: string): void
  },
) => Promise<{
  /** Returns the latest picture as JPEG. */
  picture(): Promise<Buffer>
  close(): void
}>

export interface Microphone {
  /**
   * Calls `heard` with each piece of sound (mono 16-bit PCM at 24 kHz, base64) until `close`. Throws a `Refusal` when
   * it can't be used now ("not-permitted", "wireless-input", "lid-closed" …), and calls `lost` with such a word when it
   * ends later.
   */
  open(
    heard: (sound: { endAt: number; rms: number; b64: string }) => void,
    lost: (reason: string) => void,
  ): Promise<void>
  close(): void
}

/**
 * Whether the chosen microphone is in use, and by which processes. `recorders` is absent where the system doesn't tell.
 */
export type MicrophoneUse = () => Promise<{
  device: boolean
  recorders?: { pid: number; ancestors: readonly number[] }[]
}>

export interface DesktopEvents {
  appCameForward(app: { name: string; bundle: string; pid: number; at: number }): void
  personActed(input: PersonInput): void
}

/** The user's own input, never the helper's. */
export interface PersonInput {
  kind: 'pointer' | 'key'
  at: number
  /** The process whose window got it. */
  pid: number
}

/**
 * Reports the user's input to these processes, or to any, until the returned function is called. Resolves with
 * undefined when the system doesn't allow it.
 */
export type WatchInput = (
  pids: readonly number[] | 'any',
  acted: (input: PersonInput) => void,
) => Promise<(() => void) | undefined>

export interface DesktopWatch {
  /** Reports until the program ends. Returns whether the user's input is reported too. */
  start(events: DesktopEvents): Promise<boolean>
  /** For a system that has to look which app is in front: whether a change matters at once, or may be told later. */
  setPace?(pace: 'closely' | 'rarely'): void
  /** When the last input was, the helper's included. For a system that doesn't call `personActed`. */
  lastInputAt?(): number
}
