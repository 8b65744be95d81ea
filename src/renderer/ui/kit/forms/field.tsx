import { useLayoutEffect, useRef } from 'react'
import { withClass } from '../class-names.ts'
import { Connected } from '../framework/connected.tsx'
import { mergeRefs, type PartProps } from '../framework/props.ts'
import { renderElement } from '../framework/render-element.ts'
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

type LabelProps = PartProps<Slots['label'], 'label'>

const LabelPart = (props: LabelProps) => usePart(fieldPrimitive, 'label', props, 'label')

/** A label outside a field must say itself which control it is for. */
function PlainLabel({ ref, render, ...props }: LabelProps) {
  const own = useRef<HTMLLabelElement>(null)
  useLayoutEffect(() => {
    if (!own.current?.control)
      console.error('Put the control inside it, or point its `htmlFor` at the control.', own.current)
  }, [])
  return renderElement('label', { ...props, ref: mergeRefs(own, ref) }, render)
}

export function FieldLabel({ className, ...props }: LabelProps) {
  const labelProps = { ...props, className: withClass(styles.label, className) }
  return (
    <Connected
      primitive={fieldPrimitive}
      controller={undefined}
      fallback={() => <PlainLabel {...labelProps} />}
    >
      <LabelPart {...labelProps} />
    </Connected>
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

type ErrorProps = Omit<PartProps<Slots['error'], 'div'>, 'partId'>

function ErrorPart({ children, ...props }: ErrorProps) {
  const field = useNearest(fieldPrimitive)
  const { match } = props
  useLayoutEffect(() => field?.api.addError(match), [field?.api, match])
  const message = ({ message: own }: { message: string }) => own
  return usePart(fieldPrimitive, 'error', { ...props, children: children ?? message })
}

/** Shows the browser's message, or its own children. `match` limits it to one kind of fault, such as "valueMissing". */
export function FieldError({ className, ...props }: ErrorProps) {
  const errorProps = { ...props, className: withClass(styles.error, className) }
  // Outside a field, nobody but the author knows of a fault.
  const plain = () => {
    const { match, render, ...rest } = errorProps
    return match === true ? renderElement('div', rest, render) : null
  }
  return (
    <Connected primitive={fieldPrimitive} controller={undefined} fallback={plain}>
      <ErrorPart {...errorProps} />
    </Connected>
  )
}
