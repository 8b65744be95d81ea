import { createDragSession } from '../controls/drag.ts'
import { dispatchChange, keepsValueOnReset, onFormReset, watchFieldsets } from '../forms/native-forms.ts'
import { type ChangeDetails, type ChangeRequest, createChange, createCommit } from '../kernel/change.ts'
import { type Controller, connectController, createController } from '../kernel/controller.ts'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import { value } from '../kernel/kinds.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import { displayOptions, formatNumber, type NumberFormat } from './number-display.ts'
import {
  indicatorStyle,
  isDisabled,
  isLocked,
  listOf,
  normalizeValue,
  type SliderSettings,
  type SliderState,
  type SliderValue,
  settingsOf,
  shapedLike,
  shareOf,
  thumbStyle,
  thumbValuesOf,
} from './slider-state.ts'
import { boundsOf, moveThumb, thumbForPress } from './slider-values.ts'
import { keyTarget } from './value-steps.ts'

interface SliderRequest extends ChangeRequest {
  /** The index of the thumb that moved, or null when the page or a form set the value. */
  thumb: number | null
}

export type SliderChangeDetails = ChangeDetails & SliderRequest

/** What a page can do with a slider from outside its component. */
export interface SliderOperations {
  getValue(): SliderValue
  /** Returns whether the value changed. */
  setValue(value: SliderValue, request?: Partial<ChangeRequest>): boolean
  focus(thumb?: number): void
}

export type SliderController = Controller<SliderOperations>
export const createSliderController = (): SliderController => createController<SliderOperations>()

interface SliderOptions extends SliderSettings {
  controller?: SliderController | undefined
}

const isRtl = (el: Element) => getComputedStyle(el).direction === 'rtl'

interface Gesture {
  /** The thumbs that the press may mean. They have the same value. */
  stack: number[]
  thumb: number | undefined
  /** The distance from the thumb to the pointer, which stays. */
  offset: number
  start: readonly number[]
  reason: string
}

