/*
 * Extends the radio group's options, state and API with an orientation and an indicator that is
 * placed through custom properties. When the value in the store changes, the indicator first works
 * out the direction of the move, then has the chosen segment measured again and writes its box to
 * its own element.
 */
import { releaseAll } from '../kernel/events.ts'
import { value } from '../kernel/kinds.ts'
import { definePrimitive } from '../kernel/primitive.ts'
import { bindIndicator, type Direction, directionBetween } from './indicator.ts'
import {
  isGroupDisabled,
  type RadioGroupState,
  radioGroupApi,
  radioGroupOptions,
  radioGroupState,
  radioSlots,
  syncRadioGroup,
} from './radio-group-primitive.ts'

type SegmentsOrientation = 'horizontal' | 'vertical'

interface SegmentedControlState extends RadioGroupState {
  orientation: SegmentsOrientation
  /** Where the choice last moved. */
  direction: Direction
}

/** The measures of the chosen segment that the indicator gets as custom properties. */
const MEASURES = ['left', 'top', 'width', 'height'] as const

/** A radio group in a row or a column, with an indicator that follows the chosen segment. */
export const segmentedControlPrimitive = definePrimitive({
  name: 'segmented-control',
  options: { ...radioGroupOptions, orientation: value<SegmentsOrientation>() },
  state: (options): SegmentedControlState => ({
    ...radioGroupState(options),
    orientation: options.orientation ?? 'horizontal',
    direction: 'none',
  }),
  // Leaves out `direction`, which comes from moves of the choice and not from the options.
  sync: (options) => ({ ...syncRadioGroup(options), orientation: options.orientation ?? 'horizontal' }),
  api: (context) => radioGroupApi(context),
  slots: (slot) => ({
    ...radioSlots(slot, (state) => ({
      value: state.value,
      disabled: isGroupDisabled(state),
      readOnly: state.readOnly,
      required: state.required,
      orientation: state.orientation,
    })),
    indicator: slot({
      role: 'presentation',
      state: ({ value: chosen, orientation, direction }) => ({ value: chosen, orientation, direction }),
      attrs: ({ orientation, direction }) => ({
        'data-orientation': orientation,
        'data-activation-direction': direction,
      }),
      bind(el, part) {
        const { api, store } = part
        const segment = (key: string | null) => (key === null ? undefined : api.radio(key))
        // The choice that was followed last. It starts at the current value, so the first
        // placement doesn't count as a move.
        let chosen = store.get().value

        /** Notes the direction of a new choice before its place is measured, so that styles find both at once. */
        function follow() {
          const { value: next, orientation } = store.get()
          if (next === chosen) return false
          const [from, to] = [segment(chosen), segment(next)].map((each) => each?.getBoundingClientRect())
          // Has to come before `store.set` below: that write can call the subscriber again, which
          // then finds nothing new and stops.
          chosen = next
          const direction = directionBetween(from, to, orientation)
          // Set on the element directly, so that the attribute is there before the measuring,
          // without waiting for a render.
          el.dataset.activationDirection = direction
          store.set({ direction })
          return true
        }
        return bindIndicator({
          list: () => api.group() ?? el.parentElement,
          active: () => segment(store.get().value),
          itemSelector: '[role="radio"]',
          subscribe: (remeasure) =>
            releaseAll([
              store.subscribe(() => {
                // Other changes of the store, including the write of `direction`, don't measure
                // again.
                if (follow()) remeasure()
              }),
              // The segments may have changed places.
              part.onProps(remeasure),
            ]),
          // A box 80 wide sets `--segmented-control-indicator-width` to `80px`. Without a box the
          // properties are removed, so no old place lingers.
          write(box) {
            for (const measure of MEASURES) {
              const name = `--segmented-control-indicator-${measure}`
              if (box) el.style.setProperty(name, `${box[measure]}px`)
              else el.style.removeProperty(name)
            }
          },
        })
      },
    }),
  }),
})
