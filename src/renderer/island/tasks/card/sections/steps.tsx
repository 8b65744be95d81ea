/*
 * Draws a task's plan and its steps as rows of the same `AgentPlan`. The rows, titles and counters
 * come ready from the steps model, and each component draws nothing when the model has none to
 * give.
 */
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import text from '../../../controls/text.module.css'
import { AgentPlan } from '../../../tiles/agent-plan.tsx'
import { Disclosure } from '../../disclosure.tsx'
import {
  actionsLine,
  backgroundTaskPlanRows,
  backgroundTaskStepsView,
  backgroundTaskWorkingLine,
  SHOWN_STEPS,
} from '../../model/steps.ts'
import styles from './sections.module.css'

const FOLDED_STEPS = 12

/** The plan that the user gave, and below it what the task does now. */
export function BackgroundTaskPlan({ task }: { task: BackgroundTask }) {
  const rows = backgroundTaskPlanRows(task)
  if (!rows) return null
  // Looked up only once there is a plan, so a task without one shows no working line here.
  const working = backgroundTaskWorkingLine(task)
  return (
    <section aria-label="Plan">
      <AgentPlan title="Plan" rows={rows} />
      {working && (
        <p role="status" className={styles.working}>
          <i aria-hidden="true" />
          <span className={text.oneLine}>{working.line}</span>
          <small>{actionsLine(working.actions)}</small>
        </p>
      )}
    </section>
  )
}

interface BackgroundTaskStepsProps {
  task: BackgroundTask
  tasks?: readonly BackgroundTask[]
  /** Folds the steps away. */
  compact?: boolean
}

export function BackgroundTaskSteps({ task, tasks = [], compact = false }: BackgroundTaskStepsProps) {
  // The limit handed to the model depends on the form: 12 steps when folded, `SHOWN_STEPS` when
  // open.
  const view = backgroundTaskStepsView(task, compact ? FOLDED_STEPS : SHOWN_STEPS, tasks)
  if (!view) return null
  const { title, counter, rows, note } = view
  // False when there are no rows, which React draws as nothing.
  const plan = rows.length > 0 && <AgentPlan title={title} counter={counter} rows={rows} />
  // Folded, the steps are all there is: without rows nothing appears, and the note is dropped. The
  // open form below still shows the note when it has no rows.
  if (compact) {
    return (
      plan && (
        <Disclosure summary="Show steps" aside={counter}>
          {plan}
        </Disclosure>
      )
    )
  }
  return (
    <section aria-label={title}>
      {plan}
      {note && (
        <p role="status" className={text.note}>
          {note}
        </p>
      )}
    </section>
  )
}