function sliderApi(context: Context<SliderOptions, SliderState>) {
  const { store, options, element } = context
  const change = createChange(context)
  const reportCommit = createCommit(context)
  const drags = createDragSession()
  let gesture: Gesture | undefined
  /** The run of key presses that the next release commits. */
  let keyRun: { start: readonly number[]; thumb: number; event: Event } | undefined
  /** What was asked of a page that controls the value. It may render later than the next move. */
  let requested: SliderValue | undefined
  context.onOptions(() => {
    requested = undefined
    return undefined
  })

  const current = () => listOf(requested ?? store.get().value)
  const input = (thumb: number) => element('thumb-input', String(thumb)) as HTMLInputElement | undefined
  const focusThumb = (thumb: number) => input(thumb)?.focus({ preventScroll: true })

  function setValues(next: readonly number[], request: SliderRequest, notify = true): boolean {
    if (next === current()) return false
    const shaped = shapedLike(store.get().value, next)
    if (!change('value', shaped, request)) return false
    if (options().value !== undefined) requested = shaped
    if (request.thumb !== null) store.set({ last: request.thumb })
    if (notify) dispatchChange(input(request.thumb ?? 0), ['input'])
    return true
  }

  function commit(start: readonly number[], request: SliderRequest, notify = true) {
    const values = current()
    requested = undefined
    if (start.every((each, i) => each === values[i])) return
    reportCommit('value', shapedLike(store.get().value, values), request)
    if (notify) dispatchChange(input(request.thumb ?? 0), ['change'])
  }

  const moveTo = (thumb: number, target: number, request: Omit<SliderRequest, 'thumb'>, notify = true) =>
    setValues(moveThumb(current(), thumb, target, store.get()), { ...request, thumb }, notify)

  /** Begins a gesture at a value of the track, or on a thumb. Returns the thumb that gets the focus. */
  function begin(pressed: number, onThumb: number | undefined, event: Event): number {
    const start = current()
    const nearest = onThumb ?? thumbForPress(start, pressed)
    // A press exactly on several thumbs in one place leaves the choice to the direction of the drag.
    const place = nearest === undefined ? pressed : start[nearest]
    const stack = start.flatMap((each, i) => (each === place ? [i] : []))
    const thumb = onThumb !== undefined && stack.length > 1 ? undefined : nearest
    const offset = onThumb === undefined ? 0 : pressed - start[onThumb]!
    gesture = { stack, thumb, offset, start, reason: 'track-press' }
    const focused = thumb ?? stack[0]!
    store.set({ active: focused })
    if (onThumb === undefined && thumb !== undefined) moveTo(thumb, pressed, { reason: 'track-press', event })
    return focused
  }

  function move(pressed: number, event: Event) {
    if (!gesture) return
    const target = pressed - gesture.offset
    if (gesture.thumb === undefined) {
      const direction = Math.sign(target - gesture.start[gesture.stack[0]!]!)
      if (direction === 0) return
      gesture.thumb = gesture.stack.at(direction > 0 ? -1 : 0)!
      focusThumb(gesture.thumb)
      store.set({ active: gesture.thumb })
    }
    if (moveTo(gesture.thumb, target, { reason: 'drag', event })) gesture.reason = 'drag'
  }

  function end(event: Event) {
    const ended = gesture
    gesture = undefined
    store.set({ active: null })
    if (ended) commit(ended.start, { reason: ended.reason, event, thumb: ended.thumb ?? null })
  }

  function commitKeys(event?: Event) {
    const run = keyRun
    keyRun = undefined
    if (run) commit(run.start, { reason: 'step-key', event: event ?? run.event, thumb: run.thumb })
  }

  function setValue(next: SliderValue, { reason = 'imperative', event }: Partial<ChangeRequest> = {}) {
    const state = store.get()
    if (isLocked(state)) return false
    return change('value', shapedLike(state.value, listOf(normalizeValue(next, state))), { reason, event })
  }

  store.subscribe(({ keys }) => {
    const state = store.get()
    if (gesture && isLocked(state)) drags.cancel()
    // A range that has changed takes the slider's own value along.
    const isRangeNew = keys.some((key) => ['min', 'max', 'step', 'minStepsBetweenThumbs'].includes(key))
    if (isRangeNew && options().value === undefined && state.min <= state.max)
      store.set({ value: normalizeValue(state.value, state) })
  })
  context.whenKept(() => drags.cancel)
  connectController(context, {
    getValue: () => store.get().value,
    setValue,
    focus: (thumb = 0) => input(thumb)?.focus(),
  })

  return {
    press(event: PointerEvent, control: HTMLElement) {
      const state = store.get()
      if (!drags.accepts(event) || isLocked(state) || gesture) return
      const track = element('track') ?? control
      const { left, bottom, width, height } = track.getBoundingClientRect()
      const isReversed = isRtl(track)
      const valueAt = (x: number, y: number) => {
        const along = (x - left) / Math.max(width, 1)
        const share =
          state.orientation === 'vertical'
            ? (bottom - y) / Math.max(height, 1)
            : isReversed
              ? 1 - along
              : along
        return state.min + share * (state.max - state.min)
      }
      const thumb = (event.target as Element).closest<HTMLElement>('[data-index]')
      const onThumb = thumb && control.contains(thumb) ? Number(thumb.dataset.index) : undefined
      focusThumb(begin(valueAt(event.clientX, event.clientY), onThumb, event))
      drags.start(control, event, {
        onMove: ({ x, y, event: moved }) => move(valueAt(x, y), moved),
        onEnd: end,
      })
    },

    keydown(event: KeyboardEvent, thumb: number, el: HTMLElement) {
      const state = store.get()
      if (isDisabled(state)) return
      const { key, shiftKey } = event
      const { orientation } = state
      const values = current()
      const bounds = boundsOf(values, thumb, state)
      const target = keyTarget(key, { shiftKey, rtl: isRtl(el), orientation }, values[thumb]!, bounds, state)
      if (target === null) return
      event.preventDefault()
      if (state.readOnly) return
      keyRun = { start: values, thumb, ...keyRun, event }
      moveTo(thumb, target, { reason: 'step-key', event })
    },
    commitKeys,

    /** Keeps the native slider of a thumb in step with the state. Assistive technology may move it. */
    bindThumbInput(el: HTMLInputElement, thumb: number): Release {
      let written = ''
      const syncInput = () => {
        const state = store.get()
        const values = thumbValuesOf(state)
        const { lower, upper } = boundsOf(values, thumb, state)
        const texts = { min: String(lower), max: String(upper), value: String(values[thumb] ?? state.min) }
        for (const name of ['min', 'max', 'value'] as const)
          if (el[name] !== texts[name]) el[name] = texts[name]
        written = el.value
      }
      syncInput()
      return releaseAll([
        store.subscribe(syncInput),
        on(el, 'input', (event) => {
          // The slider's own event, for a value that the page may not have rendered yet.
          if (el.value === written) return
          const start = current()
          const request = { reason: 'accessibility-adjust', event }
          if (!store.get().readOnly && moveTo(thumb, el.valueAsNumber, request, false))
            commit(start, { ...request, thumb }, false)
          // The page may have refused it.
          setTimeout(syncInput)
        }),
        watchFieldsets(el, (formDisabled) => store.set({ formDisabled })),
        onFormReset(
          el,
          () => el.form,
          () => {
            if (!keepsValueOnReset(options().value, options().defaultValue))
              change('value', normalizeValue(store.get().initial, store.get()), { reason: 'reset' })
            syncInput()
          },
        ),
      ])
    },
  }
}

