import type {
  Clips,
  FrameState,
  MacCalls,
  MacState,
  MenuRowShown,
  PermissionId,
  PermissionWord,
  PointerUse,
} from '../../../src/platform/chromium/protocol.ts'
import type { MessageBox } from '../../../src/platform/dialogs.ts'
import type { FileRequest } from '../../../src/platform/file-picker.ts'
import type { DisplaySafeArea, Point, Rectangle } from '../../../src/platform/screen.ts'
import type { BrowserCalls } from '../apps/browser/calls.ts'
import type { NoteShown } from '../apps/notes.ts'
import type { Appearance, PracticeApp } from '../apps/practice-app.ts'
import type { AppFacts } from './apps.ts'
import type { Chord } from './keys.ts'

/** What the screen shows of the Mac's state. */
export interface ShownState extends Pick<MacState, 'permissions' | 'openAtLogin' | 'locked'> {
  appearance: Appearance
  asleep: boolean
  /** The display has a camera cutout. */
  cutout: boolean
}

/** The state of a Mac that was never used. */
export const firstState: ShownState = {
  permissions: {
    microphone: 'not-determined',
    screen: 'not-determined',
    accessibility: 'not-determined',
    input: 'not-determined',
    automation: 'not-determined',
    // Many tests read files there.
    documents: 'granted',
    calendar: 'not-determined',
    reminders: 'not-determined',
    contacts: 'not-determined',
  },
  openAtLogin: false,
  locked: false,
  appearance: 'auto',
  asleep: false,
  cutout: true,
}

/** What a picture is to show: what isn't protected, of one window alone if it is named; or one frame's page. */
export type Pose = { without: 'protected' | 'jarn'; window?: number } | { only: number } | null

/**
 * Calls from the Mac's process to the screen's page. A `frame` is one of Jarn's windows, numbered across all
 * connected Jarns.
 */
export interface ScreenCalls extends BrowserCalls {
  show(change: Partial<ShownState>): void
  /** Fixes the built-in display's width, so that the rest of the page is a second display. Null undoes it. */
  splitAt(edge: { x: number | null }): void
  addFrame(frame: { frame: number; microphone: boolean; state: FrameState }): void
  changeFrame(change: { frame: number; state: Partial<FrameState> }): void
  removeFrame(gone: { frame: number }): void
  focusFrame(wish: { frame: number }): void
  raiseFrame(pressed: { frame: number }): void
  /** Facts that the frame's document reports. */
  frameIs(fact: { frame: number } & Partial<FrameFacts>): void
  /** Finds the frame that has the keyboard, as the screen's own page sees it. */
  findFocused(): number | null
  /** Another document has the keyboard now: that of a frame, or one in an app's window. */
  focusMoved(to: { frame: number | null }): void
  /** Whose page lies at a point: one of Jarn's frames, a page in an app's window, or the screen's own. */
  ownerAt(point: Point): PageOwner
  setTheme(look: { theme: 'dark' | 'light' }): void
  showMessage(box: MessageBox): number
  pickFiles(request: FileRequest): string[]
  showNotification: MacCalls['showNotification']
  popUpMenu(menu: { rows: MenuRowShown[]; at: Point }): number | null
  setTray(tray: Parameters<MacCalls['setTray']>[0]): void
  showJarnInDock(icon: { visible: boolean }): void
  /** Shows the picture of a dragged file at the pointer, and moves it there. */
  carryFile(drag: { image?: string; at: Point }): void
  dropFile(drop: { path: string; at: Point }): void
  /** The notes of the app Notes, as it has them now. */
  listNotes(): NoteShown[]
  /** Adds a note, or replaces the text of the one with this id. */
  writeNote(note: { id?: string; text: string }): void
  /** Returns whether the person allowed it. */
  askPermission(asked: { permission: PermissionId }): boolean
  /** Both return whether there is an app for it. */
  openAddress(link: { address: string }): boolean
  /** `behind` leaves the current front window in front. */
  openApp(app: { name: string; behind?: true }): boolean
  /** A chord that was pressed outside the screen's own page. */
  pressChord(chord: Chord): void
  readClipboard(): string
  writeClipboard(clip: { text: string }): void
  readClips(): Clips
  writeClips(clips: Clips & { concealed?: boolean }): void
  /** `changes` counts how often something was copied, by whomever. */
  clipState(): { changes: number; types: string[] }
  /** From front to back, the minimized ones too. */
  listWindows(): ShownWindow[]
  listApps(): AppFacts[]
  /** For an app that has no window on the screen. */
  comeForward(front: { app: string }): void
  listBundles(): Pick<PracticeApp, 'name' | 'bundleId' | 'icon'>[]
  /** Returns whether the window still exists. */
  changeWindow(change: WindowChange): boolean
  /** The paths of the commands in an app's menus, each with its keys. */
  listMenus(of: { app: string }): { path: string[]; keys?: string }[]
  /** Returns whether the command exists. `behind` leaves the current front window in front. */
  runCommand(command: { app: string; path: string[]; behind?: true }): boolean
  /** Shows an app's alert in front. Returns the index of the pressed button. */
  showAlert(alert: { app: string; message: string; buttons: string[] }): number
  /** Returns where the requested part will be in the picture. */
  pose(pose: Pose): Rectangle
}

