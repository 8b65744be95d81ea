import { useEffect, useState } from 'react'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { DemoWindow } from '../shared/demo-window.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import styles from './agent-terminal.module.css'

const SPINNER = ['◐', '◓', '◑', '◒']
const SPINNER_FRAME_MS = 120

interface AgentTerminalProps {
  /** What is typed after the prompt. */
  typed: string
  /** The task that the agent was given. */
  task: string
  /** What the agent has done. */
  log: readonly string[]
  /** What the agent is doing. */
  status: string
  active?: boolean
  offset: number
}

function Spinner() {
  const [frame, setFrame] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setFrame((now) => (now + 1) % SPINNER.length), SPINNER_FRAME_MS)
    return () => clearInterval(timer)
  }, [])
  return <b className={styles.spinner}>{SPINNER[frame]} </b>
}

/** The drawn terminal in which a coding agent works on the app. */
export const AgentTerminal = ({ typed, task, log, status, active, offset }: AgentTerminalProps) => (
  <DemoWindow width={680} height={650} offset={offset} active={active} className={styles.terminal}>
    <header>
      <WindowControls />
      <span>{IS_WIN ? 'Streaks · claude' : 'Streaks · claude · 110×36'}</span>
    </header>
    <div className={styles.body}>
      <p className={styles.greeting}>Ready in ~/Streaks. What should we build?</p>
      {task && <p className={styles.task}>&gt; {task}</p>}
      {log.map((entry) => (
        <p key={entry} className={styles.entry}>
          <b>•</b> {entry}
        </p>
      ))}
      {status && (
        <p>
          <Spinner />
          {status}
        </p>
      )}
    </div>
    <p className={styles.prompt} data-anchor="agent-prompt">
      &gt; {typed}
      <i />
    </p>
  </DemoWindow>
)
