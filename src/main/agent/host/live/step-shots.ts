import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { createStepShots } from '../../../desktop/perception/capture/step-shots.ts'
import type { Perception } from '../../../desktop/perception/install.ts'
import { screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { ComputerAct } from '../../computer-use/executor/computer-act.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'

/** The user waits for the step's result meanwhile. */
const AFTER_SHOT_WAIT_MS = 600

/** Keeps pictures of computer steps for the ask's receipt. */
export function createLiveStepShots(perception: Perception, log: Pick<ActionLog, 'shot'>) {
  const shots = createStepShots({
    allowed: screenCaptureAllowed,
    observe: perception.observeForShot,
    privateAreas: () => perception.frames.privateAreasNow({ required: true }),
    save: log.shot,
  })

  return {
    frames: { begin: shots.begin, take: shots.take },

    /** Returns the actions with each observation also kept as a frame of the running step. */
    recording: (act: ComputerAct): ComputerAct => ({
      ...act,
      async computerTurn(request) {
        const seen = await act.computerTurn(request)
        const window = perception.live.windowFacts()?.window
        if (seen.elements)
          shots.frame({ observationId: request?.observationId, ...seen, app: seen.frontApp, window })
        return seen
      },
    }),

    /** The step's own frames serve as its pictures, so that it need not wait for others, unless it acted after the last. */
    withShots: (tool: LoopTool): LoopTool => ({
      ...tool,
      async run(context) {
        const receipt = await tool.run(context)
        if (context.signal.aborted) return receipt
        const { trace, shots: own } = receipt.data ?? {}
        const before = trace?.frames?.[0]?.shot
        const after =
          own?.after ??
          (await settledWithin(
            shots.step(context.ask_id, context.step.id, 'after'),
            AFTER_SHOT_WAIT_MS,
            undefined,
          ))
        return before || after ? { ...receipt, data: { ...receipt.data, shots: { before, after } } } : receipt
      },
    }),
  }
}
