import { randomUUID } from 'node:crypto'
import type { AttachedFiles, TurnLogEntry } from '../../../../shared/loop/planner.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { type EdgeClientDeps, edgeAuthHeaders } from '../../../backend/call-frame.ts'
import { callEdgeJson, LOOP_SPEC } from '../../../backend/calls.ts'
import { modelTierHeaders, modelTierHeaderValue } from '../../../backend/model-tier.ts'
import { edgeEndpoint } from '../../../config/function-address.ts'
import type { FastLane } from '../../fast-lane/fast-lane.ts'
import { createPlanner } from '../../loop/planner/planner.ts'
import type { PostPlan } from '../../loop/planner/records.ts'
import { createEdgeWarm, createPlannerCacheWarm } from '../../loop/planner/warm.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import type { PlannerFrames } from './frames.ts'

export const PLANNER_PROTOCOL = 2
const DEBUG_PLAN_TIMEOUT_MS = 40_000

export interface LivePlannerDeps {
  /** For the warm-up, which must not open the sign-in. */
  access: EdgeClientDeps
  /** Opens the sign-in when the user is signed out. */
  askAccess: EdgeClientDeps
  frames: PlannerFrames
  attachedTo(askId: string): AttachedFiles | undefined
  toolNames(): string[]
  card(): string | undefined
}

/** The planner client on the backend's loop function. */
export function createLivePlanner({
  access,
  askAccess,
  frames,
  attachedTo,
  toolNames,
  card,
}: LivePlannerDeps) {
  const postWith =
    (addFrame: PlannerFrames['withPlannerFrame']): PostPlan =>
    async (given, signal, onDelta) => {
      const began = Date.now()
      // The Situation holds what is on the user's screen, so it is not sent without an account.
      if (!(await askAccess.getAccessToken())) {
        return { ok: false, status: 0, body: null, error: 'signed-out', ms: Date.now() - began }
      }
      const { body, note } = await addFrame(given)
      const request = { body: { ...body, attached: attachedTo(body.askId) }, model: modelTierHeaderValue() }
      const reply = await callEdgeJson(request, access, { signal, ownDeadline: true, onDelta }, LOOP_SPEC)
      return { ...reply, ...(note && { frame: note }) }
    }
  const plan = createPlanner({
    post: postWith(frames.withPlannerFrame),
    now: Date.now,
    uuid: randomUUID,
    card,
  })

  const warmDeps = {
    endpoint: () => edgeEndpoint(access.supabaseUrl, LOOP_SPEC.fn),
    fetch: ((url, init) => (access.fetchImpl ?? fetch)(url, init)) satisfies typeof fetch,
    async headers() {
      const token = await access.getAccessToken()
      if (!token) return {}
      const auth = await edgeAuthHeaders(access.supabaseAnonKey, async () => token)
      return { ...auth, ...modelTierHeaders(modelTierHeaderValue()) }
    },
  }
  const warmEdge = createEdgeWarm(warmDeps)
  const warmCache = createPlannerCacheWarm({
    ...warmDeps,
    // The tools and the card make up the part of the prompt that is cached.
    body: () => ({
      v: PLANNER_PROTOCOL,
      ask: '',
      situation: bareSituation('', { said: '', via: 'typed' }, toolNames(), ''),
      log: [],
      card: card(),
    }),
  })

  return {
    plan,

    prewarm(): void {
      warmEdge()
      warmCache()
    },

    /** For the debug server: planner calls on a given Situation, whose plans are not run. */
    debugLanes: (judge: FastLane['judge']) => ({
      debugPlanOnly({
        ask,
        situation,
        log = [],
      }: {
        ask: string
        situation: Situation
        log?: TurnLogEntry[]
      }) {
        const askId = situation.ask_id || randomUUID()
        return plan(
          { v: PLANNER_PROTOCOL, ask, askId, situation, log },
          AbortSignal.timeout(DEBUG_PLAN_TIMEOUT_MS),
        )
      },

      async debugLaneDry({
        ask,
        situation,
        card: given,
      }: {
        ask: string
        situation: Situation
        card?: string
      }) {
        const { timeLanes } = await import('./lane-timings.ts')
        const withoutFrame = createPlanner({
          post: postWith(async (body) => ({ body })),
          now: Date.now,
          uuid: randomUUID,
          card: () => given ?? card(),
        })
        return timeLanes({ protocol: PLANNER_PROTOCOL, plan: withoutFrame, judge }, ask, situation)
      },
    }),
  }
}
