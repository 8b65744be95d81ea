/*
 * Draws the whole card of a background task: title and state, the sections that apply to it, and
 * the buttons that stop or clear it. `BackgroundTaskCard` calls `useTaskControls` once and hands
 * the result down, so the sections share one draft, one busy state, one diff and one preview.
 * `Details` sets the order of the sections; several of them decide for themselves whether they
 * have something to show. Stopping and clearing go past those controls and call the island's
 * bridge directly.
 */
import { useRef, useState } from 'react'
import { backgroundTaskCardLines } from '../../../../shared/speech/tasks/card-lines.ts'
import {
  isCommandLineAgent,
  isFinished,
  isWorkerTask,
  needsResultCheck,
} from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { classNames } from '../../../shared/class-names.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { TaskDiff } from '../../results/task-diff.tsx'
import { joined } from '../../visuals/labels.ts'
import { Pill } from '../../visuals/pill.tsx'
import { Disclosure } from '../disclosure.tsx'
import { backgroundTaskCardFacts } from '../model/card-facts.ts'
import { backgroundTaskActive } from '../model/lists.ts'
import { type BackgroundTaskTone, backgroundTaskLabel, backgroundTaskTone } from '../model/status.ts'
import { backgroundTaskHeadline, backgroundTaskRequest, backgroundTaskTitle } from '../model/titles.ts'
import styles from './card.module.css'
import { ApplyConflict } from './sections/apply-conflict.tsx'
import { CheckIn } from './sections/check-in.tsx'
import { TaskEvidence } from './sections/evidence.tsx'
import { InterruptedSteps } from './sections/interrupted.tsx'
import { TaskReply } from './sections/reply.tsx'
import { TaskPicture, TaskResources } from './sections/resources.tsx'
import { TaskResult } from './sections/result.tsx'
import { reachedSpendingLimit, SpendingLimit } from './sections/spending-limit.tsx'
import { BackgroundTaskPlan, BackgroundTaskSteps } from './sections/steps.tsx'
import { BackgroundSearch } from './sections/web-search.tsx'
import { BackgroundAgentControls } from './task-controls.tsx'
import { AgentTerminal } from './terminal/agent-terminal.tsx'
import { type AgentControls, useTaskControls } from './use-task-controls.ts'

/**
 * The record type demands an entry for each tone, so a tone added to the model without a colour
 * here fails the type check.
 */
const PILL_TONES: Record<BackgroundTaskTone, 'accent' | 'neutral' | 'warn' | 'good' | 'danger'> = {
  starting: 'accent',
  working: 'accent',
  waiting: 'neutral',
  paused: 'neutral',
  needs: 'warn',
  done: 'good',
  failed: 'danger',
  stopped: 'danger',
}

/** Stops a task that runs, or clears one that doesn't. */
function StopOrClear({ task }: { task: BackgroundTask }) {
  // A ref and not state, because it must change at once: a second press can come before React
  // renders again. It holds back both buttons, since they share it.
  const isCanceling = useRef(false)
  const [error, setError] = useState('')
  const [isCleared, setCleared] = useState(false)
  // Once the task carries `dismissedAt` the "Clear" button goes; the words that confirm it depend
  // on `isCleared` and stay.
  const canClear = task.status !== 'running' && task.status !== 'queued' && !task.dismissedAt

  // The call has three outcomes: true when it was done, false when it was refused, and a rejection
  // when it failed. The last two each get their own message, and the result is true only for the
  // first.
  async function press(call: () => Promise<boolean>, refusal: string, failure: string): Promise<boolean> {
    if (isCanceling.current) return false
    isCanceling.current = true
    setError('')
    // Turns a rejection into null, which keeps it apart from a refusal. It also means that the
    // lines below run in each case, so the lock is released and the user can try again.
    const isDone = await call().catch(() => null)
    if (!isDone) setError(isDone === null ? failure : refusal)
    isCanceling.current = false
    return isDone === true
  }
  const stop = () =>
    press(
      () => window.jarnIsland.cancelBackgroundTask(task.id),
      'This task has already stopped.',
      'The task could not be canceled.',
    )
  // Takes over the result of the press, so a refused or failed call never claims that the task was
  // cleared.
  const clear = async () =>
    setCleared(
      await press(
        () => window.jarnIsland.dismissBackgroundTask(task.id),
        'Stop this task before clearing it.',
        'The task could not be cleared.',
      ),
    )
  return (
    <>
      {!isFinished(task) && <Button onClick={stop}>Stop task</Button>}
      {canClear && isFinished(task) && <Button onClick={clear}>Clear</Button>}
      <p
        role="status"
        className={classNames(text.note, isCleared && styles.beside)}
        data-tone={error ? 'danger' : undefined}
      >
        {error || (isCleared && 'Cleared. It is still under “Jarn tasks”.')}
      </p>
    </>
  )
}

