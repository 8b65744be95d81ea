import { withClass } from '../class-names.ts'
import bare from '../controls/button.module.css'
import { useFieldControl } from '../forms/field.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import { segmentedControlPrimitive } from './segmented-control-primitive.ts'

const { options, slots } = segmentedControlPrimitive

type SegmentedControlProps = ValuesOf<typeof options> & PartProps<typeof slots.root, 'div'>

/** A row or a column of segments, of which one can be chosen. It has no look. */
export function SegmentedControl(props: SegmentedControlProps) {
  const { named, rest } = splitProps(options, props)
  const field = useFieldControl()
  const handle = usePrimitive(segmentedControlPrimitive, {
    ...named,
    orientation: named.orientation ?? 'horizontal',
    disabled: named.disabled || field?.disabled,
    name: named.name ?? field?.name,
  })
  return <HandleScope handle={handle}>{usePart(handle, 'root', rest)}</HandleScope>
}

export function SegmentedControlItem({
  className,
  ...props
}: PartProps<typeof slots.item, 'button'> & { value: string }) {
  const { value, disabled } = props
  const item = usePart(
    segmentedControlPrimitive,
    'item',
    { ...props, className: withClass(bare.bare, className) },
    'button',
  )
  const input = usePart(segmentedControlPrimitive, 'input', { value, disabled }, 'input')
  return (
    <>
      {item}
      {input}
    </>
  )
}

/** An element that can lie under the chosen segment: it gets the segment's box, and the direction of the last change. */
export const SegmentedControlIndicator = (props: PartProps<typeof slots.indicator, 'span'>) =>
  usePart(segmentedControlPrimitive, 'indicator', props, 'span')
