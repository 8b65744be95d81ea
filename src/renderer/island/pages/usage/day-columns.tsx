/*
 * Draws the daily buckets as stacked columns in an SVG, with a legend. The tallest day sets the
 * scale, and the kinds without any use in the period are left out of shapes, tooltips and legend
 * alike. A stack is made of overlapping shapes that all start at the base line, so the order in
 * which they are drawn decides what is seen.
 */
import { USAGE_TYPES, type UsageType } from '../../../../shared/backend/protocol/usage.ts'
import styles from './usage.module.css'
import { bucketTotal, type DayBucket } from './usage-series.ts'

const TYPE_LABELS: Record<UsageType, string> = {
  explain: 'Answers',
  enhance: 'Better prompts',
  action: 'Tasks',
  plan: 'Plans',
  prompt: 'Prompts',
}

const WIDTH = 296
const HEIGHT = 84
const RADIUS = 4

/** The outline of a column whose two top corners are round. */
export function columnPath(x: number, base: number, width: number, height: number): string {
  // An empty path draws nothing.
  if (width <= 0 || height <= 0) return ''
  // The radius shrinks for a small column, so that the two corners never overlap or reach below
  // the base: a width of 2 leaves a radius of 1.
  const r = Math.min(RADIUS, height, width / 2)
  const top = base - height
  const arc = (dy: number) => `a${r},${r} 0 0 1 ${r},${dy}`
  return `M${x},${base}L${x},${top + r}${arc(-r)}L${x + width - r},${top}${arc(r)}L${x + width},${base}Z`
}

/** One column for each day, with a colour for each kind of use. */
export function DayColumns({ buckets }: { buckets: DayBucket[] }) {
  // At least 1, so that a period without use does not divide by zero.
  const highest = Math.max(1, ...buckets.map(bucketTotal))
  const gap = buckets.length > 14 ? 3 : 6
  // The last column needs no gap after it, hence the added gap. With 14 days a step is 302 / 14,
  // about 21.6, and the last column ends exactly at 296.
  const step = (WIDTH + gap) / buckets.length
  const used = USAGE_TYPES.filter((type) => buckets.some((bucket) => bucket[type] > 0))

  /** Each kind's shape reaches down to the base line, and covers the lower part of the one before it. */
  const shapesOf = (bucket: DayBucket, x: number) =>
    used
      .map((type, index) => {
        // The height counts this kind and those before it. With 2 and 3 asks and a highest day of
        // 10, the shapes are 16.8 and 42 high. The list is reversed afterwards, so the taller one
        // is painted first and shows only above the shorter one.
        const upTo = used.slice(0, index + 1).reduce((sum, each) => sum + bucket[each], 0)
        const height = bucket[type] > 0 ? (upTo / highest) * HEIGHT : 0
        return <path key={type} data-type={type} d={columnPath(x, HEIGHT, step - gap, height)} />
      })
      .reverse()

  return (
    <div className={styles.columns}>
      <svg
        viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
        role="img"
        aria-label={`Use by day, last ${buckets.length} days`}
      >
        {buckets.map((bucket, index) => (
          <g key={bucket.label}>
            <title>
              {[bucket.label, ...used.map((type) => `${TYPE_LABELS[type]}: ${bucket[type]}`)].join('\n')}
            </title>
            <rect x={index * step} width={step - gap} height={HEIGHT} rx={RADIUS} />
            {shapesOf(bucket, index * step)}
          </g>
        ))}
      </svg>
      <p className={styles.ends} aria-hidden="true">
        <span>{buckets[0]?.label}</span>
        <span>Today</span>
      </p>
      <ul className={styles.legend} aria-label="Colours">
        {used.map((type) => (
          <li key={type}>
            <i data-type={type} />
            {TYPE_LABELS[type]}
          </li>
        ))}
      </ul>
    </div>
  )
}
