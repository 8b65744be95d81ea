import { type ChangeRequest, createChange } from '../kernel/change.ts'
import { connectController } from '../kernel/controller.ts'
import { on, once, type Release, releaseAll } from '../kernel/events.ts'
import type { Context } from '../kernel/primitive.ts'
import { changeSource, type Source, sourceOf } from '../kernel/source.ts'
import type { Anchor, Positioner } from '../placement/positioner.ts'
import type { PresentedSheet } from '../sheet/present-sheet.ts'
import type { SheetSettings } from '../sheet/sheet-settings.ts'
import { animateIn, animateOut } from './animations.ts'
import { createBackdrop } from './backdrop.ts'
import { rememberFocus } from './focus-return.ts'
import { guardFrames } from './frame-guards.ts'
import { inertOutside } from './inert-outside.ts'
import { type LayerEntry, layers } from './layer-stack.ts'
import {
  type ElementTarget,
  isModal,
  type PopupOperations,
  type PopupOptions,
  type PopupReason,
  type PopupState,
} from './popup-state.ts'
import { loadSheet, preloadSheet, presentsSheet } from './presentation.ts'
import { lockScroll } from './scroll-lock.ts'
import { composedTabbables, flowTab, isTabbable, trapTab } from './tab-order.ts'

type SheetModule = Awaited<ReturnType<typeof loadSheet>>

/** Reasons of closing a popup without having chosen anything in it. */
const DISMISSALS: PopupReason[] = ['outside-press', 'escape-key', 'focus-out', 'swipe']
/** Reasons that close even a popup that is busy. */
const OVERRIDES: PopupReason[] = ['action', 'parent-close', 'imperative']

/** "auto" or "trigger" for the usual place, "none", "content", a selector, an element, or a function that returns it. */
export type FocusTarget = string | HTMLElement | (() => HTMLElement | null | undefined)

/** A press that has not been released by then no longer keeps the focus from its return. */
const LONGEST_PRESS_MS = 1000

/** What differs between the kinds of popups. */
export interface PopupKind {
  closesOnOutsidePress(): boolean
  /** False leaves the focus where it is as the popup opens and closes. */
  takesFocus?: boolean
  /** Closes when the focus moves elsewhere. */
  closesOnFocusOut: boolean
  /** Leaves Escape to the page while the focus is outside. */
  escapesOnlyInside?(): boolean
  /** Refuses a close for now, such as while an action is running. */
  isBusy?(): boolean
  /** What gets the focus, in place of the first element that takes it. */
  preferredFocus?(content: HTMLElement): HTMLElement | undefined
  /** Tab visits the content right after its trigger, wherever it stands in the page. */
  flowsInTabOrder?: boolean
  /** Keeps the content beside its anchor. */
  place?(content: HTMLElement): Positioner
  /** Runs as the content is shown. Returns what runs as it is hidden. */
  onShow?(layer: LayerEntry): Release
}

interface ShowRequest extends ChangeRequest {
  reason: PopupReason
  trigger?: string
  payload?: unknown
  anchor?: Anchor | undefined
}

