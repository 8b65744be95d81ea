/*
 * Keeps a date or time as ISO text and lets it be edited in one text input for each of its fields.
 * Typed, composed and filled-in text goes through `insert` or `adopt` to `edit`, while a pasted
 * text or a controller's value goes through `setValue`. Both ask `change` before a new value
 * counts, then store what the segments show. Those stored fields hold only as long as `fieldsFor`
 * equals the value, so a different value from the page replaces them on screen. The segments write
 * their text from the store, the first one carries the validity message, and a hidden input
 * carries the value.
 */
import { bindValueInput } from '../forms/hidden-input.ts'
import { bindSegmentSubmit, dispatchChange, keepsValueOnReset } from '../forms/native-forms.ts'
import { setComponentValidity } from '../forms/validity.ts'
import { type ChangeDetails, type ChangeRequest, createChange } from '../kernel/change.ts'
import { type Controller, connectController, createController } from '../kernel/controller.ts'
import { isComposing, on, releaseAll } from '../kernel/events.ts'
import { value } from '../kernel/kinds.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import { type DateMatcher, matchesDate } from './date-matchers.ts'
import {
  boundsOf,
  clampDay,
  compareTo,
  type DateFields,
  type DateFormat,
  EMPTY_FIELDS,
  type FieldType,
  fieldsOf,
  partsOf,
  toValue,
} from './fields.ts'
import { dayPeriodsOf, hourCycleOf, labelOf, layoutOf, remembered } from './locale.ts'
import { parseDate } from './parse-date.ts'
import { periodFrom, stepByKey, type TypingBuffer, typeDigit } from './typing.ts'

/** What a page can do with a date or time input from outside its component. */
export interface DateInputOperations {
  getValue(): string | null
  /** Returns whether the input took the value. */
  setValue(value: string | null, request?: Partial<ChangeRequest>): boolean
  clear(request?: Partial<ChangeRequest>): boolean
  /** Focuses a field, by default the first. */
  focus(type?: FieldType): void
}

export type DateInputController = Controller<DateInputOperations>
export const createDateInputController = (): DateInputController => createController<DateInputOperations>()

interface DateInputOptions {
  kind?: 'date' | 'time' | undefined
  /** ISO text, or null while the input is empty. */
  value?: string | null | undefined
  /**
   * Used at the start when `value` is null or missing, and for a form reset unless
   * `keepsValueOnReset` says otherwise.
   */
  defaultValue?: string | null | undefined
  granularity?: DateFormat['granularity'] | undefined
  hourCycle?: 12 | 24 | undefined
  locale?: string | undefined
  min?: string | undefined
  max?: string | undefined
  unavailable?: readonly DateMatcher[] | undefined
  controller?: DateInputController | undefined
  disabled?: boolean | undefined
  readOnly?: boolean | undefined
}

interface DateInputState {
  format: DateFormat
  value: string | null
  /** What the segments show while the value is incomplete. They count only for the value that they were typed on. */
  fields: DateFields
  /**
   * The value that `fields` and `buffer` belong to. Once the value differs from it, both are
   * ignored without having to be cleared.
   */
  fieldsFor: string | null
  /**
   * The digits of a field that may still get more, or null when no field is half typed.
   */
  buffer: TypingBuffer | null
  min: string | undefined
  max: string | undefined
  unavailable: readonly DateMatcher[] | undefined
  disabled: boolean
  readOnly: boolean
  /**
   * Kept apart from `disabled`, which `sync` writes again from the options.
   */
  formDisabled: boolean
}

/**
 * Shared by `state` and `sync`, so that an option which the page stops passing falls back to the
 * same default as at the start. The default granularity depends on the kind: a day for a date, a
 * minute for a time.
 */
const settingsOf = (options: DateInputOptions) => {
  const { kind = 'date', granularity = kind === 'date' ? 'day' : 'minute', hourCycle, locale } = options
  const { min, max, unavailable, disabled = false, readOnly = false } = options
  const format: DateFormat = { kind, granularity, locale, hourCycle: hourCycle ?? hourCycleOf(locale) }
  return { format, min, max, unavailable, disabled, readOnly }
}

/** The value in the form that the input writes, or null. */
const normalized = (text: string | null, format: DateFormat) => toValue(fieldsOf(text, format), format)

