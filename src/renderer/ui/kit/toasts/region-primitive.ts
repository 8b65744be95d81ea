/*
 * Holds the state and behaviour of a region that shows the toasts of one toaster: stacking,
 * countdowns, swipes, focus and announcements. A change in the toaster runs `refresh`, which
 * writes `items` to the store; the store's subscriber then starts or cancels exits in
 * `syncPresence` and positions the stack in `layout`. A toast that is no longer shown stays in
 * `items` as leaving until its exit calls `finish`. Pauses of the countdowns have named reasons,
 * and each is resumed under the name it was paused with. Heights, exits and held toasts live
 * outside the store, so changing them notifies no subscriber.
 */
import { createDragSession } from '../controls/drag.ts'
import { ACTION_CANCELED } from '../controls/run-action.ts'
import { bindPartShortcut } from '../controls/shortcuts.ts'
import { trackSwipe } from '../controls/swipe.ts'
import { prepareAnnouncements } from '../kernel/announcer.ts'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import { type ValuesOf, value } from '../kernel/kinds.ts'
import { type Context, definePrimitive } from '../kernel/primitive.ts'
import { textOf } from '../kernel/text-of.ts'
import { trackKeyboard } from '../placement/track-keyboard.ts'
import { animateIn, animateOut } from '../popups/animations.ts'
import { layers } from '../popups/layer-stack.ts'
import { createToastAnnouncements } from './announcements.ts'
import { watchAttention } from './attention.ts'
import { createToastTimers } from './countdowns.ts'
import { createRegionFocus } from './region-focus.ts'
import { stackLayout } from './stack-layout.ts'
import { pressedText, swipeDirections } from './toast-swipe.ts'
import { toast as pageToaster, type Toast, type Toaster } from './toaster.ts'

const TEXT_FIELDS = "input, textarea, select, [contenteditable]:not([contenteditable='false'])"

export interface ToastItem {
  toast: Toast
  /** The place among the shown toasts. The most recent is 0. */
  index: number
  /** No longer shown, but still animating out. */
  leaving: boolean
}

interface RegionState {
  /**
   * The most recent first, with leaving toasts still in their old places. An id occurs once,
   * because `refresh` drops the leaving entry of a toast that is shown again.
   */
  items: ToastItem[]
  toaster: Toaster
  side: 'top' | 'bottom'
  align: 'start' | 'center' | 'end'
  maxVisible: number
  alwaysExpanded: boolean
  shortcut: string
  hovered: boolean
  focused: boolean
  /** The titles and descriptions in the page, as slot and toast id. */
  texts: string[]
}

const OPTIONS = {
  toaster: value<Toaster>(),
  side: value<'top' | 'bottom'>(),
  align: value<'start' | 'center' | 'end'>(),
  maxVisible: 'number',
  expanded: 'boolean',
  /** The key that moves the focus to the toasts and back. An empty text turns it off. */
  shortcut: 'string',
} as const

type RegionOptions = ValuesOf<typeof OPTIONS>

/**
 * Serves both the first state and later option changes, so an option that is taken away falls back
 * to the same default.
 */
const followedOptions = ({ toaster, side, align, maxVisible, expanded, shortcut }: RegionOptions) => ({
  toaster: toaster ?? pageToaster,
  side: side ?? 'bottom',
  align: align ?? 'end',
  maxVisible: maxVisible ?? 3,
  alwaysExpanded: expanded ?? false,
  shortcut: shortcut ?? 'F6',
})

const writeLength = (el: HTMLElement, name: string, length?: number) =>
  length === undefined ? el.style.removeProperty(name) : el.style.setProperty(name, `${length}px`)

