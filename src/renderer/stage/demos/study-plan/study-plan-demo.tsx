/*
 * Plays the study plan demo from the invitation to ask until the next scene. One script sets the
 * state in order: it waits for the ask, acts on the due items, writes the plan in steps and then
 * leaves time for a tick. The tasks become buttons only once isDone is set. The first tick settles
 * a promise that the script waits for, which is how a click reaches the script.
 */
import { useState } from 'react'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { DemoWindow } from '../shared/demo-window.tsx'
import { useActing } from '../shared/use-acting.tsx'
import { useInvitedAsk } from '../shared/use-invited-ask.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import { CourseSite } from './course-site.tsx'
import { NotesPage } from './notes-page.tsx'
import { STUDY_PLAN_TASKS } from './plan.ts'
import styles from './study-plan-demo.module.css'

const SCHOOL_STUDY_ASK = 'Turn this syllabus into a study plan'
/** How long the user has to tick a task. */
const TICK_MS = 5000

/** Jarn reads a syllabus and writes a plan into the user's notes. The user can tick its tasks. */
export function StudyPlanDemo() {
  const { notch, quiet, next } = useStage()
  const ask = useInvitedAsk('ss1-ask', SCHOOL_STUDY_ASK)
  const acting = useActing()
  const [isActive, setIsActive] = useState(false)
  const [written, setWritten] = useState(0)
  const [isDone, setIsDone] = useState(false)
  const [checkedTasks, setCheckedTasks] = useState<readonly string[]>([])
  // Kept in state so that all renders and the running script share one promise. Resolving it again
  // has no effect, so later ticks change the list but not the script's wait.
  const [ticked] = useState(() => Promise.withResolvers<void>())

  useScript(async (run) => {
    const { lineOver } = await ask.invite(run)
    notch('working', 'Reading the syllabus')
    setIsActive(true)
    await lineOver
    quiet()
    await run.sleep(300)
    await acting.act('ss-due', 'Find what is due', run)
    await run.sleep(1300)

    notch('working', 'Writing the plan')
    await acting.act('ss-notes', 'Write the plan', run)
    // Part 1 shows the title and the week, and each later part adds a task. Four tasks make five
    // parts of 450 ms, 2250 ms in all.
    for (let part = 1; part <= STUDY_PLAN_TASKS.length + 1; part += 1) {
      setWritten(part)
      await run.sleep(450)
    }
    notch('clear')
    acting.release()
    setIsActive(false)
    setIsDone(true)
    await run.say('ss2-done')
    // The first tick or the end of TICK_MS, whichever comes first, lets the script go on. The
    // pause after it keeps a fresh tick in view before the scene changes.
    await run.until(Promise.race([ticked.promise, run.sleep(TICK_MS)]))
    await run.sleep(1200)
    next()
  })

  function toggle(id: string): void {
    // Builds on the latest list, so quick clicks in a row are not lost. A second click on a task
    // removes its id.
    setCheckedTasks((now) => (now.includes(id) ? now.filter((each) => each !== id) : [...now, id]))
    ticked.resolve()
  }

  return (
    <>
      <DemoWindow width={1180} height={600} active={isActive} className={styles.window}>
        <header>
          <WindowControls />
        </header>
        <CourseSite />
        <NotesPage written={written} checkedTasks={checkedTasks} onToggleTask={isDone ? toggle : undefined} />
      </DemoWindow>
      {ask.view}
      {acting.view}
    </>
  )
}
