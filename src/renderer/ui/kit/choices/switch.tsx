/*
 * Renders the button and its hidden checkbox side by side from one handle, so both share their
 * state. The enclosing field fills in a missing name and can disable the switch, even against
 * `disabled={false}`.
 */
import { useFieldControl } from '../forms/field.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import { switchPrimitive } from './switch-primitive.ts'

export type BareSwitchProps = ValuesOf<typeof switchPrimitive.options> &
  PartProps<typeof switchPrimitive.slots.root, 'button'>

/** A switch without a look. In a form it is sent as a checkbox with its `name` and `value`. */
export function BareSwitch({ name, value, form, disabled, required, ...props }: BareSwitchProps) {
  const { named, rest } = splitProps(switchPrimitive.options, props)
  const field = useFieldControl()
  const handle = usePrimitive(switchPrimitive, { ...named, disabled: disabled || field?.disabled })
  const root = usePart(handle, 'root', { ...rest, required }, 'button')
  // `name`, `value` and `form` go to the checkbox alone, so the switch is sent once. `required`
  // goes to both: here it validates, on the button it is announced.
  const input = usePart(handle, 'input', { name: name ?? field?.name, value, form, required }, 'input')
  return (
    <>
      {root}
      {input}
    </>
  )
}
