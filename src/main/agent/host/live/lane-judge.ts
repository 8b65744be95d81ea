import type { RunVerdict } from '../../../../shared/safety/run-verdict.ts'
import type { FastLaneDeps } from '../../fast-lane/fast-lane.ts'

/** Creates the fast lane's judge, which asks the hosted service which single step fulfils an ask. */
export const createLaneJudge =
  (runVerdict: RunVerdict): FastLaneDeps['judge'] =>
  async ({ ask, frontApp, options }, { askId, signal }) => {
    const input = { observed: {}, lane: { ask, front: frontApp, options } }
    const envelope = await runVerdict('lane', input, { askId, signal })
    return { ...envelope, detail: envelope.transportDetail }
  }
