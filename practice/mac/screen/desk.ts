import type { Rectangle } from '../../../src/platform/screen.ts'
import { element } from '../apps/element.ts'

/** The stacking levels. Jarn's own levels are in between. */
export const levels = {
  window: 0,
  alert: 8,
  dock: 20,
  menuBar: 24,
  /** Below the island, which the menu bar would dim. */
  barMenu: 900,
  prompt: 1500,
  menu: 2000,
  cover: 3000,
}

let lastWindowId = 40
export const newWindowId = () => ++lastWindowId

export const stackAt = (level: number, place = 0) => String(level * 1000 + place)

export interface DeskWindowOptions {
  /** The app that it belongs to. */
  owner: string
  title: string
  bounds: Rectangle
  content: HTMLElement
  /** The person used the close button. */
  close(): void
  /** The person moved it. */
  moved?(bounds: Rectangle): void
}

export interface DeskWindow {
  /** Its id for the native helper, unique in this run. */
  readonly id: number
  readonly element: HTMLElement
  readonly owner: string
  readonly content: HTMLElement
  readonly title: string
  readonly level: number
  readonly shown: boolean
  readonly minimized: boolean
  readonly fullScreen: boolean
  /** It fills the room between menu bar and dock. */
  readonly zoomed: boolean
  bounds(): Rectangle
  /** Accessibility clients may get another title. */
  setTitle(title: string, accessible?: string): void
  setBounds(bounds: Rectangle): void
  setTitleBar(on: boolean): void
  setLevel(level: number): void
  /** Windows that are not shown are passed over when the front changes. */
  setShown(shown: boolean): void
  /** It comes back when it is focused. */
  minimize(): void
  setZoomed(on: boolean): void
  /** While it is in front it covers the whole screen, and the menu bar and the dock are out of sight. */
  setFullScreen(on: boolean): void
  /** Does what the close button does; the app may ask first. */
  close(): void
  raise(): void
  /** Puts it right behind the window in front. */
  putBehind(): void
  /** Brings it forward and gives it the keyboard. */
  focus(): void
  remove(): void
}

/** The windows on the screen, the apps' and Jarn's, in one stack. */
export interface Desk {
  add(options: DeskWindowOptions): DeskWindow
  /** From back to front. */
  windows(): readonly DeskWindow[]
  /** Marks the window as focused: it looks active and its app has the menu bar. */
  activate(window: DeskWindow): void
  /** Does the same for the window that holds the focused element, and brings it forward. */
  activateFocused(): void
  /** Gives the keyboard to the foremost ordinary window, as when another one has gone. */
  focusFront(): void
}

export interface DeskDeps {
  screen: HTMLElement
  workArea(): Rectangle
  /** The app in front changed. */
  front(owner: string): void
}

