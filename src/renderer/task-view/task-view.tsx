/*
 * Shows one task in a small window: its latest picture, its state in words, and a button for each
 * choice when it asks something. `TaskPipApp` holds the state and the picture, which the main
 * process pushes through `window.jarnPip`, and sends answers and the close request back the same
 * way. `TaskPipView` only draws what it is given, including the time before anything has arrived.
 */
import { useEffect, useState } from 'react'
import type { TaskPipFrame, TaskPipState, TaskPipTone } from '../../shared/tasks/task-view.ts'
import { XIcon } from '../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../ui/kit/controls/button.tsx'

/**
 * A tone that is added to `TaskPipTone` doesn't compile until it has a word here.
 */
const TONE_WORD: Record<TaskPipTone, string> = {
  working: 'Working',
  waiting: 'Needs you',
  done: 'Done',
  stopped: 'Stopped',
}

interface TaskPipViewProps {
  state: TaskPipState | null
  frame: TaskPipFrame | null
  onAnswer(choice: string): unknown
  onClose(): unknown
}

export function TaskPipView({ state, frame, onAnswer, onClose }: TaskPipViewProps) {
  // Until the first state arrives, the view reads as a working task named 'Jarn task' that is
  // 'Connecting'.
  const tone = state?.tone ?? 'working'
  const title = state?.title ?? 'Jarn task'
  const line = state?.line ?? 'Connecting'
  const choices = state?.ask?.choices ?? []
  return (
    <main
      className={`task-pip task-pip--${tone}${choices.length > 0 ? ' task-pip--asking' : ''}`}
      aria-label={state ? `${title}: ${TONE_WORD[tone]}` : title}
    >
      <div className="task-pip-picture">
        {frame ? (
          <img
            src={frame.dataUrl}
            alt={state ? `What ${title} looks like now` : "The task's page"}
            draggable={false}
          />
        ) : (
          <p className="task-pip-empty">
            {tone === 'working' ? 'Waiting for the first picture' : 'No picture of this task'}
          </p>
        )}
        {tone === 'done' && <span className="task-pip-badge">Done</span>}
      </div>
      <IconButton small label="Close" className="task-pip-close" onClick={onClose}>
        <XIcon />
      </IconButton>
      {choices.length > 0 && (
        <div className="task-pip-ask">
          {choices.map((choice, index) => (
            <Button
              key={choice}
              small
              tone={index === 0 ? 'ink' : 'quiet'}
              className="task-pip-choice"
              onClick={() => onAnswer(choice)}
            >
              {choice}
            </Button>
          ))}
        </div>
      )}
      <footer className="task-pip-bar">
        <i className={`task-pip-dot task-pip-dot--${tone}`} aria-hidden="true" />
        <span className="task-pip-text">
          <strong title={title}>{title}</strong>
          <span className="task-pip-line" title={line}>
            {line}
          </span>
        </span>
        <span className="task-pip-state">{TONE_WORD[tone]}</span>
      </footer>
    </main>
  )
}

/** Follows the task that the main process shows in this window. */
export function TaskPipApp() {
  const [state, setState] = useState<TaskPipState | null>(null)
  const [frame, setFrame] = useState<TaskPipFrame | null>(null)

  useEffect(() => {
    const { jarnPip } = window
    // A plain variable, because the callbacks are made once and would see `state` only as it was
    // on the first render.
    let shownTask: string | undefined
    function take(next: TaskPipState): void {
      // A picture belongs to one task, so another task starts without one. A new state of the same
      // task keeps it.
      if (shownTask !== next.taskId) setFrame(null)
      shownTask = next.taskId
      setState(next)
    }
    // Listening starts before `hello` is sent, so that no change is missed while the reply is on
    // its way.
    const stops = [jarnPip.onFrame(setFrame), jarnPip.onState(take)]
    jarnPip.hello().then(
      (hello) => {
        // A state that was pushed before the reply came is newer than the one in the reply, and
        // stays.
        if (hello.state && !shownTask) take(hello.state)
        // This has to come after `take`, which clears the picture for a task that is new here. A
        // picture that is already set wins over the one in the reply.
        if (hello.frame) setFrame((newer) => newer ?? hello.frame)
      },
      () => {},
    )
    return () => {
      for (const stop of stops) stop()
    }
  }, [])

  return (
    <TaskPipView
      state={state}
      frame={frame}
      onAnswer={(choice) => window.jarnPip.answer(choice)}
      onClose={() => window.jarnPip.close()}
    />
  )
}