function toastRegionApiBody({ store, element, parts, whenKept }: Context<RegionOptions, RegionState>) {
  const drags = createDragSession()
  const heights = new Map<string, number>()
  // Exits under way by toast id. Calling the release stops one, and the presence of an id keeps
  // `syncPresence` from starting it twice.
  const exits = new Map<string, Release>()
  /** Toasts whose action is still running. */
  const held = new Set<string>()

  // Looks the toaster up on each call, since the option can change. The result tells `startSwipe`
  // whether the toast really goes.
  const close = (id: string) => store.get().toaster.dismiss(id)
  const timers = createToastTimers(close)
  const staying = () => store.get().items.filter(({ leaving }) => !leaving)

  // Passes the shown toasts in full and the ids of all that the toaster still has, so that one
  // beyond `maxVisible` can be told from one that is gone. Runs again whenever `held` changes.
  function updateTimers() {
    const shown = staying().map(({ toast: { id, version, duration } }) => ({
      id,
      version,
      duration,
      held: held.has(id),
    }))
    const { toaster } = store.get()
    const existing = toaster.toasts().map(({ id }) => id)
    timers.update(shown, new Set(existing))
  }

  const announcements = createToastAnnouncements(
    () => staying().map(({ toast }) => toast),
    ({ id }) => {
      // Reads the title and description that are in the page and not hidden, and the whole toast
      // when there is neither, as with custom content.
      const texts = [element('title', id), element('description', id)].filter((el) => el && !el.hidden)
      const read = texts.length > 0 ? texts : [element('root', id)]
      return read.map((el) => (el ? textOf(el).trim() : '')).filter(Boolean)
    },
  )
  const regionFocus = createRegionFocus({
    region: () => element('region'),
    toasts: () => parts('root'),
    isStaying: (id) => staying().some(({ toast }) => toast.id === id),
  })

  // Works out `items` from the toaster. With `maxVisible` 3 and toasts Four to One, Four, Three
  // and Two get the indexes 0 to 2. When Four is dismissed, Three, Two and One take those indexes,
  // while Four stays in the list as leaving with its old index 0.
  function refresh() {
    const { items, maxVisible, toaster } = store.get()
    const toasts = toaster.toasts()
    // A negative `maxVisible` would make `slice` count from the end and show toasts, so it is
    // raised to 0.
    const shown = toasts
      .slice(0, Math.max(0, maxVisible))
      .map((toast, index) => ({ toast, index, leaving: false }))
    const leaving = items
      .filter(({ toast }) => !shown.some((item) => item.toast.id === toast.id))
      .map((item) => ({ ...item, leaving: true }))
    // Sorting by `order` keeps a leaving toast between its old neighbours. This has to come before
    // the next two calls, which read the shown toasts back from the store.
    store.set({ items: [...shown, ...leaving].toSorted((a, b) => b.toast.order - a.toast.order) })
    updateTimers()
    announcements.update(toasts)
  }

  function finish(id: string) {
    exits.delete(id)
    heights.delete(id)
    // A toast that was shown again in the meantime is not leaving any more and stays.
    store.set({ items: store.get().items.filter(({ toast, leaving }) => toast.id !== id || !leaving) })
  }

  // Brings the exits in line with `items`. It runs on each change of `items`, so toasts whose exit
  // has started are skipped.
  function syncPresence() {
    for (const { toast, leaving } of store.get().items) {
      if (!leaving) {
        // The toast is shown again before its exit ended, so the exit is stopped.
        exits.get(toast.id)?.()
        exits.delete(toast.id)
        continue
      }
      if (exits.has(toast.id)) continue
      const el = element('root', toast.id)
      if (!el) {
        // Without an element there is nothing to animate. The empty release marks the exit as
        // started, and the removal waits for a microtask because this code runs inside a store
        // notification.
        exits.set(toast.id, () => {})
        queueMicrotask(() => finish(toast.id))
        continue
      }
      // Moves the focus while the toast is still in the page; once it is removed, the browser
      // would drop the focus.
      if (el.contains(document.activeElement)) regionFocus.moveFocusFrom(el)
      exits.set(
        toast.id,
        animateOut([el], () => finish(toast.id)),
      )
    }
  }

  // Writes the stack's measures as custom properties for the style sheet. Toasts 60 and 40 pixels
  // high get the offsets 0 and 60, and the stack height is 100.
  function layout() {
    const region = element('region')
    if (!region) return
    const stacked = store.get().items.map(({ toast, index, leaving }) => ({ id: toast.id, index, leaving }))
    const { places, total, front } = stackLayout(stacked, heights)
    // The front height is undefined while the front toast is unmeasured. The previous value then
    // stays, where `writeLength` would remove it.
    if (front !== undefined) writeLength(region, '--toast-front-height', front)
    writeLength(region, '--toast-stack-height', total)
    region.style.setProperty('--toast-count', String(places.size))
    // `places` has no leaving toasts, so those keep the index and offset they last had while they
    // animate out.
    for (const [id, { index, offset }] of places) {
      const el = element('root', id)
      if (!el) continue
      el.style.setProperty('--toast-index', String(index))
      writeLength(el, '--toast-offset', offset)
      writeLength(el, '--toast-height', heights.get(id))
    }
  }

  function startSwipe(el: HTMLElement, id: string, down: PointerEvent) {
    const item = staying().find(({ toast }) => toast.id === id)
    if (!drags.accepts(down) || !item || item.toast.dismissible === false) return
    if ((down.target as Element).closest(TEXT_FIELDS)) return
    // A mouse press on selectable text is left to text selection. Touch and pen can swipe from
    // there.
    if (down.pointerType === 'mouse' && pressedText(down)) return
    const { side, align } = store.get()
    const isRtl = getComputedStyle(el).direction === 'rtl'
    // At the bottom end of a left-to-right page the toast can go down or right, in a right-to-left
    // page down or left.
    trackSwipe(drags, el, down, swipeDirections(side, align, isRtl), {
      onStart() {
        getSelection()?.removeAllRanges()
        el.dataset.swiping = ''
        timers.pause('swipe')
      },
      onMove({ x, y }) {
        writeLength(el, '--toast-swipe-x', x)
        writeLength(el, '--toast-swipe-y', y)
      },
      onEnd(direction) {
        delete el.dataset.swiping
        timers.resume('swipe')
        // The exit starts from where the toast was swiped to.
        if (direction) el.dataset.swipeDirection = direction
        // The direction is set before this call so that the exit can use it. If the toast was
        // dismissed, its swipe offsets stay; otherwise the lines below put it back in place.
        if (direction && close(id)) return
        delete el.dataset.swipeDirection
        writeLength(el, '--toast-swipe-x')
        writeLength(el, '--toast-swipe-y')
      },
    })
  }

  whenKept(() => {
    let unfollow = store.get().toaster.subscribe(refresh)
    // Picks up toasts that were posted before the subscription.
    refresh()
    timers.resume('detached')
    const unsubscribe = store.subscribe(({ keys }) => {
      // Moves the subscription to the new toaster. The `refresh` below then marks the old
      // toaster's toasts as leaving, so they animate out.
      if (keys.includes('toaster')) {
        unfollow()
        unfollow = store.get().toaster.subscribe(refresh)
      }
      if (keys.includes('toaster') || keys.includes('maxVisible')) refresh()
      if (keys.includes('items')) {
        syncPresence()
        layout()
      }
    })
    return () => {
      unsubscribe()
      unfollow()
      drags.cancel()
      announcements.stop()
      timers.pause('detached')
    }
  })

  return {
    close,

    /** Runs the handler of a toast's button. The toast closes when it is done, and its countdown waits for a promise. */
    press(id: string, handler?: () => unknown, dismiss = true): unknown {
      // A handler that returns `ACTION_CANCELED` keeps the toast open. Without a handler the
      // result is undefined and the toast closes, which is how a plain close button works.
      const finish = (result: unknown) => {
        if (dismiss && result !== ACTION_CANCELED) close(id)
      }
      const result = handler?.()
      if (!(result instanceof Promise)) return finish(result)
      const hold = (isHeld: boolean) => {
        if (isHeld) held.add(id)
        else held.delete(id)
        updateTimers()
      }
      hold(true)
      // A rejection skips `finish`, so the toast stays open and its countdown is released. The
      // returned promise still rejects, so the caller learns of the failure.
      return result.then(finish).finally(() => hold(false))
    },

    bindRegion(el: HTMLElement): Release {
      prepareAnnouncements(el.ownerDocument)
      // A manual popover lies in the top layer and is not closed by Escape or a press outside.
      // `showPopover` throws unless this is set first.
      el.popover = 'manual'
      el.showPopover()
      const pauseWhile = (reason: string, isActive: boolean) =>
        isActive ? timers.pause(reason) : timers.resume(reason)
      const release = releaseAll([
        layers(el.ownerDocument).bindPersistentLayer(el),
        trackKeyboard(el),
        watchAttention(el, {
          hover(hovered) {
            store.set({ hovered })
            pauseWhile('item-hover', hovered)
          },
          focus(focused, from) {
            // Remembers the element the focus came from only on entry, so moving between toasts
            // does not overwrite it.
            if (focused && from && !store.get().focused) regionFocus.entered(from)
            if (!focused) regionFocus.left()
            store.set({ focused })
            pauseWhile('focus-in', focused)
          },
          away: pauseWhile,
        }),
        bindPartShortcut(
          () => store.get().shortcut,
          regionFocus.toggle,
          (shortcut) => ({
            layer: () => el,
            when: () => staying().length > 0,
            description: 'Move focus to notifications',
            // A function key types nothing.
            allowInInput: /^f\d+$/i.test(shortcut),
          }),
          store.subscribe,
        ),
      ])
      // `layout` does nothing without a region, so it runs here for toasts that were measured
      // earlier.
      layout()
      return () => {
        release()
        // The watchers are gone and will not report an end, so these pauses are lifted here.
        // Otherwise the countdowns would still be paused when a region is bound again.
        for (const reason of ['item-hover', 'focus-in', 'window-blur', 'page-hide']) timers.resume(reason)
        store.set({ hovered: false, focused: false })
      }
    },

    keydown: regionFocus.keydown,

    bindToast(el: HTMLElement, id: string): Release {
      const stopEnter = animateIn(el)
      // The style sheet sets the toast's own height, so its content is measured.
      const content = el.firstElementChild!
      const measure = (height: number) => {
        // A height of 0, as for content that is not rendered, does not replace the last real one.
        if (height === 0 || heights.get(id) === height) return
        heights.set(id, height)
        layout()
      }
      const observer = new ResizeObserver(([entry]) => measure(entry!.borderBoxSize[0]!.blockSize))
      observer.observe(content)
      // The observer reports later, so the height is read now for the first layout.
      measure((content as HTMLElement).offsetHeight)
      // `measure` skips the layout when the height is already known, but a newly bound element
      // still needs its properties.
      layout()
      return releaseAll([
        stopEnter,
        () => observer.disconnect(),
        on(el, 'pointerdown', (down) => startSwipe(el, id, down)),
      ])
    },

    // Records that a title or description is in the page, so the toast's ARIA attributes refer
    // only to texts that exist.
    bindText(slot: string, id: string): Release {
      const text = `${slot} ${id}`
      store.set({ texts: [...store.get().texts, text] })
      return () => store.set({ texts: store.get().texts.filter((each) => each !== text) })
    },
  }
}

