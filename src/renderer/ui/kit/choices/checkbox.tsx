import { type ChangeEvent, type ComponentPropsWithRef, useLayoutEffect, useRef } from 'react'
import { classNames } from '../class-names.ts'
import { useFieldControl } from '../forms/field.tsx'
import { mergeRefs } from '../framework/props.ts'
import styles from './checkbox.module.css'

interface CheckboxProps extends Omit<ComponentPropsWithRef<'input'>, 'type'> {
  onCheckedChange?(checked: boolean, event: ChangeEvent<HTMLInputElement>): void
  /** Shows a dash: only some of what the checkbox stands for is checked. A press checks it. */
  indeterminate?: boolean
}

/** A native checkbox in the pages' look. */
export function Checkbox({
  onCheckedChange,
  onChange,
  indeterminate = false,
  className,
  name,
  disabled,
  ref,
  ...props
}: CheckboxProps) {
  const field = useFieldControl()
  const own = useRef<HTMLInputElement>(null)
  // The browser clears the mark with each press, also when the page leaves it set.
  useLayoutEffect(() => {
    own.current!.indeterminate = indeterminate
  })
  return (
    <input
      type="checkbox"
      className={classNames(styles.checkbox, className)}
      name={name ?? field?.name}
      disabled={disabled || field?.disabled}
      onChange={(event) => {
        onChange?.(event)
        onCheckedChange?.(event.target.checked, event)
      }}
      ref={mergeRefs(own, ref)}
      {...props}
    />
  )
}
