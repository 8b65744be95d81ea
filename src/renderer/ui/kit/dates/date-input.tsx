/*
 * Renders the primitive's date and time inputs with React. `BareDateInput` creates the handle,
 * shares it with the segments through `HandleScope`, and leaves the drawing of the layout's items
 * to its `children` function. `SegmentedInput` supplies that function together with the styles,
 * and the two exported inputs differ only in the kind they pass to it.
 */
import type { ReactNode } from 'react'
import { classNames, withClass } from '../class-names.ts'
import { useFieldControl } from '../forms/field.tsx'
import inputStyles from '../forms/input.module.css'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import styles from './date-input.module.css'
import { dateInputPrimitive } from './date-input-primitive.ts'
import type { FieldType } from './fields.ts'
import type { LayoutItem } from './locale.ts'

type Slots = typeof dateInputPrimitive.slots

interface SegmentProps {
  type: FieldType
  className?: string | undefined
  required?: boolean | undefined
  form?: string | undefined
}

/** The input of one field. */
export const BareSegment = (props: SegmentProps) => usePart(dateInputPrimitive, 'segment', props, 'input')

interface FormProps {
  name?: string
  form?: string
  required?: boolean
}

/**
 * The kind is left out because each exported input sets its own. The `div` gives up `children`,
 * which are drawn from the layout, and its own `defaultValue`, which would clash with the option
 * of that name.
 */
export type DateInputProps = Omit<ValuesOf<typeof dateInputPrimitive.options>, 'kind'> &
  FormProps &
  Omit<PartProps<Slots['root'], 'div'>, 'children' | 'defaultValue'>

interface BareDateInputProps extends DateInputProps {
  kind: 'date' | 'time'
  /** Renders the fields, each with a `BareSegment`. */
  children(items: LayoutItem[]): ReactNode
}

/** A date or time input without a look. */
export function BareDateInput({ name, form, disabled, children, ...props }: BareDateInputProps) {
  // The primitive's options go to the handle, and what remains goes to the root element.
  const { named, rest } = splitProps(dateInputPrimitive.options, props)
  const field = useFieldControl()
  // A disabled field wins even over `disabled={false}`, because either of them is enough.
  const handle = usePrimitive(dateInputPrimitive, { ...named, disabled: disabled || field?.disabled })
  // Called with the root's state, so the segments follow a change of locale, granularity or hour
  // cycle.
  const fields = ({ items }: { items: LayoutItem[] }) => children(items)
  const root = usePart(handle, 'root', { ...rest, children: fields })
  return (
    <HandleScope handle={handle}>
      {root}
      {usePart(handle, 'input', { name: name ?? field?.name, form }, 'input')}
    </HandleScope>
  )
}

/**
 * `required` goes to the segments and not to the hidden input, which browsers leave out of
 * validation. A literal takes its key from the item before it, so the layout must not begin with
 * one.
 */
const SegmentedInput = ({
  required,
  className,
  ...props
}: DateInputProps & Pick<BareDateInputProps, 'kind'>) => (
  <BareDateInput {...props} className={withClass(classNames(inputStyles.box, styles.input), className)}>
    {(items) =>
      items.map(({ type, text }, i) =>
        type === 'literal' ? (
          <span key={`after ${items[i - 1]!.type}`} aria-hidden="true">
            {text}
          </span>
        ) : (
          <BareSegment
            key={type}
            type={type}
            required={required}
            form={props.form}
            className={styles.segment}
          />
        ),
      )
    }
  </BareDateInput>
)

/** A date that is typed, stepped or pasted, in the order of the user's language. Its value is ISO text. */
export const DateInput = (props: DateInputProps) => <SegmentedInput kind="date" {...props} />

/** A time of day. Its value is ISO text, such as "09:30". */
export const TimeInput = (props: DateInputProps) => <SegmentedInput kind="time" {...props} />
