import type { FastStart } from '../../loop/turn/ask.ts'
import { EARLY_ACK_INSTANT_MS } from '../../loop/turn/speech/early-ack.ts'
import { ABORTED, unlessAborted } from '../../loop/turn/stops.ts'
import { isResearch } from '../web/search-plan.ts'
import type { FastDeps } from './deps.ts'
import { decisionShortcut, giveBack, standsAlone } from './fast-turn.ts'

/** Does an ask that needs no model, or its web search, before the planner is called. */
export const instantStart =
  (fast: FastDeps): FastStart =>
  async (ask) => {
    if (!standsAlone(ask, fast)) return undefined
    const { state, stops, speech } = ask
    const decision = await unlessAborted(fast.lane.instant(ask.situation, stops.soft), stops.soft)
    if (decision === ABORTED) return undefined
    // It goes on beside the planner's call, once the user's words are known to tell nothing private.
    if (isResearch(decision.plan)) return undefined
    const run = decisionShortcut(ask, decision, state.turnsUsed)
    if (!run) return decision.note.why ? giveBack(ask, 'instant', decision.note.why) : undefined
    if (decision.plan?.interpretation?.speak === 'answer') speech.earlyAck.suppress()
    state.turnsUsed++
    const releaseAck = speech.earlyAck.holdUntil(EARLY_ACK_INSTANT_MS)
    return run().finally(releaseAck)
  }
