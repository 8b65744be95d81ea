/*
 * Runs a post against two interruptions, a timer and the caller's signal, and turns each outcome
 * into a reply. Both interruptions go through one function that settles the race and cancels the
 * post, and the cleanup removes the timer and the listener.
 */
import type { PlannerBody } from '../../../../shared/loop/planner.ts'
import { asObject } from '../../../../shared/util/json.ts'
import type { PlannerReply, PostPlan } from './records.ts'

/**
 * Posts once, racing the deadline and the caller's abort. A plan that holds a long text takes minutes to arrive, so each
 * streamed piece starts the time again. Never rejects.
 */
export async function attemptPost(
  { post, now }: { post: PostPlan; now(): number },
  body: PlannerBody,
  signal: AbortSignal,
  deadline: number,
  onDelta?: (delta: string) => void,
): Promise<PlannerReply> {
  const began = now()
  const failure = (error: string) => ({
    ok: false,
    status: 0,
    body: null,
    error,
    ms: Math.max(0, now() - began),
  })
  // An already aborted signal fires no further event, so the listener below would miss it.
  if (signal.aborted) return failure('aborted')

  const inner = new AbortController()
  const interrupted = Promise.withResolvers<PlannerReply>()
  const interrupt = (error: string) => {
    // Settled before the abort, so a timeout is not reported as the 'aborted' that call() gives
    // when the cancelled post rejects.
    interrupted.resolve(failure(error))
    inner.abort()
  }
  const onAbort = () => interrupt('aborted')
  signal.addEventListener('abort', onAbort, { once: true })
  const timer = setTimeout(interrupt, Math.max(0, deadline - began), 'timeout').unref()

  const takeDelta = (delta: string) => {
    // A refresh starts the original delay afresh and would revive a timer that has fired, hence
    // the check.
    if (!inner.signal.aborted) timer.refresh()
    onDelta?.(delta)
  }
  const call = async () => {
    try {
      const reply = await post(body, inner.signal, onDelta && takeDelta)
      return asObject(reply) ? reply : failure('network')
    } catch {
      return failure(inner.signal.aborted ? 'aborted' : 'network')
    }
  }
  try {
    return await Promise.race([interrupted.promise, call()])
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', onAbort)
  }
}
