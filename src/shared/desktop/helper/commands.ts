/**
 * The protocol between Jarn and its native helper. A command is a line of words (["clickat", "10", "20",
 * "left"]) and means the same on every transport: a one-shot run, the daemon, or the Windows serve process.
 * Commands with an `input` take it as JSON on a run's standard input, or as a field of a daemon request.
 */

import type { Frame } from '../frame.ts'

/** A number in decimal digits. */
type Digits = `${number}`
type Button = 'left' | 'right' | 'middle'
/** "cmd+shift", or "none". */
type Modifiers = string
/** --row-tag=, --row-label= and --row-frame= name the element that the caller expects at the point. */
export type RowFlag = `--row-${'tag' | 'label' | 'frame'}=${string}`

interface Command<Words extends readonly (string | undefined)[], Reply, Input = undefined> {
  words: Words
  /**
   * A failed command answers `{ ok: false, error }` instead, plus any other facts. The error is "not-trusted"
   * without the Accessibility permission.
   */
  reply: Reply
  input: Input
}

export interface HelperHit {
  role: string
  label: string
}

/** Only `ok` is required: helpers report what their system lets them see. */
export interface InputReply {
  ok: true
  method?: string
  /** A sentence about what the helper saw. */
  evidence?: string
  /** A text field had the keyboard. */
  focused?: boolean
  /** "input" for the real pointer or keyboard. */
  via?: string
  hit?: HelperHit
  underlying?: HelperHit
  effect?: string
  changed?: boolean
  verifiable?: boolean
  verified?: boolean
  atEdge?: boolean
  cursorMoved?: boolean
  menu?: boolean
  scroll?: { axis: 'v' | 'h'; before: number; after: number }
  /** How the element at the point differs from the one that the row flags name. */
  mismatch?: 'role' | 'label'
  covered?: boolean
  pid?: number
  windowId?: number
  settleMs?: number
}

export interface HelperElement {
  /** "button", "textfield", "text", "webarea" … */
  tag: string
  label: string
  role?: string
  subrole?: string
  value?: string
  url?: string
  checked?: boolean | 'mixed'
  selected?: boolean
  expanded?: boolean
  focused?: boolean
  isDefault?: boolean
  /** In percent; an axis that can't scroll has none. */
  scroll?: { v?: number; h?: number }
  keys?: string
  blocked?: boolean
  enabled?: boolean
  /** Its window's index in the reply's `windows`. */
  win?: number
  x: number
  y: number
  w: number
  h: number
  target?: {
    source: 'ax'
    /** The helper's id for the element, valid while the element exists. */
    id: string
    pid: number
    windowId?: number
    /** The address of the page that holds it. */
    document?: string
  }
}

interface HelperDump {
  ok: true
  elements: HelperElement[]
  partial: boolean
  ms?: number
  visited?: number
  /** Why elements are missing. "tree-unhealthy": the app is still building those of its pages. */
  incomplete?: string[]
  omitted?: { disabled?: number; offscreen?: number; virtualized?: number }
  /** The front window first. */
  windows?: {
    role: string
    id?: number
    pid?: number
    rows: number
    status: string
    partial: boolean
    modal?: boolean
    blocked?: boolean
    owned?: boolean
  }[]
}

export interface HelperApp {
  /** On a Mac, that of its file. */
  name: string
  /** What the system shows, where that is another name, such as "Notizen" for Notes on a German Mac. */
  shownName?: string
  pid: number
  /** On a Mac. */
  bundle?: string
  /** On Windows, as are the fields below. */
  exe?: string
  title?: string
  hwnd?: number
  overlay?: boolean
}

export interface HelperWindow extends Frame {
  /** The window's number on a Mac, its handle on Windows. */
  id: number
  app: string
  pid: number
  bundle?: string
  exe?: string
  title: string
  display: number
  onScreen?: boolean
  minimized?: boolean
  maximized?: boolean
  overlay?: boolean
}

interface HelperDisplay extends Frame {
  id: number
  uuid: string
  vendor: number
  model: number
  serial: number
  builtin: boolean
  mirrorOf: number
  name: string
  scale: number
  visible: Frame
}

/** From front to back. */
interface HelperWindowList {
  ok: true
  windows: HelperWindow[]
  /** Whether the titles could be read. */
  titles: boolean
  axTrusted: boolean
  displays?: HelperDisplay[]
}