export function createDesk({ screen, workArea, front }: DeskDeps): Desk {
  type Entry = { -readonly [K in keyof DeskWindow]: DeskWindow[K] } & { lastFocused?: HTMLElement }
  const stack: Entry[] = []
  const foremost = () =>
    stack.findLast((each) => each.shown && !each.minimized && each.level === levels.window)

  function restack() {
    for (const [place, window] of stack.entries()) window.element.style.zIndex = stackAt(window.level, place)
    screen.classList.toggle('full-screen', foremost()?.fullScreen === true)
  }

  function activate(window: DeskWindow) {
    for (const each of stack) each.element.classList.toggle('active', each === window)
    front(window.owner)
  }

  /** A frame that gets the focus by a click in its page has no "focusin" event. */
  function noteFocused(): Entry | undefined {
    const window = stack.find((each) => each.element.contains(document.activeElement))
    if (window) window.lastFocused = document.activeElement as HTMLElement
    return window
  }
  addEventListener('blur', noteFocused)

  // Chromium can move the focus from a frame to the screen's page by itself. The frame stays the active element, and
  // focusing it again would do nothing.
  let lost: ReturnType<typeof setTimeout> | undefined
  addEventListener('focus', () => {
    lost = setTimeout(() => {
      const { activeElement } = document
      if (!(activeElement instanceof HTMLIFrameElement)) return
      activeElement.blur()
      activeElement.focus({ preventScroll: true })
    })
  })
  addEventListener('blur', () => clearTimeout(lost))

  function activateFocused() {
    const window = noteFocused()
    if (window) {
      window.raise()
      activate(window)
    } else if (document.activeElement === document.body) {
      // Chromium gives the focus to the screen's page when a frame's new process starts during a change of focus.
      focusFront()
    }
  }

  function focusFront() {
    const next = foremost()
    if (next) next.focus()
    else screen.focus()
  }

  function add(options: DeskWindowOptions): DeskWindow {
    const { content, owner } = options
    let bounds = options.bounds
    let beforeZoom = bounds
    let beforeFullScreen = bounds

    const button = (name: string, label: string, onclick: () => void) =>
      element('button', { type: 'button', className: name, ariaLabel: label, tabIndex: -1, onclick })
    const title = element('h2', {}, options.title)
    const titleBar = element(
      'header',
      { className: 'title-bar' },
      element(
        'span',
        { className: 'window-buttons' },
        button('close', 'Close', options.close),
        button('minimize', 'Minimize', () => entry.minimize()),
        button('zoom', 'Zoom', switchZoom),
      ),
      title,
    )
    const root = element(
      'section',
      { className: 'window', ariaLabel: options.title, tabIndex: -1 },
      titleBar,
      content,
    )
    const id = newWindowId()
    root.dataset.app = owner
    root.dataset.window = String(id)

    function place(next: Rectangle) {
      bounds = next
      Object.assign(root.style, {
        left: `${next.x}px`,
        top: `${next.y}px`,
        width: `${next.width}px`,
        height: `${next.height}px`,
      })
    }

    function switchZoom() {
      if (entry.fullScreen) entry.setFullScreen(false)
      else entry.setZoomed(!entry.zoomed)
    }

    titleBar.addEventListener('dblclick', (event) => {
      if (!(event.target as Element).closest('button')) switchZoom()
    })
    titleBar.addEventListener('pointerdown', (event) => {
      if (event.button !== 0 || entry.fullScreen || (event.target as Element).closest('button')) return
      const from = bounds
      const area = workArea()
      titleBar.setPointerCapture(event.pointerId)
      // Otherwise an out-of-process frame would take the pointer during the drag.
      screen.classList.add('dragging')
      titleBar.onpointermove = (move) => {
        entry.zoomed = false
        // A bit of the title bar always stays within reach.
        const x = from.x + move.clientX - event.clientX
        const y = from.y + move.clientY - event.clientY
        place({
          ...bounds,
          x: Math.min(Math.max(x, area.x + 80 - bounds.width), innerWidth - 80),
          y: Math.min(Math.max(y, area.y), area.y + area.height - 20),
        })
      }
      titleBar.onlostpointercapture = () => {
        screen.classList.remove('dragging')
        titleBar.onpointermove = null
        if (bounds.x !== from.x || bounds.y !== from.y) options.moved?.(bounds)
      }
    })
    root.addEventListener('pointerdown', () => entry.raise())
    root.addEventListener('focusin', (event) => {
      entry.lastFocused = event.target as HTMLElement
      activate(entry)
    })

    const entry: Entry = {
      id,
      element: root,
      owner,
      content,
      get title() {
        return title.textContent
      },
      level: levels.window,
      shown: true,
      minimized: false,
      fullScreen: false,
      zoomed: false,
      bounds: () => bounds,
      setTitle(text, accessible = text) {
        title.textContent = text
        root.ariaLabel = accessible
      },
      setBounds(to) {
        if (JSON.stringify(to) !== JSON.stringify(bounds)) entry.zoomed = false
        place(to)
      },
      setTitleBar: (on) => {
        titleBar.hidden = !on
      },
      setLevel(level) {
        entry.level = level
        restack()
      },
      setShown(shown) {
        entry.shown = shown
      },
      close: options.close,
      minimize() {
        entry.setFullScreen(false)
        entry.minimized = true
        root.hidden = true
        focusFront()
      },
      setZoomed(on) {
        if (on === entry.zoomed) return
        if (on) beforeZoom = bounds
        entry.zoomed = on
        place(on ? workArea() : beforeZoom)
        options.moved?.(bounds)
      },
      setFullScreen(on) {
        if (on === entry.fullScreen) return
        if (on) beforeFullScreen = bounds
        entry.fullScreen = on
        root.classList.toggle('fills-screen', on)
        place(on ? { x: 0, y: 0, width: workArea().width, height: innerHeight } : beforeFullScreen)
        options.moved?.(bounds)
        restack()
      },
      raise() {
        stack.push(...stack.splice(stack.indexOf(entry), 1))
        restack()
      },
      putBehind() {
        stack.splice(stack.indexOf(entry), 1)
        const front = foremost()
        stack.splice(front ? stack.indexOf(front) : stack.length, 0, entry)
        restack()
      },
      focus() {
        entry.minimized = false
        root.hidden = false
        entry.raise()
        if (root.contains(document.activeElement)) {
          // The keyboard stays where it is, which may be within a page. Jarn's frames report their own focus.
          if (owner !== 'Jarn') activate(entry)
          return
        }
        const target = entry.lastFocused?.isConnected ? entry.lastFocused : content
        target.focus({ preventScroll: true })
        if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
      },
      remove() {
        const had = root.contains(document.activeElement)
        stack.splice(stack.indexOf(entry), 1)
        restack()
        root.remove()
        if (had) focusFront()
      },
    }
    place(bounds)
    stack.push(entry)
    restack()
    screen.append(root)
    return entry
  }

  return { add, windows: () => stack, activate, activateFocused, focusFront }
}
