import { type ChangeRequest, createChange } from '../kernel/change.ts'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import type { Context } from '../kernel/primitive.ts'
import { changeSource, type Source, sourceOf } from '../kernel/source.ts'
import type { PresentedSheet } from '../sheet/present-sheet.ts'
import type { SheetSettings } from '../sheet/sheet-settings.ts'
import { animateIn, animateOut } from './animations.ts'
import { rememberFocus } from './focus-return.ts'
import { inertOutside } from './inert-outside.ts'
import { type Layer, layers } from './layer-stack.ts'
import { isModal, type PopupOptions, type PopupReason, type PopupState } from './popup-state.ts'
import { loadSheet, preloadSheet, presentsSheet } from './presentation.ts'
import { lockScroll } from './scroll-lock.ts'
import { tabbables, wrapTab } from './tab-order.ts'

type SheetModule = Awaited<ReturnType<typeof loadSheet>>

/** Reasons of closing a popup without having chosen anything in it. */
const DISMISSALS: PopupReason[] = ['outside-press', 'escape-key', 'focus-out', 'swipe']
/** Reasons that close even a popup that is busy. */
const OVERRIDES: PopupReason[] = ['action', 'parent-close', 'imperative']

/** "none", "content", a selector, or a function that returns the element. */
export type FocusTarget = string | (() => HTMLElement | null | undefined)

/** What differs between the kinds of popups. */
export interface PopupKind {
  closesOnOutsidePress(): boolean
  /** Closes when the focus moves elsewhere. */
  closesOnFocusOut: boolean
  /** Leaves Escape to the page while the focus is outside. */
  escapesOnlyInside?(): boolean
  /** Refuses a close for now, such as while an action is running. */
  isBusy?(): boolean
  /** What gets the focus, in place of the first element that takes it. */
  preferredFocus?(content: HTMLElement): HTMLElement | undefined
  /** Keeps the content beside its anchor. */
  place?(content: HTMLElement): Release
}

interface ShowRequest extends ChangeRequest {
  reason: PopupReason
  trigger?: string
  payload?: unknown
}

interface HideRequest extends ChangeRequest {
  reason: PopupReason
  returnValue?: string | undefined
}

const buttonValue = (button: EventTarget | null) =>
  (button instanceof HTMLButtonElement && button.value) || undefined

export interface ContentOptions {
  /** The content stays where it is in the page, in place of above it. */
  inline?: boolean | undefined
  initialFocus?: FocusTarget | undefined
  finalFocus?: FocusTarget | undefined
  /** How the popup behaves where it is a sheet. */
  sheet?: SheetSettings | undefined
  /** In a sheet, the content takes the place of what the sheet shows. Otherwise it is a popup of its own. */
  drillIn?: boolean | undefined
}

function focusTarget(target: FocusTarget, root: HTMLElement): HTMLElement | null | undefined {
  if (typeof target === 'function') return target()
  return target === 'content' ? root : root.querySelector<HTMLElement>(target)
}

