import { randomUUID } from 'node:crypto'
import { emitDiag } from '../../../../shared/diag/diag.ts'
import type { AttachedFiles, PlannerBody, TurnLogEntry } from '../../../../shared/loop/planner.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { type EdgeClientDeps, edgeAuthHeaders } from '../../../backend/call-frame.ts'
import { callEdgeJson, LOOP_SPEC } from '../../../backend/calls.ts'
import { modelTierHeaders, modelTierHeaderValue } from '../../../backend/model-tier.ts'
import { edgeEndpoint } from '../../../config/function-address.ts'
import type { FastLane } from '../../fast-lane/fast-lane.ts'
import { createPlanner } from '../../loop/planner/planner.ts'
import type { PlannerReply, PostPlan } from '../../loop/planner/records.ts'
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

/** A small call that races the planner's. */
const isQuickLane = ({ first, fast, card_answer, quick_answer }: PlannerBody) =>
  first || fast || card_answer || quick_answer

function noteTurn({ askId, log }: PlannerBody, { ms, body }: PlannerReply, sent: number): void {
  const steps = objectsOf(asObject(asObject(body)?.plan)?.steps)
  emitDiag('ask.turn', {
    id: askId,
    n: log.length + 1,
    edgeMs: ms,
    payloadKB: Math.round(sent / 1024),
    actions: steps.map(({ tool }) => tool),
  })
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
      let sent = 0
      const onSend = (length: number) => {
        sent = length
      }
      const options = { signal, ownDeadline: true, onSend, onDelta }
      const reply = await callEdgeJson(request, access, options, LOOP_SPEC)
      if (!isQuickLane(body)) noteTurn(body, reply, sent)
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
