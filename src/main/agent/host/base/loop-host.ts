import { isStopCause, type LoopRunReply, type StopCause } from '../../../../shared/loop/outcome.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { cleanInput } from './clean-request.ts'
import type { HostDeps } from './deps.ts'
import { awaitHooks, callHooks } from './hooks.ts'
import { runAsk } from './run-ask.ts'

const HANDLES_KEPT = 500
/** Longer than a tool may take to return its receipt after a stop. */
const STOPPING_MAX_MS = 600

interface RunningAsk {
  id: string
  controller: AbortController
  cause?: StopCause
  ended: PromiseWithResolvers<void>
}

export type LoopHost = ReturnType<typeof createLoopHost>

/**
 * Runs one ask at a time. The one exception is an ask that waits on a confirm card: it stays paused while a
 * follow-up only asks about that card.
 */
export function createLoopHost(deps: HostDeps) {
  const { bridge, handles, hooks } = deps
  const running = new Set<RunningAsk>()
  /** Stopped asks whose last step may not be in the action log yet. */
  const stopping = new Set<RunningAsk>()
  /** Ends the background work of the latest ask. */
  let afterwork = new AbortController()

  function halt(ask: RunningAsk, cause: StopCause): void {
    // The input in flight belongs to the follow-up, not to the paused ask.
    const isPaused = running.size > 1 && bridge.hasCard(ask.id)
    running.delete(ask)
    stopping.add(ask)
    ask.cause = cause
    if (!isPaused) deps.cancelSynthInput('stopped')
    ask.controller.abort()
    bridge.withdraw(ask.id)
  }

  async function run(given: unknown): Promise<LoopRunReply & { recordedCause?: StopCause }> {
    const request = cleanInput(given)
    if (!request) return { ok: false, error: 'bad_request' }
    const cardOwner = request.pending_confirm?.askId
    const paused = [...running].find(
      ({ id }) => id === cardOwner && id !== request.ask_id && bridge.hasCard(id),
    )
    for (const earlier of running) if (earlier !== paused) halt(earlier, 'user_new_ask')
    const stoppedEnded = settledWithin(
      Promise.all([...stopping].map(({ ended }) => ended.promise)),
      STOPPING_MAX_MS,
      null,
    )
    afterwork.abort()
    afterwork = new AbortController()

    const ask: RunningAsk = {
      id: request.ask_id,
      controller: new AbortController(),
      ended: Promise.withResolvers(),
    }
    const { signal } = ask.controller
    const afterSignal = AbortSignal.any([signal, afterwork.signal])
    running.add(ask)
    handles.beginAsk(paused !== undefined)
    // A follow-up that acts replaces the paused ask. Its own cards would otherwise queue behind the old one.
    function onModifying(): void {
      if (paused && running.has(paused)) halt(paused, 'user_new_ask')
      callHooks(hooks, (hook) => hook.beforeActing?.(ask.id))
    }
    try {
      const input = { ...request, signal, stopCause: () => ask.cause }
      // The user may be correcting a stopped ask, so the planner must know what that one did last.
      const finished = await runAsk(deps, input, onModifying, stoppedEnded)
      setImmediate(() => {
        void awaitHooks(hooks, (hook) => hook.afterAsk?.({ ...finished, request, signal: afterSignal }))
      })
      return { ok: true, outcome: finished.outcome, recordedCause: ask.cause }
    } finally {
      ask.ended.resolve()
      stopping.delete(ask)
      running.delete(ask)
      // The time may have run out while a card was queued.
      if (!signal.aborted) bridge.withdraw(ask.id)
      handles.prune(HANDLES_KEPT)
    }
  }

  /** Also stops the asks that were paused for this one. Returns whether the ask was running. */
  function stop(askId: string, cause?: string): boolean {
    const asks = [...running]
    const index = asks.findIndex(({ id }) => id === askId)
    if (index < 0) return false
    for (const ask of asks.slice(0, index + 1)) halt(ask, isStopCause(cause) ? cause : 'user_stop')
    if (cause === undefined || cause === 'user_stop') {
      callHooks(hooks, (hook) => hook.onUserStop?.(askId, deps.loop.now()))
    }
    return true
  }

  return {
    run,
    stop,
    /** The ids of the asks that are running or paused, oldest first. */
    runningIds: () => [...running].map(({ id }) => id),
    prewarm: () => callHooks(hooks, (hook) => hook.prewarm?.()),
    heard: (text: string) => callHooks(hooks, (hook) => hook.heard?.(text)),
  }
}
