/*
 * Ties a control to its labels, descriptions and errors, and turns browser validation into state
 * that the parts show. Events at the root feed the store through `readValidity`, while changes to
 * parts or attributes go through `updateSoon` to `update`, which writes names and ids to the
 * control. Browser faults stay hidden until an `invalid` event sets `revealed`; a verdict from the
 * page takes precedence over them. The fields of one form share `claimedForms`, so that a failed
 * submit moves the focus once.
 */
import { announce } from '../kernel/announcer.ts'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import { value } from '../kernel/kinds.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import { textOf } from '../kernel/text-of.ts'
import {
  activateControl,
  describeControl,
  findControl,
  takesNativeLabel,
  validatedControls,
} from './field-control.ts'
import { onFormReset, watchFieldsets } from './native-forms.ts'
import { componentFlagOf, VALIDITY_EVENT } from './validity.ts'

type ValidityFlag = Exclude<keyof ValidityState, 'valid'>

/**
 * `readValidity` looks only at the flags listed here, and their order is the order in the state.
 */
const FLAGS: ValidityFlag[] = [
  'badInput',
  'customError',
  'patternMismatch',
  'rangeOverflow',
  'rangeUnderflow',
  'stepMismatch',
  'tooLong',
  'tooShort',
  'typeMismatch',
  'valueMissing',
]

interface FieldState {
  name: string | undefined
  disabled: boolean
  /** The page's own verdict, which replaces the browser's validation. */
  external: boolean | undefined
  focused: boolean
  /** The user has tried to send the form. */
  revealed: boolean
  /**
   * Set by the fieldset watcher and kept apart from the `disabled` option, so that neither
   * overwrites the other. `isDisabled` joins the two.
   */
  formDisabled: boolean
  /** The browser's verdict on the first control that isn't valid. */
  flags: ValidityFlag[]
  message: string
  required: boolean
  /**
   * The target of the label's `for`. It is undefined when a native label doesn't suit the control,
   * and then `pressLabel` does the work.
   */
  controlId: string | undefined
}

interface FieldOptions {
  name?: string | undefined
  disabled?: boolean | undefined
  invalid?: boolean | undefined
}

/** Which verdict an error is for: one kind of fault, any, or none, which hides it. */
export type ErrorMatch = ValidityFlag | boolean

const isDisabled = ({ disabled, formDisabled }: FieldState) => disabled || formDisabled
/**
 * `??` lets a verdict of false win as well: with `external` false, a revealed `valueMissing` still
 * counts as valid. Only undefined leaves the decision to the browser's flags.
 */
const isInvalid = ({ external, revealed, flags }: FieldState) => external ?? (revealed && flags.length > 0)

/**
 * A boolean match decides before anything else, so true shows the error even in a disabled field.
 * A match on one flag needs the browser's verdict, because a verdict from the page names no kind
 * of fault.
 */
function isErrorShown(state: FieldState, match: ErrorMatch | undefined): boolean {
  if (typeof match === 'boolean') return match
  if (isDisabled(state) || !isInvalid(state)) return false
  return match === undefined || (state.external === undefined && state.flags.includes(match))
}

/** Forms whose first invalid control has taken the focus in the submit that is running. */
const claimedForms = new WeakSet<HTMLFormElement>()

/**
 * The browser fires `invalid` on the faulty controls one after another within the same task. The
 * first call claims the form and later ones return early; the timeout frees the form for the next
 * submit. A control without a form takes the focus without a claim.
 */
function claimFocus(form: HTMLFormElement | null, control: HTMLElement) {
  if (form && claimedForms.has(form)) return
  control.focus()
  if (!form) return
  claimedForms.add(form)
  setTimeout(() => claimedForms.delete(form))
}

