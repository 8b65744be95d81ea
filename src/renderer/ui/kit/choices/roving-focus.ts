import { createOrder } from '../kernel/document-order.ts'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import type { AnyPart } from '../kernel/part.ts'
import { itemByArrow } from './move-focus.ts'
import { type Orientation, rovingStop } from './roving-rules.ts'

export interface RovingState {
  /** The key of the item at which Tab stops. */
  stop: string | null
}

interface RovingStore {
  get(): RovingState
  set(patch: RovingState): void
  subscribe(listener: () => void): Release
}

/** Returns the key of the item to which a key press moves the focus, or nothing when it doesn't. */
export type MoveByKey = (event: KeyboardEvent, from: string, keys: string[]) => string | undefined

interface RovingOptions {
  /** False keeps the tab stop where the rules put it, whichever item has the focus. */
  remember?: boolean
  /** Takes the place of the arrows, for items that stand in a grid. */
  move(): MoveByKey | undefined
  orientation(): Orientation
  /** A disabled item may still take the focus. */
  disabled(part: AnyPart): boolean
  focusable(part: AnyPart): boolean
  /** Whether the item should be the tab stop, until another one has had the focus. */
  preferred(part: AnyPart): boolean
  /** Whether the item may be the tab stop of a first render. By default, any that is enabled. */
  claims?(part: AnyPart): boolean
  /** The arrows go on at the other end. */
  loop(): boolean
  /** Called after items have joined or left. */
  onItemsChange?(): void
}

interface Item {
  key: string
  el: HTMLElement
  part: AnyPart
}

/** A move of the focus to an item that can't take it yet. */
interface PendingMove {
  key: string
  from: Element | null
}

function focusElement(el: HTMLElement): boolean {
  el.focus()
  return el.ownerDocument.activeElement === el
}

