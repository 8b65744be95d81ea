import { type ComponentProps, type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react'
import { classNames } from '../class-names.ts'
import { createDragSession } from '../controls/drag.ts'
import { displayOptions } from './display-options.ts'
import styles from './slider.module.css'
import { boundsOf, moveThumb, normalizeValues, type SliderRange, thumbForPress } from './slider-values.ts'

interface SliderProps<Value extends number | readonly number[]>
  extends Omit<ComponentProps<'div'>, 'defaultValue' | 'onChange'> {
  /** One number, or one for each thumb. */
  value: Value
  onValueChange(value: NoInfer<Value>): void
  /** Called when the thumb is released or the key is. */
  onValueCommit?(value: Value): void
  min?: number
  max?: number
  step?: number
  /** What Page Up and an arrow with Shift add. By default ten steps. */
  largeStep?: number
  /** The least distance between two thumbs, in steps. */
  minStepsBetweenThumbs?: number
  /** What screen readers say for a value. */
  format?: Intl.NumberFormatOptions | ((value: number) => string)
  /** The accessible name of each thumb. By default that of the slider. */
  thumbLabels?: readonly string[]
  name?: string
  disabled?: boolean
}

/** The direction of a key that makes a large step. */
function largeStepOf({ key, shiftKey, currentTarget }: KeyboardEvent): number {
  if (key === 'PageUp' || (shiftKey && key === 'ArrowUp')) return 1
  if (key === 'PageDown' || (shiftKey && key === 'ArrowDown')) return -1
  if (!shiftKey || (key !== 'ArrowRight' && key !== 'ArrowLeft')) return 0
  return (key === 'ArrowRight') === (getComputedStyle(currentTarget).direction !== 'rtl') ? 1 : -1
}

/** A slider with one thumb or several. A hidden native slider for each takes the keys and speaks to screen readers. */
export function Slider<Value extends number | readonly number[]>({
  value,
  onValueChange,
  onValueCommit,
  min = 0,
  max = 100,
  step = 1,
  largeStep = 10 * step,
  minStepsBetweenThumbs = 0,
  format,
  thumbLabels,
  name,
  disabled,
  className,
  children,
  'aria-label': ariaLabel,
  ...props
}: SliderProps<Value>) {
  const range: SliderRange = { min, max, step, gap: minStepsBetweenThumbs * step }
  const values = normalizeValues(typeof value === 'number' ? [value] : (value as readonly number[]), range)
  const root = useRef<HTMLDivElement>(null)
  const drags = useRef(createDragSession())
  /** The newest values and those at the start of the gesture. A page may render later than the next move. */
  const gesture = useRef({
    values: values as readonly number[],
    start: undefined as readonly number[] | undefined,
    isKeyDown: false,
  })
  gesture.current.values = values
  const shaped = (list: readonly number[]) => (typeof value === 'number' ? list[0]! : list) as Value

  function move(index: number, to: number) {
    const before = gesture.current.values
    const next = moveThumb(before, index, to, range)
    if (next === before) return
    gesture.current.start ??= before
    gesture.current.values = next
    onValueChange(shaped(next))
  }
  function commit() {
    const { start, values: last } = gesture.current
    gesture.current.start = undefined
    gesture.current.isKeyDown = false
    if (start?.some((each, i) => each !== last[i])) onValueCommit?.(shaped(last))
  }
  useEffect(() => {
    const session = drags.current
    if (disabled) session.cancel()
    return session.cancel
  }, [disabled])
  const focusThumb = (index: number) => root.current?.querySelectorAll('input')[index]?.focus()

  function press(event: PointerEvent<HTMLDivElement>) {
    if (disabled || !drags.current.accepts(event.nativeEvent)) return
    const track = event.currentTarget
    const { left, width } = track.getBoundingClientRect()
    const isRtl = getComputedStyle(track).direction === 'rtl'
    const valueAt = (x: number) => {
      const share = (x - left) / Math.max(width, 1)
      return min + (isRtl ? 1 - share : share) * (max - min)
    }
    const pressed = valueAt(event.clientX)
    const onThumb = (event.target as Element).closest<HTMLElement>('[data-index]')?.dataset.index
    const at = onThumb === undefined ? undefined : values[Number(onThumb)]
    const isStacked = at !== undefined && values.indexOf(at) !== values.lastIndexOf(at)
    // A thumb keeps its distance from the pointer. Of several in one place, the direction of the drag chooses one.
    const offset = at === undefined ? 0 : pressed - at
    let thumb = at === undefined ? thumbForPress(values, pressed) : isStacked ? undefined : Number(onThumb)
    focusThumb(thumb ?? values.indexOf(at ?? values[0]!))
    if (at === undefined && thumb !== undefined) move(thumb, pressed)
    drags.current.start(track, event.nativeEvent, {
      onMove({ x }) {
        const to = valueAt(x) - offset
        if (thumb === undefined) {
          thumb = thumbForPress(gesture.current.values, to)
          if (thumb === undefined) return
          focusThumb(thumb)
        }
        move(thumb, to)
      },
      onEnd: commit,
    })
  }

  const say = (each: number) =>
    typeof format === 'function'
      ? format(each)
      : new Intl.NumberFormat(undefined, displayOptions(format, step)).format(each)
  const percent = (each: number) => `${((each - min) / Math.max(max - min, Number.EPSILON)) * 100}%`

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the native sliders inside take the keys
    <div
      ref={root}
      data-slot="slider"
      className={classNames(styles.slider, className)}
      data-disabled={disabled ? '' : undefined}
      onPointerDown={press}
      // The press has given the focus to a thumb, and must not take it away again.
      onMouseDown={(event) => event.preventDefault()}
      {...props}
    >
      <span
        className={styles.fill}
        style={{
          insetInlineStart: values.length > 1 ? percent(values[0]!) : 0,
          insetInlineEnd: `calc(100% - ${percent(values.at(-1)!)})`,
        }}
      />
      {values.map((each, i) => {
        const [least, greatest] = boundsOf(values, i, range)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a thumb is its place in the list
          <span key={i} className={styles.thumb} data-index={i} style={{ insetInlineStart: percent(each) }}>
            <input
              type="range"
              name={name}
              min={least}
              max={greatest}
              step={step}
              value={each}
              disabled={disabled}
              aria-label={thumbLabels?.[i] ?? ariaLabel}
              aria-valuetext={say(each)}
              onChange={({ target }) => {
                move(i, target.valueAsNumber)
                // Assistive technology changes the value without a key.
                if (!gesture.current.isKeyDown) commit()
              }}
              onKeyDown={(event) => {
                gesture.current.isKeyDown = true
                const direction = largeStepOf(event)
                if (direction === 0) return
                event.preventDefault()
                move(i, each + direction * largeStep)
              }}
              onKeyUp={commit}
              onBlur={commit}
            />
          </span>
        )
      })}
      {children}
    </div>
  )
}