function fieldApiBody({ id, store, element, parts }: Context<FieldOptions, FieldState>) {
  const errors = new Set<{ match: ErrorMatch | undefined }>()
  /** Errors that come with a failed submit are not announced: the control that gets the focus refers to them. */
  let isQuiet = false
  let isUpdateDue = false
  const root = () => element('root')
  const control = () => root() && findControl(root()!)

  // The flag outlives the current task's microtasks, so mutation observers that run after a
  // synchronous render still find it set.
  function beQuiet() {
    isQuiet = true
    setTimeout(() => {
      isQuiet = false
    })
  }

  // Only the first invalid control in document order gives the flags and the message. A component
  // can report its own kind of fault through a custom error: with `valueMissing` as its flag,
  // `customError` is replaced by `valueMissing`, and an error that matches it can show.
  function readValidity() {
    if (!root()) return
    const controls = validatedControls(root()!)
    const invalid = controls.find(({ willValidate, validity }) => willValidate && !validity.valid)
    const ownFlag = invalid && (componentFlagOf(invalid) as ValidityFlag | undefined)
    const flags = invalid ? FLAGS.filter((flag) => invalid.validity[flag]) : []
    store.set({
      flags: flags.map((flag) => (flag === 'customError' && ownFlag) || flag),
      message: invalid?.validationMessage ?? '',
      required: controls.some((each) => each.matches(':required')),
    })
  }

  function update() {
    // Cleared first, so that a change made during this update can queue another one.
    isUpdateDue = false
    const el = control()
    if (!el) return
    const ids = (slot: string) => parts(slot).map((part) => part.el.id)
    const state = store.get()
    // Passes only the field's own option, since a disabled fieldset already disables the native
    // controls in it. The data attributes show both.
    describeControl(el, {
      id: `${id}-control`,
      name: state.name,
      isDisabled: state.disabled,
      isInvalid: isInvalid(state),
      labels: ids('label'),
      descriptions: [...ids('description'), ...ids('error')],
      dataAttributes: dataAttributes(state),
    })
    // Reads the id back from the element, so this must come after `describeControl`.
    store.set({ controlId: takesNativeLabel(el) ? el.id : undefined })
    // Comes last because the `disabled` attribute written above decides whether a control takes
    // part in validation.
    readValidity()
  }

  /** Parts come and go while React renders, so several changes make one update. */
  function updateSoon() {
    if (isUpdateDue) return
    isUpdateDue = true
    queueMicrotask(update)
  }

  return {
    updateSoon,

    addError(match: ErrorMatch | undefined): Release {
      // A new object for each call keeps two errors with the same match apart, so releasing one
      // leaves the other.
      const error = { match }
      errors.add(error)
      return () => void errors.delete(error)
    },

    /** A press on a label that the browser doesn't connect with the control. */
    pressLabel(event: Event) {
      const el = control()
      // Where a native label works, the browser already activates the control, and doing it here
      // too could toggle a checkbox twice.
      if (!el || takesNativeLabel(el) || isDisabled(store.get())) return
      event.preventDefault()
      activateControl(el)
    },

    /** Announces an error that appears or changes while the user is elsewhere, once for each text. */
    announceError(el: HTMLElement): Release {
      let said = ''
      const check = (isSilent: boolean) => {
        const text = textOf(el).replace(/\s+/g, ' ').trim()
        if (!text || text === said) return
        // Remembered even when silent. An error that appears in a failed submit is stored by
        // `check(true)`, so the timer below finds the same text and says nothing; a different text
        // later is announced.
        said = text
        if (!isSilent) announce(text)
      }
      if (isQuiet) check(true)
      const timer = setTimeout(() => check(false))
      const observer = new MutationObserver(() => check(isQuiet))
      observer.observe(el, { childList: true, characterData: true, subtree: true })
      return () => {
        clearTimeout(timer)
        observer.disconnect()
      }
    },

    bindRoot(el: HTMLElement): Release {
      // A control's `form` also covers one linked by the `form` attribute from outside the form
      // element. It is looked up at each call because controls can be replaced.
      const formOf = () => validatedControls(el)[0]?.form ?? el.closest('form')
      const isInside = (node: EventTarget | null) => node instanceof Node && el.contains(node)
      const observer = new MutationObserver(updateSoon)
      observer.observe(el, {
        subtree: true,
        childList: true,
        attributeFilter: ['required', 'disabled', 'pattern', 'min', 'max', 'aria-describedby', 'id'],
      })
      // Errors present from the start are not announced.
      beQuiet()
      updateSoon()
      return releaseAll([
        () => observer.disconnect(),
        store.subscribe(({ keys }) => {
          // A new verdict from the page starts over: if it is later withdrawn, browser faults stay
          // hidden until the next `invalid` event.
          if (keys.includes('external')) store.set({ revealed: false })
          updateSoon()
        }),
        watchFieldsets(el, (formDisabled) => store.set({ formDisabled })),
        on(el, 'focusin', () => store.set({ focused: true })),
        on(el, 'focusout', ({ relatedTarget }) => {
          // Moving between controls of the same field keeps it focused. A null target, as when the
          // window loses focus, counts as outside.
          if (!isInside(relatedTarget)) store.set({ focused: false })
        }),
        on(el, 'input', readValidity),
        on(el, 'change', readValidity),
        on(el as EventTarget, VALIDITY_EVENT, readValidity),
        on(
          el,
          'invalid',
          (event) => {
            // `invalid` doesn't bubble, hence the capturing listener. Quiet must begin before the
            // state changes, since that change can make an error appear.
            beQuiet()
            store.set({ revealed: true })
            readValidity()
            const form = formOf()
            // Needs the flags that `readValidity` has just stored. It asks the registered matches,
            // so an error counts before its element exists.
            const showsError = [...errors].some(({ match }) => isErrorShown(store.get(), match))
            if (showsError) claimFocus(form, event.target as HTMLElement)
            // The browser shows its own message otherwise.
            if (showsError || (form && claimedForms.has(form))) event.preventDefault()
          },
          true,
        ),
        onFormReset(el, formOf, () => {
          // An empty required control is still invalid after a reset; clearing `revealed` only
          // hides the fault again.
          store.set({ revealed: false })
          readValidity()
        }),
      ])
    },
  }
}