/** Gives a group of items one tab stop and moves the focus between them by key. */
export function createRovingFocus(store: RovingStore, options: RovingOptions) {
  const items = createOrder<Item>()
  const keys = new WeakMap<Element, string>()
  /** The item that had the focus last. */
  let remembered: string | null = null
  let pending: PendingMove | undefined
  let focused: Element | undefined
  /** The tab stop of a first render, before the items are in the page. */
  let claimed: string | undefined
  let isWriting = false
  let isCheckQueued = false
  let haveItemsChanged = false

  const focusable = () => items.list().filter(({ part }) => options.focusable(part))

  function writeStop(stop: string | null) {
    isWriting = true
    store.set({ stop })
    isWriting = false
  }

  /** Where the rules put the tab stop, or undefined while they leave it where it is. */
  function decide(preferred: (part: AnyPart) => boolean): string | null | undefined {
    const bound = items.list()
    if (bound.length === 0 || (pending && !focusable().some(({ key }) => key === pending!.key))) return
    const candidates = bound.map(({ key, part }) => ({
      key,
      disabled: options.disabled(part),
      focusable: options.focusable(part),
      preferred: preferred(part),
    }))
    return rovingStop(candidates, remembered)
  }

  function check() {
    const stop = decide(options.preferred)
    if (stop !== undefined) writeStop(stop)
  }

  function focusPending() {
    const item = focusable().find(({ key }) => key === pending?.key)
    if (!pending || !item) return
    const { activeElement, body } = item.el.ownerDocument
    // The user or a script may have moved the focus elsewhere meanwhile.
    const isElsewhere = activeElement && activeElement !== body && activeElement !== pending.from
    if (isElsewhere || focusElement(item.el)) pending = undefined
  }

  /** Checks once for all items that join, leave or change in the same task. */
  function queueCheck() {
    if (isCheckQueued) return
    isCheckQueued = true
    queueMicrotask(() => {
      isCheckQueued = false
      check()
      focusPending()
      if (haveItemsChanged) options.onItemsChange?.()
      haveItemsChanged = false
    })
  }

  function itemsChanged() {
    haveItemsChanged = true
    queueCheck()
  }

  const remembers = options.remember !== false

  function remember(key: string) {
    if (!remembers) return
    remembered = key
    writeStop(key)
  }

  function moveTo(key: string, from: Element | null) {
    const before = remembered
    const move = { key, from }
    pending = move
    if (remembers) remembered = key
    writeStop(key)
    setTimeout(() => {
      focusPending()
      if (pending !== move) return
      pending = undefined
      if (remembered === key) remembered = before
      check()
    })
  }

  /** Waits a task for an element that takes the place of the focused one. */
  function awaitReplacement(key: string, el: Element) {
    const move = { key, from: el }
    pending = move
    setTimeout(() => {
      if (pending !== move) return
      pending = undefined
      queueCheck()
    })
  }

  let stopBefore = store.get().stop
  store.subscribe(() => {
    const { stop } = store.get()
    if (!isWriting && stopBefore !== null && stop === null) remembered = null
    stopBefore = stop
    if (!isWriting && items.size() > 0) queueCheck()
  })

  const moveByArrow: MoveByKey = (event, from, all) =>
    itemByArrow(event, from, all, { orientation: options.orientation(), loop: options.loop() })

  return {
    bind(el: HTMLElement, part: AnyPart): Release {
      const { key } = part
      const earlierKey = keys.get(el)
      keys.set(el, key)
      const leave = items.add({ key, el, part })
      // An element whose key changes is bound under the new one first.
      if (earlierKey !== undefined && focused === el && remembered === earlierKey) remember(key)

      const statusOf = () => `${options.disabled(part)} ${options.focusable(part)} ${options.preferred(part)}`
      let status = statusOf()
      itemsChanged()
      const release = releaseAll([
        on(el, 'focus', () => {
          focused = el
          remember(key)
        }),
        on(el, 'blur', () =>
          // The browser also reports the removal of the focused element, which is released after that.
          queueMicrotask(() => {
            if (focused === el && el.ownerDocument.activeElement !== el) focused = undefined
          }),
        ),
        part.onProps(() => {
          if (statusOf() !== status) queueCheck()
          status = statusOf()
        }),
      ])
      return () => {
        release()
        leave()
        itemsChanged()
        if (keys.get(el) !== key) return
        keys.delete(el)
        if (claimed === key) claimed = undefined
        const { activeElement, body } = el.ownerDocument
        const hadFocus = focused === el && (activeElement === el || activeElement === body)
        if (focused === el) focused = undefined
        if (hadFocus && !pending && store.get().stop === key) awaitReplacement(key, el)
      }
    },

    tabIndex({ stop }: RovingState, part: AnyPart): '0' | '-1' {
      if (stop !== null) return stop === part.key ? '0' : '-1'
      const mayClaim = options.claims ?? ((each) => options.focusable(each) && !options.disabled(each))
      if (mayClaim(part)) claimed ??= part.key
      else if (claimed === part.key) claimed = undefined
      return claimed === part.key ? '0' : '-1'
    },

    /**
     * Moves the focus by a key that was pressed on an item. Returns nothing for a key that isn't the group's. With Shift
     * the owner may extend a selection.
     */
    keydown(
      event: KeyboardEvent,
      el: HTMLElement,
    ): { key: string; from: string; shift: boolean } | undefined {
      if (event.defaultPrevented || event.altKey) return
      const all = focusable()
      const from = all.find((item) => item.el === el)?.key
      if (from === undefined) return
      const move = options.move() ?? moveByArrow
      const key = move(
        event,
        from,
        all.map((item) => item.key),
      )
      if (key === undefined) return
      event.preventDefault()
      const target = all.find((item) => item.key === key)
      if (key !== from && !(target && focusElement(target.el))) moveTo(key, el)
      return { key, from, shift: event.shiftKey }
    },

    /** Makes an item the tab stop, as if it had had the focus. */
    remember,

    /** Where the tab stop would be if these items were preferred. Undefined while none of them is in the page. */
    stopFor: (preferred: (part: AnyPart) => boolean) =>
      items.list().some(({ part }) => preferred(part)) ? decide(preferred) : undefined,

    /** The items that can take the focus now, in document order. */
    items: () => focusable().map(({ key, el, part }) => ({ key, el, props: part.props })),

    /** Focuses an item as soon as it can take the focus, or without a key the tab stop. */
    focus(itemKey?: string) {
      const all = focusable()
      const item = all.find(({ key }) => key === (itemKey ?? store.get().stop))
      if (itemKey === undefined) (item ?? all[0])?.el.focus()
      else if (!(item && focusElement(item.el))) moveTo(itemKey, document.activeElement)
    },
  }
}
