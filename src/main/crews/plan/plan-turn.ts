/*
 * Asks the lead for a plan, checks the reply, and on a refusal sends the reasons back in the same
 * conversation for another try. The message list grows with each failed attempt, so the lead sees
 * its own reply next to the correction. An error from `leadTurn` is not caught here and ends the
 * planning.
 */
import type { WorkerMessage } from '../../../shared/backend/protocol/worker-turn.ts'
import type { CrewPlan } from '../../../shared/crews/plan.ts'
import { parseCrewPlan } from '../../../shared/crews/plan-tool.ts'
import type { LiveCrew } from '../record/live-crew.ts'
import { type CrewCapabilities, offeredSurfaces } from './capabilities.ts'
import type { LeadTurn } from './lead-turn.ts'
import { crewPlanCorrection, planMessage } from './plan-messages.ts'
import { validateCrewPlan } from './validate-plan.ts'

const ATTEMPTS = 2

/** Has the lead split the goal. Resolves to null when its plan could not run twice. */
export async function planTurn(
  leadTurn: LeadTurn,
  live: LiveCrew,
  capabilities: CrewCapabilities,
  overview: string,
): Promise<CrewPlan | null> {
  const { run } = live.record
  const messages: WorkerMessage[] = [{ role: 'user', content: planMessage(run, capabilities, overview) }]
  for (let attempt = 1; ; attempt++) {
    const content = await leadTurn(live, messages, {
      role: 'lead_plan',
      crewId: run.id,
      surfaces: offeredSurfaces(capabilities),
    })
    const plan = parseCrewPlan(content)
    // A reply that is no plan stays null here, and `crewPlanCorrection` has a text for that.
    const verdict = plan && validateCrewPlan(plan, capabilities)
    if (verdict?.ok) return verdict.plan
    // Checked before the correction is built, because no turn would follow to read it.
    if (attempt === ATTEMPTS) return null
    const correction = crewPlanCorrection(verdict)
    // Each tool call must be answered by a result with its id, or the model's service rejects the
    // conversation. Two calls therefore get the same correction twice, and a reply without calls
    // gets it as plain text.
    const calls = content.flatMap(({ type, id }) =>
      type === 'tool_use' && typeof id === 'string' ? [id] : [],
    )
    messages.push(
      // The model server refuses an empty message.
      ...(content.length > 0 ? [{ role: 'assistant' as const, content }] : []),
      {
        role: 'user',
        content:
          calls.length === 0
            ? correction
            : calls.map((id) => ({
                type: 'tool_result',
                tool_use_id: id,
                is_error: true,
                content: correction,
              })),
      },
    )
  }
}
