/*
 * Draws one task as a button with a headline, a status label, a line on what is happening now and
 * a small line of context. The live list and the history share it: the live list also passes the
 * other tasks and isLive, which adds the creation time to finished rows. Wording comes from the
 * model functions, while the choice of context is made here from the provider, the surface and
 * whether the task is active.
 */
import { useMemo } from 'react'
import { providerName } from '../../../../shared/tasks/provider-name.ts'
import { isFinished } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { classNames } from '../../../shared/class-names.ts'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import activity from '../../activity/activity.module.css'
import { StatusDot } from '../../chips/status-chips.tsx'
import text from '../../controls/text.module.css'
import { ToolTile } from '../../tiles/tool-tile.tsx'
import { joined } from '../../visuals/labels.ts'
import { backgroundTaskActive, backgroundTaskWaiting, timeOf } from '../model/lists.ts'
import { backgroundTaskLabel, backgroundTaskNowLine } from '../model/status.ts'
import { backgroundTaskHeadline, backgroundTaskRequest } from '../model/titles.ts'
import styles from './list.module.css'
import { shortDate } from './short-date.ts'

const ROW_HEADLINE_MAX_CHARS = 60

/** How far an active task is: in its plan, or else in time. */
function progressHint({ planSteps = [], status, createdAt }: BackgroundTask): string {
  // An active plan step takes precedence over elapsed time. With the third of five steps active,
  // the index is 2 and the hint is "Step 3 of 5"; with none active it is -1 and the time is used.
  const at = planSteps.findIndex((step) => step.status === 'active')
  if (at >= 0) return `Step ${at + 1} of ${planSteps.length}`
  // Counts from creation, so time spent before the run is included. 150 seconds floor to 2
  // minutes; below one minute, or in any status but running, the hint is empty.
  const minutes = Math.floor((Date.now() - timeOf(createdAt)) / 60_000)
  return status === 'running' && minutes >= 1 ? countOf(minutes, 'minute') : ''
}

interface BackgroundTaskRowProps {
  task: BackgroundTask
  /**
   * Used for the label and the current line; defaults to an empty list when the caller has none to
   * give.
   */
  tasks?: readonly BackgroundTask[]
  /** In the live list, two results of the same ask are told apart by when they were begun. */
  isLive?: boolean
  onOpen(id: string): void
}

export function BackgroundTaskRow({ task, tasks = [], isLive = false, onOpen }: BackgroundTaskRowProps) {
  const { id, status, surface, handoff, projectName, summary, createdAt } = task
  const provider = providerName(task)
  // True for every provider name but "Jarn". Such a row shows the task's own summary and names the
  // provider instead of giving a progress hint.
  const isNative = provider !== 'Jarn'
  const isActive = backgroundTaskActive(task)
  const now = isNative ? summary : backgroundTaskNowLine(task, tasks)
  // Parts that don't apply are false or empty. A running Jarn task on step 3 of 5 contributes that
  // hint and, unless it is a web or handoff task, its project name.
  const where = joined(
    isLive && isFinished(task) && shortDate(createdAt),
    isActive && !isNative && progressHint(task),
    isNative && provider,
    surface !== 'web' && !handoff && projectName,
  )
  const label = backgroundTaskLabel(task, tasks)
  const { title, goal, projectPath } = task
  // Lists arrive several times a second, and these words don't change.
  const [headline, request] = useMemo(() => {
    // Holds just the fields in the dependency list. If either text comes to need another field,
    // add it in both places, or the row keeps showing old words.
    const named = { title, goal, projectPath, projectName }
    return [backgroundTaskHeadline(named, ROW_HEADLINE_MAX_CHARS), backgroundTaskRequest(named)]
  }, [title, goal, projectPath, projectName])
  return (
    <BareButton
      className={classNames(activity.row, styles.row)}
      title={joined(request, projectName, label)}
      onClick={() => onOpen(id)}
    >
      <ToolTile label={provider} size={28} />
      <span className={activity.lines}>
        <span className={styles.title}>
          <strong className={text.oneLine}>{headline}</strong>
          <small>
            {label}
            {isActive && <StatusDot state={backgroundTaskWaiting(task) ? 'waiting' : 'working'} />}
          </small>
        </span>
        {now && (
          <span className={styles.now} data-waiting={status === 'waiting_for_input'}>
            {now}
          </span>
        )}
        {where && <small className={styles.where}>{where}</small>}
      </span>
    </BareButton>
  )
}