/**
 * With 2026-01-31 and the day removed, the value and `fieldsFor` are both null, so the month and
 * year stay visible. If the page then passes 2026-03-01, the two differ and the fields are read
 * from that value.
 */
const isOwnEdit = ({ fieldsFor, value }: DateInputState) => fieldsFor === value
export const shownFields = (state: DateInputState) =>
  isOwnEdit(state) ? state.fields : fieldsOf(state.value, state.format)
/** What is being typed, while its field may still get more digits. */
export const typingOf = (state: DateInputState) => (isOwnEdit(state) ? state.buffer : null)
const isDisabled = ({ disabled, formDisabled }: DateInputState) => disabled || formDisabled

/**
 * Tells a half-filled input from an empty one, since the value is null in both cases. Digits in
 * the buffer count as well as complete fields.
 */
function isPartial(state: DateInputState): boolean {
  if (state.value !== null) return false
  return typingOf(state) !== null || Object.values(shownFields(state)).some((field) => field !== null)
}

/**
 * Digits that are still being typed appear as they are. A month typed as 1 shows "1", and becomes
 * "01" when the field is completed.
 */
function textOf(type: FieldType, state: DateInputState): string {
  const buffer = typingOf(state)
  if (buffer?.type === type) return buffer.text
  const field = shownFields(state)[type]
  // Compares with null because 0 is a real entry: minute 0 shows "00".
  if (field === null) return ''
  if (type === 'dayPeriod') return dayPeriodsOf(state.format.locale)[field]!
  return type === 'year' ? String(field) : String(field).padStart(2, '0')
}

interface Problem {
  /**
   * The name of a flag in the browser's `ValidityState`.
   */
  flag: string
  message: string
}

/**
 * The first problem found wins: incomplete, then too early, too late and not available. An input
 * with nothing in it has no problem here.
 */
function problemOf(state: DateInputState): Problem | undefined {
  const { value, min, max, format } = state
  if (isPartial(state))
    return {
      flag: 'badInput',
      message: format.kind === 'date' ? 'Enter the whole date.' : 'Enter the whole time.',
    }
  if (value === null) return
  // A value equal to a bound passes, so `min` and `max` are themselves allowed.
  if (min && compareTo(value, min) < 0)
    return { flag: 'rangeUnderflow', message: rangeMessage({ format, min }) }
  if (max && compareTo(value, max) > 0)
    return { flag: 'rangeOverflow', message: rangeMessage({ format, max }) }
  // A value without a date part skips the check for unavailable days.
  const date = partsOf(value)?.date
  if (date && matchesDate(date, state.unavailable ?? []))
    return { flag: 'customError', message: 'This date is not available.' }
}

/** Whether the value is wrong. A date that is still being typed isn't. */
const isInvalid = (state: DateInputState) => state.value !== null && problemOf(state) !== undefined

/**
 * Callers give the one bound that is broken, and the message is built for that one.
 */
interface BrokenBound {
  format: DateFormat
  min?: string
  max?: string
}

/** The browser's own message for a native input with this bound, in the user's language. */
const rangeMessage = remembered(({ format, min, max }: BrokenBound): string => {
  // This input is never put on the page. It gets the bound and a value beyond it, so that its
  // `validationMessage` can be read.
  const input = document.createElement('input')
  input.type = format.kind === 'time' ? 'time' : format.granularity === 'day' ? 'date' : 'datetime-local'
  // A `datetime-local` input ignores a bound that has no time. As `min`, 2026-12-05 becomes
  // 2026-12-05T00:00, and as `max` it becomes 2026-12-05T23:59, which keeps the whole day inside.
  const withTime = (text: string, time: string) =>
    input.type === 'datetime-local' && !text.includes('T') ? `${text}T${time}` : text
  if (min) input.min = withTime(min, '00:00')
  if (max) input.max = withTime(max, '23:59')
  // The earliest value falls below a later `min`, and the latest one goes beyond an earlier `max`.
  const [day, time] = min ? ['0001-01-01', '00:00'] : ['9999-12-31', '23:59']
  input.value = format.kind === 'time' ? time : withTime(day, time)
  return input.validationMessage || `Value must be ${min ? `${min} or later.` : `${max} or earlier.`}`
})

