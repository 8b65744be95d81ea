import { useLayoutEffect } from 'react'
import { withClass } from '../class-names.ts'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, useNearest, usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import styles from './field.module.css'
import { fieldPrimitive } from './field-primitive.ts'

type Slots = typeof fieldPrimitive.slots

/**
 * Ties one control to its label, descriptions and errors. Errors appear only once the user has tried to send the form,
 * unless the page judges the value itself with `invalid`.
 */
export function Field({
  className,
  ...props
}: ValuesOf<typeof fieldPrimitive.options> & PartProps<Slots['root'], 'div'>) {
  const { named: options, rest } = splitProps(fieldPrimitive.options, props)
  const handle = usePrimitive(fieldPrimitive, options)
  const root = usePart(handle, 'root', { ...rest, className: withClass(styles.field, className) })
  return <HandleScope handle={handle}>{root}</HandleScope>
}

/** What a control takes from the field around it, or nothing outside a field. */
export function useFieldControl(): { name: string | undefined; disabled: boolean } | undefined {
  const field = useNearest(fieldPrimitive)
  return field && { name: field.state.name, disabled: field.state.disabled }
}

export function FieldLabel({ className, ...props }: PartProps<Slots['label'], 'label'>) {
  return usePart(
    fieldPrimitive,
    'label',
    { ...props, className: withClass(styles.label, className) },
    'label',
  )
}

export function FieldDescription({
  className,
  ...props
}: Omit<PartProps<Slots['description'], 'p'>, 'partId'>) {
  return usePart(
    fieldPrimitive,
    'description',
    { ...props, className: withClass(styles.description, className) },
    'p',
  )
}

/** Shows the browser's message, or its own children. `match` limits it to one kind of fault, such as "valueMissing". */
export function FieldError({
  className,
  children,
  ...props
}: Omit<PartProps<Slots['error'], 'p'>, 'partId'>) {
  const field = useNearest(fieldPrimitive)
  const { match } = props
  useLayoutEffect(() => field?.api.addError(match), [field?.api, match])
  return usePart(
    fieldPrimitive,
    'error',
    {
      ...props,
      children: children ?? (({ message }: { message: string }) => message),
      className: withClass(styles.error, className),
    },
    'p',
  )
}