export interface ShownWindow {
  id: number
  app: string
  /** Which of Jarn's windows it is. */
  frame: number | null
  /** Accessibility clients get this one. */
  title: string
  /** What the window server calls it. */
  listedTitle: string
  bounds: Rectangle
  level: number
  minimized: boolean
  fullScreen: boolean
  zoomed: boolean
  /** False for windows of Jarn's that are hidden or let clicks through. */
  shown: boolean
  /** It is an alert that stands by itself. */
  alert: boolean
}

export interface WindowChange {
  window: number
  bounds?: Rectangle
  minimized?: boolean
  fullScreen?: boolean
  zoomed?: boolean
  /** Brings it forward and gives it the keyboard. */
  focus?: true
  /** The app may ask before it closes the window. */
  close?: true
}

export type PageOwner = number | 'site' | 'screen'

export interface FrameFacts {
  /** The page has painted for the first time. */
  painted: boolean
  /** It has a dark colour scheme. A frame is transparent only while its element has the same scheme. */
  dark: boolean
  crashed: boolean
}

/** Events from the screen's page to the Mac's process. */
export type ScreenNews =
  | {
      kind: 'screen'
      /** Of the built-in display. */
      size: { width: number; height: number }
      /** 0 without a second display. */
      secondWidth: number
      workArea: Rectangle
      safeArea: DisplaySafeArea
      origin: Point
      scaleFactor: number
      dark: boolean
    }
  | { kind: 'front'; app: string }
  | { kind: 'frame-moved'; frame: number; bounds: Rectangle }
  | { kind: 'frame-closed'; frame: number }
  | { kind: 'tray-chosen'; label: string }
  | { kind: 'dock-icon' }
  | { kind: 'permission'; permission: PermissionId; word: PermissionWord }
  | { kind: 'state'; change: Partial<Omit<ShownState, 'permissions'>> }
  | { kind: 'link'; address: string }
  | { kind: 'quit-jarn' }

/** Events from the attendants in the documents on the screen. */
export type DocumentNews =
  | { kind: 'input'; at: number; pointer: Point | null; use?: PointerUse['kind'] }
  | { kind: 'shortcut'; chord: Chord }
  | { kind: 'chord'; chord: Chord }
  | { kind: 'talk-keys'; held: boolean }
  /** A button of the mouse was released. */
  | { kind: 'released' }
  | { kind: 'focused' }
  | { kind: 'pressed' }
  | { kind: 'look'; dark: boolean }
  | { kind: 'painted' }
  | { kind: 'guest'; address: string }
