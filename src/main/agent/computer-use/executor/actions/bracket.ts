import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionResult, ObservationRef } from '../../../../../shared/ipc/computer-acts.ts'
import { type AppRef, sameApp } from '../../../../desktop/focus/same-app.ts'
import { gatedExecution } from '../../../../desktop/guards/execution-gate.ts'
import { computerCaptureRefusal } from '../../focus/computer-focus.ts'
import { mayHaveArrived } from '../../toolset/may-have-arrived.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'

export const ABORTED: ExecActionResult = { ok: false, error: 'aborted' }
const NOT_ALLOWED: ExecActionResult = {
  ok: false,
  error:
    'input-unavailable: macOS does not let Jarn click and type until the user turns it on under Privacy & Security > Accessibility, to which a card on the screen leads.',
}

const KEYBOARD_ACTIONS = ['type', 'key', 'hold_key']

export interface ActRequest extends ObservationRef {
  action: string
  text?: string
}

/** One action that has passed the checks that all input shares. */
export interface Act {
  front: AppRef
  /** Aborted by a stop. It stays aborted after input is allowed again. */
  signal: AbortSignal
  /** Repeats the checks of system dialogs and the focus, after a wait or between two inputs. Null lets the action go on. */
  recheck(): Promise<ExecActionResult | null>
  /** Sends one input, unless the run was stopped or has ended. */
  send<Reply extends ExecActionResult>(
    input: { action: string; text?: string; clickPoint?: Point },
    work: () => Promise<Reply>,
  ): Promise<Reply | ExecActionResult>
}

export type Bracket = ReturnType<typeof createBracket>

/** Returns the wrapper that checks system dialogs, the observed window and the task's app around an action. */
export function createBracket({ platform, input, overlay, loopGate }: Desktop, checks: Checks) {
  const { run, focus, taskFocus, dialogs } = checks

  /** The action has run, so its result stays. The guard learns where it left the focus. */
  async function afterInput(request: ActRequest, reply: ExecActionResult): Promise<ExecActionResult> {
    const result = { ...reply, repliedAt: Date.now() }
    const state = await focus.readComputerFocusState(1)
    const position = run.guard.afterAction(request.observationId, state.owner)
    return position === 'refused' ? { ...result, ...focus.selfCausedFrontFields(state) } : result
  }

  /** Only macOS has the focus guard and the task's pin. Elsewhere keys would follow the user into another app. */
  async function keyboardRefusal(expected: AppRef | null): Promise<ExecActionResult | null> {
    const front = await run.readFront()
    if (run.isJarn(front)) return computerCaptureRefusal('jarn-frontmost')
    return front.name && expected?.name && !sameApp(front, expected)
      ? computerCaptureRefusal('changed')
      : null
  }

  return async function bracket(
    request: ActRequest,
    { via, dialogChecked = false }: { via: 'pixel' | 'ax'; dialogChecked?: boolean },
    perform: (act: Act) => Promise<ExecActionResult>,
  ): Promise<ExecActionResult> {
    const { action, text = '' } = request
    const [signal, epoch] = [input.inputSignal(), run.pin.armEpoch()]
    const isOver = () => signal.aborted || run.pin.armEpoch() !== epoch
    const guarded = focus.requiresComputerFocus(request)
    const trace = gatedExecution(action, via)
    let hasSent = false
    let hasArrived = false

    /** The app that the last check of typed text found in front. */
    let checkedFront: AppRef | undefined
    async function frontmost(): Promise<AppRef> {
      checkedFront = await run.readFront()
      return checkedFront
    }

    async function check(expected: AppRef | null, skipDialogs = false): Promise<ExecActionResult | null> {
      if (isOver()) return ABORTED
      const dialog = skipDialogs ? null : await dialogs.check(action)
      if (dialog) return dialog
      if (isOver()) return ABORTED
      const followsFront = platform.os.name !== 'darwin' && KEYBOARD_ACTIONS.includes(action)
      return (
        (await (followsFront ? keyboardRefusal(expected) : focus.focusRefusal(request))) ??
        taskFocus.before(action, text, guarded, frontmost)
      )
    }

    async function checkAndPerform(): Promise<ExecActionResult> {
      const refusal = await check(request.requireObservation ? run.observedFront : null, dialogChecked)
      if (refusal) return refusal
      const front = checkedFront ?? (await run.readFront())
      const send: Act['send'] = async (sent, work) => {
        await input.untilInputIsFree()
        if (isOver()) return ABORTED
        if (!hasSent) trace.verdict(null)
        hasSent = true
        overlay.hlVeil(sent.action)
        run.lastActionAt = Date.now()
        const reply = await work()
        hasArrived ||= reply.ok || mayHaveArrived(reply)
        checks.noteInput(sent.action, sent.text ?? '', front, sent.clickPoint)
        return reply
      }
      return perform({ front, signal, recheck: () => check(front), send })
    }

    // Whatever was recorded before belongs to an earlier input.
    loopGate().inputEnded(true)
    let result = await checkAndPerform()
    loopGate().inputEnded(hasArrived)
    if (result.danger) trace.verdict(result)
    if (isOver()) result = result.ok ? result : ABORTED
    // A page's controls can be pressed without the permission.
    else if (!result.ok && !result.danger && !run.mayAct(action)) result = NOT_ALLOWED
    else if (!hasSent && !result.ok) result = await dialogs.afterRefusal(action, result)
    else if (hasSent && guarded && result.ok) result = await afterInput(request, result)
    trace.done(result)
    return result
  }
}