/** The native slider covers its thumb, so that the focus ring and what a screen reader outlines are in place. */
const THUMB_INPUT_STYLE =
  'position:absolute;inset:0;width:100%;height:100%;margin:0;opacity:0;pointer-events:none'

const flag = (isSet: boolean) => (isSet ? '' : undefined)

const flagsOf = (state: SliderState) => ({
  'data-orientation': state.orientation,
  'data-disabled': flag(isDisabled(state)),
  'data-readonly': flag(state.readOnly),
  'data-required': flag(state.required),
})

/**
 * A value, or several on one track. Each thumb has a hidden native slider, which takes the keys, speaks to screen
 * readers and is sent with its form.
 */
export const sliderPrimitive = definePrimitive({
  name: 'slider',
  options: {
    value: value<SliderValue>(),
    defaultValue: value<SliderValue>(),
    onValueChange: value<(value: never, details: SliderChangeDetails) => void>(),
    /** Called when the thumb is released or the key is. */
    onValueCommit: value<(value: never, details: SliderRequest) => void>(),
    min: 'number',
    max: 'number',
    step: 'number',
    /** What Page Up and an arrow with Shift add. By default ten steps. */
    largeStep: 'number',
    /** The least distance between two thumbs, in steps. */
    minStepsBetweenThumbs: 'number',
    orientation: value<'horizontal' | 'vertical'>(),
    disabled: 'boolean',
    readOnly: 'boolean',
    required: 'boolean',
    name: 'string',
    form: 'string',
    /** What screen readers say for a value. */
    format: value<NumberFormat>(),
    locale: 'string',
    controller: value<SliderController>(),
    debug: 'boolean',
  },
  state(options): SliderState {
    const settings = settingsOf(options)
    const { value: given, defaultValue } = options
    const initial = normalizeValue(given ?? defaultValue ?? settings.min, settings)
    return {
      ...settings,
      value: initial,
      initial: defaultValue ?? initial,
      formDisabled: false,
      active: null,
      last: null,
    }
  },
  sync(options) {
    const settings = settingsOf(options)
    const { value: controlled, defaultValue } = options
    return {
      ...settings,
      ...(controlled !== undefined && { value: normalizeValue(controlled, settings) }),
      ...(defaultValue !== undefined && { initial: defaultValue }),
    }
  },
  api: sliderApi,
  slots: (slot) => ({
    root: slot({
      role: (state) => (typeof state.value === 'number' ? undefined : 'group'),
      state: (state) => ({
        values: thumbValuesOf(state),
        shares: thumbValuesOf(state).map((each) => shareOf(each, state)),
        orientation: state.orientation,
        disabled: isDisabled(state),
        readOnly: state.readOnly,
        dragging: state.active !== null,
      }),
      attrs: (state) => ({ ...flagsOf(state), 'data-dragging': flag(state.active !== null) }),
      on: {
        pointerdown: (event, { api, el }) => api.press(event, el!),
        // The press has given the focus to a thumb, and must not take it away again.
        mousedown: (event) => event.preventDefault(),
      },
    }),
    track: slot({ attrs: flagsOf }),
    indicator: slot({ attrs: (state) => ({ ...flagsOf(state), style: indicatorStyle(state) }) }),
    thumb: slot({
      props: { index: 'key' },
      attrs: (state, { key }) => ({
        ...flagsOf(state),
        'data-index': key,
        'data-dragging': flag(state.active === Number(key)),
        style: thumbStyle(state, Number(key), shareOf(thumbValuesOf(state)[Number(key)] ?? state.min, state)),
      }),
    }),
    'thumb-input': slot({
      props: { index: 'key' },
      attrs(state, { key }) {
        const each = thumbValuesOf(state)[Number(key)] ?? state.min
        const { format, locale, step } = state
        const shown = typeof format === 'function' ? format : displayOptions(format, step)
        return {
          type: 'range',
          step: step > 0 ? String(step) : 'any',
          name: state.name,
          form: state.form,
          disabled: flag(isDisabled(state)),
          'aria-valuetext': formatNumber(each, locale, shown),
          'aria-orientation': state.orientation,
          'aria-readonly': state.readOnly ? 'true' : undefined,
          'data-disabled': flag(isDisabled(state)),
          'data-readonly': flag(state.readOnly),
          style: THUMB_INPUT_STYLE,
        }
      },
      on: {
        keydown: (event, { api, key, el }) => api.keydown(event, Number(key), el!),
        keyup: (event, { api }) => api.commitKeys(event),
        focusout: (_event, { api }) => api.commitKeys(),
      },
      bind: (el, { api, key }) => api.bindThumbInput(el as HTMLInputElement, Number(key)),
    }),
  }),
})
