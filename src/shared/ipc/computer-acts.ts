import type { Frame } from '../desktop/frame.ts'
import type { GuideElement } from '../desktop/guide-element.ts'

interface DisplayBounds {
  x: number
  y: number
  width: number
  height: number
}

/** With `requireObservation`, input is refused on macOS unless that observation's window still has the focus. */
export interface ObservationRef {
  observationId?: string
  requireObservation?: boolean
}

export interface SystemDialogFacts {
  kind: string
  owner: string
  title: string
  line: string
  waitLine: string
}

/** The outcome of an action, or the refusal that stopped it before any input was sent. */
export interface ExecActionResult {
  ok: boolean
  error?: string
  /** A sentence about the refusal for the user. */
  line?: string
  route?: string
  method?: string
  evidence?: string
  receipt?: { role: string; label: string }
  /** When the input had been sent, in milliseconds since the epoch. The result comes later. */
  repliedAt?: number
  /** Of "zoom". */
  screenshot?: string
  width?: number
  height?: number
  /** Of "cursor_position", in screenshot pixels. */
  x?: number
  y?: number
  systemDialog?: SystemDialogFacts
  selfDismissed?: { owner: string; title: string }
  guard?: { guard: string; cause: 'self' | 'system' }
  /** The action waits for the user's yes to the control `label`, or was aimed at a terminal. */
  danger?: string
  label?: string
  /** What to ask the user about the control, what the question is about, and the message that it shows. */
  question?: string
  kind?: string
  message?: { recipient?: string; text?: string }
  focusChanged?: boolean
  refusal?: string
  /** The app that the run's own action brought forward, or that it still waits for. */
  expectedFront?: string
  /** The run should end with this sentence. */
  focusStopLine?: string
  /** For the model: the action's purpose was met without any input. */
  note?: string
  voided?: { reason: string }
  captureRequired?: boolean
  undone?: { action: string; key: 'escape'; ok: boolean }
  quitApp?: string
  remapped?: { from: string; to: string }
}

export interface ExecActionInput extends ObservationRef {
  action: string
  /** In screenshot pixels, as are `start_coordinate` and `region`. */
  coordinate?: [number, number]
  start_coordinate?: [number, number]
  region?: [number, number, number, number]
  /** The text, the chord, or the modifiers of a pointer action. */
  text?: string
  scroll_direction?: string
  scroll_amount?: number
  /** A scroll tries to bring this text into view before it goes by direction. */
  scroll_to_text?: string
  /** In seconds. */
  duration?: number
}

/** An action on a row of the last observation. */
export interface AxActionInput extends ObservationRef {
  action: 'press' | 'focus' | 'type'
  index?: number
  handleId?: string
  rowId?: string
  text?: string
}

export interface ComputerTurnRequest extends ObservationRef {
  textOnly?: boolean
  includeHandleIds?: boolean
}

export interface ComputerObservation
  extends Pick<
    ExecActionResult,
    'ok' | 'error' | 'focusChanged' | 'refusal' | 'captureRequired' | 'expectedFront'
  > {
  /** Base64 JPEG; empty for a text-only turn and while a password manager is in front. */
  screenshot?: string
  /** For a verdict about this observation; present when the request gave it an id. */
  observationSeq?: number
  width?: number
  height?: number
  displayBounds?: DisplayBounds
  displays?: { id: number; bounds: DisplayBounds; active: boolean; frontmostApp?: string }[]
  axText?: string
  elements?: GuideElement[]
  frontApp?: string
  appKey?: string
  url?: string
  systemDialog?: SystemDialogFacts
  lowMemoryBlind?: boolean
  lowMemoryPixelsOnly?: boolean
  /** The system lets Jarn not see the screen, or not click and type. */
  denied?: 'screen' | 'input'
}

export type ComputerThumbnail = { ok: true; thumb: string } | { ok: false; error: 'capture-failed' }

export interface TaskFocusPinRequest {
  end?: boolean
  undoOpen?: { app: string; pin: number }
  /** Starts a run. */
  ask?: string
  askId?: string
  route?: string
  meansSurface?: string
  apps?: string[]
  /** The app that the run is to work in. */
  app?: string
  /** An app that the run's own action opened. */
  opened?: string
}

export interface ActivationRequest extends ObservationRef {
  name?: string
  pid?: number
  /** Activates only while one of Jarn's own windows is in front, and pins nothing. */
  onlyIfJarn?: boolean
}

export interface MenuPressRequest extends ObservationRef {
  pid: number
  path: string[]
}

export interface OpenUrlRequest extends ObservationRef {
  url: string
  appName?: string
  newWindow?: boolean
}

export interface SettleRequest extends ObservationRef {
  requestId?: string
  after?: number
  quietMs?: number
  maxMs?: number
}

export interface AfterRequest extends ObservationRef {
  requestId?: string
  minSeq: number
  maxMs?: number
}

export interface WaitReply extends ExecActionResult {
  status?: string
  reason?: string
  seq?: number
  elapsedMs?: number
}

export interface TargetCheck {
  ok: true
  confirmed: boolean
  reason: string
  hitRole?: string
  hitLabel?: string
  hitRect?: Frame
}

export interface QuickTransferResult {
  ok: boolean
  message: string
  elapsedMs?: number
}

export const WORK_ACTIVITIES = ['typing', 'navigating', 'reading', 'prompting'] as const
export type WorkActivity = (typeof WORK_ACTIVITIES)[number]

declare module './ipc.ts' {
  interface PlainChannels {
    'jarn:computerTurn': (
      request?: ComputerTurnRequest & { thumbOnly?: boolean },
    ) => ComputerObservation | ComputerThumbnail
    'jarn:execAction': (input: ExecActionInput) => ExecActionResult
    'jarn:axAction': (input: AxActionInput) => ExecActionResult
    'jarn:taskFocusPin': (request: TaskFocusPinRequest) => void
    'jarn:restoreTaskWindow': (request: { app?: string }) => { kind: string }
    'jarn:activateApp': (request: ActivationRequest) => ExecActionResult & { app?: string; bundle?: string }
    'jarn:menuPress': (request: MenuPressRequest) => ExecActionResult
    'jarn:input:type': (text: string) => ExecActionResult
    'jarn:input:key': (chord: string) => ExecActionResult
    'jarn:openApp': (name: string) => ExecActionResult & { ready?: boolean; via?: string; pin?: number }
    'jarn:openUrl': (
      request: OpenUrlRequest,
    ) => ExecActionResult & { reachable?: boolean; reachReason?: string }
    'jarn:perceptionSettle': (request: SettleRequest) => WaitReply
  }
  interface LoopOps {
    'jarn:perceptionAfter': (request: AfterRequest) => WaitReply
    'jarn:cancelPerceptionSettle': (requestId: string) => void
    'jarn:cancelPerceptionAfter': (requestId: string) => void
    'jarn:openPlayground': (name: string) => { ok: boolean; dir?: string; error?: string }
    'jarn:verifyTarget': (rect: Frame, expectLabel: string) => TargetCheck
    'jarn:axDigest': () => { ok: boolean; elements: GuideElement[]; source?: string }
    'jarn:quickCopyToSelf': () => QuickTransferResult
    'jarn:cancelQuickTransfer': () => void
  }
  interface LoopEvents {
    'jarn:workActivity': (activity: WorkActivity | null) => void
  }
}