interface HelperTab {
  index: number
  title: string
  selected?: boolean
}

interface WindowFacts {
  hwnd: number
  pid: number
  elevated?: boolean
  integrity?: string
  hung?: boolean
  blocksInput?: boolean
  reason?: string
}

interface MenuReply {
  ok: true
  /** "list" */
  items?: { path: string[]; enabled: boolean; checked: boolean; keys?: string }[]
  partial?: boolean
  skipped?: string
  route?: 'uia'
  /** "press" */
  pressed?: boolean
  maybeLanded?: boolean
  path?: string[]
  frontBefore?: HelperApp
  frontAfter?: HelperApp
  dialogsBefore?: number
  dialogsAfter?: number
  activated?: boolean
}

export interface UiMapReply {
  ok: true
  /** "scan" */
  window?: { role?: string; subrole?: string; title?: string; frame: Frame }
  rows?: {
    id: number
    role: string
    subrole?: string
    roleDescription?: string
    label: string
    labelSource: string
    frame: Frame
    group?: { role: string; label: string; roleDescription?: string }
    order: number
    inContent: boolean
    inToolbar: boolean
    enabled?: false
    help?: string
    identifier?: string
  }[]
  partial?: boolean
  /** "tooltip" */
  results?: { i: number; text?: string; window?: boolean; via?: string; skipped?: string }[]
  stopped?: string
  restored?: boolean
}

export interface HelperCommands {
  // Apps and windows
  frontapp: Command<[], { ok: true } & HelperApp>
  /**
   * The time since the user or Jarn last pressed a key or a button; the wheel and moves of the pointer don't count. On a
   * Mac, and without a permission.
   */
  lastinput: Command<[], { ok: true; idleMs: number }>
  /** A run prints the apps alone; on Windows with the front one where there is one. */
  runningapps: Command<[], { ok: true; apps: HelperApp[]; front?: HelperApp }>
  frontwindow: Command<[], { ok: true } & Frame>
  listwindows: Command<['--no-ax-probe'?], HelperWindowList>
  windows: Command<['--no-ax-probe'?], HelperWindowList>
  displays: Command<[], { ok: true; displays: HelperDisplay[] }>
  /**
   * A Mac takes the process, the new frame, and the window's present one or --id= to find it by; Windows takes the
   * window's handle before the process.
   */
  movewindow: Command<
    (Digits | `--id=${Digits}`)[],
    { ok: true; exact: boolean; resized: boolean; applied: Frame }
  >
  /** --pid=, --id=, and the window's present frame as --x=, --y=, --w=, --h=. */
  raisewindow: Command<`--${'pid' | 'id' | 'x' | 'y' | 'w' | 'h'}=${Digits}`[], { ok: true; method?: string }>
  raise: Command<[id: Digits, pid: Digits], { ok: true; method?: string }>
  windowstate: Command<
    [id: Digits, pid: Digits, state: string],
    { ok: true; minimized: boolean; maximized: boolean }
  >
  unminimize: Command<[pid: `--pid=${Digits}`, id: `--id=${Digits}`], { ok: true }>
  leavefullscreen: Command<[pid: `--pid=${Digits}`], { ok: true; left: number }>
  /** "--asked": the user requested it, so an app may show its own prompt. */
  closewindow: Command<[id: Digits, pid: Digits, asked?: '--asked'], { ok: true; closed: boolean }>
  saveprompt: Command<
    [id: Digits, pid: Digits, choice: 'save' | 'discard' | 'cancel'],
    { ok: true; closed: boolean }
  >
  /** Prints a list. `index` counts the windows of an app. */
  windowframes: Command<[], (Frame & { pid: number; app: string; index: number; display: number })[]>
  setwindowframe: Command<
    [pid: Digits, index: Digits, x: Digits, y: Digits, w: Digits, h: Digits],
    { ok: true; exact: boolean; applied: Frame }
  >

  // Browsers and tabs
  url: Command<[], { ok: true; url: string }>
  /** Prints a list. */
  browserurls: Command<[], { app: string; url: string }[]>
  /** Prints a list. */
  browsertabs: Command<
    [],
    (Frame & {
      app: string
      pid: number
      window: number
      url: string
      frontmost: boolean
      tabs: HelperTab[]
    })[]
  >
  focustab: Command<
    [pid: Digits, window: Digits, tab: Digits],
    { ok: true; pressed: boolean; error?: string }
  >
  /** A run prints the windows alone. */
  apptabs: Command<[pid: Digits], { ok: true; windows: { id?: number; title: string; tabs: HelperTab[] }[] }>

