import { bindHiddenInput, HIDDEN_INPUT_STYLE } from '../forms/hidden-input.ts'
import { dispatchChange, keepsValueOnReset, submitImplicitly } from '../forms/native-forms.ts'
import { type ChangeDetails, type ChangeRequest, createChange } from '../kernel/change.ts'
import { type Controller, connectController, createController } from '../kernel/controller.ts'
import { on, type Release, releaseAll, targetOf } from '../kernel/events.ts'
import { type ValuesOf, value } from '../kernel/kinds.ts'
import type { AnyPart, Attributes } from '../kernel/part.ts'
import { type Context, definePrimitive, given, type SlotMaker } from '../kernel/primitive.ts'
import { selects } from '../kernel/selects.ts'
import { animateIn, animateOut } from '../popups/animations.ts'
import { createRovingFocus, type MoveByKey, type RovingState } from './roving-focus.ts'
import type { Orientation } from './roving-rules.ts'

/** What a page can do with a group of choices from outside its component. */
export interface RadioGroupOperations {
  getValue(): string | null
  /** Returns whether the choice changed. */
  setValue(value: string | null, request?: Partial<ChangeRequest>): boolean
  /** Focuses a choice, by default the one at which Tab stops. */
  focus(value?: string): void
}

export type RadioGroupController = Controller<RadioGroupOperations>
export const createRadioGroupController = (): RadioGroupController => createController<RadioGroupOperations>()

export const radioGroupOptions = {
  value: value<string | null>(),
  defaultValue: value<string | null>(),
  onValueChange: value<(value: string | null, details: ChangeDetails) => void>(),
  disabled: 'boolean',
  readOnly: 'boolean',
  required: 'boolean',
  name: 'string',
  form: 'string',
  /** The arrows that move the choice. By default all, as in native radios. */
  orientation: value<Orientation>(),
  /** False stops the arrows at the first and the last item. */
  loop: 'boolean',
  move: value<MoveByKey>(),
  controller: value<RadioGroupController>(),
  debug: 'boolean',
} as const

type RadioGroupOptions = ValuesOf<typeof radioGroupOptions>

export interface RadioGroupState extends RovingState {
  /** The key of the checked item. */
  value: string | null
  /** What a form reset returns to. */
  initial: string | null
  disabled: boolean
  readOnly: boolean
  required: boolean
  name: string | undefined
  form: string | undefined
  formDisabled: boolean
  /** The keys of the items whose indicators are animating out. */
  exiting: readonly string[]
}

const settingsOf = ({ disabled, readOnly, required, name, form }: RadioGroupOptions) => ({
  disabled: disabled === true,
  readOnly: readOnly === true,
  required: required === true,
  name,
  form,
})

export function radioGroupState(options: RadioGroupOptions): RadioGroupState {
  const { value, defaultValue = null } = options
  // A page that passes null has chosen that nothing is checked.
  const initial = value === undefined ? defaultValue : value
  return { ...settingsOf(options), value: initial, initial, formDisabled: false, stop: null, exiting: [] }
}

export const syncRadioGroup = (options: RadioGroupOptions): Partial<RadioGroupState> => ({
  ...given({ value: options.value, initial: options.defaultValue }),
  ...settingsOf(options),
})

export const isGroupDisabled = ({ disabled, formDisabled }: RadioGroupState) => disabled || formDisabled