/** What the worker said at the end, or why it stopped. */
function endTextOf({ status, summary, error = '' }: BackgroundTask): string {
  // The words of a completed task are its summary. A failed one gives its error or, when that is
  // empty, the summary; any other status gives an empty string, and the card then has no result
  // section.
  if (status === 'completed') return summary
  return status === 'failed' ? error || summary : ''
}

/**
 * Undefined means that there is no diff to show. An empty diff still reaches `TaskDiff`.
 */
const ReviewedChanges = ({ controls: { diff } }: { controls: AgentControls }) =>
  diff === undefined ? null : <TaskDiff text={diff} />

/** Everything about the task, beginning with what waits for the user. */
function Details({ task, tasks, controls }: CardParts) {
  // Being active and being over are asked separately: the check-in needs the first without the
  // second, while the folded steps and the evidence depend on the second alone.
  const isActive = backgroundTaskActive(task)
  const isOver = isFinished(task)
  /** Says itself why the task is paused. */
  const hasNotice = needsResultCheck(task) || reachedSpendingLimit(task)
  const endText = endTextOf(task)
  // Relative paths in the result start from the project once the changes are applied, and from the
  // task's own result folder before that.
  const root = task.applied ? task.projectPath : task.resultPath
  // What has a section of its own is left out here.
  const notes = backgroundTaskCardLines({
    ...task,
    applyNote: undefined,
    activity: undefined,
    heldCommand: undefined,
    budgetStop: undefined,
    applyConflict: undefined,
  })
  // The reply field has two places: near the top while the task waits, and further down for a
  // worker task that is neither waiting nor over. The conditions on the status exclude each other,
  // so there is at most one field; its draft is in `controls` and survives the move. A command
  // line agent gets its terminal in place of the check-in, the answer field and the resources.
  return (
    <>
      {isActive && !isOver && !hasNotice && !isCommandLineAgent(task) && (
        <CheckIn task={task} tasks={tasks} />
      )}
      <InterruptedSteps task={task} controls={controls} />
      <SpendingLimit task={task} controls={controls} />
      <ApplyConflict task={task} />
      <ReviewedChanges controls={controls} />
      {task.status === 'waiting_for_input' && !isCommandLineAgent(task) && (
        <TaskReply task={task} controls={controls} />
      )}
      {endText && <TaskResult text={endText} root={root} onOpenFile={controls.openFile} />}
      <BackgroundTaskPlan task={task} />
      <BackgroundTaskSteps task={task} tasks={tasks} compact={isOver} />
      <BackgroundSearch task={task} />
      {isOver && <TaskEvidence task={task} />}
      {isCommandLineAgent(task) ? (
        <AgentTerminal task={task} />
      ) : (
        <TaskResources task={task} controls={controls} />
      )}
      <TaskPicture controls={controls} />
      {isWorkerTask(task) && !isOver && task.status !== 'waiting_for_input' && (
        <TaskReply task={task} controls={controls} />
      )}
      <Disclosure summary="About this task">
        <div className={styles.about}>
          {task.goal && <p>You asked: {backgroundTaskRequest(task)}</p>}
          {notes.map((line) => (
            <p key={line}>{line}</p>
          ))}
        </div>
      </Disclosure>
    </>
  )
}

/**
 * The task and the full list come from the card's own props, while `controls` must be the one
 * object that the card created; a second one would have its own draft and busy state.
 */
interface CardParts {
  task: BackgroundTask
  tasks: readonly BackgroundTask[]
  controls: AgentControls
}

interface BackgroundTaskCardProps {
  task: BackgroundTask
  tasks?: readonly BackgroundTask[]
}

export function BackgroundTaskCard({ task, tasks = [] }: BackgroundTaskCardProps) {
  const controls = useTaskControls(task)
  // `next` is drawn only for a finished task, even if the facts hold one earlier.
  const { provider, budget, next } = backgroundTaskCardFacts(task)
  // The tone and the label are both worked out from the task together with the full list, so a
  // caller that leaves out `tasks` has them judged against an empty one. For a web task the
  // project name is left out of the line below the title.
  return (
    <article className={styles.card} aria-label={backgroundTaskTitle(task)}>
      <header>
        <h2>{backgroundTaskHeadline(task)}</h2>
        <Pill tone={PILL_TONES[backgroundTaskTone(task, tasks)]}>{backgroundTaskLabel(task, tasks)}</Pill>
      </header>
      <small className={text.oneLine}>
        {joined(provider, task.surface !== 'web' && task.projectName, budget)}
      </small>
      <Details task={task} tasks={tasks} controls={controls} />
      {isFinished(task) && next && <p className={text.note}>{next}</p>}
      <BackgroundAgentControls task={task} controls={controls}>
        <StopOrClear task={task} />
      </BackgroundAgentControls>
    </article>
  )
}
