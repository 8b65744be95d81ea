import { type ChangeDetails, type ChangeRequest, createChange } from '../kernel/change.ts'
import { type Controller, connectController, createController } from '../kernel/controller.ts'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import { value } from '../kernel/kinds.ts'
import { type Context, definePrimitive, given } from '../kernel/primitive.ts'
import { onFormReset, type TextControl } from './native-forms.ts'
import { watchValue } from './watch-value.ts'

interface InputOperations {
  getValue(): string
  /** Returns whether the page has accepted the value. */
  setValue(value: string, request?: Partial<ChangeRequest>): boolean
  clear(request?: Partial<ChangeRequest>): boolean
  focus(): void
}

export type InputController = Controller<InputOperations>

/** Makes a controller for an `Input`. */
export const createInputController = (): InputController => createController<InputOperations>()

/** The operations of each text field of the kit. */
const textFields = new WeakMap<Element, InputOperations>()

export const textFieldOf = (el: Element) => textFields.get(el)

interface InputOptions {
  value?: string | undefined
  defaultValue?: string | undefined
  controller?: InputController | undefined
}

function inputApi(context: Context<InputOptions, { value: string }>) {
  const { store, options } = context
  const change = createChange(context)
  const element = () => context.element('root') as TextControl | undefined
  const isControlled = () => options().value !== undefined

  /** Shows the stored value again. A caret at the end stays there, any other where it was before the text was added. */
  function restore(el: TextControl) {
    const { value } = store.get()
    if (el.value === value) return
    const { length } = el.value
    const start = el.selectionStart ?? length
    const caret = start === length ? value.length : Math.max(0, start - Math.max(0, length - value.length))
    el.value = value
    // Inputs such as "email" have no selection.
    if (el.selectionStart !== null) el.setSelectionRange(caret, caret)
  }

  function takeTyped(el: TextControl, event: Event) {
    if (el.value === store.get().value) return
    const isComposing = event instanceof InputEvent && event.isComposing
    const isAccepted = change('value', el.value, { reason: 'input-change', event })
    if (isComposing) return
    if (!isAccepted) restore(el)
    // A page that controls the value may have ignored the change. It has rendered by then.
    else if (isControlled()) queueMicrotask(() => restore(el))
  }

  const setValue = (next: string, { reason = 'imperative', event }: Partial<ChangeRequest> = {}) =>
    change('value', next, { reason, event })

  const operations: InputOperations = {
    getValue: () => store.get().value,
    setValue,
    clear: (request) => setValue('', request),
    focus: () => element()?.focus(),
  }
  connectController(context, operations)

  return {
    ...operations,

    bind(el: TextControl): Release {
      textFields.set(el, operations)
      // The browser may have restored or filled in a text before.
      if (!isControlled() && el.value) store.set({ value: el.value })
      el.value = store.get().value
      return releaseAll([
        store.subscribe(({ keys }) => {
          if (!keys.includes('value') || el.value === store.get().value) return
          restore(el)
          // Tells the field around the input, and everybody else who listens to typing.
          el.dispatchEvent(new InputEvent('input', { bubbles: true }))
        }),
        on(el, 'input', (event) => takeTyped(el, event)),
        watchValue(el, (change) => {
          if (change === 'write' && !isControlled()) store.set({ value: el.value })
        }),
        on(el, 'compositionend', (event) => takeTyped(el, event)),
        onFormReset(
          el,
          () => el.form,
          () => {
            setValue(options().defaultValue ?? el.value, { reason: 'reset' })
            // A page that controls the value has rendered by then.
            setTimeout(() => restore(el))
          },
        ),
      ])
    },
  }
}

export const inputPrimitive = definePrimitive({
  name: 'input',
  options: {
    value: 'string',
    defaultValue: 'string',
    controller: value<InputController>(),
    // Without `debug`, which would log what people type into a password field.
    onValueChange: value<(value: string, details: ChangeDetails) => void>(),
  },
  state: (options) => ({ value: options.value ?? options.defaultValue ?? '' }),
  sync: (options) => given({ value: options.value }),
  live: ['value'],
  api: inputApi,
  slots: (slot) => ({
    root: slot({
      props: { disabled: 'boolean', readOnly: 'boolean', required: 'boolean' },
      state: ({ value }, { props }) => ({ filled: value !== '', ...props }),
      attrs: ({ value }, { props: { disabled, readOnly, required } }) => {
        const flag = (isSet: boolean | undefined) => (isSet ? '' : undefined)
        return {
          disabled: flag(disabled),
          readonly: flag(readOnly),
          required: flag(required),
          'data-filled': flag(value !== ''),
          'data-disabled': flag(disabled),
          'data-readonly': flag(readOnly),
          'data-required': flag(required),
        }
      },
      bind: (el, { api }) => api.bind(el as TextControl),
    }),
  }),
})
