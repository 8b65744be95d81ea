/*
 * Draws a date or time input as a row of drums and keeps the two in step. The input's store owns
 * the value: a drag or a key step goes through `choose`, which composes a whole value and offers
 * it to the input, and the drums then follow whatever the store holds. Typed digits reach the
 * store through the input itself, and the drum of that field is left alone meanwhile.
 */
import { useEffect, useLayoutEffect, useReducer, useRef, useState, useSyncExternalStore } from 'react'
import { withClass } from '../../../kit/class-names.ts'
import { BareDateInput, type DateInputProps } from '../../../kit/dates/date-input.tsx'
import { dateInputPrimitive, shownFields, typingOf } from '../../../kit/dates/date-input-primitive.ts'
import { boundsOf, type FieldType } from '../../../kit/dates/fields.ts'
import type { LayoutItem } from '../../../kit/dates/locale.ts'
import { useNearest } from '../../../kit/framework/use-primitive.tsx'
import { compose, nowValue, type ReelMode } from './compose.ts'
import styles from './date-reel.module.css'
import { ReelColumn } from './reel-column.tsx'
import { specOf } from './reel-spec.ts'
import { createReels } from './reels.ts'

const YEARS_BACK = 100
const YEARS_AHEAD = 20

/** The years to choose from. The chosen one is always among them. */
function yearsOf(min: string | undefined, max: string | undefined, year: number | null): [number, number] {
  const thisYear = new Date().getFullYear()
  // Without a bound the parsed year is NaN, and the range falls back to one around this year.
  const first = Number.parseInt(min?.slice(0, 4) ?? '', 10) || thisYear - YEARS_BACK
  const last = Number.parseInt(max?.slice(0, 4) ?? '', 10) || thisYear + YEARS_AHEAD
  // In 2026 without bounds this gives 1926 to 2046, and a chosen 1899 widens it to 1899 to 2046.
  // Taking `first` into the maximum keeps the range from running backwards when `min` lies beyond
  // the default end.
  return [Math.min(first, year ?? first), Math.max(first, last, year ?? last)]
}

interface ReelRowProps {
  items: LayoutItem[]
  minuteStep: number
  intro: boolean
  required: boolean | undefined
}

function ReelRow({ items, minuteStep, intro, required }: ReelRowProps) {
  const { api, instance } = useNearest(dateInputPrimitive)!
  const { store } = instance
  const state = useSyncExternalStore(store.subscribe, store.get)
  // A refused value leaves the store as it was, which would cause no render. Counting up forces
  // one, so that the drums are sent back.
  const [, followAgain] = useReducer((count: number) => count + 1, 0)
  const row = useRef<HTMLDivElement>(null)
  const [isWaiting, setWaiting] = useState(intro)

  function choose(type: FieldType, value: number, reason: string, event?: Event) {
    // Read from the store and not from `state`, because the reels keep the `choose` of the first
    // render. With old fields, a second drag would undo the first.
    const now = store.get()
    api.setValue(compose(shownFields(now), now.format, { [type]: value }), { reason, event })
    // The page may have refused the value.
    followAgain()
  }
  const [reels] = useState(() => createReels((type, value) => choose(type, value, 'drag')))
  // Nothing may go on rolling, or report a value, after the row is gone.
  useEffect(() => reels.stop, [reels])

  const fields = shownFields(state)
  const typed = typingOf(state)?.type
  const types = items.flatMap(({ type }) => (type === 'literal' ? [] : [type]))
  // Has no dependency list on purpose: after a refused value no field has changed, yet the drums
  // must still follow. Empty fields and the one being typed are left out.
  useLayoutEffect(() =>
    reels.follow(
      types.flatMap((type) => (fields[type] === null || type === typed ? [] : [[type, fields[type]]])),
    ),
  )

  useEffect(() => {
    if (!isWaiting) return
    const observer = new IntersectionObserver(
      (entries) => {
        // Several changes can arrive in one call, and only the last tells how things stand now.
        if (!entries.at(-1)!.isIntersecting) return
        // Ends the waiting, which also disconnects the observer through the cleanup, so the intro
        // plays once.
        setWaiting(false)
        reels.playIntro()
      },
      { threshold: 0.5 },
    )
    observer.observe(row.current!)
    return () => observer.disconnect()
  }, [reels, isWaiting])

  const { format, min, max, disabled, formDisabled, readOnly } = state
  return (
    <div ref={row} className={styles.row} data-reel-intro={isWaiting ? '' : undefined}>
      {types.map((type) => {
        // A half-typed year must not stretch the range: with 18 on the way to 1899, the drum would
        // begin at the year 18.
        const [least, greatest] =
          type === 'year'
            ? yearsOf(min, max, typed === 'year' ? null : fields.year)
            : boundsOf(type, fields, format.hourCycle)
        const step = type === 'minute' ? minuteStep : 1
        return (
          <ReelColumn
            key={type}
            type={type}
            spec={specOf({ type, least, greatest, step, locale: format.locale })}
            value={fields[type]}
            isTyping={type === typed}
            isEditable={!disabled && !formDisabled && !readOnly}
            required={required}
            reels={reels}
            onStep={(value, event) => choose(type, value, 'step-key', event)}
          />
        )
      })}
    </div>
  )
}

interface GlassDateReelProps extends Omit<DateInputProps, 'granularity'> {
  mode?: ReelMode
  /** The minutes between two rows. */
  minuteStep?: number
  /** Rolls the columns into place when they first come into view. */
  intro?: boolean
}

/** A date or time on drums that are dragged, flung, tapped or typed into. It begins with the current moment. */
export function GlassDateReel({
  mode = 'datetime',
  minuteStep = 1,
  intro = true,
  required,
  className,
  ...props
}: GlassDateReelProps) {
  // Taken once, so that later renders don't move the default along with the clock. At 10:58 with a
  // step of 5, it is 11:00.
  const [now] = useState(() => nowValue(mode, minuteStep))
  // Only undefined counts as missing, so a null from the page doesn't bring in the current moment.
  const defaultValue =
    props.value === undefined && props.defaultValue === undefined ? now : props.defaultValue
  return (
    <BareDateInput
      {...props}
      kind={mode === 'time' ? 'time' : 'date'}
      granularity={mode === 'date' ? 'day' : 'minute'}
      defaultValue={defaultValue}
      className={withClass(styles.reel, className)}
    >
      {(items) => <ReelRow items={items} minuteStep={minuteStep} intro={intro} required={required} />}
    </BareDateInput>
  )
}
