/*
 * Lets the fast lane decide on an ask that stands alone and runs the shortcut for that decision;
 * undefined means that nothing was run.
 */
import type { FastStart } from '../deps.ts'
import { EARLY_ACK_INSTANT_MS } from '../speech/early-ack.ts'
import { ABORTED, unlessAborted } from '../stops.ts'
import type { FastDeps } from './deps.ts'
import { decisionShortcut, standsAlone } from './fast-turn.ts'

/** Does an ask that needs no model, before the planner is called. */
export const instantStart =
  (fast: FastDeps): FastStart =>
  async (ask) => {
    if (!standsAlone(ask, fast)) return undefined
    const { state, stops, speech } = ask
    const decision = await unlessAborted(fast.lane.instant(ask.situation, stops.soft), stops.soft)
    const run = decision !== ABORTED && decisionShortcut(ask, decision, state.turnsUsed)
    if (!run) return undefined
    // The shortcut was given the count before this, and a decision that leads to no shortcut uses
    // up no turn.
    state.turnsUsed++
    const releaseAck = speech.earlyAck.holdUntil(EARLY_ACK_INSTANT_MS)
    return run().finally(releaseAck)
  }
