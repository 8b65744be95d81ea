import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { interruptedCallWords } from '../../model/step-words.ts'
import type { AgentControls } from '../use-task-controls.ts'
import styles from './sections.module.css'

/** Names what a stop of Jarn cut off. The task can go on only after the user has looked at the result. */
export function InterruptedSteps({ task, controls }: { task: BackgroundTask; controls: AgentControls }) {
  const { recovery } = task
  if (!recovery?.required) return null
  return (
    <section className={styles.notice} aria-label="Result to check">
      <p>Jarn stopped in the middle of this, so it may have had its effect or not:</p>
      <ul>
        {recovery.calls.map((call) => (
          <li key={call.id}>
            <code>{interruptedCallWords(call)}</code>
          </li>
        ))}
      </ul>
      <p>Look at the result. Then the task can go on from there.</p>
      <Button disabled={controls.busy} onClick={() => controls.control('reconcile')}>
        Mark as checked
      </Button>
    </section>
  )
}
