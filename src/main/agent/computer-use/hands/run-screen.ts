import { randomUUID } from 'node:crypto'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { actionSettlePolicy } from '../../../../shared/effect-wait/settle-policy.ts'
import type { ObservationRef } from '../toolset/computer-toolset.ts'
import { actKind } from './bookkeeping.ts'
import { type CaptureContext, captureAppAndUrl } from './context/app-knowledge.ts'
import type { Capture, MainHandsDeps } from './deps.ts'

/** Calls a dependency. A failure gives the fallback; a stop of the run throws at once. */
export type Attempt = <Value>(call: () => Promise<Value> | Value, fallback: Value) => Promise<Value>

export interface Observation extends CaptureContext {
  capture: Capture
  elements: readonly GuideElement[]
  /** Sent with every input, which is refused unless this is still the window in front. */
  guard: ObservationRef
}

export type RunScreen = ReturnType<typeof createRunScreen>

/** A run's latest observation, and whether an act has outdated it. */
export function createRunScreen(
  deps: Pick<MainHandsDeps, 'computerAct' | 'perception'>,
  attempt: Attempt,
  signal: AbortSignal,
  app: string,
) {
  let current: Observation = { capture: { ok: false }, elements: [], guard: {}, app, appKey: '', url: '' }
  let isFresh = false
  let unsettled: { at: number; action: string } | undefined

  async function settle(): Promise<void> {
    if (!unsettled) return
    const { floorMs, quietMs, maxMs } = actionSettlePolicy(actKind(unsettled.action))
    const after = unsettled.at
    unsettled = undefined
    await attempt(() => deps.perception.settle({ after, floorMs, quietMs, maxMs, signal }), undefined)
  }

  async function observe(): Promise<Observation> {
    await settle()
    const guard = { observationId: randomUUID(), requireObservation: true }
    const capture = await attempt<Capture>(() => deps.computerAct.computerTurn(guard), {
      ok: false,
      error: 'capture-failed',
    })
    isFresh = capture.ok
    current = { capture, guard, elements: capture.elements ?? [], ...captureAppAndUrl(capture, current.app) }
    return current
  }

  return {
    current: () => current,
    isFresh: () => isFresh,
    observe,
    /** Observes again unless nothing has happened since the last observation. */
    fresh: async () => (isFresh ? current : observe()),

    /** Time has passed, or an act was refused because the screen had changed. */
    outdate(): void {
      isFresh = false
    },

    /** `at` is when the input was sent, in milliseconds since the epoch. */
    noteAct(action: string, at = Date.now()): void {
      isFresh = false
      unsettled = { at, action }
    },
  }
}
