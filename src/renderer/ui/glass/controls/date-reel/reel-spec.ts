import { clamp } from '../../../../../shared/util/clamp.ts'
import type { FieldType } from '../../../kit/dates/fields.ts'
import { dateFormatter, dayPeriodsOf, remembered } from '../../../kit/dates/locale.ts'

/** What one column shows. Its rows are counted from 0. */
export interface ReelSpec {
  /** The value of the first row. */
  min: number
  count: number
  /** The difference between the values of two rows. */
  step: number
  /** The first row follows the last one. */
  cyclic: boolean
  label(value: number): string
  /** The longest label, which gives the column its width. */
  longest: string
}

interface ReelRange {
  type: FieldType
  least: number
  greatest: number
  step: number
  locale: string | undefined
}

const MONTHS = Array.from({ length: 12 }, (_, month) => Date.UTC(2001, month, 1))

function labelsOf({ type, least, locale }: ReelRange): ReelSpec['label'] {
  if (type === 'month') {
    const formatter = dateFormatter({ locale, options: { month: 'short' } })
    return (value) => formatter.format(MONTHS[value - 1])
  }
  if (type === 'dayPeriod') return (value) => dayPeriodsOf(locale)[value]!
  const isPadded = type === 'minute' || type === 'second' || (type === 'hour' && least === 0)
  return (value) => String(value).padStart(isPadded ? 2 : 1, '0')
}

/** Returns the same object for the same range, so that a column sees when its rows change. */
export const specOf = remembered((range: ReelRange): ReelSpec => {
  const { type, least, greatest, step } = range
  const label = labelsOf(range)
  const longest = (a: string, b: string) => (b.length > a.length ? b : a)
  return {
    min: least,
    count: Math.floor((greatest - least) / step) + 1,
    step,
    cyclic: type !== 'year' && type !== 'dayPeriod',
    label,
    // Only numbers have more than 12 rows, and the last of them is the longest.
    longest: Array.from({ length: 12 }, (_, i) => label(Math.max(greatest - i, least))).reduce(longest),
  }
})

const wrap = (row: number, count: number) => ((row % count) + count) % count

/** The row of a value. It lies between two rows when the step skips the value. */
export const rowOf = ({ min, step, count }: ReelSpec, value: number) =>
  clamp((value - min) / step, 0, count - 1)

export const valueAt = ({ min, step, count }: ReelSpec, row: number) => min + wrap(row, count) * step

/** The row that a column comes to rest on from a position. */
export const landingRow = ({ cyclic, count }: ReelSpec, position: number) =>
  cyclic ? Math.round(position) : clamp(Math.round(position), 0, count - 1)

/** The row of a value that is nearest to `from`. Half a turn goes forward. */
export function nearestRow(spec: ReelSpec, value: number, from: number): number {
  const row = rowOf(spec, value)
  if (!spec.cyclic) return row
  const ahead = wrap(row - from, spec.count)
  return from + (ahead > spec.count / 2 ? ahead - spec.count : ahead)
}