/**
 * `invalid` gets no default because undefined has its own meaning: the browser decides.
 */
const followedOptions = ({ name, disabled = false, invalid }: FieldOptions) => ({
  name,
  disabled,
  external: invalid,
})

/** What every part of a field shows. */
const shownState = (state: FieldState) => ({
  disabled: isDisabled(state),
  required: state.required,
  focused: state.focused,
  invalid: isInvalid(state),
  valid: state.external === undefined && state.revealed && state.flags.length === 0,
  message: state.message,
})

/**
 * Flags become empty attributes or none: `invalid: true` gives `data-invalid=""`. The message is
 * text for the parts and is left out.
 */
const dataAttributes = (state: FieldState) => {
  const { message: _, ...flags } = shownState(state)
  return Object.fromEntries(
    Object.entries(flags).map(([name, isSet]) => [`data-${name}`, isSet ? '' : undefined]),
  )
}

export const fieldPrimitive = definePrimitive({
  name: 'field',
  options: { name: 'string', disabled: 'boolean', invalid: 'boolean' },
  state: (options): FieldState => ({
    ...followedOptions(options),
    focused: false,
    revealed: false,
    formDisabled: false,
    flags: [],
    message: '',
    required: false,
    controlId: undefined,
  }),
  sync: followedOptions,
  api: fieldApiBody,
  slots: (slot) => ({
    root: slot({
      state: shownState,
      attrs: dataAttributes,
      bind: (el, { api }) => api.bindRoot(el),
    }),
    label: slot({
      state: shownState,
      attrs: (state, { id }) => ({ ...dataAttributes(state), id: `${id}-label`, for: state.controlId }),
      press: ({ api }, event) => api.pressLabel(event),
      bind(_el, { api }) {
        api.updateSoon()
        // Also runs as the release, so that the control drops the id of a removed label.
        return api.updateSoon
      },
    }),
    description: slot({
      props: { partId: 'id' },
      state: shownState,
      attrs: (state, { id, key }) => ({ ...dataAttributes(state), id: `${id}-description-${key}` }),
      bind(_el, { api }) {
        api.updateSoon()
        return api.updateSoon
      },
    }),
    error: slot({
      props: { partId: 'id', match: value<ErrorMatch>() },
      state: shownState,
      present: (state, { props }) => isErrorShown(state, props.match),
      attrs: (state, { id, key }) => ({ ...dataAttributes(state), id: `${id}-error-${key}` }),
      bind(el, { api }) {
        api.updateSoon()
        return releaseAll([api.announceError(el), api.updateSoon])
      },
    }),
  }),
})
