/*
 * Draws one row of the habit list: icon, name, streak with a flame, seven dots for the days, and
 * the check mark. The row keeps no state. Streak and days are worked out from the habit and
 * today's check on each render, and changed React keys restart the entrance animations.
 */
import { BookOpen, Check, Droplet, Dumbbell, MoonStar } from 'lucide-react'
import styles from './habit-row.module.css'
import { daysDone, type Habit, streakOf } from './habits.ts'

interface HabitRowProps {
  habit: Habit
  isChecked: boolean
  /**
   * Set for the habit that was just done. It adds the confetti and an attribute for the styles; a
   * plain checked row has neither.
   */
  celebrates: boolean
}

/**
 * Accepts just `size`, the one prop that the row passes to its icon, so it can stand beside the
 * lucide icons. Its colour comes from the surrounding text.
 */
const RunningFigure = ({ size }: { size: number }) => (
  <svg
    width={size}
    height={size}
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    strokeWidth="2"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
  >
    <circle cx="15.500" cy="4" r="2" />
    <path d="M5 10.500 8.500 7h5l-3 6 4.500 3v5.500M9 14.500 7 18H3M12.500 10.500l2.500 2h4" />
  </svg>
)

/**
 * Needs a key for each icon name that `Habit` allows, or the lookup in the row no longer
 * type-checks.
 */
const ICONS = { water: Droplet, book: BookOpen, run: RunningFigure, moon: MoonStar, dumbbell: Dumbbell }

/**
 * `dx` and `dy` are offsets in pixels, `rot` is in degrees and `delay` in milliseconds. The
 * offsets together form the React key, so no two pieces may share the same pair.
 */
const CONFETTI = [
  { dx: -34, dy: -26, rot: -140, color: '#f5a524', delay: 0 },
  { dx: -20, dy: -40, rot: 90, color: '#2f8fd8', delay: 40 },
  { dx: -2, dy: -46, rot: 200, color: '#e0528a', delay: 20 },
  { dx: 16, dy: -38, rot: -80, color: '#2fae62', delay: 60 },
  { dx: 18, dy: -16, rot: 160, color: '#8a5fd0', delay: 10 },
  { dx: -40, dy: -2, rot: 120, color: '#2fae62', delay: 70 },
  { dx: -26, dy: 18, rot: -200, color: '#e0528a', delay: 30 },
  { dx: 10, dy: 20, rot: 80, color: '#f5a524', delay: 50 },
]

/**
 * Hidden from screen readers, as it is pure decoration. The pieces differ in their inline styles;
 * the movement itself is left to the stylesheet.
 */
const Confetti = () => (
  <span className={styles.confetti} data-confetti="" aria-hidden="true">
    {CONFETTI.map(({ dx, dy, rot, color, delay }) => (
      <i
        key={`${dx} ${dy}`}
        style={{
          background: color,
          translate: `${dx}px ${dy}px`,
          rotate: `${rot}deg`,
          animationDelay: `${delay}ms`,
        }}
      />
    ))}
  </span>
)

/**
 * Grey when unlit, which is the case for a streak of 0, such as Run before it is checked.
 */
const Flame = ({ lit }: { lit: boolean }) => (
  <svg width="11" height="14" viewBox="0 0 11 14" aria-hidden="true">
    <path
      fill={lit ? '#f0742a' : '#c3c6cc'}
      d="M5.800 0c.4 2.400 4.700 4.300 4.700 8.600A5.100 5.100 0 0 1 5.500 14a5.100 5.100 0 0 1-5-5.400c0-2 1-3.300 2-4.400.3 1 .9 1.600 1.500 1.700C4.300 3.900 4.400 1.700 5.800 0Z"
    />
    <path
      fill={lit ? '#ffd257' : '#e3e5e8'}
      d="M5.500 7.500c.9 1.100 2.200 2 2.200 3.600A2.200 2.200 0 0 1 5.500 13a2.200 2.200 0 0 1-2.200-1.900c0-1.600 1.300-2.500 2.200-3.600Z"
    />
  </svg>
)

/** A habit with its last seven days, its streak and today's check. */
export function HabitRow({ habit, isChecked, celebrates }: HabitRowProps) {
  // Includes today: Read has a base of 4 and goes from 4 to 5 when checked. The key of the streak
  // then changes from "4 false" to "5 true", so React mounts the span anew.
  const streak = streakOf(habit, isChecked)
  const Icon = ICONS[habit.icon]
  return (
    <li
      className={styles.row}
      data-anchor={`sim-habit-${habit.name}`}
      data-celebrates={celebrates || undefined}
    >
      <b style={{ background: habit.tint }}>
        <Icon size={17} />
      </b>
      <div>
        <strong>{habit.name}</strong>
        {habit.detail}
      </div>
      <div className={styles.progress}>
        {/* The key plays the entrance of a new streak. */}
        <span key={`${streak} ${celebrates}`}>
          <Flame lit={streak > 0} />
          {streak}
        </span>
        <ol>
          {daysDone(habit, isChecked).map((isDone, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a day is identified by its position
            <li key={i} data-done={isDone || undefined} />
          ))}
        </ol>
      </div>
      <i className={styles.check} data-on={isChecked || undefined}>
        <Check size={16} strokeWidth={3} />
        {celebrates && <Confetti key={streak} />}
      </i>
    </li>
  )
}
