import { announcePending } from '../controls/announce-pending.ts'
import { ACTION_CANCELED } from '../controls/run-action.ts'
import type { Release } from '../kernel/events.ts'
import type { ValuesOf } from '../kernel/kinds.ts'
import { type Context, definePrimitive, given } from '../kernel/primitive.ts'
import { openNestedDialog } from './nested-dialogs.ts'
import { createPopup } from './popup.ts'
import { popupSlots } from './popup-slots.ts'
import { isModal, POPUP_OPTIONS, type PopupState, popupState } from './popup-state.ts'
import { isTabbable } from './tab-order.ts'

interface DialogState extends PopupState {
  /** The action of a close button is running. */
  pending: boolean
  alert: boolean
  /** It was opened from another dialog. */
  nested: boolean
  /** How many open dialogs stand on top of each other above this one. */
  stack: number
}

const OPTIONS = {
  ...POPUP_OPTIONS,
  /** Asks for an answer: a press beside the dialog doesn't close it, and the focus begins on a close button. */
  alert: 'boolean',
  /** False leaves the page usable beside the dialog. */
  modal: 'boolean',
  /** By default a press beside the dialog closes only a modal one. */
  closeOnOutsidePress: 'boolean',
  /** What screen readers say while an action takes long. */
  pendingAnnouncement: 'string',
} as const

function dialogApiBody(context: Context<ValuesOf<typeof OPTIONS>, DialogState>) {
  const { store, options, parts } = context
  let leaveNesting: Release | undefined
  function closesOnOutsidePress() {
    const { dismissible, closeOnOutsidePress } = options()
    const isFullyModal = isModal(store.get())
    // A press beside a dialog that leaves the page usable is meant for the page, so it is no attempt to close the dialog.
    if (store.get().alert || (dismissible === false && !isFullyModal)) return false
    return closeOnOutsidePress ?? isFullyModal
  }
  const popup = createPopup(context, {
    closesOnOutsidePress,
    closesOnFocusOut: false,
    escapesOnlyInside: () => !isModal(store.get()),
    isBusy: () => store.get().pending,
    onShow(layer) {
      const { isNested, leave } = openNestedDialog({
        layer,
        setStack: (stack) => store.set({ stack }),
        close: () => popup.hide({ reason: 'parent-close' }),
      })
      leaveNesting = leave
      store.set({ nested: isNested })
      return leave
    },
    preferredFocus: () =>
      store.get().alert ? parts('close').find(({ el }) => isTabbable(el))?.el : undefined,
  })
  announcePending(context, () => store.get().pending)

  /** Grows with every opening, so that an action that outlives its dialog closes no later one. */
  let opening = 0
  store.subscribe(({ keys }) => {
    if (!keys.includes('open')) return
    opening += 1
    store.set({ pending: false })
    // The dialogs that were opened from this one close with it, before it has animated out.
    if (!store.get().open) leaveNesting?.()
  })

  return {
    popup,

    /** Closes the dialog, or runs an action first. The dialog stays open until it is done, and if it fails. */
    closePress(event: Event, action?: () => unknown): unknown {
      const { open, pending } = store.get()
      if (!open || pending) return
      if (!action) return void popup.closePress(event)
      const started = opening
      const finish = (result: unknown) => {
        if (started === opening && result !== ACTION_CANCELED) popup.closePress(event, 'action')
      }
      const result = action()
      if (!(result instanceof Promise)) return finish(result)
      store.set({ pending: true })
      return result.then(finish).finally(() => {
        if (started === opening) store.set({ pending: false })
      })
    },
  }
}

const followedOptions = ({ alert = false, modal = true }: ValuesOf<typeof OPTIONS>) => ({
  alert,
  modal: alert || modal,
})

export const dialogPrimitive = definePrimitive({
  name: 'dialog',
  options: OPTIONS,
  state: (options): DialogState => ({
    ...popupState(options),
    ...followedOptions(options),
    pending: false,
    nested: false,
    stack: 0,
  }),
  sync: (options) => ({ ...given({ open: options.open }), ...followedOptions(options) }),
  api: dialogApiBody,
  slots: (slot) => {
    const slots = popupSlots(slot, ({ alert }) => (alert ? 'alertdialog' : 'dialog'), 'dialog')
    return {
      ...slots,
      content: slot({
        ...slots.content,
        attrs: (state, part) => ({
          ...slots.content.attrs?.(state, part),
          'data-nested': state.nested ? '' : undefined,
          'data-stack': state.stack > 0 ? String(state.stack) : undefined,
        }),
      }),
      backdrop: slot({
        present: ({ mounted }) => mounted,
        attrs: ({ open }) => ({ 'data-open': open ? '' : undefined }),
        bind: (el, { api }) => api.popup.bindBackdrop(el),
      }),
      close: slot({ props: { closeId: 'id' } }),
    }
  },
})
