import { X } from 'lucide-react'
import {
  type ComponentPropsWithRef,
  createContext,
  type PointerEvent,
  use,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { classNames, withClass } from '../class-names.ts'
import { type ButtonProps, IconButton } from '../controls/button.tsx'
import { mergeRefs, type PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { usePrimitive } from '../framework/use-primitive.tsx'
import { sameValue } from '../kernel/equality.ts'
import { splitProps, type ValuesOf } from '../kernel/kinds.ts'
import { useFieldControl } from './field.tsx'
import { EMPTY_GROUP, fieldIn, followField, type GroupState } from './group-field.ts'
import styles from './input.module.css'
import { inputPrimitive, textFieldOf } from './input-primitive.ts'
import { typeValue } from './watch-value.ts'

interface InputGroupScope extends GroupState {
  clear(event: Event): void
}

const GroupContext = createContext<InputGroupScope | undefined>(undefined)

export type InputProps = ValuesOf<typeof inputPrimitive.options> &
  Omit<PartProps<typeof inputPrimitive.slots.root, 'input'>, 'value' | 'defaultValue'>

/** A text field without a look, for controls that bring their own. `render={<textarea />}` gives it several lines. */
export function BareInput({ className, disabled: ownDisabled, ...props }: InputProps) {
  const { named: options, rest } = splitProps(inputPrimitive.options, props)
  const handle = usePrimitive(inputPrimitive, options)
  const field = useFieldControl()
  const disabled = ownDisabled || field?.disabled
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

/** Puts icons and a clear button into the box of one text field. A press on the box focuses the field. */
export function InputGroup({ className, ref, ...props }: ComponentPropsWithRef<'div'>) {
  const group = useRef<HTMLDivElement>(null)
  const [state, setState] = useState(EMPTY_GROUP)
  useLayoutEffect(
    () =>
      followField(group.current!, (next) => setState((before) => (sameValue(before, next) ? before : next))),
    [],
  )
  const field = () => fieldIn(group.current!)

  function clear(event: Event) {
    const el = field()
    if (!el || state.disabled || state.readOnly) return
    const own = textFieldOf(el)
    if (own) own.clear({ reason: 'clear-press', event })
    else typeValue(el, '')
    el.focus()
  }
  const focusField = (event: PointerEvent<HTMLDivElement>) => {
    const control = (event.target as Element).closest(INTERACTIVE)
    // What lies around the group may take the focus too, such as a dialog.
    if (control && group.current!.contains(control)) return
    // The press would take the focus away again.
    event.preventDefault()
    field()?.focus()
  }
  const flag = (isSet: boolean) => (isSet ? '' : undefined)
  return (
    <GroupContext value={{ ...state, clear }}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the field itself */}
      <div
        data-slot="input-group"
        data-filled={flag(state.filled)}
        data-disabled={flag(state.disabled)}
        data-readonly={flag(state.readOnly)}
        className={classNames(styles.box, styles.group, className)}
        onMouseDown={focusField}
        ref={mergeRefs(group, ref)}
        {...props}
      />
    </GroupContext>
  )
}

/** Empties the text field of its group. Shown only while there is something to clear. */
export function InputClear(props: Partial<ButtonProps>) {
  const group = use(GroupContext)
  if (!group?.filled || group.disabled || group.readOnly) return null
  return (
    <IconButton
      small
      label="Clear"
      data-slot="input-clear"
      onClick={({ nativeEvent }) => group.clear(nativeEvent)}
      {...props}
    >
      <X size={14} aria-hidden="true" />
    </IconButton>
  )
}
