import type { ReactNode } from 'react'
import { taskStanding } from '../../../../shared/tasks/standing.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../../ui/kit/controls/rest-of-press.ts'
import text from '../../controls/text.module.css'
import { backgroundTaskPrimaryAction } from '../model/card-facts.ts'
import styles from './card.module.css'
import { reachedSpendingLimit } from './sections/spending-limit.tsx'
import type { AgentControls } from './use-task-controls.ts'

interface BackgroundAgentControlsProps {
  task: BackgroundTask
  controls: AgentControls
  /** Further buttons of the same row. */
  children: ReactNode
}

/** Whether the task has changes that the user can look at, besides what its main button offers. */
function hasOtherReview(task: BackgroundTask): boolean {
  const { status, workspacePath, workspacePruned, surface, crew, applied, steps } = task
  const hasStopped = status === 'paused' || status === 'failed' || status === 'canceled'
  return (
    hasStopped &&
    steps.length > 0 &&
    Boolean(workspacePath) &&
    !(workspacePruned || surface || crew || applied)
  )
}

/** The buttons that act on the task. */
export function BackgroundAgentControls({ task, controls, children }: BackgroundAgentControlsProps) {
  const { busy, error, canApply, primaryLabel, control, runPrimary, openReport } = controls
  const action = backgroundTaskPrimaryAction(task)?.action
  const isMain = canApply || (action !== 'pause' && action !== 'open-results')
  return (
    <div className={styles.buttons}>
      {/* Below a long diff, nobody would read it. */}
      {task.applyNote && <p className={text.note}>{task.applyNote}</p>}
      <p role="status" className={text.note} data-tone="danger">
        {error}
      </p>
      {primaryLabel && !(reachedSpendingLimit(task) && !canApply) && (
        <Button
          tone={isMain ? 'ink' : 'quiet'}
          disabled={busy}
          // The first click may have put another action here, such as "Apply changes" after "Review changes".
          onClick={(event) => isFurtherClick(event) || void runPrimary()}
        >
          {primaryLabel}
        </Button>
      )}
      {task.applied && !task.crew && (
        <Button disabled={busy} onClick={() => control('undo')}>
          Undo the changes
        </Button>
      )}
      {hasOtherReview(task) && !canApply && (
        <Button disabled={busy} onClick={() => control('review')}>
          See its changes
        </Button>
      )}
      {taskStanding(task) === 'to be checked' && !task.recovery?.required && (
        <Button disabled={busy} onClick={() => control('reconcile')}>
          Mark as checked
        </Button>
      )}
      {task.reportPath && action !== 'open-report' && (
        <Button disabled={busy} onClick={openReport}>
          Open report
        </Button>
      )}
      {children}
    </div>
  )
}
