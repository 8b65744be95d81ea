/*
 * Draws a notes page that fills up while a plan is written into it. The number in written drives
 * it: 0 shows an untitled page, 1 adds the title and the week, and each further step adds one
 * task, so 3 shows two tasks. The page keeps no state of its own. Ticks come in as a list of ids
 * and go out through onToggleTask.
 */
import { Calendar, Check, FileText } from 'lucide-react'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import styles from './notes-page.module.css'
import { STUDY_PLAN_TASKS, STUDY_WEEK_DAYS, type StudyTask } from './plan.ts'

const KIND_LABELS = { prep: 'Prep', midterm: 'Midterm', lab: 'Lab due', none: '' }

interface NotesPageProps {
  /** How much of the plan is written: its week, and then task by task. */
  written: number
  /**
   * Ids of STUDY_PLAN_TASKS. Their order does not matter, because a row only asks whether its id
   * is included.
   */
  checkedTasks: readonly string[]
  /** Makes the tasks buttons. */
  onToggleTask?(id: string): void
}

interface TaskRowProps extends Pick<NotesPageProps, 'onToggleTask'> {
  task: StudyTask
  anchor: string
  isChecked: boolean
}

function TaskRow({ task, anchor, isChecked, onToggleTask }: TaskRowProps) {
  // Both kinds of row share these props, so the anchor, the look and the text stay the same when a
  // row turns into a button.
  const row = {
    className: styles.task,
    'data-anchor': anchor,
    'data-checked': isChecked || undefined,
    children: (
      <>
        <i>{isChecked && <Check size={10} strokeWidth={4} />}</i>
        <span>
          <strong>{task.title}</strong>
          {task.day} · {task.due}
        </span>
        <b data-tone={task.tagTone}>{task.tag}</b>
      </>
    ),
  }
  // Without a handler there is nothing to press, so the row is a plain div and takes no keyboard
  // focus.
  return onToggleTask ? (
    <BareButton aria-pressed={isChecked} onClick={() => onToggleTask(task.id)} {...row} />
  ) : (
    <div {...row} />
  )
}

/** A page of the user's notes, on which the study plan appears. */
export const NotesPage = ({ written, checkedTasks, onToggleTask }: NotesPageProps) => (
  <section className={styles.page}>
    <header>
      <FileText size={14} />
      Notes / BIO 210
    </header>
    <div data-anchor="ss-notes">
      <h2 data-empty={written === 0 || undefined}>{written > 0 ? 'Study plan' : 'Untitled'}</h2>
      {written > 0 && (
        <>
          <h3>
            <Calendar size={14} />
            Midterm week
          </h3>
          <ol className={styles.week}>
            {STUDY_WEEK_DAYS.map(({ dow, num, kind }) => (
              <li key={num} data-kind={kind}>
                {dow}
                <strong>{num}</strong>
                <small>{KIND_LABELS[kind]}</small>
              </li>
            ))}
          </ol>
          {STUDY_PLAN_TASKS.slice(0, written - 1).map((task, i) => (
            <TaskRow
              key={task.id}
              task={task}
              anchor={`ss-check-${i + 1}`}
              isChecked={checkedTasks.includes(task.id)}
              onToggleTask={onToggleTask}
            />
          ))}
        </>
      )}
    </div>
  </section>
)
