/*
 * Decides which effect a step counts as through a chain of early returns, where the first matching
 * rule wins and the step's own effect is the fallback.
 */
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { sendsToOwnAssistant } from '../../../../shared/loop/plan/own-assistant.ts'
import type { Effect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { SessionRow, WindowRow } from '../../../../shared/loop/situation.ts'
import { isFileRead } from './shape-steps.ts'

const AGENT_KINDS = ['claude-code', 'codex', 'agent']

/** The effect that a step really has. Passing the user's own words to a coding agent commits nothing. */
export function relayEffect(
  step: LoopStep,
  sessions: readonly SessionRow[],
  interpretation: PlanInterpretation | undefined,
  windows: readonly WindowRow[] = [],
): Effect {
  if (isFileRead(step)) return 'read'
  if (sendsToOwnAssistant(step, windows, interpretation)) return 'change'
  if (step.tool !== 'session' || step.action !== 'send') return step.effect
  if (!sessions.some(({ id, kind }) => id === step.target && AGENT_KINDS.includes(kind))) return step.effect
  // A missing destination counts as not read, so a send without an interpretation becomes a
  // change.
  if (step.effect === 'send') return interpretation?.destination?.from === 'read' ? 'send' : 'change'
  if (step.effect !== 'delete' && step.effect !== 'publish') return step.effect
  // Here the default is the stricter one: when content_ref matches no content, or there is no
  // interpretation, the delete or publish keeps its effect.
  const content = interpretation?.content.find(({ id }) => id === step.content_ref)
  return content?.from === 'user' ? 'change' : step.effect
}