/** Characters that end a field, as between the numbers of a written date. */
const SEPARATOR = /[\s./:,\-年月日]/

function dateInputApi(context: Context<DateInputOptions, DateInputState>) {
  const { store, options, parts, element } = context
  const change = createChange(context)
  /** The segment that the focus moved to when the one before it was complete. */
  let movedTo: FieldType | undefined

  // The order of this list decides which segment is the first and which ones are neighbors.
  const segments = () => parts('segment').map(({ el, key }) => ({ el, type: key as FieldType }))
  // Moving the focus with the arrow keys doesn't ask for this, so a read-only input can still be
  // walked through.
  const isEditable = () => !isDisabled(store.get()) && !store.get().readOnly

  /** Takes over edited fields. While a field is still being typed, the value waits. */
  function edit(fields: DateFields, buffer: TypingBuffer | null, reason: string, event?: Event) {
    // Read before `change` runs, as that may put another value in the store.
    const before = store.get().value
    if (buffer) {
      store.set({ fields, buffer, fieldsFor: before })
      return
    }
    const next = toValue(fields, store.get().format)
    // Filling the second of three fields asks for no change, because the value is null before and
    // after it. The event goes out only if `change` accepts the new value.
    if (next !== before && change('value', next, { reason, event })) dispatchChange(element('input'))
    // Runs even when `change` refuses. The value is then still `before` while `fieldsFor` is
    // `next`, so the edit is ignored and the segments show the old value again.
    store.set({ fields, buffer: null, fieldsFor: next })
  }

  /** Completes the field that is being typed. */
  function finish(event?: Event) {
    // Does nothing without a buffer, so the blur that comes after Enter doesn't edit a second
    // time.
    if (typingOf(store.get())) edit(clampDay(store.get().fields), null, 'input-change', event)
  }

  // Text that can't be read, such as 2026-02-30, returns false before anything is touched. A text
  // equal to the present value counts as taken without asking `change`.
  function setValue(next: string | null, { reason = 'imperative', event }: Partial<ChangeRequest> = {}) {
    const text = next === null ? null : normalized(next, store.get().format)
    if (next !== null && text === null) return false
    const isTaken = text === store.get().value || change('value', text, { reason, event })
    // Half-typed fields go even if the value was null already, so that `clear` also empties an
    // input that holds just a month.
    store.set({ fields: EMPTY_FIELDS, fieldsFor: '', buffer: null })
    return isTaken
  }

  // Returns the type that got the focus, or undefined past either end, where the focus stays put.
  function focusBeside(type: FieldType, step: 1 | -1): FieldType | undefined {
    const all = segments()
    const next = all[all.findIndex((each) => each.type === type) + step]
    next?.el.focus({ preventScroll: true })
    return next?.type
  }

  /** Goes on with the next segment, or completes the last one. */
  function advance(type: FieldType, event: Event): FieldType | undefined {
    const next = focusBeside(type, 1)
    // Moving the focus blurs the old segment, and its blur handler finishes the field. After the
    // last segment nothing is blurred, so the field is finished here.
    if (!next) finish(event)
    return next
  }

  // Types a text one character at a time, with `type` following the focus. In "12/05/2026" the 2
  // completes the month and moves to the day, the slash is skipped because of that move, and the
  // rest goes on in the same way. Characters after the last segment is complete are dropped.
  function insert(into: FieldType, text: string, event: Event) {
    let type: FieldType | undefined = into
    // NFKC turns full-width digits into the plain ones that `\d` matches.
    for (const character of text.normalize('NFKC')) {
      if (!type) return
      // Read again for each character, since the one before may have changed the fields or the
      // buffer.
      const state = store.get()
      const { hourCycle, locale } = state.format
      const hasJustMoved = movedTo === type
      // Cleared by whatever character comes next, so that one separator at most is skipped for a
      // move.
      movedTo = undefined
      if (/\d/.test(character) && type !== 'dayPeriod') {
        const typed = typeDigit(shownFields(state), typingOf(state), type, character, hourCycle)
        edit(typed.fields, typed.buffer, 'input-change', event)
        if (typed.buffer) continue
        type = advance(type, event)
        // Has to come after `advance`, because the blur that it causes clears `movedTo`.
        movedTo = type
      } else if (SEPARATOR.test(character)) {
        const isEmpty = !typingOf(state) && shownFields(state)[type] === null
        // After an automatic move the separator still belongs to the field before, and in an empty
        // segment it has nothing to end. Going on here would skip a field.
        if (hasJustMoved || isEmpty) continue
        finish(event)
        type = advance(type, event)
      } else if (hourCycle === 12 && /\p{L}/u.test(character)) {
        const period = periodFrom(character, locale)
        if (period === undefined) continue
        // A letter sets the half of the day from any segment, and the focus moves on only from the
        // segment of the half itself. Typing "p3" in the hour thus gives 15:00.
        edit({ ...shownFields(state), dayPeriod: period }, null, 'input-change', event)
        if (type === 'dayPeriod') type = advance(type, event)
      }
    }
  }

  // While a field is being typed, Backspace takes off its last digit. Otherwise the whole field is
  // emptied, and Backspace in an empty one goes to the segment before.
  function remove(type: FieldType, isBackward: boolean, event: Event) {
    const state = store.get()
    const buffer = typingOf(state)
    const fields = { ...shownFields(state), [type]: null }
    if (isBackward && buffer?.type === type && buffer.text.length > 1) {
      const text = buffer.text.slice(0, -1)
      // Types the last remaining digit again to get the fields for the shorter number: "202"
      // becomes "20", from a start of "2" and the digit "0".
      const start = { type, text: text.slice(0, -1) }
      const typed = typeDigit(fields, start, type, text.at(-1)!, state.format.hourCycle)
      // The buffer is built here and not taken from `typed`, so the field stays open for more
      // digits.
      edit(typed.fields, { type, text }, 'input-change', event)
    } else if (textOf(type, state)) edit(fields, null, 'input-change', event)
    else if (isBackward) focusBeside(type, -1)
  }

  /** Takes over a text that reached a segment without its keys: composed, filled in by the browser or by a script. */
  function adopt(type: FieldType, typed: string, event: Event) {
    const shown = textOf(type, store.get())
    if (typed === shown || !isEditable()) return
    const text = typed.normalize('NFKC')
    const digits = text.replace(/\D/g, '')
    // A text with neither digits nor letters empties the field.
    if (type === 'dayPeriod' || !digits) {
      const letter = text.match(/\p{L}/gu)?.at(-1)
      if (letter) insert(type, letter, event)
      else edit({ ...shownFields(store.get()), [type]: null }, null, 'input-change', event)
      return
    }
    // With "01" shown and "015" in the input, only the 5 is new. A text that doesn't begin with
    // the shown one is typed as a whole.
    const added = shown && text.startsWith(shown) ? digits.slice(shown.replace(/\D/g, '').length) : digits
    // When no digit follows the shown ones, as in "01x", the last digit is typed again.
    insert(type, added || digits.at(-1)!, event)
  }

  const operations: DateInputOperations = {
    getValue: () => store.get().value,
    setValue,
    clear: (request) => setValue(null, request),
    focus: (type) =>
      segments()
        .find((each) => !type || each.type === type)
        ?.el.focus(),
  }
  connectController(context, operations)

  return {
    ...operations,

    keydown(event: KeyboardEvent, type: FieldType, el: HTMLElement) {
      const { key } = event
      // Shortcuts and the keys of a composition are left to the browser.
      if (event.altKey || event.ctrlKey || event.metaKey || isComposing(event)) return
      if (key === 'ArrowLeft' || key === 'ArrowRight') {
        event.preventDefault()
        // In a right-to-left layout ArrowLeft goes forward: both comparisons are false, and so
        // they are equal.
        const isForward = (key === 'ArrowRight') === (getComputedStyle(el).direction !== 'rtl')
        focusBeside(type, isForward ? 1 : -1)
      } else if (key === 'Backspace' || key === 'Delete') {
        // Also keeps `beforeinput` from coming, which would remove a second time.
        event.preventDefault()
        if (isEditable()) remove(type, key === 'Backspace', event)
      } else if (key === 'Enter') finish(event)
      else {
        const state = store.get()
        const stepped = stepByKey(shownFields(state), type, key, state.format.hourCycle)
        // Other keys keep their default, so that characters arrive through `beforeinput`.
        if (!stepped) return
        event.preventDefault()
        if (isEditable()) edit(stepped, null, 'step-key', event)
      }
    },

    paste(event: ClipboardEvent) {
      // The text is meant for the whole input and not for the segment that received it.
      event.preventDefault()
      const text = event.clipboardData?.getData('text/plain').trim()
      if (!text || !isEditable()) return
      const { format } = store.get()
      const written = format.kind === 'date' ? parseDate(text, format.locale) : undefined
      // Text in the input's own form comes first, then a written date such as "Dec 5, 2026". If
      // neither can be read, nothing changes.
      const pasted = normalized(text, format) ?? written
      if (pasted) setValue(pasted, { reason: 'paste', event })
    },

    /** Keeps a segment's input in step with the state, and takes what is typed into it. */
    bindSegment(el: HTMLInputElement, type: FieldType) {
      let selecting = 0
      const select = () => {
        cancelAnimationFrame(selecting)
        selecting = requestAnimationFrame(() => {
          // The focus may have gone to the next segment before the frame comes.
          if (document.activeElement === el) el.select()
        })
      }
      const write = () => {
        const text = textOf(type, store.get())
        if (el.value !== text) el.value = text
        if (document.activeElement === el) select()
      }
      // Writes even if `adopt` changed nothing, because the browser has already altered the text
      // in the element.
      const takeOver = (event: Event) => {
        adopt(type, el.value, event)
        write()
      }
      write()
      return releaseAll([
        store.subscribe(write),
        bindSegmentSubmit(el),
        on(el, 'focus', select),
        on(el, 'blur', (event) => {
          // The next visit to a segment isn't an automatic move, so a separator typed there counts
          // again.
          movedTo = undefined
          finish(event)
        }),
        on(el, 'beforeinput', (event) => {
          const { inputType, data, isComposing } = event
          // Text that is being composed can't be held back here. It is taken over on
          // `compositionend`.
          if (isComposing) return
          if (inputType === 'insertLineBreak') return finish(event)
          // The browser must not change the text itself: it comes back from the store through
          // `write`.
          event.preventDefault()
          // Pasting has its own handler, and dropped text is ignored.
          if (!isEditable() || inputType === 'insertFromPaste' || inputType === 'insertFromDrop') return
          if (inputType.startsWith('delete')) remove(type, inputType.includes('Backward'), event)
          else if (data) insert(type, data, event)
        }),
        on(el, 'compositionend', takeOver),
        on(el, 'input', (event) => {
          // What still arrives here outside a composition was put in without a `beforeinput` that
          // could be canceled, as when the browser fills in a form.
          if (!(event as InputEvent).isComposing) takeOver(event)
        }),
        () => cancelAnimationFrame(selecting),
      ])
    },

    /** Lets the first segment carry what is wrong with the value. */
    bindRoot() {
      // Remembered so that its message can be cleared when another segment becomes the first.
      // Otherwise the old one would go on blocking the form.
      let carrier: HTMLInputElement | undefined
      const validate = () => {
        const first = segments()[0]?.el as HTMLInputElement | undefined
        if (carrier && carrier !== first) setComponentValidity(carrier, '')
        carrier = first
        const problem = problemOf(store.get())
        if (first) setComponentValidity(first, problem?.message ?? '', problem?.flag)
      }
      // The segments may not be there yet while the root is being bound.
      queueMicrotask(validate)
      return store.subscribe(validate)
    },

    /** The segment nearest to a press between the segments. */
    nearestSegment({ clientX, target }: MouseEvent): HTMLElement | undefined {
      const all = segments().map(({ el }) => el)
      // A press on a segment is left to the browser, which focuses it by itself.
      if (!isEditable() || all.some((el) => el.contains(target as Node))) return
      const distance = (el: HTMLElement) => {
        const { left, right } = el.getBoundingClientRect()
        // Zero inside the segment. For one from 100 to 120, a press at 130 gives the largest of
        // -30, 10 and 0, which is 10.
        return Math.max(left - clientX, clientX - right, 0)
      }
      // The sort is stable, so the earlier of two equally near segments wins.
      return all.toSorted((a, b) => distance(a) - distance(b))[0]
    },

    bindInput: (el: HTMLInputElement) =>
      bindValueInput(el, {
        value: () => store.get().value ?? '',
        subscribe: store.subscribe,
        focus: () => segments()[0]?.el.focus(),
        reset() {
          const { value, defaultValue } = options()
          // Without a default, a reset empties the input.
          if (!keepsValueOnReset(value, defaultValue)) setValue(defaultValue ?? null, { reason: 'reset' })
        },
        disabled: (formDisabled) => store.set({ formDisabled }),
      }),
  }
}

