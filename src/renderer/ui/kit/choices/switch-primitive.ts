/*
 * Joins a visible toggle button and a hidden checkbox over one store, so that a switch acts as a
 * form control. A press on the button, an activation of the checkbox and a controller call all go
 * through `setChecked`, which refuses them while the switch is disabled or read-only and otherwise
 * asks for the change and then notifies the form through the checkbox. A form reset takes a
 * separate path that skips this guard. Options reach the store through `state` at the start and
 * through `sync` later.
 */
import { buttonElementAttrs } from '../controls/button-primitive.ts'
import { bindHiddenInput, HIDDEN_INPUT_STYLE } from '../forms/hidden-input.ts'
import { dispatchChange, keepsValueOnReset, submitImplicitly } from '../forms/native-forms.ts'
import { type ChangeDetails, type ChangeRequest, createChange } from '../kernel/change.ts'
import { type Controller, connectController, createController } from '../kernel/controller.ts'
import { value } from '../kernel/kinds.ts'
import { type Context, definePrimitive, given } from '../kernel/primitive.ts'

/** What a page can do with a switch from outside its component. */
export interface SwitchOperations {
  getChecked(): boolean
  /** These two return whether the state changed. */
  setChecked(checked: boolean, request?: Partial<ChangeRequest>): boolean
  toggle(request?: Partial<ChangeRequest>): boolean
  focus(): void
}

export type SwitchController = Controller<SwitchOperations>
export const createSwitchController = (): SwitchController => createController<SwitchOperations>()

interface SwitchOptions {
  checked?: boolean | undefined
  defaultChecked?: boolean | undefined
  disabled?: boolean | undefined
  readOnly?: boolean | undefined
  controller?: SwitchController | undefined
}

interface SwitchState {
  checked: boolean
  /** What a form reset returns to. */
  initial: boolean
  disabled: boolean
  readOnly: boolean
  /**
   * Reported by the hidden input. It is apart from `disabled` because `sync` writes that field
   * from the options and would overwrite what the form said.
   */
  formDisabled: boolean
}

const isDisabled = ({ disabled, formDisabled }: SwitchState) => disabled || formDisabled

function switchApi(context: Context<SwitchOptions, SwitchState>) {
  const { store, options, element } = context
  const change = createChange(context)
  const input = () => element('input') as HTMLInputElement | undefined

  function setChecked(checked: boolean, { reason = 'imperative', event }: Partial<ChangeRequest> = {}) {
    // Turned away before `change`, so the state stays as it is and the caller gets false.
    if (isDisabled(store.get()) || store.get().readOnly) return false
    const isChanged = change('checked', checked, { reason, event })
    // The checkbox tells the form only after an accepted change, so a refused one fires no event
    // there.
    if (isChanged) dispatchChange(input())
    return isChanged
  }

  const focus = () => element('root')?.focus()
  // Reads the store at each call, so a controller kept for long still flips the current state.
  const toggle = (request?: Partial<ChangeRequest>) => setChecked(!store.get().checked, request)

  const operations: SwitchOperations = { getChecked: () => store.get().checked, setChecked, toggle, focus }
  connectController(context, operations)

  return {
    ...operations,
    submit: () => submitImplicitly(input()?.form),

    bindInput: (el: HTMLInputElement) =>
      bindHiddenInput(el, {
        checked: () => store.get().checked,
        subscribe: store.subscribe,
        control: () => element('root'),
        activate: (event) => toggle({ reason: 'press', event }),
        focus,
        reset() {
          // Calls `change` directly: a read-only or disabled switch is reset too, and
          // `dispatchChange` isn't run for it.
          if (!keepsValueOnReset(options().checked, options().defaultChecked))
            change('checked', store.get().initial, { reason: 'reset' })
        },
        disabled: (formDisabled) => store.set({ formDisabled }),
      }),
  }
}

/** An on/off control with the role "switch". A hidden checkbox carries its state into forms. */
export const switchPrimitive = definePrimitive({
  name: 'switch',
  options: {
    checked: 'boolean',
    defaultChecked: 'boolean',
    disabled: 'boolean',
    readOnly: 'boolean',
    controller: value<SwitchController>(),
    onCheckedChange: value<(checked: boolean, details: ChangeDetails) => void>(),
    debug: 'boolean',
  },
  state({ checked, defaultChecked = false, disabled = false, readOnly = false }): SwitchState {
    // With `??`, an explicit `checked: false` wins over `defaultChecked: true`, and the switch
    // starts off.
    const initial = checked ?? defaultChecked
    return { checked: initial, initial, disabled, readOnly, formDisabled: false }
  },
  // `disabled` and `readOnly` fall back to false, so dropping either prop lifts it again.
  // `formDisabled` is left out and keeps its value.
  sync: ({ checked, defaultChecked, disabled = false, readOnly = false }) => ({
    ...given({ checked, initial: defaultChecked }),
    disabled,
    readOnly,
  }),
  api: switchApi,
  slots: (slot) => ({
    root: slot({
      props: { focusableWhenDisabled: 'boolean', required: 'boolean' },
      role: 'switch',
      state: (state) => ({ checked: state.checked, disabled: isDisabled(state) }),
      // The later `aria-disabled` replaces the one from the spread, which is undefined for a
      // button with the native attribute. The native attribute follows only the switch's own
      // `disabled`; a surrounding fieldset shows in the ARIA and data attributes.
      attrs: (state, { props }) => ({
        ...buttonElementAttrs('button', {
          disabled: state.disabled,
          focusable: props.focusableWhenDisabled,
          type: 'button',
        }),
        'aria-checked': String(state.checked),
        'aria-readonly': state.readOnly ? 'true' : undefined,
        'aria-required': props.required ? 'true' : undefined,
        'aria-disabled': isDisabled(state) ? 'true' : undefined,
        'data-checked': state.checked ? '' : undefined,
        'data-disabled': isDisabled(state) ? '' : undefined,
      }),
      on: {
        // Preventing the default also stops the click that a button makes of Enter, which would
        // toggle the switch. A held key sends the form once, since repeats are skipped.
        keydown(event, { api }) {
          if (event.key !== 'Enter') return
          // As in a native checkbox, Enter sends the form.
          event.preventDefault()
          if (!event.repeat) api.submit()
        },
      },
      press(part, event) {
        event.preventDefault()
        part.api.toggle({ reason: 'press', event })
      },
    }),
    input: slot({
      // The `checked` attribute is a checkbox's default, not its present state, so it follows
      // `initial`. The present state reaches the element through `bindInput`.
      attrs: ({ initial, disabled }) => ({
        type: 'checkbox',
        checked: initial ? '' : undefined,
        disabled: disabled ? '' : undefined,
        'aria-hidden': 'true',
        tabindex: '-1',
        style: HIDDEN_INPUT_STYLE,
      }),
      bind: (el, { api }) => api.bindInput(el as HTMLInputElement),
    }),
  }),
})
