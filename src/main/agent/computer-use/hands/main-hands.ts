/*
 * Runs one request from start to result: it ties the stop signal to the input, lets `converse`
 * take the turns and packs the ending together with what the run left behind. The state from
 * `createRun` is shared with `converse`, which is why receipts and the last frame can be read from
 * it afterwards, even after a failure. The abort check has to come before any binding, and the
 * binding is undone once the conversation has settled.
 */
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { runSteps } from '../../../../shared/util/run-steps.ts'
import { reportError } from '../../../logging/error-reports.ts'
import type { HandsRequest, HandsResult } from '../../tools/hands-contract.ts'
import { STOPPED_SUMMARY } from '../../tools/hands-receipt.ts'
import { converse } from './conversation.ts'
import type { MainHandsDeps } from './deps.ts'
import { lastPressed } from './endings.ts'
import type { HandsAsk } from './questions.ts'
import { createRun, type HandsProgress } from './run.ts'
import type { Ending } from './show-screen.ts'

const STOPPED: Ending = { status: 'stopped', summary: STOPPED_SUMMARY }

export type MainHands = ReturnType<typeof createMainHands>

/** Carries out one goal on the screen, in turns of looking, asking the model and acting. */
export function createMainHands(deps: MainHandsDeps) {
  /** Never rejects. */
  async function run(request: HandsRequest, ask?: HandsAsk, progress?: HandsProgress): Promise<HandsResult> {
    const { signal } = request
    // The input in flight, if any, belongs to the next ask by now.
    if (signal.aborted) return { ...STOPPED, receipts: [] }
    const state = createRun(deps, request, ask, progress)
    const onAbort = () =>
      runSteps(
        'stopping the hands',
        () => deps.input.cancelSynthInput('signal-abort'),
        () => deps.perception.live.cancelAllWaits(),
        () => deps.computerAct.computerToolsetSignal({ kind: 'abort' }),
      )
    const unbind = deps.input.setActiveInputSignal(signal)
    signal.addEventListener('abort', onAbort, { once: true })
    // A rejection after a stop is a consequence of that stop and is not reported as an error. Any
    // other rejection becomes a failed ending, so that the cleanup below still runs.
    const ending = await converse(state).catch((error): Ending => {
      if (signal.aborted) return STOPPED
      reportError(error, { where: 'hands.run' })
      return { status: 'failed', summary: `The run failed: ${messageOf(error)}` }
    })
    signal.removeEventListener('abort', onAbort)
    unbind()
    const { receipts, lastFrameRef, screen } = state
    // The id is left out unless the screen still counts as fresh, because callers could otherwise
    // take an outdated observation for the final state.
    const lastObservation = screen.isFresh() ? screen.current().guard.observationId : undefined
    return {
      ...(signal.aborted ? STOPPED : ending),
      receipts,
      ...presentFields({ lastFrameRef, lastObservation, pressed: lastPressed(state) }),
    }
  }

  return { run }
}
