/*
 * Draws the finished habit app: a summary of the week, the list of habits and a tab bar. The
 * week's figures are constants, while the count for today and the rows follow `checked`. Nothing
 * here reacts to clicks; the demo's script changes the props instead.
 */
import {
  BatteryFull,
  ChartNoAxesColumnIncreasing,
  CircleCheck,
  Plus,
  Settings,
  Signal,
  Wifi,
} from 'lucide-react'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { HabitRow } from './habit-row.tsx'
import { DAY_LETTERS, HABITS } from './habits.ts'
import styles from './today-screen.module.css'

interface TodayScreenProps {
  /** The names of the habits that are done today. */
  checked: readonly string[]
  /** The habit that was just done. */
  celebrate?: string
}

/**
 * Positions in DAY_LETTERS, not weekdays: the list starts on a Friday, so 1 and 2 are Saturday and
 * Sunday. They must move if the letters change.
 */
const WEEKEND = [1, 2]
/**
 * 7 − 2 = 5, shown both in the ring and in the text beside it. Checking a habit does not alter it.
 */
const DAYS_DONE = DAY_LETTERS.length - WEEKEND.length
const RING_RADIUS = 21

/**
 * `pathLength` makes the circle `total` units long, so the dash can be given in days: "5 7" draws
 * five sevenths, and the gap of 7 covers the rest. A circle's stroke starts at the right, so the
 * turn by -90 degrees moves the start to the top.
 */
const WeekRing = ({ done, total }: { done: number; total: number }) => (
  <svg width="52" height="52" viewBox="0 0 52 52" role="img" aria-label={`${done} of ${total} days`}>
    <circle cx="26" cy="26" r={RING_RADIUS} />
    <circle
      cx="26"
      cy="26"
      r={RING_RADIUS}
      pathLength={total}
      strokeDasharray={`${done} ${total}`}
      transform="rotate(-90 26 26)"
    />
    <text x="26" y="30.500">
      {done}/{total}
    </text>
  </svg>
)

/**
 * Shown only off Windows, where the app sits in a phone rather than in a browser. The clock
 * matches the fixed time on the lock screen.
 */
const StatusBar = () => (
  <div className={styles.status}>
    9:41
    <span aria-hidden="true">
      <Signal size={13} />
      <Wifi size={13} />
      <BatteryFull size={16} />
    </span>
  </div>
)

/** The app that the coding agent has built: the habits of today. */
export const TodayScreen = ({ checked, celebrate }: TodayScreenProps) => (
  <div className={styles.screen}>
    {!IS_WIN && <StatusBar />}
    <header>
      <div>
        Thursday, Oct 8<h2>Streaks</h2>
      </div>
      <b role="img" aria-label="Add habit">
        <Plus size={18} />
      </b>
    </header>
    <section className={styles.week}>
      <WeekRing done={DAYS_DONE} total={DAY_LETTERS.length} />
      <div>
        Last 7 days
        <strong>{`${DAYS_DONE} of ${DAY_LETTERS.length} days`}</strong>
        {`Today: ${HABITS.filter(({ name }) => checked.includes(name)).length} of ${HABITS.length} done`}
      </div>
      <ol>
        {DAY_LETTERS.map((letter, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a day is identified by its position
          <li key={i} data-on={!WEEKEND.includes(i) || undefined}>
            {letter}
          </li>
        ))}
      </ol>
    </section>
    <h3>Habits</h3>
    <ul>
      {HABITS.map((habit) => (
        <HabitRow
          key={habit.name}
          habit={habit}
          isChecked={checked.includes(habit.name)}
          celebrates={habit.name === celebrate}
        />
      ))}
    </ul>
    <footer aria-hidden="true">
      <span data-selected="">
        <CircleCheck size={19} />
        Today
      </span>
      <span>
        <ChartNoAxesColumnIncreasing size={19} />
        Stats
      </span>
      <span>
        <Settings size={19} />
        Settings
      </span>
    </footer>
  </div>
)
