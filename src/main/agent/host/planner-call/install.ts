import type { AgentDeps } from '../agent-deps.ts'
import { createAskAttachments } from './attachments.ts'
import { createPlannerFrames, frameImageOf } from './frames.ts'
import { createLivePlanner, type LivePlannerDeps } from './live-planner.ts'

export type PlannerCall = ReturnType<typeof installPlannerCall>

/** The calls of the planner, with the pictures and the attached files that go along. */
export function installPlannerCall(
  { backend, surfaces, perception }: Pick<AgentDeps, 'backend' | 'surfaces' | 'perception'>,
  { toolNames, card }: Pick<LivePlannerDeps, 'toolNames' | 'card'>,
) {
  const frames = createPlannerFrames({
    fetchAskFrame: () => perception.prefetch.frame().then((frame) => frame && frameImageOf(frame)),
    lastSkipReason: perception.frames.lastFrameSkip,
  })
  const attachments = createAskAttachments(surfaces)
  const planner = createLivePlanner({
    access: backend.access,
    askAccess: backend.askAccess,
    frames,
    attachedTo: attachments.of,
    toolNames,
    card,
  })
  return { ...planner, frames, attachments }
}
