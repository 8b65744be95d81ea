/*
 * Sends a step to Jarn and keeps a short notice when that does not start. It remembers the last
 * step refused as busy in a ref, since that memory changes no display by itself, and a repeated
 * press on that step is sent with force. The notice carries its step id, so only the matching row
 * shows it.
 */
import { useEffect, useRef, useState } from 'react'
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'
import type { StepAbility } from '../model/records.ts'
import { type DispatchOutcome, dispatchRoadmapStep } from '../overview/run-dispatch.ts'

const BUSY_SHOWN_MS = 12_000
const FAILURE_SHOWN_MS = 6000

const NOTICES: Record<DispatchOutcome, string> = {
  started: '',
  busy: 'Jarn is already working on something. Click again to hand it this instead.',
  signed_out: 'Sign in first. Jarn opened the sign-in window for you.',
  failed: "That didn't get through to Jarn. Try again.",
}

/** Hands steps of one project to Jarn. While Jarn is busy, the second press on the same step takes over. */
export function useHandover(repo: string) {
  const [notice, setNotice] = useState<{ stepId: string; line: string; shownMs: number } | null>(null)
  /** The step that Jarn was too busy for. */
  const refusedId = useRef('')

  // Each new notice is a new object, so the earlier timer is cleared and the full time starts
  // over.
  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice(null), notice.shownMs)
    return () => clearTimeout(timer)
  }, [notice])

  async function handOver(node: PhaseId, step: RoadmapStep, ability: StepAbility): Promise<void> {
    if (ability.kind === 'none') return
    // Must be read before the reset on the next line. Pressing A, then B, then A while Jarn is
    // busy never forces, because the press on B replaced the memory of A.
    const force = refusedId.current === step.id
    refusedId.current = ''
    setNotice(null)
    const outcome = await dispatchRoadmapStep({
      repo,
      node,
      step: step.id,
      mode: ability.kind,
      scope: 'step',
      force,
      ask: step.ask,
      title: step.title,
    })
    if (outcome === 'started') return
    if (outcome === 'busy') refusedId.current = step.id
    setNotice({
      stepId: step.id,
      line: NOTICES[outcome],
      shownMs: outcome === 'busy' ? BUSY_SHOWN_MS : FAILURE_SHOWN_MS,
    })
  }

  return { handOver, noticeFor: (stepId: string) => (notice?.stepId === stepId ? notice.line : '') }
}

export type Handover = ReturnType<typeof useHandover>
