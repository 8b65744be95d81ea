/*
 * Passes an ask and its situation to the planner and returns the reply as JSON. Both routes share
 * one wrapper that parses the body, checks the required fields and turns whatever is thrown into a
 * 500 with a shortened message. They differ in the optional field they add: a log or a card.
 */
import type { TurnLogEntry } from '../../../../shared/loop/planner.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { type DebugRoute, type DebugRoutes, refuse } from '../route.ts'

const LANE_ASK_MAX = 2000
const ERROR_MAX = 200

interface LaneRequest {
  ask: string
  situation: Situation
}

/** Planner calls whose plans are returned and never run. */
export interface DebugLanes {
  /**
   * The routes take these methods off the object before calling them, so an implementation can't
   * rely on `this`.
   */
  debugPlanOnly(request: LaneRequest & { log?: TurnLogEntry[] }): Promise<unknown>
  debugLaneDry(request: LaneRequest & { card?: string }): Promise<unknown>
}

export function plannerRoutes(lanes: DebugLanes | undefined): DebugRoutes {
  const route =
    (call: (lanes: DebugLanes, request: LaneRequest, fields: JsonObject) => Promise<unknown>): DebugRoute =>
    async (body) => {
      try {
        // Text that isn't JSON throws here and ends as a 500, while JSON without the required
        // fields gets a 400.
        const fields = asObject(JSON.parse(body)) ?? {}
        const { ask, situation } = fields
        if (typeof ask !== 'string' || !asObject(situation)) return refuse(400, 'ask and situation required')
        if (!lanes) return refuse(503, 'loop not running yet (needs JARN_DEBUG=1)')
        // The backend validates the Situation and the log.
        const reply = await call(lanes, { ask, situation: situation as Situation }, fields)
        return { body: { ok: true, reply } }
      } catch (error) {
        return refuse(500, cutCharsSafe(messageOf(error), ERROR_MAX) || 'error')
      }
    }

  return {
    'POST /plan-only': route(({ debugPlanOnly }, request, { log }) =>
      debugPlanOnly({ ...request, log: Array.isArray(log) ? log : undefined }),
    ),
    'POST /lane-dry': route(({ debugLaneDry }, { ask, situation }, { card }) =>
      debugLaneDry({ ask: cutCharsSafe(ask, LANE_ASK_MAX), situation, card: textOr(card, undefined) }),
    ),
  }
}
