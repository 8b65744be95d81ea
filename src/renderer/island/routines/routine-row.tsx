/*
 * Draws one routine or job as a list item: its title, menu and switch, then its tools and
 * schedule, then its state and standing permissions. The row holds no job data of its own; it
 * shows the props and sends every change back through the three callbacks. Those calls all pass
 * through one function, which lets one run at a time and puts the returned line in the status at
 * the bottom.
 */
import { type ReactNode, useId, useState } from 'react'
import type { JobTrigger } from '../../../shared/daily/job-wording.ts'
import type { JobStep } from '../../../shared/daily/routines.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { standingActionWords } from '../../../shared/loop/standing-grant.ts'
import { Switch } from '../../ui/glass/controls/switch.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import { ConfirmQuestion } from '../pages/rows/confirm-question.tsx'
import { type MenuAction, SettingsMenu } from '../pages/rows/menu.tsx'
import { jobState } from './job-state.ts'
import { routineIconTiles } from './routine-tools.ts'
import styles from './routines.module.css'
import { RoutineToolDock } from './tool-dock.tsx'

interface StandingStateProps {
  line: string
  action: string
  onAction(): void
}

/**
 * Serves both permission lines: the grants that the job has, with a button to withdraw them, and
 * the one on offer, with a button to accept it.
 */
function StandingState({ line, action, onAction }: StandingStateProps) {
  return (
    <div className={styles.state}>
      <div>
        <p>{line}</p>
      </div>
      <Button small onClick={onAction}>
        {action}
      </Button>
    </div>
  )
}

interface RoutineRowProps {
  title: string
  about?: string
  ask: string
  /**
   * Used here only to pick icons; the words for it come ready-made in the schedule.
   */
  trigger: JobTrigger
  tools?: readonly string[]
  /** When it runs. */
  schedule: ReactNode
  /**
   * Null for a routine that has no job yet, which leaves out the state line, the permissions and
   * Delete.
   */
  job: ScheduledJob | null
  enabled: boolean
  /** Each returns a line to show; an empty one shows nothing. */
  onToggle(on: boolean): Promise<string>
  onRun(): Promise<string>
  onStep(step: JobStep): Promise<string>
}

/** A routine or a job of the user's: what it does, when, and how it stands. */
export function RoutineRow(props: RoutineRowProps) {
  const { title, about, ask, trigger, tools, schedule, job, enabled, onToggle, onRun, onStep } = props
  const [status, setStatus] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  const [isDeleting, setIsDeleting] = useState(false)
  const titleId = useId()
  const { offeredGrant, standingGrants = [] } = job ?? {}
  // The time is read on each render, so a word such as "tomorrow" is renewed only when the row is
  // drawn again. Without a job all three values are undefined.
  const { line, found, step } = (job && jobState(job, Date.now())) ?? {}

  // The given function must resolve even on failure, because the busy flag is cleared only after
  // it. Callers therefore turn errors into a line of text.
  async function act(run: () => Promise<string>): Promise<void> {
    if (isBusy) return
    setIsBusy(true)
    // The old line is removed before the wait, so it can't be taken for the answer to the new
    // press, and the same message twice still counts as a change.
    setStatus('')
    setStatus(await run())
    setIsBusy(false)
  }

  const actions: MenuAction[] = [{ key: 'run', label: 'Run now', icon: 'play', run: () => void act(onRun) }]
  if (job)
    actions.push({
      key: 'delete',
      label: 'Delete',
      danger: true,
      icon: 'trash',
      // This only opens the question. The job is deleted when the user confirms, through the same
      // step callback as the other changes.
      run: () => setIsDeleting(true),
    })
  return (
    <li className={styles.row} aria-labelledby={titleId}>
      <h3 id={titleId}>{title}</h3>
      <div className={styles.controls}>
        <SettingsMenu label={`Actions for ${title}`} actions={actions} />
        <Switch
          size="sm"
          label={title}
          checked={enabled}
          disabled={isBusy}
          onChange={(on) => void act(() => onToggle(on))}
        />
      </div>
      {about && <p className={styles.about}>{about}</p>}
      <div className={styles.facts}>
        <RoutineToolDock tools={routineIconTiles({ ask, trigger, ...(tools && { tools }) })} />
        {schedule}
      </div>
      {line && (
        <div className={styles.state}>
          <div>
            <p>{line}</p>
            {found && (
              <p className={styles.found} title={found}>
                {found}
              </p>
            )}
          </div>
          {step && (
            <Button small tone="ink" onClick={() => act(() => onStep(step.step))}>
              {step.label}
            </Button>
          )}
        </div>
      )}
      {standingGrants.length > 0 && (
        <StandingState
          line={`Without asking, it ${new Intl.ListFormat('en-GB').format(standingGrants.map(standingActionWords))}`}
          action="Ask again"
          onAction={() => void act(() => onStep('ask'))}
        />
      )}
      {offeredGrant && (
        <StandingState
          line={`Asks before it ${standingActionWords(offeredGrant)}`}
          action="Don’t ask again"
          onAction={() => void act(() => onStep('allow'))}
        />
      )}
      {isDeleting && (
        <ConfirmQuestion
          question={`Delete “${title}” and its results?`}
          action="Delete"
          onConfirm={() => act(() => onStep('delete'))}
          onClose={() => setIsDeleting(false)}
        />
      )}
      <p role="status" className={text.note}>
        {status}
      </p>
    </li>
  )
}
