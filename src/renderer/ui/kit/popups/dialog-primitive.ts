import { announcePending } from '../controls/announce-pending.ts'
import { ACTION_CANCELED } from '../controls/run-action.ts'
import type { ValuesOf } from '../kernel/kinds.ts'
import { type Context, definePrimitive, given } from '../kernel/primitive.ts'
import { createPopup } from './popup.ts'
import { popupSlots } from './popup-slots.ts'
import { isModal, POPUP_OPTIONS, type PopupState, popupState } from './popup-state.ts'
import { isTabbable } from './tab-order.ts'

interface DialogState extends PopupState {
  /** The action of a close button is running. */
  pending: boolean
  alert: boolean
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

function dialogApi(context: Context<ValuesOf<typeof OPTIONS>, DialogState>) {
  const { store, options, parts } = context
  const popup = createPopup(context, {
    closesOnOutsidePress: () => !store.get().alert && (options().closeOnOutsidePress ?? isModal(store.get())),
    closesOnFocusOut: false,
    escapesOnlyInside: () => !isModal(store.get()),
    isBusy: () => store.get().pending,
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
  })

  return {
    popup,

    /** Closes the dialog, or runs an action first. The dialog stays open until it is done, and if it fails. */
    pressClose(event: Event, action?: () => unknown): unknown {
      const { open, pending } = store.get()
      if (!open || pending) return
      if (!action) return void popup.pressClose(event)
      const started = opening
      const finish = (result: unknown) => {
        if (started === opening && result !== ACTION_CANCELED) popup.pressClose(event, 'action')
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
  }),
  sync: (options) => ({ ...given({ open: options.open }), ...followedOptions(options) }),
  api: dialogApi,
  slots: (slot) => ({
    ...popupSlots(slot, ({ alert }) => (alert ? 'alertdialog' : 'dialog')),
    close: slot({ props: { closeId: 'id' } }),
  }),
})