/** The behaviour of a group of which one item can be checked. */
export function radioGroupApi<State extends RadioGroupState>(context: Context<RadioGroupOptions, State>) {
  const { options, element } = context
  const store = context.store as unknown as Context<RadioGroupOptions, RadioGroupState>['store']
  const change = createChange({ ...context, store })
  const input = (key: string) => element('input', key) as HTMLInputElement | undefined
  const isChecked = ({ key }: AnyPart) => key === store.get().value
  const roving = createRovingFocus(store, {
    orientation: () => options().orientation ?? 'both',
    move: () => options().move,
    disabled: ({ props }) => props.disabled === true || isGroupDisabled(store.get()),
    focusable: ({ props }) => props.disabled !== true,
    preferred: isChecked,
    claims: (part) => store.get().value === null || isChecked(part),
    loop: () => options().loop !== false,
    onItemsChange: () => isAwaited && stopAtChecked(),
  })
  /** The checked item isn't in the page yet. */
  let isAwaited = false

  /** As in native radios, Tab stops at the checked item, also when the page has checked it. */
  function stopAtChecked() {
    isAwaited = roving.stopFor(isChecked) === undefined
    if (!isAwaited) roving.remember(store.get().value!)
  }
  let chosen = store.get().value
  let hasChanged = false
  store.subscribe(({ keys }) => {
    if (!keys.includes('value')) return
    const left = chosen
    chosen = store.get().value
    hasChanged = true
    const exiting = store.get().exiting.filter((key) => key !== chosen)
    if (left !== null && element('indicator', left)) exiting.push(left)
    store.set({ exiting })
    if (store.get().value === null) store.set({ stop: null })
    else stopAtChecked()
  })

  /** Checks an item as the user would. Returns whether the change went through. */
  function check(key: string, request: ChangeRequest): boolean {
    if (isGroupDisabled(store.get()) || store.get().readOnly) return false
    const isChanged = change('value', key, request)
    if (isChanged) dispatchChange(input(key))
    return isChanged
  }

  connectController(context as unknown as Context<RadioGroupOptions, RadioGroupState>, {
    getValue: () => store.get().value,
    setValue(next, { reason = 'imperative', event } = {}) {
      if (isGroupDisabled(store.get()) || store.get().readOnly) return false
      return change('value', next, { reason, event })
    },
    focus: (key) => roving.focus(key),
  })

  return {
    check,
    roving,
    /** Whether another choice has been made since the group was created. */
    hasChanged: () => hasChanged,
    radio: (key: string) => element('item', key),
    group: () => element('root'),
    onKeyDown(event: KeyboardEvent, el: HTMLElement) {
      const moved = roving.keydown(event, el)
      if (moved && moved.key !== moved.from) check(moved.key, { reason: 'arrow-key', event })
    },
    formOf: (key: string) => input(key)?.form,
    bindInput: (el: HTMLInputElement, part: AnyPart) =>
      bindHiddenInput(el, {
        checked: () => store.get().value === part.key,
        subscribe: store.subscribe,
        control: () => element('item', part.key),
        activate(event) {
          if (!part.props.disabled) check(part.key, { reason: 'item-press', event })
        },
        focus: () => roving.focus(),
        reset() {
          if (!keepsValueOnReset(options().value, options().defaultValue))
            change('value', store.get().initial, { reason: 'reset' })
        },
        disabled: (formDisabled) => store.set({ formDisabled }),
      }),
  }
}

export type RadioGroupApi = ReturnType<typeof radioGroupApi>

/** Keeps a press on a label from moving the focus into a disabled group. */
function bindRadioGroup(el: HTMLElement, state: () => RadioGroupState): Release {
  let pressed: Element | null = null
  return releaseAll([
    on(
      el.ownerDocument,
      'pointerdown',
      (event) => {
        const target = targetOf(event)
        pressed = isGroupDisabled(state()) && target instanceof Element ? target.closest('label') : null
      },
      true,
    ),
    on(el, 'focusin', ({ target }) => {
      if (pressed && (pressed as HTMLLabelElement).control === target) (target as HTMLElement).blur()
    }),
  ])
}

const flag = (isSet: boolean) => (isSet ? '' : undefined)

function itemData(state: RadioGroupState, { key, props }: AnyPart): Attributes {
  return {
    'data-checked': flag(state.value === key),
    'data-unchecked': flag(state.value !== key),
    'data-disabled': flag(props.disabled || isGroupDisabled(state)),
    'data-readonly': flag(state.readOnly),
    'data-required': flag(state.required),
  }
}