  // Reading elements and texts
  /**
   * Takes --budget-ms=, --total-ms=, --focused-window, --hwnd=, --pid=, --text-max= and --scrolled (also what is
   * scrolled out of view). A run without the first two prints the elements alone.
   */
  dump: Command<`--${string}`[], HelperDump>
  focused: Command<
    [],
    {
      ok: true
      none?: boolean
      role?: string
      subrole?: string
      autocomplete?: string
      editable?: boolean
      label?: string
      in_dialog?: boolean
      value?: string
    }
  >
  hittest: Command<
    [x: Digits, y: Digits],
    HelperHit &
      Partial<Frame> & {
        ok: true
        tag?: string
        title?: string
        value?: string
        pid?: number
        /** The one that lies under the point. */
        window?: { id: number; pid: number }
        /** The elements around it, the innermost first. */
        around?: { tag: string; label: string }[]
      }
  >
  selection: Command<[], { ok: true; text: string }>
  terminaltext: Command<
    [pid: Digits],
    { ok: true; text: string; title: string; source: string; truncated: boolean }
  >
  axfind: Command<
    [],
    { ok: true; elements: HelperElement[]; method?: string; ms?: number },
    { pid?: number; role?: string; text?: string; limit?: number }
  >
  textmarkers: Command<
    [],
    { ok: true; text: string; chars?: number; truncated?: boolean; method?: string; ms?: number },
    { pid?: number; windowId?: number }
  >
  /** Only "--field" reads the input: whether the focused field holds the text. */
  pbstate: Command<
    [types?: '--types', field?: '--field'],
    {
      ok: true
      changeCount: number
      field?: 'contains' | 'absent' | 'unreadable'
      occurrences?: number
      types?: string[]
      items?: number
    },
    { text: string } | undefined
  >

  // The real pointer and keyboard
  clickat: Command<[x: Digits, y: Digits, button: Button], InputReply>
  modifier_click: Command<[x: Digits, y: Digits, held: Modifiers, button: Button, count: Digits], InputReply>
  mouse_move: Command<[x: Digits, y: Digits], InputReply>
  mouse_down: Command<[x: Digits, y: Digits, button: Button], InputReply>
  mouse_up: Command<[x: Digits, y: Digits, button: Button] | [button: Button], InputReply>
  /** The path's points, x before y. */
  left_click_drag: Command<[...Digits[], Button], InputReply>
  /** Positive notches scroll up or to the right. */
  scrollat: Command<[x: Digits, y: Digits, notches: Digits, horizontal?: 'h'], InputReply>
  /** Positive units scroll up or to the left; 30 are one notch. */
  scrollby: Command<[x: Digits, y: Digits, dx: Digits, dy: Digits, held: Modifiers], InputReply>
  keys: Command<[chord: string], InputReply>
  hold_key: Command<[chord: string, ms: Digits], InputReply>
  /** The text is always the last word, whatever it begins with. */
  typeraw: Command<[text: string] | [delay: `--delay-ms=${Digits}`, text: string], InputReply>
  typefocus: Command<[text: string], InputReply>
  typeat: Command<[x: Digits, y: Digits, ...flags: RowFlag[], text: string], InputReply>

