/*
 * Builds the slots that connect elements to a popup: trigger, content, title and description.
 * Events on the trigger and content go to the popup's methods, which change its state, and the
 * slots turn that state back into attributes. The title and description report their presence to
 * the same state, and the content's ARIA references depend on it. Hover handling is optional and
 * is skipped where the API has none.
 */
import { ariaKeyshortcuts, bindPartShortcut } from '../controls/shortcuts.ts'
import { type Release, releaseAll } from '../kernel/events.ts'
import { value } from '../kernel/kinds.ts'
import type { SlotMaker } from '../kernel/primitive.ts'
import type { PlacementOptions } from '../placement/compute-placement.ts'
import type { Anchor } from '../placement/positioner.ts'
import type { SheetSettings } from '../sheet/sheet-settings.ts'
import type { hoverOpening } from './hover.ts'
import type { createPopup, FocusTarget } from './popup.ts'
import { type PopupState, popupContentAttributes, popupTriggerAttrs } from './popup-state.ts'

interface PopupApi {
  popup: ReturnType<typeof createPopup>
  hover?: ReturnType<typeof hoverOpening>
}

interface TriggerPart {
  api: PopupApi
  key: string
  props: { payload?: unknown; shortcut?: string | undefined }
  onProps(listener: () => void): Release
}

/** Lets the shortcut of a trigger open and close the popup. */
function bindShortcut(el: HTMLElement, part: TriggerPart): Release {
  const { popup } = part.api
  return bindPartShortcut(
    () => part.props.shortcut,
    (event) => {
      // Asks whether the popup is open at all, not whether it is open for this trigger. So the
      // shortcut of trigger B closes a popup that A opened, where a press on B would move it to B.
      const request = { reason: 'shortcut', event } as const
      if (popup.isOpen()) popup.hide(request)
      else popup.show({ ...request, trigger: part.key, payload: part.props.payload })
    },
    () => ({ layer: () => el, when: () => !el.matches(':disabled, [data-disabled]') }),
    part.onProps,
  )
}

/** Where a popup stands that belongs beside its trigger, or beside `anchor`. */
export interface PopupPlacement extends Partial<Omit<PlacementOptions, 'rtl'>> {
  anchor?: Anchor | undefined
}

/**
 * The popup reads most of these through the getter given to `bindContent`. `keepMounted` and
 * `hasLabel` are used only in the slot below.
 */
const CONTENT_PROPS = {
  initialFocus: value<FocusTarget>(),
  finalFocus: value<FocusTarget>(),
  keepMounted: 'boolean',
  inline: 'boolean',
  sheet: value<SheetSettings>(),
  drillIn: 'boolean',
  placement: value<PopupPlacement>(),
  /** The author names the content with `aria-label`. */
  hasLabel: 'boolean',
} as const

/** The parts that popovers and dialogs have in common. */
export function popupSlots<State extends PopupState, Api extends PopupApi>(
  slot: SlotMaker<State, Api>,
  role: string | ((state: State) => string),
  /** How the content is shown where it isn't a sheet. */
  presentation: 'popover' | 'dialog',
) {
  // A popup opened without a trigger counts as open for each of its triggers. Once it belongs to
  // trigger "a", "a" gives true and "b" gives false.
  const isOpenFor = ({ open, trigger }: PopupState, key: string) =>
    open && (trigger === null || trigger === key)
  const text = (name: 'title' | 'description', flag: 'titled' | 'described') =>
    slot({
      attrs: (_, { id }) => ({ id: `${id}-${name}` }),
      bind(_el, { store }) {
        // The flag lets the content refer to this element's id. Clearing it on release keeps
        // `aria-labelledby` or `aria-describedby` from pointing at an element that has gone;
        // without a title, the name falls back to the trigger.
        store.set({ [flag]: true } as Partial<State>)
        return () => store.set({ [flag]: false } as Partial<State>)
      },
    })

  return {
    trigger: slot({
      props: { triggerId: 'id', payload: value<unknown>(), shortcut: 'string' },
      state: (state, { key }) => ({ open: isOpenFor(state, key) }),
      attrs: (state, { id, key, props }) => ({
        ...popupTriggerAttrs(state, id, key),
        'aria-keyshortcuts': props.shortcut ? ariaKeyshortcuts(props.shortcut) : undefined,
      }),
      // The key tells the popup which trigger was pressed: it closes for the trigger it belongs to
      // and moves for another one, taking that trigger's payload along.
      press: ({ api, key, props }, event) => api.popup.press(key, props.payload, event),
      on: {
        pointerenter: (event, { api, key, props, el }) =>
          api.hover?.enterTrigger(event, el!, key, props.payload),
        pointerleave: (event, { api }) => api.hover?.leave(event),
        keydown: (event, { api, key, props, el }) => api.popup.triggerKeydown(event, el!, key, props.payload),
      },
      bind: bindShortcut,
    }),
    content: slot({
      props: CONTENT_PROPS,
      role,
      state: ({ open, payload }) => ({ open, payload }),
      // `mounted` stays true after `open` turns false, until the exit animation has finished, so
      // the content isn't removed halfway. `keepMounted` keeps it in the page while closed too.
      present: ({ mounted }, { props }) => mounted || props.keepMounted === true,
      attrs: (state, { id, props }) => ({
        ...popupContentAttributes(state, id, props.hasLabel, presentation),
        'data-inline': props.inline ? '' : undefined,
      }),
      on: {
        keydown: (event, { api, el }) => api.popup.keydown(event, el!),
        // Entering the content is reported as well as leaving the trigger, since the pointer may
        // cross from one to the other.
        pointerenter: (_event, { api }) => api.hover?.enterContent(),
        pointerleave: (event, { api }) => api.hover?.leave(event),
      },
      // The popup gets a getter, so it reads the props of the moment rather than those at binding.
      // Changed props also call `updateContent`, which lets a shown sheet or positioner follow
      // them. Both bindings end together.
      bind: (el, part) =>
        releaseAll([
          part.api.popup.bindContent(el, () => part.props),
          part.onProps(part.api.popup.updateContent),
        ]),
    }),
    title: text('title', 'titled'),
    description: text('description', 'described'),
  }
}