/**
 * Shared by the text's own `id` and the attributes that point to it, which have to match. The
 * leading `id` keeps regions apart.
 */
const textId = (id: string, slot: string, toastId: string) => `${id}-${slot}-${toastId}`

export const toastPrimitive = definePrimitive({
  name: 'toast',
  options: OPTIONS,
  state: (options): RegionState => ({
    ...followedOptions(options),
    items: [],
    hovered: false,
    focused: false,
    texts: [],
  }),
  sync: followedOptions,
  api: toastRegionApiBody,
  slots: (slot) => {
    const text = (name: 'title' | 'description') =>
      slot({
        props: { toastId: 'key' },
        attrs: (_, { id, key }) => ({ id: textId(id, name, key) }),
        bind: (_el, { api, key }) => api.bindText(name, key),
      })
    return {
      region: slot({
        state: ({ items }) => ({ items }),
        // Leaving toasts count as items, so the region is marked empty only after the last exit
        // has ended.
        attrs: ({ items, side, align, alwaysExpanded, hovered, focused }) => ({
          'data-side': side,
          'data-align': align,
          'data-expanded': alwaysExpanded || hovered || focused ? '' : undefined,
          'data-empty': items.length === 0 ? '' : undefined,
        }),
        on: { keydown: (event, { api }) => api.keydown(event) },
        bind: (el, { api }) => api.bindRegion(el),
      }),
      root: slot({
        props: { toastId: 'key' },
        // The tab stop lets `createRegionFocus` put the focus on the toast itself, not just on its
        // buttons.
        attrs: ({ items, texts }, { id, key }) => ({
          tabindex: '0',
          'data-type': items.find(({ toast }) => toast.id === key)?.toast.type,
          'aria-labelledby': texts.includes(`title ${key}`) ? textId(id, 'title', key) : undefined,
          'aria-describedby': texts.includes(`description ${key}`)
            ? textId(id, 'description', key)
            : undefined,
        }),
        bind: (el, { api, key }) => api.bindToast(el, key),
      }),
      title: text('title'),
      description: text('description'),
    }
  },
})
