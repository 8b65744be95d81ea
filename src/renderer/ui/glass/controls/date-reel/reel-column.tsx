import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { bindDrag } from '../../../kit/controls/drag.ts'
import { BareSegment } from '../../../kit/dates/date-input.tsx'
import type { FieldType } from '../../../kit/dates/fields.ts'
import { on, type Release } from '../../../kit/kernel/events.ts'
import { createVelocityTracker } from '../../../motion/velocity-tracker.ts'
import styles from './date-reel.module.css'
import { type ReelSpec, rowOf, valueAt } from './reel-spec.ts'
import { DATE_REEL, DRUM_ROWS, type Reels } from './reels.ts'

const TAP_PX = 4
/** A pause in turning the wheel that is longer begins a new count of its rows. */
const WHEEL_PAUSE_MS = 200

const YEAR_KEYS: Record<string, number> = {
  ArrowUp: 1,
  ArrowDown: -1,
  PageUp: 5,
  PageDown: -5,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
}
const MINUTE_KEYS: Record<string, number> = { ArrowUp: 1, ArrowDown: -1, PageUp: 3, PageDown: -3 }

/** The value that a key steps to in a column whose rows aren't those of the input itself. */
function stepValue(type: FieldType, spec: ReelSpec, value: number, key: string): number | undefined {
  const isSteppedMinute = type === 'minute' && spec.step > 1
  const rows = type === 'year' ? YEAR_KEYS[key] : isSteppedMinute ? MINUTE_KEYS[key] : undefined
  if (rows === undefined) return
  const row = rowOf(spec, value)
  const next = (rows > 0 ? Math.floor(row) : Math.ceil(row)) + rows
  return valueAt(spec, spec.cyclic ? next : Math.min(Math.max(next, 0), spec.count - 1))
}

interface ReelColumnProps {
  type: FieldType
  spec: ReelSpec
  value: number | null
  isTyping: boolean
  isEditable: boolean
  required: boolean | undefined
  reels: Reels
  onStep(value: number, event: Event): void
}

/** One drum. The field's own input lies over its middle row and takes the keys. */
export function ReelColumn({
  type,
  spec,
  value,
  isTyping,
  isEditable,
  required,
  reels,
  onStep,
}: ReelColumnProps) {
  const column = useRef<HTMLDivElement>(null)
  const drum = useRef<HTMLDivElement>(null)
  const drag = useRef<Release>(undefined)
  /** How many rows from the middle the last press was that moved nothing. */
  const tapped = useRef<number>(undefined)
  const input = () => column.current!.querySelector('input')!

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new value rolls the drum, which `follow` does
  useLayoutEffect(() => reels.attach(type, spec, value, drum.current!), [reels, type, spec])
  useEffect(() => () => drag.current?.(), [])

  useEffect(() => {
    const el = column.current!
    if (!isEditable) return
    let rows = 0
    let turnedAt = 0
    return on(
      el,
      'wheel',
      (event) => {
        event.preventDefault()
        // A drum that still rolls when its column loses the focus keeps its target.
        if (!el.contains(document.activeElement)) {
          const field = el.querySelector('input')!
          field.dataset.pressed = ''
          field.focus({ preventScroll: true })
        }
        if (event.timeStamp - turnedAt > WHEEL_PAUSE_MS) rows = 0
        turnedAt = event.timeStamp
        rows += event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY / DATE_REEL.row : event.deltaY
        const whole = Math.trunc(rows)
        rows -= whole
        if (whole) reels.turn(type, whole)
      },
      { passive: false },
    )
  }, [reels, type, isEditable])

  function press({ nativeEvent: down }: PointerEvent) {
    if (down.button !== 0 || input().disabled) return
    input().dataset.pressed = ''
    input().focus({ preventScroll: true })
    if (!isEditable) return
    drag.current?.()
    tapped.current = undefined
    const moveBy = reels.grab(type)
    const reel = column.current!.closest<HTMLElement>('[data-slot]')!
    reel.dataset.dragging = ''
    const speed = createVelocityTracker()
    speed.add(down.timeStamp, down.clientY)
    let farthest = 0
    drag.current = bindDrag(column.current!, down, {
      onMove({ y, event }) {
        farthest = Math.max(farthest, Math.abs(y - down.clientY))
        speed.add(event.timeStamp, y)
        moveBy((down.clientY - y) / DATE_REEL.row)
      },
      onEnd(event, isCanceled) {
        drag.current = undefined
        delete reel.dataset.dragging
        if (isCanceled || farthest >= TAP_PX)
          return reels.release(type, (-speed.velocity(event.timeStamp) * 1000) / DATE_REEL.row)
        const { top, height } = column.current!.getBoundingClientRect()
        const y = (down.clientY - top - height / 2) / (DATE_REEL.radius * DATE_REEL.row)
        tapped.current = Math.asin(Math.min(Math.max(y, -1), 1)) / DATE_REEL.angle
        reels.release(type, 0)
      },
    })
  }

  /** The second click of the double click that has opened the wheel never arrives here. */
  function choose() {
    if (tapped.current !== undefined) reels.choose(type, tapped.current)
    tapped.current = undefined
  }

  function keydown(event: KeyboardEvent) {
    const { key, altKey, ctrlKey, metaKey } = event
    reels.noteKey()
    reels.finish(type)
    if (key !== 'Shift') delete input().dataset.pressed
    if (!isEditable || value === null || altKey || ctrlKey || metaKey) return
    const next = stepValue(type, spec, value, key)
    if (next === undefined) return
    event.preventDefault()
    event.stopPropagation()
    onStep(next, event.nativeEvent)
  }

  const isOnRow = value !== null && Number.isInteger(rowOf(spec, value)) && !isTyping
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the input inside is the control
    // biome-ignore lint/a11y/useKeyWithClickEvents: its keys are taken by keydown
    <div
      ref={column}
      className={styles.column}
      style={{ height: 2 * DATE_REEL.radius * DATE_REEL.row, '--row': `${DATE_REEL.row}px` } as CSSProperties}
      onPointerDown={press}
      onClick={choose}
      onKeyDownCapture={keydown}
      onBlur={() => reels.finish(type)}
    >
      <div ref={drum} className={styles.drum} data-covered={isOnRow ? undefined : ''} aria-hidden="true">
        {Array.from({ length: DRUM_ROWS }, (_, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows are reused as the drum turns
          <span key={i} />
        ))}
      </div>
      <span className={styles.width} aria-hidden="true">
        {spec.longest}
      </span>
      <BareSegment type={type} required={required} className={styles.segment} />
    </div>
  )
}
