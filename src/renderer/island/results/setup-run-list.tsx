import type { SetupRunView } from '../../../shared/coding/setup-steps.ts'
import { AgentPlan } from '../tiles/agent-plan.tsx'

interface SetupRunListProps {
  run: SetupRunView
  onOpenTask?(taskId: string): void
}

/** The progress of the setup steps that a coding agent left for the user. */
export function SetupRunList({ run: { id, title, steps, summary }, onOpenTask }: SetupRunListProps) {
  const taskOf = (stepId: string) => steps.find((step) => step.id === stepId)?.taskId
  return (
    <AgentPlan
      key={id}
      title={title}
      rows={steps}
      summary={summary}
      canOpen={(stepId) => Boolean(taskOf(stepId))}
      onOpenRow={onOpenTask && ((stepId) => onOpenTask(taskOf(stepId)!))}
    />
  )
}
