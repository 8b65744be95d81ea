import { AgentPlan, type AgentPlanRow } from '../tiles/agent-plan.tsx'

interface SetupRunListProps {
  /** `summary` is present once the run has ended, and a step's `taskId` once a background task runs it. */
  run: { id: string; title: string; steps: (AgentPlanRow & { taskId?: string })[]; summary?: string }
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