/** A date or a time in one segment for each of its fields. */
export const dateInputPrimitive = definePrimitive({
  name: 'date-input',
  options: {
    kind: value<'date' | 'time'>(),
    value: value<string | null>(),
    defaultValue: value<string | null>(),
    onValueChange: value<(value: string | null, details: ChangeDetails) => void>(),
    granularity: value<DateFormat['granularity']>(),
    hourCycle: value<12 | 24>(),
    locale: 'string',
    min: 'string',
    max: 'string',
    /** The days that can't be chosen. */
    unavailable: value<readonly DateMatcher[]>(),
    controller: value<DateInputController>(),
    disabled: 'boolean',
    readOnly: 'boolean',
    debug: 'boolean',
  },
  state(options): DateInputState {
    const settings = settingsOf(options)
    const initial = options.value ?? options.defaultValue ?? null
    return {
      ...settings,
      value: normalized(initial, settings.format),
      fields: EMPTY_FIELDS,
      fieldsFor: '',
      buffer: null,
      formDisabled: false,
    }
  },
  sync(options) {
    const settings = settingsOf(options)
    const { value } = options
    // The key is left out when the page passes no value, since an undefined one would overwrite
    // the stored value. Null is passed on and empties the input.
    return { ...settings, ...(value !== undefined && { value: normalized(value, settings.format) }) }
  },
  api: dateInputApi,
  slots: (slot) => ({
    root: slot({
      role: 'group',
      state: (state) => ({
        items: layoutOf(state.format),
        disabled: isDisabled(state),
        invalid: isInvalid(state),
      }),
      attrs: (state) => ({
        'data-disabled': isDisabled(state) ? '' : undefined,
        'data-readonly': state.readOnly ? '' : undefined,
        'data-empty': state.value === null && !isPartial(state) ? '' : undefined,
      }),
      on: {
        mousedown: (event, { api }) => {
          // Pressing between the segments would take the focus away from the current one. The
          // click then focuses the nearest.
          if (api.nearestSegment(event)) event.preventDefault()
        },
        click: (event, { api }) => api.nearestSegment(event)?.focus({ preventScroll: true }),
      },
      bind: (_el, { api }) => api.bindRoot(),
    }),
    segment: slot({
      props: { type: 'key' },
      role: 'spinbutton',
      attrs(state, { key }) {
        const type = key as FieldType
        const fields = shownFields(state)
        const [min, max] = boundsOf(type, fields, state.format.hourCycle)
        return {
          inputmode: type === 'dayPeriod' ? 'text' : 'numeric',
          'aria-label': labelOf({ type, locale: state.format.locale }),
          'aria-valuenow': fields[type]?.toString(),
          'aria-valuemin': String(min),
          'aria-valuemax': String(max),
          'aria-valuetext': textOf(type, state) || 'Empty',
          'aria-invalid': isInvalid(state) ? 'true' : undefined,
          placeholder: type === 'year' ? '––––' : '––',
          autocomplete: 'off',
          autocorrect: 'off',
          autocapitalize: 'off',
          spellcheck: 'false',
          disabled: state.disabled ? '' : undefined,
          readonly: state.readOnly ? '' : undefined,
          'data-type': type,
          'data-empty': textOf(type, state) ? undefined : '',
        }
      },
      on: { keydown: (event, { api, key, el }) => api.keydown(event, key as FieldType, el!) },
      bind: (el, { api, key }) =>
        releaseAll([
          api.bindSegment(el as HTMLInputElement, key as FieldType),
          on(el, 'paste', (event) => api.paste(event)),
        ]),
    }),
    input: slot({
      attrs: ({ disabled }) => ({
        type: 'hidden',
        disabled: disabled ? '' : undefined,
      }),
      bind: (el, { api }) => api.bindInput(el as HTMLInputElement),
    }),
  }),
})
