import { boundsOf, clampDay, type DateFields, type FieldType } from './fields.ts'
import { dayPeriodsOf } from './locale.ts'

/** The digits typed so far into a field that may still get more. */
export interface TypingBuffer {
  type: FieldType
  text: string
}

/** Adds a typed digit to a field. Without a buffer in the result the field is complete. */
export function typeDigit(
  fields: DateFields,
  buffer: TypingBuffer | null,
  type: FieldType,
  digit: string,
  hourCycle: 12 | 24,
): { fields: DateFields; buffer: TypingBuffer | null } {
  const [least, greatest] = boundsOf(type, fields, hourCycle)
  const digits = type === 'year' ? 4 : 2
  let text = (buffer?.type === type ? buffer.text : '') + digit
  if (text.length > digits || Number(text) > greatest) text = digit
  const value = Number(text)
  const isDone = text.length === digits || value * 10 > greatest
  const typed = { ...fields, [type]: value >= least && value <= greatest ? value : null }
  // 29 February stays until the whole year is known.
  const keepsDay = type === 'year' && !isDone
  return { fields: keepsDay ? typed : clampDay(typed), buffer: isDone ? null : { type, text } }
}

/** Finds the half of the day by the first letter of its name in the locale or in English. */
export function periodFrom(letter: string, locale: string | undefined): 0 | 1 | undefined {
  const start = letter.toLowerCase()
  const isNamed = (name: string, english: string) =>
    name.toLowerCase().startsWith(start) || english.startsWith(start)
  const [morning, afternoon] = dayPeriodsOf(locale)
  if (isNamed(morning, 'am')) return 0
  return isNamed(afternoon, 'pm') ? 1 : undefined
}

const PAGE_STEPS: Partial<Record<FieldType, number>> = { year: 10, month: 3, day: 7, minute: 15, second: 15 }

/** The value that an empty field begins with. */
function startOf(type: FieldType, direction: number, [least, greatest]: [number, number]): number {
  const now = new Date()
  if (type === 'year') return now.getFullYear()
  if (type === 'month') return now.getMonth() + 1
  if (type === 'day') return Math.min(now.getDate(), greatest)
  return direction > 0 ? least : greatest
}

/** Moves a field by a key, around its ends. Returns nothing for a key that doesn't step. */
export function stepByKey(
  fields: DateFields,
  type: FieldType,
  key: string,
  hourCycle: 12 | 24,
): DateFields | undefined {
  const bounds = boundsOf(type, fields, hourCycle)
  const [least, greatest] = bounds
  const page = PAGE_STEPS[type] ?? 1
  const steps: Record<string, number> = { ArrowUp: 1, ArrowDown: -1, PageUp: page, PageDown: -page }
  const value = fields[type]
  let next = key === 'Home' ? least : greatest
  if (key !== 'Home' && key !== 'End') {
    const step = steps[key]
    if (step === undefined) return
    const span = greatest - least + 1
    next =
      value === null ? startOf(type, step, bounds) : least + ((((value - least + step) % span) + span) % span)
  }
  return clampDay({ ...fields, [type]: next })
}