/** Opens and closes one popup: its state, its place above the page, and the focus. */
export function createPopup<State extends PopupState>(
  context: Context<PopupOptions, State>,
  kind: PopupKind,
) {
  const store = context.store as unknown as Context<PopupOptions, PopupState>['store']
  const { options, element, parts, whenKept } = context
  const change = createChange({ ...context, store })
  const activeTrigger = () => {
    const { trigger } = store.get()
    return trigger === null ? undefined : element('trigger', trigger)
  }

  /** How the open popup was opened. */
  let opener: Source | 'hover' = 'programmatic'
  let focusBefore: ReturnType<typeof rememberFocus> | undefined
  let closing: HideRequest | undefined
  let bound:
    | { el: HTMLElement; options: () => ContentOptions; autoFocused?: HTMLElement | undefined }
    | undefined
  let stopExit: Release | undefined
  /** Takes the shown content from above the page. */
  let conceal: Release | undefined
  /** Gives the page back to the user. Done as the popup begins to close. */
  let thaw: Release | undefined
  let sheet: PresentedSheet | undefined
  /** The popup was open when its page mounted it, so a sheet doesn't rise. */
  let opensAtMount = false
  /** False until the component is mounted. Its content is bound before that. */
  let isKept = false

  const openerOf = ({ reason, event }: ShowRequest) =>
    reason === 'trigger-hover' ? 'hover' : changeSource(reason, event)

  function noteFocus() {
    focusBefore = rememberFocus({
      trigger: activeTrigger(),
      otherTrigger: element('trigger'),
      byKeyboard: opener === 'keyboard',
    })
  }

  function show({ trigger, payload, ...request }: ShowRequest): boolean {
    const before = store.get()
    if (before.open) {
      if (trigger === undefined || trigger === before.trigger) return true
      store.set({ trigger, payload })
      opener = openerOf(request)
      noteFocus()
      return true
    }
    // Set first, so that the page's callback finds them.
    store.set({ trigger: trigger ?? null, payload })
    opener = openerOf(request)
    const isAccepted = change('open', true, request)
    if (!isAccepted) store.set({ trigger: before.trigger, payload: before.payload })
    return isAccepted
  }

  function hide(request: HideRequest): boolean {
    const { reason, event } = request
    const isDismissal = DISMISSALS.includes(reason)
    const isBusy = kind.isBusy?.() && !OVERRIDES.includes(reason)
    if (isBusy || (isDismissal && options().dismissible === false)) {
      if (isDismissal && reason !== 'focus-out') options().onDismissAttempt?.({ reason, event })
      return false
    }
    closing = request
    const isAccepted = change('open', false, request)
    if (!isAccepted) closing = undefined
    return isAccepted
  }

  function focusInitially(content: HTMLElement) {
    const { initialFocus } = bound!.options()
    if (opener === 'hover' || initialFocus === 'none') return
    const chosen = initialFocus
      ? focusTarget(initialFocus, content)
      : (content.querySelector<HTMLElement>('[data-autofocus]') ??
        kind.preferredFocus?.(content) ??
        tabbables(content)[0])
    const target = chosen ?? content
    target.focus({ preventScroll: true })
    if (target instanceof HTMLInputElement && target.value) target.select()
  }

  function freezePage(content: HTMLElement, layer: Layer): Release {
    const { persistent, active } = layers(content.ownerDocument)
    const above = active().filter((each) => each !== layer && !each.contains(content))
    const inert = inertOutside([content, ...persistent(), ...above.flatMap((each) => each.element() ?? [])])
    layer.keep = inert.keep
    const unlock = lockScroll(content.ownerDocument)
    return () => {
      layer.keep = undefined
      inert.release()
      unlock()
    }
  }

  function reveal() {
    const own = bound!
    if (own.options().inline) store.set({ sheet: false })
    if (!store.get().sheet) return place()
    const placeIfOpen = (sheets?: SheetModule) => {
      if (bound === own && store.get().open && !conceal) place(sheets)
    }
    loadSheet().then(placeIfOpen, () => {
      store.set({ sheet: false })
      placeIfOpen()
    })
  }

  /** Puts the content above the page. */
  function place(sheets?: SheetModule) {
    const { el, autoFocused, options: contentOptions } = bound!
    const { inline, drillIn } = contentOptions()
    const doc = el.ownerDocument
    /** The sheet that shows the content as a page of its own. */
    const panel = sheets && drillIn ? sheets.panelAround(el) : undefined
    if (!inline && !panel) el.showPopover()
    const layer: Layer = {
      active: () => store.get().open,
      exiting: () => !store.get().open,
      element: () => el,
      contains: (node) =>
        (panel ?? el).contains(node) ||
        // A press on a trigger is the trigger's business.
        parts('trigger').some(({ el: trigger }) => trigger.contains(node) && !trigger.matches(':disabled')),
      modal: false,
      blocking: false,
      onOutsidePress(event) {
        if (kind.closesOnOutsidePress()) hide({ reason: 'outside-press', event })
        else if (layer.modal) options().onDismissAttempt?.({ reason: 'outside-press', event })
      },
      onEscape(event) {
        if (kind.escapesOnlyInside?.() && !(panel ?? el).contains(doc.activeElement)) return
        event.preventDefault()
        hide({ reason: 'escape-key', event })
      },
      close: (event) => hide({ reason: 'parent-close', event }),
      focusOrigins: () => focusBefore?.origins ?? [],
    }
    const pop = layers(doc).push(layer)
    function setPageUsable(pageUsable: boolean) {
      if (!store.get().open) return
      store.set({ pageUsable })
      layer.modal = layer.blocking = isModal(store.get())
      if (layer.modal) thaw ??= freezePage(el, layer)
      else thaw = void thaw?.()
    }
    setPageUsable(panel !== undefined)
    if (panel) sheet = sheets?.drillIn(el, panel, activeTrigger())
    else
      sheet = sheets?.presentSheet(el, {
        settings: () => contentOptions().sheet ?? {},
        animate: !opensAtMount,
        dismissible: () => options().dismissible !== false,
        isOpen: () => store.get().open,
        requestClose: (event) => hide({ reason: 'swipe', event }),
        onDismissAttempt: (event) => options().onDismissAttempt?.({ reason: 'swipe', event }),
        setPageUsable,
      })
    const unplace = inline || sheet ? undefined : kind.place?.(el)
    const stopEnter = animateIn(el, () => options().onOpenChangeComplete?.(true))
    if (autoFocused) autoFocused.focus({ preventScroll: true })
    else focusInitially(el)
    conceal = () => {
      conceal = undefined
      thaw?.()
      thaw = undefined
      stopEnter()
      unplace?.()
      sheet?.destroy()
      sheet = undefined
      pop()
      if (el.isConnected && !inline && !panel) el.hidePopover()
    }
  }

  function opened() {
    closing = undefined
    stopExit?.()
    stopExit = undefined
    conceal?.()
    noteFocus()
    store.set({ mounted: true, sheet: presentsSheet(options().presentation), pageUsable: false })
    if (bound) reveal()
  }

  function giveFocusBack(content: HTMLElement) {
    const { finalFocus } = bound?.options() ?? {}
    if (finalFocus === 'none') return
    focusBefore?.giveBack(content, finalFocus ? focusTarget(finalFocus, document.body) : undefined)
  }

  function closed() {
    const request = closing
    closing = undefined
    const finish = () => {
      stopExit = undefined
      conceal?.()
      opener = 'programmatic'
      store.set({ mounted: false, trigger: null })
      options().onOpenChangeComplete?.(false)
    }
    if (!bound || !conceal) {
      finish()
      return
    }
    const { el } = bound
    const doc = el.ownerDocument
    for (const layer of layers(doc).active())
      if (el.contains(layer.element() ?? null)) layer.close(request?.event)
    const hadFocus = doc.activeElement === doc.body || el.contains(doc.activeElement)
    thaw?.()
    thaw = undefined
    sheet?.close()
    stopExit = animateOut(el, finish)
    if (!hadFocus || request?.reason === 'focus-out' || request?.reason === 'trigger-hover') return
    if (request?.reason !== 'outside-press' || isModal(store.get())) {
      giveFocusBack(el)
      const focused = doc.activeElement
      // The page may remove the trigger as the popup closes, such as with the row that it has deleted.
      setTimeout(() => {
        if (!focused?.isConnected && doc.activeElement === doc.body) giveFocusBack(el)
      })
      return
    }
    // The press moves the focus itself. It comes back only if nothing has taken it by the release.
    const giveBackIfLost = () =>
      setTimeout(() => {
        if (doc.activeElement === doc.body) giveFocusBack(el)
      })
    if (request.event?.type === 'click') giveBackIfLost()
    else doc.addEventListener('pointerup', giveBackIfLost, { capture: true, once: true })
  }

  whenKept(() => {
    isKept = true
    preloadSheet(options().presentation)
    opensAtMount = store.get().open
    if (opensAtMount) opened()
    const unsubscribe = store.subscribe(({ keys }) => {
      if (!keys.includes('open')) return
      opensAtMount = false
      if (store.get().open) opened()
      else closed()
    })
    return () => {
      isKept = false
      unsubscribe()
      stopExit?.()
      conceal?.()
    }
  })

  return {
    isOpen: () => store.get().open,
    setOpen: (open: boolean, request: Partial<HideRequest> = {}) =>
      open ? show({ reason: 'imperative', ...request }) : hide({ reason: 'imperative', ...request }),
    show,
    hide,
    /** Closes the popup for a press on one of its buttons. */
    pressClose: (event: Event, reason: 'close-press' | 'action' = 'close-press') =>
      hide({ reason, event, returnValue: buttonValue((event.target as Element).closest('button')) }),
    activeTrigger,
    opener: () => opener,
    /** The content while it is above the page. */
    shown: () => (conceal ? bound?.el : undefined),

    /** Applies new settings to a shown sheet. */
    updateSheet: () => sheet?.update?.(),

    /** Opens, closes, or brings an open popup to another trigger. */
    press(key: string, payload: unknown, event: Event) {
      const { open, trigger } = store.get()
      const request = { reason: 'trigger-press', event, trigger: key, payload } as const
      if (!open || (trigger !== null && trigger !== key)) show(request)
      else if (opener === 'hover') opener = changeSource('trigger-press', event)
      else hide({ reason: 'trigger-press', event })
    },

    bindContent(el: HTMLElement, contentOptions: () => ContentOptions): Release {
      const { activeElement } = el.ownerDocument
      // React has focused an `autoFocus` element by now. It loses the focus until the content is shown.
      bound = {
        el,
        options: contentOptions,
        autoFocused: el.contains(activeElement) ? (activeElement as HTMLElement) : undefined,
      }
      if (!contentOptions().inline) el.popover = 'manual'
      if (isKept && store.get().open) reveal()
      return releaseAll([
        on(el, 'focusout', (event) => {
          const to = event.relatedTarget as HTMLElement | null
          if (!kind.closesOnFocusOut || !to || !store.get().open || el.contains(to)) return
          const { layerOf, inPersistent } = layers(el.ownerDocument)
          // A press on another trigger moves the popup there.
          const isPress =
            sourceOf() !== 'keyboard' && parts('trigger').some(({ el: trigger }) => trigger.contains(to))
          const isInPopupAbove = layerOf(to) !== undefined && layerOf(to) !== layerOf(el)
          if (!isPress && !isInPopupAbove && !inPersistent(to) && !activeTrigger()?.contains(to))
            hide({ reason: 'focus-out', event })
        }),
        on(el, 'submit', (event) => {
          const { submitter, target } = event
          const form = target as HTMLFormElement
          const method = submitter?.getAttribute('formmethod') ?? form.getAttribute('method')
          // A popup that lies in this one closes alone.
          if (
            method?.toLowerCase() !== 'dialog' ||
            form.closest('[popover], [data-sheet], [data-drill-in]') !== el
          )
            return
          event.preventDefault()
          hide({ reason: 'close-press', event, returnValue: buttonValue(submitter) })
        }),
        () => {
          const wasOpen = store.get().open
          const hadFocus = document.activeElement === document.body
          conceal?.()
          if (wasOpen && hadFocus) giveFocusBack(el)
          if (bound?.el === el) bound = undefined
        },
      ])
    },

    keydown(event: KeyboardEvent, content: HTMLElement) {
      if (isModal(store.get())) wrapTab(event, content)
    },
  }
}