  // Controlling apps without the user's pointer
  pressat: Command<[x: Digits, y: Digits, ...flags: RowFlag[]], InputReply>
  /** Takes --mods=, joined by commas. */
  pidclick: Command<
    [
      x: Digits,
      y: Digits,
      kind: 'left' | 'right' | 'middle' | 'double' | 'triple',
      held?: `--mods=${string}`,
    ],
    InputReply & { delivery?: string; decoy?: boolean }
  >
  /** --dir=, --amount= and --mods=. */
  pidscroll: Command<[x: Digits, y: Digits, ...`--${'dir' | 'amount' | 'mods'}=${string}`[]], InputReply>
  /**
   * With --kinds=, tags joined by commas, only an element of such a kind that is called so counts. With --beside=, it
   * has to be in the same form as the field with this label.
   */
  scrollto: Command<
    [pid: Digits, text: string, ...`--${'kinds' | 'beside'}=${string}`[]],
    { ok: true; method: string; changed: boolean; exact: boolean }
  >
  /** The operation is press, focus, set-value, scroll-to-visible or select. */
  axsemantic: Command<
    [x: Digits, y: Digits, operation: string, argument?: string],
    { ok: true; hit?: HelperHit }
  >
  /** Inspects the open or save dialog in front, or enters a path and waits for it to close. */
  dialogfile: Command<
    [],
    { ok: true; present?: boolean; title?: string; hasSaveField?: boolean; method?: string },
    {
      op: 'inspect' | 'open' | 'save' | 'select_folder' | 'cancel'
      path?: string
      filename?: string
      pid?: number
      timeoutMs?: number
    }
  >
  menu: Command<
    [],
    MenuReply,
    { op: 'list'; pid: number; open?: boolean } | { op: 'press'; pid: number; path: string[] }
  >
  uimap: Command<
    [],
    UiMapReply,
    | { op: 'scan'; pid: number }
    | { op: 'tooltip'; pid: number; points: { x: number; y: number }[]; perMs: number; totalMs: number }
  >

  // What blocks input to the apps
  sysmodal: Command<
    [],
    {
      ok: true
      windows: (Frame & { owner: string; bundle: string; pid: number; layer: number })[]
      ax?: (Frame & { pid: number; subrole: string; title: string })[]
      pressure?: number
    }
  >
  desktopstate: Command<
    [about?: `--${'hwnd' | 'pid'}=${Digits}`],
    {
      ok: true
      locked: boolean
      secure?: boolean
      sessionLocked?: boolean
      inputDesktop?: string
      self?: { pid: number; elevated?: boolean; integrity?: string }
      foreground: WindowFacts
      target?: WindowFacts
      ms?: number
    }
  >

  // Pictures and sound
  /** Takes a JPEG file, or with "-" what the input holds in base64. Positions are in its pixels. */
  ocr: Command<
    [path: string, crop?: `--crop=${string}`],
    {
      ok: true
      width: number
      height: number
      lines: (Frame & { text: string; words: (Frame & { text: string })[] })[]
      ms: number
    }
  >
  /** A run prints the volume alone (0 to 1), "ok" once it is set, or "unavailable". */
  audiovol: Command<string[], { ok: true; volume?: number }>
  /** A run prints "1" or "0" alone, or "unavailable". */
  audiomute: Command<[muted?: '0' | '1'], { ok: true; muted: boolean }>
  /** Records the system's output into a WAV file, without the sound of the listed processes. */
  audiocap: Command<
    [seconds: `--seconds=${number}`, out: `--out=${string}`, own: `--exclude-pids=${string}`],
    { ok: true } & AudioCaptureStats
  >
  /** The listed processes and their children, such as the key monitor, do not count as another user of the microphone. */
  meeting: Command<[own?: `--exclude-pids=${string}`], MeetingSignals>

  // Permissions
  /** Whether Jarn may control a running app. Unlike a script for the app, it never makes the system ask the user. */
  automation: Command<
    [bundle: string],
    { ok: true; status: 'granted' | 'denied' | 'not-determined' | 'unknown' }
  >
  permcheck: Command<[], { ok: true; mic: string; screen: string; ax: string; input: string }>
  permrequest: Command<
    [permission: 'mic' | 'screen' | 'ax' | 'input'],
    { ok: true; granted: boolean; status: string }
  >
}

export interface MeetingSignals {
  ok: true
  /** `other` is null when the helper cannot tell which process uses the device. */
  mic?: { other?: boolean | null; device?: boolean }
  camera?: boolean
  calendar?: { current?: boolean }
  front?: string
  frontBundle?: string
}

export type CommandWord = keyof HelperCommands
export type HelperReplies = { [Word in CommandWord]: HelperCommands[Word]['reply'] }
export type HelperInputs = { [Word in CommandWord]: HelperCommands[Word]['input'] }
/** A command line, typed by the command's arguments. */
export type CommandLine = { [Word in CommandWord]: [Word, ...HelperCommands[Word]['words']] }[CommandWord]

/** Levels are in dBFS and shares in percent. */
export interface AudioCaptureStats {
  duration_ms: number
  sample_rate: number
  samples: number
  rms_db: number
  peak_db: number
  silent: boolean
  active_pct: number
  clipping_pct: number
  bass_pct?: number
  mid_pct?: number
  high_pct?: number
  estimated_bpm?: number
}
