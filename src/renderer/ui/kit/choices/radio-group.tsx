import { withClass } from '../class-names.ts'
import bare from '../controls/button.module.css'
import { useFieldControl } from '../forms/field.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import { radioGroupPrimitive } from './radio-group-primitive.ts'

const { options, slots } = radioGroupPrimitive

export type RadioGroupProps = ValuesOf<typeof options> & PartProps<typeof slots.root, 'div'>

/** A group of `Radio` choices, of which one can be checked. It has no look. */
export function RadioGroup(props: RadioGroupProps) {
  const { named, rest } = splitProps(options, props)
  const field = useFieldControl()
  const handle = usePrimitive(radioGroupPrimitive, {
    ...named,
    disabled: named.disabled || field?.disabled,
    name: named.name ?? field?.name,
  })
  return <HandleScope handle={handle}>{usePart(handle, 'root', rest)}</HandleScope>
}

/** One choice of a `RadioGroup`. */
export function Radio({ className, ...props }: PartProps<typeof slots.item, 'button'> & { value: string }) {
  const { value, disabled } = props
  const item = usePart(
    radioGroupPrimitive,
    'item',
    { ...props, className: withClass(bare.bare, className) },
    'button',
  )
  const input = usePart(radioGroupPrimitive, 'input', { value, disabled }, 'input')
  return (
    <>
      {item}
      {input}
    </>
  )
}

/** The mark of a checked choice. It may animate in and out, with `data-starting-style` and `data-ending-style`. */
export const RadioIndicator = (props: PartProps<typeof slots.indicator, 'span'> & { value: string }) =>
  usePart(radioGroupPrimitive, 'indicator', props, 'span')
