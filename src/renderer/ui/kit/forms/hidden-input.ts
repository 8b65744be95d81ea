import { on, type Release, releaseAll } from '../kernel/events.ts'
import { nameFromLabels } from './labels.ts'
import { onFormReset, watchFieldsets } from './native-forms.ts'

/** Hides an input without taking it out of reach of the browser's validation, whose message points at it. */
export const HIDDEN_INPUT_STYLE =
  'position:absolute;width:1px;height:1px;margin:0;opacity:0;pointer-events:none;clip-path:inset(50%)'

interface HiddenInputOptions {
  /** Calls the listener whenever the control may have changed. */
  subscribe(listener: () => void): Release
  /** The browser focuses an invalid input. The focus goes on to the control. */
  focus(): void
  /** Puts the control back to its default. */
  reset(): void
  disabled(isDisabled: boolean): void
}

function associate(input: HTMLInputElement, write: () => void, options: HiddenInputOptions): Release {
  write()
  return releaseAll([
    options.subscribe(write),
    on(input, 'focus', options.focus),
    watchFieldsets(input, options.disabled),
    onFormReset(
      input,
      () => input.form,
      () => {
        options.reset()
        write()
      },
    ),
  ])
}

interface CheckableOptions extends HiddenInputOptions {
  checked(): boolean
  indeterminate?(): boolean
  /** The element that people see. */
  control(): HTMLElement | undefined
  /** A click on a label of the input. */
  activate?(event: Event): void
}

/** Keeps a hidden checkbox or radio in step with the control that it stands for in its form. */
export function bindHiddenInput(input: HTMLInputElement, options: CheckableOptions): Release {
  const write = () => {
    input.checked = options.checked()
    input.indeterminate = options.indeterminate?.() ?? false
  }
  const control = options.control()
  // A button gets its labels' clicks and names from the browser.
  const isLabelable = control?.matches('button, input, select, textarea')
  return releaseAll([
    associate(input, write, options),
    control && !isLabelable ? nameFromLabels(control, input) : undefined,
    on(input, 'click', (event) => {
      if (!control || isLabelable) return
      event.preventDefault()
      options.focus()
      options.activate?.(event)
      // After a prevented click the browser puts the old checked state back.
      setTimeout(write)
    }),
  ])
}

interface ValueOptions extends HiddenInputOptions {
  value(): string
  /** Takes a value that the browser has filled in. */
  autofill?(value: string): void
}

/** Keeps the value of a hidden input in step with the control that it stands for in its form. */
export function bindValueInput(input: HTMLInputElement, options: ValueOptions): Release {
  const write = () => {
    input.value = options.value()
  }
  return releaseAll([
    associate(input, write, options),
    on(input, 'change', (event) => {
      if (!event.isTrusted || input.value === options.value()) return
      options.autofill?.(input.value)
      write()
    }),
  ])
}
