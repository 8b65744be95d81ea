/*
 * Plays the scene in which Jarn briefs a coding agent, watches it work and tries out the finished
 * app. One script runs from top to bottom and drives the two drawn windows through React state:
 * the terminal shows the typed task and the log, the phone its screen and the checked habits.
 * Spoken lines are often started first and awaited later, so that speech and action overlap. The
 * script ends by calling `next`.
 */
import { useState } from 'react'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { typeText, useActing } from '../shared/use-acting.tsx'
import { useInvitedAsk } from '../shared/use-invited-ask.tsx'
import { AgentTerminal } from './agent-terminal.tsx'
import { DEFAULT_CHECKED } from './habits.ts'
import { SimulatorMock } from './simulator-mock.tsx'

const APP_ASK = 'Build me an app that tracks my habits'
const AGENT_TASK =
  'Build a habit tracker called Streaks. List the habits of today with a check box, the streak of each one, and my last seven days.'

const PHONE = IS_WIN ? 'the browser' : 'the simulator'
/**
 * Each status shows for 1100 ms, then its `done` text joins the log, about 4.4 seconds in all. The
 * terminal uses log texts as React keys, so they must differ.
 */
const WORK = [
  { status: 'Planning the screens…', done: 'Planned three screens: Today, Stats, Settings' },
  { status: 'Writing the Today screen…', done: 'Wrote the Today screen (148 lines)' },
  { status: 'Counting streaks…', done: 'Wrote the streak counter (62 lines)' },
  { status: 'Running the tests…', done: 'All 12 tests pass' },
]
/**
 * Must be the name of an entry in HABITS, since the row's anchor is built from it, and must not be
 * in DEFAULT_CHECKED, or the row would celebrate as soon as the app appears.
 */
const NEW_HABIT = 'Read'

/** Jarn lets a coding agent build an app, and tries it out. */
export function AppDemo() {
  const { notch, next } = useStage()
  const ask = useInvitedAsk('d2-ask', APP_ASK)
  const acting = useActing()
  const [typed, setTyped] = useState('')
  const [task, setTask] = useState('')
  const [log, setLog] = useState<readonly string[]>([])
  const [status, setStatus] = useState('')
  const [phone, setPhone] = useState<'off' | 'booting' | 'app'>('off')
  const [checked, setChecked] = useState(DEFAULT_CHECKED)
  const [activeWindow, setActiveWindow] = useState<'terminal' | 'phone'>()

  // Appends through an updater because the running script keeps the `log` of the render it was
  // created in; adding to that would lose earlier entries.
  const report = (entry: string) => setLog((now) => [...now, entry])

  useScript(async (run) => {
    const { lineOver } = await ask.invite(run)
    notch('working', 'Briefing the coding agent')
    setActiveWindow('terminal')
    // The notch and the terminal already change while the invitation's line may still be playing;
    // the next line waits for it.
    await lineOver
    await run.sleep(300)

    const briefing = run.say('d2-build')
    // Keeps the label off the caption.
    await acting.act('agent-prompt', 'Brief the coding agent', run, { x: 0, y: -26 })
    await typeText(AGENT_TASK, 70, setTyped, run)
    await briefing
    acting.clear()
    // The text moves from the prompt to the task line above it, as if it had been sent.
    setTyped('')
    setTask(AGENT_TASK)

    notch('working', 'Building your app')
    const writing = run.say('d2-write')
    for (const { status, done } of WORK) {
      setStatus(status)
      await run.sleep(1100)
      report(done)
    }
    setStatus(`Starting ${PHONE}…`)
    setPhone('booting')
    await run.sleep(1700)
    // The work and the boot run on timers while the line is spoken. Waiting here keeps the app
    // from appearing before the line is over, however long the speech takes.
    await writing
    setStatus('')
    report(`Streaks runs in ${PHONE}`)
    setPhone('app')
    setActiveWindow('phone')
    await run.sleep(500)

    notch('working', 'Trying it out')
    const running = run.say('d2-runs')
    // The target row exists only once the phone shows the app, so this has to come after
    // `setPhone('app')`.
    await acting.act(`sim-habit-${NEW_HABIT}`, '', run, { x: 118, y: 0 })
    // Checking the habit also sets `celebrate` in the next render, which starts the confetti.
    setChecked([...DEFAULT_CHECKED, NEW_HABIT])
    await running
    notch('clear')
    await run.say('d2-ship')
    await run.sleep(1500)
    next()
  })

  return (
    <>
      <AgentTerminal
        typed={typed}
        task={task}
        log={log}
        status={status}
        active={activeWindow === 'terminal'}
        offset={-177}
      />
      <SimulatorMock
        state={phone}
        checked={checked}
        celebrate={checked.includes(NEW_HABIT) ? NEW_HABIT : undefined}
        active={activeWindow === 'phone'}
        offset={352}
      />
      {ask.view}
      {acting.view}
    </>
  )
}
