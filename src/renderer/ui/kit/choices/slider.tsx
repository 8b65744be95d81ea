import type { ReactNode } from 'react'
import { withClass } from '../class-names.ts'
import { useFieldControl } from '../forms/field.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import styles from './slider.module.css'
import { type SliderChangeDetails, sliderPrimitive } from './slider-primitive.ts'
import type { SliderValue } from './slider-state.ts'

const { options, slots } = sliderPrimitive

type Slots = typeof slots
type Callbacks = 'value' | 'defaultValue' | 'onValueChange' | 'onValueCommit'

interface ValueProps<Value extends SliderValue> {
  /** One number, or one for each thumb. */
  value?: Value | undefined
  defaultValue?: Value | undefined
  onValueChange?: ((value: NoInfer<Value>, details: SliderChangeDetails) => void) | undefined
  /** Called when the thumb is released or the key is. */
  onValueCommit?:
    | ((value: NoInfer<Value>, details: Pick<SliderChangeDetails, 'reason' | 'event' | 'thumb'>) => void)
    | undefined
}

export type BareSliderProps<Value extends SliderValue> = ValueProps<Value> &
  Omit<ValuesOf<typeof options>, Callbacks> &
  Omit<PartProps<Slots['root'], 'div'>, Callbacks>

/** A slider without a look. Its children are a `SliderTrack`, a `SliderIndicator` and a `SliderThumb` for each value. */
export function BareSlider<Value extends SliderValue>(props: BareSliderProps<Value>) {
  const { named, rest } = splitProps(options, props)
  const field = useFieldControl()
  const handle = usePrimitive(sliderPrimitive, {
    ...named,
    disabled: named.disabled || field?.disabled,
    name: named.name ?? field?.name,
  })
  return <HandleScope handle={handle}>{usePart(handle, 'root', rest)}</HandleScope>
}

/** The part along which the thumbs move. */
export const SliderTrack = (props: PartProps<Slots['track'], 'span'>) =>
  usePart(sliderPrimitive, 'track', props, 'span')

/** The part from the start, or from the first thumb, to the last. */
export const SliderIndicator = (props: PartProps<Slots['indicator'], 'span'>) =>
  usePart(sliderPrimitive, 'indicator', props, 'span')

interface ThumbNames {
  id?: string | undefined
  'aria-label'?: string | undefined
  'aria-labelledby'?: string | undefined
  'aria-describedby'?: string | undefined
}

/** The hidden native slider of a thumb. */
export const ThumbInput = ({ index, ...names }: ThumbNames & { index: number }) =>
  usePart(sliderPrimitive, 'thumb-input', { ...names, index: String(index) }, 'input')

type SliderThumbProps = ThumbNames &
  Omit<PartProps<Slots['thumb'], 'span'>, 'index' | 'children'> & { index?: number; children?: ReactNode }

export function SliderThumb({
  index = 0,
  children,
  'aria-label': label,
  'aria-labelledby': labelledBy,
  'aria-describedby': describedBy,
  ...props
}: SliderThumbProps) {
  const names = { 'aria-label': label, 'aria-labelledby': labelledBy, 'aria-describedby': describedBy }
  const content = (
    <>
      {children}
      <ThumbInput index={index} {...names} />
    </>
  )
  return usePart(sliderPrimitive, 'thumb', { ...props, index: String(index), children: content }, 'span')
}

export interface SliderProps<Value extends SliderValue> extends Omit<BareSliderProps<Value>, 'children'> {
  /** The accessible name of each thumb. By default that of the slider. */
  thumbLabels?: readonly string[] | undefined
  children?:
    | ReactNode
    | ((state: { values: readonly number[]; shares: number[]; dragging: boolean }) => ReactNode)
}

/** A slider with one thumb or several, in a row or upright. */
export function Slider<Value extends SliderValue>({
  thumbLabels,
  className,
  children,
  'aria-label': label,
  'aria-labelledby': labelledBy,
  'aria-describedby': describedBy,
  ...props
}: SliderProps<Value>) {
  const names = { 'aria-label': label, 'aria-labelledby': labelledBy, 'aria-describedby': describedBy }
  const isRange = typeof (props.value ?? props.defaultValue ?? 0) !== 'number'
  return (
    <BareSlider
      {...(props as BareSliderProps<Value>)}
      {...(isRange && names)}
      className={withClass(styles.slider, className)}
    >
      {(state) => (
        <>
          <SliderTrack className={styles.track}>
            <span />
          </SliderTrack>
          <SliderIndicator className={styles.indicator}>
            <span />
          </SliderIndicator>
          {state.values.map((_, i) => (
            <SliderThumb
              // biome-ignore lint/suspicious/noArrayIndexKey: a thumb is its place in the list
              key={i}
              index={i}
              className={styles.thumb}
              {...(!isRange && names)}
              aria-label={thumbLabels?.[i] ?? label}
            />
          ))}
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </BareSlider>
  )
}