/** The parts of a radio group: its root, its items, and a hidden native radio for each, which forms see. */
export function radioSlots<State extends RadioGroupState, Api extends RadioGroupApi, Shown>(
  slot: SlotMaker<State, Api>,
  groupState: (state: State) => Shown,
) {
  return {
    root: slot({
      role: 'radiogroup',
      state: groupState,
      attrs: (state) => ({
        'aria-disabled': isGroupDisabled(state) ? 'true' : undefined,
        'aria-readonly': state.readOnly ? 'true' : undefined,
        'aria-required': state.required ? 'true' : undefined,
        'data-disabled': flag(isGroupDisabled(state)),
      }),
      bind: (el, { store }) => bindRadioGroup(el, store.get),
    }),

    item: slot({
      props: { value: 'key', disabled: 'boolean' },
      role: 'radio',
      // While nothing is checked, the first item is the tab stop, so all hear of a change from or to null.
      selects: selects({ value: ({ key }) => [key, null], stop: ({ key }) => [key, null], exiting: [] }),
      state: (state, { key, props }) => ({
        checked: state.value === key,
        disabled: props.disabled === true || isGroupDisabled(state),
      }),
      attrs: (state, part) => ({
        type: 'button',
        'aria-checked': String(state.value === part.key),
        disabled: flag(part.props.disabled === true),
        'aria-disabled': part.props.disabled || isGroupDisabled(state) ? 'true' : undefined,
        tabindex: part.props.disabled
          ? undefined
          : isGroupDisabled(state)
            ? '-1'
            : part.api.roving.tabIndex(state, part),
        ...itemData(state, part),
      }),
      on: {
        mousedown(event, { props, store }) {
          if (props.disabled || isGroupDisabled(store.get())) event.preventDefault()
        },
        keydown(event, { api, key, el }) {
          const form = event.key === 'Enter' && api.formOf(key)
          if (!form) {
            api.onKeyDown(event, el!)
            return
          }
          // As in a native radio, Enter sends the form.
          event.preventDefault()
          if (!event.repeat) submitImplicitly(form)
        },
        keyup(event, { api, key, props, el }) {
          // A native button makes a click of it.
          if (event.key === ' ' && !(el instanceof HTMLButtonElement) && !props.disabled)
            api.check(key, { reason: 'item-press', event })
        },
      },
      press({ api, key, props }, event) {
        event.preventDefault()
        if (!props.disabled) api.check(key, { reason: 'item-press', event })
      },
      bind: (el, part) => part.api.roving.bind(el, part),
    }),

    input: slot({
      props: { value: 'key', disabled: 'boolean' },
      attrs: ({ name, form, required, initial, disabled }, { key, props, id }) => ({
        type: 'radio',
        // The browser validates required radios by their name.
        name: name ?? (required ? id : undefined),
        value: key,
        form,
        checked: flag(initial === key),
        required: flag(required),
        disabled: flag(disabled || props.disabled === true),
        'aria-hidden': 'true',
        tabindex: '-1',
        style: HIDDEN_INPUT_STYLE,
      }),
      bind: (el, part) => part.api.bindInput(el as HTMLInputElement, part),
    }),
  }
}

/** Lets the mark of a choice appear with its starting style, and leave once its animations have ended. */
function bindRadioIndicator(el: HTMLElement, { key, store, api }: AnyPart): Release {
  let stop: Release | undefined = api.hasChanged() ? animateIn(el) : undefined
  const isLeaving = () => (store.get() as RadioGroupState).exiting.includes(key)
  let wasLeaving = false
  const listening = store.subscribe(() => {
    if (isLeaving() === wasLeaving) return
    wasLeaving = isLeaving()
    stop?.()
    stop = undefined
    if (wasLeaving)
      stop = animateOut([el], () => {
        const { exiting } = store.get() as RadioGroupState
        store.set({ exiting: exiting.filter((each) => each !== key) })
      })
  })
  return () => {
    listening()
    stop?.()
  }
}

export const radioGroupPrimitive = definePrimitive({
  name: 'radio-group',
  options: radioGroupOptions,
  state: radioGroupState,
  sync: syncRadioGroup,
  api: (context) => radioGroupApi(context),
  slots: (slot) => ({
    ...radioSlots(slot, (state) => ({ value: state.value, disabled: isGroupDisabled(state) })),
    indicator: slot({
      props: { value: 'key' },
      present: ({ value: checked, exiting }, { key }) => checked === key || exiting.includes(key),
      attrs: (state, part) => ({ 'aria-hidden': 'true', ...itemData(state, part) }),
      bind: bindRadioIndicator,
    }),
  }),
})
