import type { Point, Rectangle } from '../../../../platform/screen.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type {
  ActivationRequest,
  AxActionInput,
  ComputerObservation,
  ComputerTurnRequest,
  ExecActionInput,
  ExecActionResult,
  MenuPressRequest,
  TaskFocusPinRequest,
} from '../../../../shared/ipc/computer-acts.ts'
import type { HighlightResult } from '../../../../shared/ipc/overlay.ts'
import type { WindowOwner } from '../../../desktop/focus/focus-owner.ts'
import type { AppScriptRunner } from '../../../desktop/guards/app-script-runner.ts'
import type { PointHit } from '../../../desktop/perception/elements/point-hit.ts'
import type { LoopGateInput } from '../../../safety/gate/act-request.ts'
import type { GateDecision } from '../../../safety/gate/rules/request.ts'
import type { ObservationRef, ToolsetCallResult } from '../toolset/computer-toolset.ts'
import type { WindowControl } from './actions/window-controls.ts'

/** How code in the main process observes the desktop and acts on it. Refusals are results, not exceptions. */
export interface ComputerAct {
  computerTurn(request?: ComputerTurnRequest): Promise<ComputerObservation>
  execAction(input: ExecActionInput): Promise<ExecActionResult>
  axAction(input: AxActionInput): Promise<ExecActionResult>
  computerToolset(request: unknown): Promise<ToolsetCallResult<ExecActionResult, ComputerObservation>>
  computerToolsetSignal(request: { kind: 'abort' } | { kind: 'finish-wait'; id: string }): boolean
  activateApp(request: ActivationRequest): Promise<ExecActionResult & { app?: string; bundle?: string }>
  menuPress(request: MenuPressRequest): Promise<ExecActionResult>
  taskFocusPin(request: TaskFocusPinRequest): Promise<void>
  /** Lets the act that was held last pass once, in the same window. Returns false when it had another label. */
  dangerConsent(label: string, options?: { allowMoney?: boolean }): boolean
  /** Withdraws a consent that was not used. */
  endDangerConsent(): void
  /** Lets the terminal command that was held with this hash be typed once. */
  commandConsent: AppScriptRunner['consent']
  runAppScript: AppScriptRunner['run']
  overlayHighlight(targets: readonly object[]): Promise<HighlightResult>
  hitTest(point: Point): Promise<PointHit | null>
  getLastElements(): readonly GuideElement[]
  /** The window that was observed last. `app` is set while the step that observed it runs. */
  lastObserved(): { id: string; owner: WindowOwner; app?: string } | null
  /** The window of an observation. The token says whether it is still the latest one. */
  observedOwner(observationId: string): { token: string; owner: WindowOwner } | null
  /** The bounds of the display in the last screenshot. */
  screenshotFrame(): Rectangle | null
  /** `region` is in the pixels of the last screenshot. */
  zoom(region: readonly number[]): Promise<ExecActionResult>

  /**
   * For a caller that sends input itself: the checks of system dialogs, the task's app, terminals, password fields
   * and protected paths. For a "click", `text` is the control's label. Null means that the input may be sent.
   */
  inputRefusal(action: string, text: string): Promise<ExecActionResult | null>
  /** Whether macOS lets Jarn click and type. If not, the user is led to the setting, once for each ask. */
  mayAct(reason: string): boolean
  /** Whether the terminal's front tab is back at its shell. Null when that can't be told. */
  terminalTabDone(app: string): Promise<boolean | null>
  /** Input is about to follow. Until the signal aborts, the slow reads of its checks are kept current. */
  prepareInput(signal: AbortSignal): Promise<void>
  /** Call after sending input that did not go through this table. */
  noteInput(action: string, text: string): Promise<void>
  /** The controls in the bars of an app's window that fit the query, or all of them when none does. */
  windowControls(request: { pid: number; query: string } & ObservationRef): Promise<WindowControl[]>
  /** Asks the loop gate, with what the screen shows added. Null when no step is open. */
  judgeAct(input: LoopGateInput): Promise<GateDecision | null>
}
