import type { RunVerdict } from '../../../../shared/safety/run-verdict.ts'
import type { FastLaneDeps } from '../../fast-lane/fast-lane.ts'
import type { FastDeps } from '../../fast-lane/turns/deps.ts'

/** Creates the fast lane's judge, which asks the hosted service which single step fulfils an ask. */
export const createLaneJudge =
  (runVerdict: RunVerdict): FastLaneDeps['judge'] =>
  async ({ ask, frontApp, options }, { askId, signal }) => {
    const input = { observed: {}, lane: { ask, front: frontApp, options } }
    const envelope = await runVerdict('lane', input, { askId, signal })
    return { ...envelope, detail: envelope.transportDetail }
  }

/** Creates the function that asks the hosted service how an ask is to be routed. */
export const createAskClassJudge =
  (runVerdict: RunVerdict): FastDeps['judgeAskClass'] =>
  async (dispatch, options) => {
    const { status, mode, answers } = await runVerdict('dispatch', { observed: {}, dispatch }, options)
    return status === 'ok' && mode === 'live' ? answers.ask_class : undefined
  }
