import { X } from 'lucide-react'
import {
  type ComponentProps,
  createContext,
  type PointerEvent,
  use,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { classNames, withClass } from '../class-names.ts'
import { type ButtonProps, IconButton } from '../controls/button.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { type HandleOf, usePrimitive } from '../framework/use-primitive.tsx'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import { useFieldControl } from './field.tsx'
import styles from './input.module.css'
import { inputPrimitive } from './input-primitive.ts'

type Instance = HandleOf<typeof inputPrimitive>['instance']

interface InputGroupScope {
  /** The input inside, while it may be edited. */
  editable: Instance | undefined
  setEditable(input: Instance | undefined): void
}

const GroupContext = createContext<InputGroupScope | undefined>(undefined)

export type InputProps = ValuesOf<typeof inputPrimitive.options> &
  Omit<PartProps<typeof inputPrimitive.slots.root, 'input'>, 'value' | 'defaultValue'>

/** A text field without a look, for controls that bring their own. `render={<textarea />}` gives it several lines. */
export function BareInput({ className, disabled: ownDisabled, ...props }: InputProps) {
  const { named: options, rest } = splitProps(inputPrimitive.options, props)
  const handle = usePrimitive(inputPrimitive, options)
  const setEditable = use(GroupContext)?.setEditable
  const field = useFieldControl()
  const disabled = ownDisabled || field?.disabled
  const { instance } = handle
  const isEditable = !disabled && !props.readOnly

  useLayoutEffect(() => {
    if (!setEditable || !isEditable) return
    setEditable(instance)
    return () => setEditable(undefined)
  }, [setEditable, isEditable, instance])

  return usePart(
    handle,
    'root',
    { type: 'text', ...rest, disabled, className: withClass(styles.bare, className) },
    'input',
  )
}

export function Input({ className, ...props }: InputProps) {
  const ownClass = classNames(styles.input, !use(GroupContext) && styles.box)
  return <BareInput className={withClass(ownClass, className)} {...props} />
}

const INTERACTIVE = 'button, a[href], input, textarea, select, label, [tabindex]'

/** Puts icons and a clear button into the box of one input. A press on the box focuses the input. */
export function InputGroup({ className, ...props }: ComponentProps<'div'>) {
  const [editable, setEditable] = useState<Instance>()
  const focusInput = (event: PointerEvent<HTMLDivElement>) => {
    if ((event.target as Element).closest(INTERACTIVE)) return
    // The press would take the focus away again.
    event.preventDefault()
    editable?.api.focus()
  }
  return (
    <GroupContext value={{ editable, setEditable }}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the input itself */}
      <div
        data-slot="input-group"
        className={classNames(styles.box, styles.group, className)}
        onMouseDown={focusInput}
        {...props}
      />
    </GroupContext>
  )
}

const never = () => () => {}

/** Empties the input of its group. Shown only while there is something to clear. */
export function InputClear(props: Partial<ButtonProps>) {
  const input = use(GroupContext)?.editable
  const isFilled = useSyncExternalStore(input?.store.subscribe ?? never, () => Boolean(input?.api.getValue()))
  if (!input || !isFilled) return null
  const clear = (event: React.MouseEvent) => {
    input.api.clear({ reason: 'clear-press', event: event.nativeEvent })
    input.api.focus()
  }
  return (
    <IconButton small label="Clear" data-slot="input-clear" onClick={clear} {...props}>
      <X size={14} aria-hidden="true" />
    </IconButton>
  )
}
