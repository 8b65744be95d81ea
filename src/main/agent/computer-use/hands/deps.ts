import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ComputerTurnClient } from '../../../backend/computer-turns.ts'
import type { FrameStore } from '../../../backend/frame-store.ts'
import type { ActOptions } from '../../../browsers/bridge/contract.ts'
import type { FocusedElement } from '../../../desktop/accessibility/focused-element.ts'
import type { AppScriptRunner } from '../../../desktop/guards/app-script-runner.ts'
import type { ReadText } from '../../../safety/outflow/outflow.ts'
import type { DialogFileRequest, DialogFileResult } from '../file-dialogs/request.ts'
import type {
  ObservationRef,
  ToolsetCallResult,
  ToolsetExecInput,
  ToolsetExtras,
  ToolsetUse,
} from '../toolset/computer-toolset.ts'
import type { ExecOutcome } from '../toolset/failure-texts.ts'
import type { HandAct } from './bookkeeping.ts'
import type { AtlasLookup } from './context/app-knowledge.ts'
import type { BrowserTab } from './context/user-lines.ts'
import type { DisplayBounds, ZoomRect } from './geometry.ts'
import type { HighlightTarget } from './targets.ts'

/** What the hands read of an observation of the front display. */
export interface Capture {
  ok: boolean
  error?: string
  screenshot?: string
  frameHandle?: string
  width?: number
  height?: number
  displayBounds?: DisplayBounds
  displays?: readonly { bounds: DisplayBounds; active?: boolean; frontmostApp?: string }[]
  axText?: string
  elements?: readonly GuideElement[]
  frontApp?: string
  appKey?: string
  url?: string
  systemDialog?: { kind: string; line: string }
  screenDenied?: boolean
  focusChanged?: boolean
}

/** What the hands read of an executed or refused act. */
export interface ActOutcome extends ExecOutcome {
  /** With `danger`: the control that waits for the user's yes. */
  label?: string
  /** With `danger`: what to ask the user, when the danger does not say it. */
  question?: string
  /** This terminal command waits for the user's yes, for this reason. */
  consentHash?: string
  command?: string
  reason?: string
  /** With `focusChanged`: the run's own act brought this app forward. */
  expectedFront?: string
  /** The act's purpose was met without any input, and the model must be told so. */
  note?: string
  /** The run ends with this sentence. */
  focusStopLine?: string
}

type HandsImage = { ok: true; base64: string; width: number; height: number } | { ok: false }

interface HandTrace {
  askId: string
  step: string
  turn: number
  ms: number
  acts: HandAct[]
  say?: string
}

/** Any call may reject; the hands take that as no answer. */
export interface MainHandsDeps {
  capture(options: ObservationRef & { textOnly?: boolean }): Promise<Capture>
  execAction(input: ToolsetExecInput): Promise<ActOutcome>
  axAction(
    input: ObservationRef & { action: 'press' | 'type'; index: number; text?: string },
  ): Promise<ActOutcome>
  toolsetCall(request: {
    toolUse: ToolsetUse
    extras: ToolsetExtras
  }): Promise<ToolsetCallResult<ActOutcome, Capture>>
  /** Called while a tool call still streams. The signal aborts when the reply has ended. */
  prepareInput(signal: AbortSignal): Promise<void>
  toolsetSignal(request: { kind: 'abort' }): unknown
  overlayHighlight(
    targets: HighlightTarget[],
  ): Promise<{ ok: boolean; drawn: readonly unknown[]; queued: readonly unknown[] }>
  pressMenu(request: ObservationRef & { app: string; path: string[] }): Promise<ActOutcome>
  activateApp(request: ObservationRef & { name: string }): Promise<ActOutcome>
  /** Lets the held control pass once. */
  dangerConsent(label: string, options: { allowMoney: boolean }): unknown
  /** Lets the held terminal command be typed once. */
  commandConsent(hash: string): unknown
  runAppScript: AppScriptRunner['run']
  /** Withdraws what is left of the user's last yes. */
  endConsent(): void
  standingApprovals(): readonly StandingGrant[]
  tileWindow(request: { app: string; placement: string }): Promise<{ ok: boolean; error?: string }>
  dialogFile(request: DialogFileRequest, signal: AbortSignal): Promise<DialogFileResult>
  /** Waits until the screen has been quiet since `after`, a wall-clock time. */
  settle(options: { after: number; quietMs: number; maxMs: number; signal: AbortSignal }): Promise<unknown>
  focusedReadback(): Promise<FocusedElement | null>
  /** The position is in desktop points. */
  resolveStableHandle(handleId: string): Promise<{ ok: boolean; x?: number; y?: number; bbox?: Frame }>
  zoomCapture(rect: ZoomRect, options: { maxWidth: number }): Promise<Capture>
  normalizeFrame(
    base64: string,
    options: { width?: number; height?: number; maxLongEdge: number },
  ): Promise<HandsImage>
  /** Text that is read from the screen's pixels, in desktop points. */
  pixelRows(options: { axRows: number }): Promise<readonly (Frame & { label: string })[] | null>
  browserBridge(
    op: 'dom_snapshot' | 'click_node' | 'fill_node' | 'navigate_tab',
    input: ActOptions & { nodeId?: string; tabId?: string; url?: unknown; text?: unknown },
  ): Promise<JsonObject & { ok: boolean; error?: string; danger?: string; question?: string }>
  /** Null when no backend is configured. */
  turnClient: Pick<ComputerTurnClient, 'stream' | 'prepareFrame'> | null
  claudeModel?: string
  frameStore: Pick<FrameStore, 'putFrame' | 'resolveFrame'>
  userBrowser(): Promise<string | undefined>
  userBrowserTabs(browser: string): Promise<readonly BrowserTab[]>
  defaultApps(): Readonly<Record<string, string | undefined>>
  atlasKnowledge: AtlasLookup
  cancelInput(why: string): void
  /** Returns the function that unbinds the signal. */
  setInputSignal(signal: AbortSignal): () => void
  /** Receives every text that the model is shown. */
  noteRead(askId: string, read: ReadText): void
  trace(entry: HandTrace): void
  /** Receives each turn with the capture that the model was shown. */
  journal?(entry: HandTrace, shown: Capture): void
  /** A monotonic clock. */
  now(): number
}
