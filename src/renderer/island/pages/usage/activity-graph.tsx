// biome-ignore-all lint/suspicious/noArrayIndexKey: the slots of a week keep their places
import { useMemo } from 'react'
import { type ActivityCell, type ActivityPoint, activityWeeks } from './activity-weeks.ts'
import styles from './usage.module.css'

/**
 * One entry for each row of the graph, Monday first. The blank ones keep the others level with
 * their rows.
 */
const WEEKDAYS = ['', 'Tue', '', 'Thu', '', 'Sat', '']
/**
 * The steps of the scale below the graph. They have to match the levels 0 to 4 that activityWeeks
 * gives to the cells.
 */
const LEVELS = [0, 1, 2, 3, 4]

interface ActivityGraphProps {
  points: ActivityPoint[]
  days: number
  /** The date that is marked. */
  hovered: string | undefined
  /** Receives null when the pointer leaves the graph. */
  onHover(cell: ActivityCell | null): void
}

/**
 * Draws the weeks one after the other as a flat run of slots, seven to a week. A null slot still
 * gets an element, since without it the later days would move up into the wrong weekday. Blank
 * slots don't report the pointer, so the last day stays marked until the pointer leaves the whole
 * graph.
 */
export function ActivityGraph({ points, days, hovered, onHover }: ActivityGraphProps) {
  const { weeks } = useMemo(() => activityWeeks(points, days), [points, days])
  return (
    <div className={styles.activity}>
      <div className={styles.weekdays} aria-hidden="true">
        {WEEKDAYS.map((day, index) => (
          <span key={index}>{day}</span>
        ))}
      </div>
      <div
        className={styles.weeks}
        role="img"
        aria-label={`Activity by day, last ${days} days`}
        onPointerLeave={() => onHover(null)}
      >
        {weeks
          .flat()
          .map((cell, index) =>
            cell ? (
              <i
                key={index}
                data-level={cell.level}
                data-hovered={cell.date === hovered}
                title={`${cell.label}: ${cell.value}`}
                onPointerEnter={() => onHover(cell)}
              />
            ) : (
              <i key={index} />
            ),
          )}
      </div>
      <p className={styles.scale} aria-hidden="true">
        less
        {LEVELS.map((level) => (
          <i key={level} data-level={level} />
        ))}
        more
      </p>
    </div>
  )
}
