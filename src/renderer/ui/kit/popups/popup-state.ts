import type { ChangeDetails } from '../kernel/change.ts'
import { type Controller, createController } from '../kernel/controller.ts'
import { value } from '../kernel/kinds.ts'
import type { Attributes } from '../kernel/part.ts'
import type { Anchor } from '../placement/positioner.ts'
import type { Presentation } from './presentation.ts'

export type PopupReason =
  | 'trigger-press'
  | 'trigger-hover'
  | 'trigger-focus'
  | 'shortcut'
  | 'outside-press'
  | 'escape-key'
  | 'focus-out'
  | 'swipe'
  | 'close-press'
  | 'action'
  | 'parent-close'
  | 'imperative'

export interface PopupDetails extends ChangeDetails {
  reason: PopupReason
  /** The value of the button that closed the popup. */
  returnValue?: string
}

export type ElementTarget = Element | string | { readonly current: Element | null }

/** What a controller can do with a popup. */
export interface PopupOperations {
  isOpen(): boolean
  /** Opens the popup beside `anchor`. For an open popup, it changes what is given. */
  open(request?: { payload?: unknown; anchor?: Anchor; event?: Event }): boolean
  /** `focus: false` leaves the focus where it is. */
  close(request?: { event?: Event; focus?: boolean }): boolean
}

export type PopupController = Controller<PopupOperations>

/** Makes a controller for a `Popover` or a `Dialog`. */
export const createPopupController = (): PopupController => createController<PopupOperations>()

/** The options of every popup. */
export const POPUP_OPTIONS = {
  open: 'boolean',
  defaultOpen: 'boolean',
  onOpenChange: value<(open: boolean, details: PopupDetails) => void>(),
  /** Called when the popup's animation has ended. */
  onOpenChangeComplete: value<(open: boolean) => void>(),
  /** False lets only the page and the popup's own buttons close it. */
  dismissible: 'boolean',
  /** Called when the user tries to dismiss a popup that isn't dismissible. */
  onDismissAttempt: value<(attempt: { reason: PopupReason; event: Event | undefined }) => void>(),
  /** By default the popup is never a bottom sheet. */
  presentation: value<Presentation>(),
  /** Drives the popup from outside, and connects triggers that stand elsewhere. */
  controller: value<PopupController>(),
  /** What stays usable while the popup makes the page inert: elements, refs or selectors. */
  persistentElements: value<readonly ElementTarget[]>(),
  debug: 'boolean',
} as const

export interface PopupState {
  open: boolean
  /** The content is in the page, also while it animates out. */
  mounted: boolean
  /** The key of the trigger that the popup belongs to now. */
  trigger: string | null
  /** What that trigger handed over. */
  payload: unknown
  titled: boolean
  described: boolean
  /** The rest of the page is out of reach while the popup is open. */
  modal: boolean
  /** The popup is shown as a bottom sheet, which is modal. */
  sheet: boolean
  /** The page is within reach for now, although the popup is modal. */
  pageUsable: boolean
}

export const isModal = ({ modal, sheet, pageUsable }: Pick<PopupState, 'modal' | 'sheet' | 'pageUsable'>) =>
  (modal || sheet) && !pageUsable

export interface PopupOptions {
  open?: boolean | undefined
  defaultOpen?: boolean | undefined
  dismissible?: boolean | undefined
  presentation?: Presentation | undefined
  controller?: PopupController | undefined
  persistentElements?: readonly ElementTarget[] | undefined
  onOpenChangeComplete?: ((open: boolean) => void) | undefined
  onDismissAttempt?: ((attempt: { reason: PopupReason; event: Event | undefined }) => void) | undefined
}

export const popupState = ({ open, defaultOpen }: PopupOptions): Omit<PopupState, 'modal'> => ({
  open: open ?? defaultOpen ?? false,
  mounted: open ?? defaultOpen ?? false,
  trigger: null,
  payload: undefined,
  titled: false,
  described: false,
  sheet: false,
  pageUsable: false,
})

export function popupTriggerAttrs(
  { open, mounted, trigger }: PopupState,
  id: string,
  key: string,
): Attributes {
  const isActive = trigger === null || trigger === key
  return {
    id: trigger === key ? `${id}-trigger` : undefined,
    'aria-haspopup': 'dialog',
    'aria-expanded': String(open && isActive),
    'aria-controls': mounted && trigger === key ? `${id}-content` : undefined,
    'data-open': open && isActive ? '' : undefined,
  }
}

/** Without a title the content is named by its trigger. */
export const popupContentAttributes = (
  { open, trigger, titled, described, ...state }: PopupState,
  id: string,
  hasLabel: boolean | undefined,
  presentation: string,
): Attributes => ({
  id: `${id}-content`,
  tabindex: '-1',
  'aria-labelledby': hasLabel
    ? undefined
    : titled
      ? `${id}-title`
      : trigger === null
        ? undefined
        : `${id}-trigger`,
  'aria-modal': isModal(state) ? 'true' : undefined,
  'aria-describedby': described ? `${id}-description` : undefined,
  'data-open': open ? '' : undefined,
  'data-presentation': state.sheet ? 'sheet' : presentation,
})
