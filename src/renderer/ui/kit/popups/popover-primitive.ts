/*
 * Defines the popover primitive: its options, how open and modal map between options and state,
 * and the functions behind it. The body joins a popup, a positioner for its content and a hover
 * behaviour that acts on the same popup.
 */
import type { ValuesOf } from '../kernel/kinds.ts'
import { type Context, definePrimitive, given } from '../kernel/primitive.ts'
import { type Anchor, type Positioner, position } from '../placement/positioner.ts'
import { hoverOpening } from './hover.ts'
import { createPopup } from './popup.ts'
import { type PopupPlacement, popupSlots } from './popup-slots.ts'
import { POPUP_OPTIONS, type PopupState, popupState } from './popup-state.ts'

const OPTIONS = {
  ...POPUP_OPTIONS,
  /** Makes the rest of the page inert. */
  modal: 'boolean',
  /** Also opens when the pointer rests on the trigger. */
  openOnHover: 'boolean',
  /** Keeps the pointer from opening it. */
  disabled: 'boolean',
  delay: 'number',
  closeDelay: 'number',
} as const

function popoverApiBody(context: Context<ValuesOf<typeof OPTIONS>, PopupState>) {
  const { options, element, parts, whenKept } = context
  const placement = (): PopupPlacement => parts('content')[0]?.props.placement ?? {}
  const popup = createPopup(context, {
    closesOnOutsidePress: () => true,
    closesOnFocusOut: true,
    flowsInTabOrder: true,
    // popup has no value until createPopup returns, so it may be read only inside this callback;
    // asking for the anchor earlier would throw. The popup's own anchor comes first, then that of
    // the content, then the active trigger.
    place: (content): Positioner =>
      position(
        (): Anchor | undefined =>
          popup.anchor() ?? placement().anchor ?? popup.activeTrigger() ?? element('trigger'),
        content,
        () => {
          // The content's placement is spread after the defaults and replaces them. Without a
          // sideOffset there, the gap is 8 with an arrow and 4 without.
          const arrow = element('arrow')
          // The arrow stands in the gap.
          return { align: 'center', sideOffset: arrow ? 8 : 4, ...given(placement()), arrow }
        },
      ),
  })
  const hover = hoverOpening(popup, () => {
    // disabled wins: when both it and openOnHover are true, hover gets false.
    const { openOnHover, disabled, ...delays } = options()
    return { ...delays, openOnHover: openOnHover && !disabled }
  })
  whenKept(() => hover.stop)
  return { popup, hover }
}

export const popoverPrimitive = definePrimitive({
  name: 'popover',
  options: OPTIONS,
  state: (options): PopupState => ({ ...popupState(options), modal: options.modal ?? false }),
  sync: ({ open, modal = false }) => ({ ...given({ open }), modal }),
  api: popoverApiBody,
  slots: (slot) => ({
    ...popupSlots(slot, 'dialog', 'popover'),
    arrow: slot({ attrs: () => ({ 'aria-hidden': 'true' }) }),
  }),
})
