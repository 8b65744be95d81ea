/*
 * Turns a planner request into a plan or a classified failure. The request is made into one body
 * that is handed to each attempt, while the deltas of a running attempt go to the request's hooks
 * ahead of the result. Rate limits and one brief outage are waited out under a single deadline.
 * The last reply is then searched for a plan, and one without a plan is classified by its status,
 * its error and the caller's signal.
 */
import { lastingMessageOf } from '../../../../shared/backend/lasting-refusal.ts'
import type { WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { PlannerBody } from '../../../../shared/loop/planner.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { placesForModel } from '../fitting/places-for-model.ts'
import { attemptPost } from './attempt.ts'
import { fastPlanOf } from './fast-plan.ts'
import type { Planner, PlannerReply, PlannerRequest, PostPlan } from './records.ts'
import { plannerErrorOf, RATE_WAITS_MS, rateWaitMs, stampOf, usageOf } from './replies.ts'
import { createStreamPlanConsumer } from './stream/consumer.ts'

/** How long a call, with its retries, may take to begin its reply or to go on with it. */
export const PLANNER_DEADLINE_MS = 45_000
const UNAVAILABLE = 503
/** A quick lane that takes longer has lost its purpose. */
const QUICK_LANE_DEADLINE_MS = 10_000

interface PlannerDeps {
  post: PostPlan
  now(): number
  uuid(): string
  /** The user card, when there is one. */
  card?(): string | undefined
  /** Without it the backend chooses the model. */
  plannerModel?: string
}

/**
 * A fast reply holds another shape that `fastPlanOf` converts, and a throw there counts as no
 * plan. Unless the caller aborted, an ok reply with status 200 but no usable plan thus ends as
 * 'invalid', not as an exception.
 */
function planIn(reply: PlannerReply, body: PlannerBody): WirePlan | undefined {
  const plan = reply.ok ? asObject(asObject(reply.body)?.plan) : null
  if (!plan) return undefined
  if (!body.fast) return Array.isArray(plan.steps) ? (plan as WirePlan) : undefined
  try {
    return fastPlanOf(plan, { card: body.card })
  } catch {
    return undefined
  }
}

export function createPlanner(deps: PlannerDeps): Planner {
  function bodyOf(request: PlannerRequest): PlannerBody {
    const { v, ask, askId, log, msLeft } = request
    // Keeps the unfitted places out of the spread below, so only what `placesForModel` returns is
    // sent.
    const { places, ...situation } = request.situation
    const model = request.model ?? deps.plannerModel
    const card = deps.card?.()
    return {
      v,
      ask,
      askId,
      requestId: deps.uuid(),
      situation: { ...situation, ...presentFields({ places: placesForModel(ask, places) }) },
      log,
      ...(model && { model }),
      ...(card && { card }),
      ...(msLeft !== undefined && { msLeft }),
      ...(request.first && { first: true }),
      ...(request.fast && { fast: true }),
      ...(request.cardAnswer && { card_answer: true }),
      ...(request.quickAnswer && { quick_answer: true }),
    }
  }

  async function postWithRetries(body: PlannerBody, request: PlannerRequest, signal: AbortSignal) {
    const isQuickLane = body.first || body.fast || body.card_answer
    // Set once, before the loop, so retries and waits share it. A request with only `quickAnswer`
    // keeps the longer limit.
    const deadline = deps.now() + (isQuickLane ? QUICK_LANE_DEADLINE_MS : PLANNER_DEADLINE_MS)
    let rateWaits = 0
    let hadHiccup = false
    while (true) {
      // Each attempt needs its own consumer, because a reused one would append the new reply to
      // the text of the failed one.
      const onDelta = request.onText || request.onFirstStep ? createStreamPlanConsumer(request) : undefined
      let hasBegun = false
      const takeDelta = (delta: string) => {
        hasBegun = true
        onDelta?.(delta)
      }
      const reply = await attemptPost(deps, body, signal, deadline, onDelta && takeDelta)
      const waitMs = rateWaitMs(reply, rateWaits)
      if (reply.status === 429) {
        // Without hints, the first 429 waits 500 ms, the second 1500 ms, and the third is
        // returned.
        if (++rateWaits > RATE_WAITS_MS.length) return reply
      } else {
        // The first step of a plan that broke off may run already.
        const isHiccup = reply.status === UNAVAILABLE && !hasBegun && !lastingMessageOf(reply.body)
        if (!isHiccup || hadHiccup) return reply
        hadHiccup = true
      }
      // A wait that would reach the deadline is not started: 7 s into a quick lane, a wait of 4 s
      // returns the 429 or 503 at once.
      if (deps.now() + waitMs >= deadline || !(await sleepAbortable(waitMs, signal))) return reply
    }
  }

  return async (request, signal) => {
    const began = deps.now()
    const body = bodyOf(request)
    const reply = await postWithRetries(body, request, signal)
    // Covers all attempts and waits, and stays at 0 if the clock steps back.
    const ms = Math.max(0, deps.now() - began)
    const plan = planIn(reply, body)
    if (!plan) {
      const message = lastingMessageOf(reply.body)
      const error = plannerErrorOf(reply, signal.aborted)
      return { ok: false, error, status: reply.status, ms, ...(message && { message }) }
    }
    const { model, usage, planner } = asObject(reply.body) ?? {}
    return {
      ok: true,
      plan,
      ms,
      model: textOr(model, undefined),
      usage: usageOf(usage),
      planner: stampOf(planner),
      frame: reply.frame,
    }
  }
}