interface HideRequest extends ChangeRequest {
  reason: PopupReason
  returnValue?: string | undefined
  /** False leaves the focus where it is. */
  focus?: boolean | undefined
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

function focusTarget(target: FocusTarget | undefined, root: HTMLElement): HTMLElement | null | undefined {
  if (typeof target === 'function') return target()
  if (target instanceof HTMLElement) return target
  if (target === undefined || target === 'auto' || target === 'trigger') return undefined
  return target === 'content' ? root : root.querySelector<HTMLElement>(target)
}

function resolveElement(target: ElementTarget, doc: Document): HTMLElement[] {
  if (typeof target === 'string') return [...doc.querySelectorAll<HTMLElement>(target)]
  const el = target instanceof Element ? target : target.current
  return el instanceof HTMLElement ? [el] : []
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
  /** What a controller has opened the popup beside. */
  let anchor: Anchor | undefined
  let bound:
    | { el: HTMLElement; options: () => ContentOptions; autoFocused?: HTMLElement | undefined }
    | undefined
  let stopEnter: Release | undefined
  let stopExit: Release | undefined
  /** Takes the shown content from above the page. */
  let conceal: Release | undefined
  /** Gives the page back to the user. Done as the popup begins to close. */
  let thaw: Release | undefined
  /** Spares one more element while the page is out of reach. */
  let keepUsable: LayerEntry['keep']
  /** Follows a change of whether the shown popup is modal. */
  let remodal: (() => void) | undefined
  let positioner: Positioner | undefined
  let sheet: PresentedSheet | undefined
  /** The popup was open when its page mounted it, so a sheet doesn't rise. */
  let opensAtMount = false
  /** False until the component is mounted. Its content is bound before that. */
  let isKept = false

  const backdrop = createBackdrop(
    () => (conceal ? bound?.el : undefined),
    (el) => keepUsable?.(el),
  )

  const openerOf = ({ reason, event }: ShowRequest) =>
    reason === 'trigger-hover' ? 'hover' : changeSource(reason, event)

  function noteFocus() {
    focusBefore = rememberFocus({
      trigger: activeTrigger(),
      otherTrigger: element('trigger'),
      byKeyboard: opener === 'keyboard',
    })
  }

  function show({ trigger, payload, anchor: nextAnchor, ...request }: ShowRequest): boolean {
    const before = store.get()
    if (before.open) {
      const isOtherTrigger = trigger !== undefined && trigger !== before.trigger
      if (nextAnchor || isOtherTrigger) anchor = nextAnchor
      if (isOtherTrigger) {
        store.set({ trigger, payload })
        opener = openerOf(request)
        noteFocus()
      } else if (payload !== undefined) store.set({ payload })
      positioner?.follow()
      return true
    }
    anchor = nextAnchor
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
    if (kind.takesFocus === false || opener === 'hover' || initialFocus === 'none') return
    const usual = () => {
      const marked = content.querySelector<HTMLElement>('[autofocus], [data-autofocus]')
      if (marked && isTabbable(marked)) return marked
      return kind.preferredFocus?.(content) ?? composedTabbables(content)[0]
    }
    const isUsual = initialFocus === undefined || initialFocus === 'auto'
    const target = (isUsual ? usual() : focusTarget(initialFocus, content)) ?? content
    target.focus({ preventScroll: true })
    if (target instanceof HTMLInputElement && target.value) target.select()
  }

  const persistentElements = (doc: Document) =>
    (options().persistentElements ?? []).flatMap((target) => resolveElement(target, doc))

  function freezePage(content: HTMLElement, layer: LayerEntry): Release {
    const { persistent, active } = layers(content.ownerDocument)
    const above = active().filter((each) => each !== layer && !each.contains(content))
    const dim = backdrop.element()
    const inert = inertOutside([
      content,
      ...(dim ? [dim] : []),
      ...persistentElements(content.ownerDocument),
      ...persistent(),
      ...above.flatMap((each) => each.element() ?? []),
    ])
    layer.keep = keepUsable = inert.keep
    const unlock = lockScroll(content.ownerDocument)
    return () => {
      layer.keep = keepUsable = undefined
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
    if (!inline && !panel) {
      backdrop.show()
      el.showPopover()
    }
    const layer: LayerEntry = {
      active: () => store.get().open,
      exiting: () => !store.get().open,
      element: () => el,
      contains: (node) =>
        (panel ?? el).contains(node) ||
        persistentElements(doc).some((each) => each.contains(node)) ||
        // A press on a trigger is the trigger's business.
        parts('trigger').some(({ el: trigger }) => trigger.contains(node) && !trigger.matches(':disabled')),
      modal: false,
      blocking: false,
      hint: kind.takesFocus === false,
      onOutsidePress(event) {
        // A page of a sheet closes with the sheet.
        if (panel) return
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
      parent: focusBefore?.below,
    }
    const pop = layers(doc).push(layer)
    remodal = () => {
      layer.modal = layer.blocking = isModal(store.get())
      if (layer.modal) thaw ??= freezePage(el, layer)
      else thaw = void thaw?.()
    }
    function setPageUsable(pageUsable: boolean) {
      if (store.get().open) store.set({ pageUsable })
    }
    setPageUsable(panel !== undefined)
    remodal()
    if (panel) sheet = sheets?.drillIn(el, panel, activeTrigger())
    else
      sheet = sheets?.presentSheet(el, {
        settings: () => contentOptions().sheet ?? {},
        backdrop: backdrop.element,
        animate: !opensAtMount,
        dismissible: () => options().dismissible !== false,
        isOpen: () => store.get().open,
        requestClose: (event) => hide({ reason: 'swipe', event }),
        onDismissAttempt: (event) => options().onDismissAttempt?.({ reason: 'swipe', event }),
        setPageUsable,
      })
    positioner = inline || sheet ? undefined : kind.place?.(el)
    const release = releaseAll([kind.onShow?.(layer), guardFrames(el, () => isModal(store.get()))])
    stopEnter = animateIn(el, () => options().onOpenChangeComplete?.(true))
    if (autoFocused) autoFocused.focus({ preventScroll: true })
    else focusInitially(el)
    conceal = () => {
      conceal = undefined
      remodal = undefined
      thaw?.()
      thaw = undefined
      stopEnter?.()
      positioner?.()
      positioner = undefined
      release()
      sheet?.destroy()
      sheet = undefined
      pop()
      backdrop.hide()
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
    if (bound?.el.isConnected) reveal()
  }

  function giveFocusBack(content: HTMLElement, strict = false) {
    const { finalFocus } = bound?.options() ?? {}
    if (finalFocus === 'none') return
    focusBefore?.giveBack(content, { preferred: focusTarget(finalFocus, document.body), strict })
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
    sheet?.close(request?.reason === 'parent-close')
    stopEnter?.()
    const dim = backdrop.element()
    stopExit = animateOut(dim ? [el, dim] : [el], finish)
    if (
      !hadFocus ||
      kind.takesFocus === false ||
      request?.focus === false ||
      request?.reason === 'focus-out' ||
      request?.reason === 'trigger-hover'
    )
      return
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
    const giveBackIfLost = once(() => {
      clearTimeout(longest)
      stopWaiting()
      setTimeout(() => {
        if (doc.activeElement === doc.body) giveFocusBack(el)
      })
    })
    const stopWaiting = on(doc, 'pointerup', giveBackIfLost, true)
    const longest = setTimeout(giveBackIfLost, LONGEST_PRESS_MS)
    if (request.event?.type === 'click') giveBackIfLost()
  }

  function press(key: string, payload: unknown, event: Event) {
    const { open, trigger } = store.get()
    const request = { reason: 'trigger-press', event, trigger: key, payload } as const
    if (!open || (trigger !== null && trigger !== key)) show(request)
    else if (opener === 'hover') opener = changeSource('trigger-press', event)
    else hide({ reason: 'trigger-press', event })
  }

  connectController<PopupOperations, PopupState>(
    { ...context, store },
    {
      isOpen: () => store.get().open,
      open: (request) => show({ reason: 'imperative', ...request }),
      close: (request) => hide({ reason: 'imperative', ...request }),
    },
  )

  whenKept(() => {
    isKept = true
    preloadSheet(options().presentation)
    opensAtMount = store.get().open
    if (opensAtMount) opened()
    const unsubscribe = store.subscribe(({ keys }) => {
      if (store.get().open && (keys.includes('modal') || keys.includes('pageUsable'))) remodal?.()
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
    show,
    hide,
    /** Closes the popup for a press on one of its buttons. */
    closePress: (event: Event, reason: 'close-press' | 'action' = 'close-press') =>
      hide({ reason, event, returnValue: buttonValue((event.target as Element).closest('button')) }),
    activeTrigger,
    opener: () => opener,
    /** The content while it is above the page. */
    shown: () => (conceal ? bound?.el : undefined),

    /** Applies new settings to the shown content. */
    updateContent() {
      sheet?.update?.()
      positioner?.follow()
    },

    /** Opens, closes, or brings an open popup to another trigger. */
    press,
    /** What a controller has opened the popup beside, in place of its trigger. */
    anchor: () => anchor,

    triggerKeydown(event: KeyboardEvent, el: HTMLElement, key: string, payload: unknown) {
      const { open, trigger } = store.get()
      // The browser turns the keys of a button into clicks.
      const isPress = (event.key === 'Enter' || event.key === ' ') && !(el instanceof HTMLButtonElement)
      if (isPress && event.target === el && !el.matches('[data-disabled]')) {
        event.preventDefault()
        press(key, payload, event)
      }
      const isActive = open && conceal && (trigger === null || trigger === key)
      if (event.key !== 'Tab' || event.shiftKey || !kind.flowsInTabOrder || !isActive) return
      event.preventDefault()
      const [first = bound!.el] = composedTabbables(bound!.el)
      first.focus({ preventScroll: true })
    },

    bindBackdrop: backdrop.bind,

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
          if (el.matches('[data-drill-in]')) return
          const { layerOf, inPersistent } = layers(el.ownerDocument)
          // A press on another trigger moves the popup there.
          const isPress =
            sourceOf() !== 'keyboard' && parts('trigger').some(({ el: trigger }) => trigger.contains(to))
          const isInPopupAbove = layerOf(to) !== undefined && layerOf(to) !== layerOf(el)
          const isPersistent =
            inPersistent(to) || persistentElements(el.ownerDocument).some((each) => each.contains(to))
          if (!isPress && !isInPopupAbove && !isPersistent && !activeTrigger()?.contains(to))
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
          if (wasOpen && hadFocus) giveFocusBack(el, true)
          if (bound?.el === el) bound = undefined
        },
      ])
    },

    keydown(event: KeyboardEvent, content: HTMLElement) {
      if (isModal(store.get())) trapTab(event, content)
      else if (kind.flowsInTabOrder) flowTab(event, content, activeTrigger() ?? element('trigger'))
    },
  }
}
