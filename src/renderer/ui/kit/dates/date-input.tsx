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

const Segment = (props: { type: FieldType; required: boolean | undefined; form: string | undefined }) =>
  usePart(dateInputPrimitive, 'segment', { ...props, className: styles.segment }, 'input')

interface FormProps {
  name?: string
  form?: string
  required?: boolean
}

type DateInputProps = Omit<ValuesOf<typeof dateInputPrimitive.options>, 'kind'> &
  FormProps &
  Omit<PartProps<Slots['root'], 'div'>, 'children' | 'defaultValue'>

function SegmentedInput({
  name,
  form,
  required,
  disabled,
  className,
  ...props
}: DateInputProps & { kind: 'date' | 'time' }) {
  const { named, rest } = splitProps(dateInputPrimitive.options, props)
  const field = useFieldControl()
  const handle = usePrimitive(dateInputPrimitive, { ...named, disabled: disabled || field?.disabled })
  const segments = ({ items }: { items: LayoutItem[] }) =>
    items.map(({ type, text }, i) =>
      type === 'literal' ? (
        <span key={`after ${items[i - 1]!.type}`} aria-hidden="true">
          {text}
        </span>
      ) : (
        <Segment key={type} type={type} required={required} form={form} />
      ),
    )
  const own = classNames(inputStyles.box, styles.input)
  const root = usePart(handle, 'root', { ...rest, className: withClass(own, className), children: segments })
  return (
    <HandleScope handle={handle}>
      {root}
      {usePart(handle, 'input', { name: name ?? field?.name, form }, 'input')}
    </HandleScope>
  )
}

/** A date that is typed, stepped or pasted, in the order of the user's language. Its value is ISO text. */
export const DateInput = (props: DateInputProps) => <SegmentedInput kind="date" {...props} />

/** A time of day. Its value is ISO text, such as "09:30". */
export const TimeInput = (props: DateInputProps) => <SegmentedInput kind="time" {...props} />
