import { value } from '../kernel/kinds.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import { sourceOf } from '../kernel/source.ts'
import type { Align, Side } from '../placement/compute-placement.ts'
import { type Positioner, position } from '../placement/positioner.ts'
import { type HoverGroup, hoverOpening } from './hover.ts'
import { createPopup } from './popup.ts'
import { type PopupOptions, type PopupState, popupState } from './popup-state.ts'

/** Long enough that a pointer that passes over a row of buttons opens nothing. */
const DELAY_MS = 600
/** A window that has no more room beside a control, such as the island's strips, shows no tooltip over it. */
const LEAST_ROOM_PX = 28

interface TooltipOptions extends PopupOptions {
  side?: Side | undefined
  align?: Align | undefined
  delay?: number | undefined
  group?: HoverGroup | undefined
}

function tooltipApi(context: Context<TooltipOptions, PopupState>) {
  const { options, element, whenKept } = context
  const popup = createPopup(context, {
    takesFocus: false,
    closesOnOutsidePress: () => true,
    closesOnFocusOut: false,
    place: (content): Positioner =>
      position(
        () => element('trigger'),
        content,
        () => {
          const { side = 'top', align = 'center' } = options()
          return { side, align }
        },
      ),
  })
  function hasRoom(): boolean {
    const { top = 0, bottom = 0 } = element('trigger')?.getBoundingClientRect() ?? {}
    const below = innerHeight - bottom
    return (options().side === 'bottom' ? below : Math.max(top, below)) >= LEAST_ROOM_PX
  }
  const hover = hoverOpening(
    popup,
    () => ({ openOnHover: hasRoom(), delay: options().delay ?? DELAY_MS }),
    () => options().group,
  )
  whenKept(() => hover.stop)
  return {
    popup,
    hover,
    /** Opens only for the keyboard: a press has told already what the control does. */
    focus(event: Event) {
      if (sourceOf() === 'keyboard' && hasRoom()) popup.show({ reason: 'trigger-focus', event })
    },
    close(event: Event) {
      hover.stop()
      popup.hide({ reason: 'trigger-press', event })
    },
  }
}

export const tooltipPrimitive = definePrimitive({
  name: 'tooltip',
  options: { side: value<Side>(), align: value<Align>(), delay: 'number', group: value<HoverGroup>() },
  state: (): PopupState => ({ ...popupState({}), modal: false }),
  api: tooltipApi,
  slots: (slot) => ({
    trigger: slot({
      props: { isName: 'boolean' },
      attrs: (_, { id, props }) => ({ 'aria-describedby': props.isName ? undefined : `${id}-content` }),
      on: {
        pointerenter: (event, { api, key, el }) => api.hover.enterTrigger(event, el!, key, undefined),
        pointerleave: (event, { api }) => api.hover.leave(event),
        pointerdown: (event, { api }) => api.close(event),
        focusin: (event, { api }) => api.focus(event),
        focusout: (event, { api }) => api.close(event),
      },
    }),
    // It stays in the page, so that screen readers can read it without opening it.
    content: slot({
      role: 'tooltip',
      attrs: ({ open }, { id }) => ({ id: `${id}-content`, 'data-open': open ? '' : undefined }),
      bind: (el, { api }) => api.popup.bindContent(el, () => ({})),
    }),
  }),
})
