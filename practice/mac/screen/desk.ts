import type { Rectangle } from '../../../src/platform/screen.ts'
import { element } from '../apps/element.ts'

/** Who stands above whom. Jarn's own levels are in between. */
export const levels = {
  window: 0,
  alert: 8,
  dock: 20,
  menuBar: 24,
  prompt: 1500,
  menu: 2000,
  cover: 3000,
}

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
  readonly element: HTMLElement
  readonly owner: string
  readonly content: HTMLElement
  bounds(): Rectangle
  setTitle(title: string): void
  setBounds(bounds: Rectangle): void
  setTitleBar(on: boolean): void
  setLevel(level: number): void
  /** Windows that are not shown are passed over when the front changes. */
  setShown(shown: boolean): void
  raise(): void
  /** Brings it forward and gives it the keyboard. */
  focus(): void
  remove(): void
}

/** The windows on the screen, the apps' and Jarn's, in one stack. */
export interface Desk {
  add(options: DeskWindowOptions): DeskWindow
  /** From back to front. */
  windows(): readonly DeskWindow[]
  /** Notes who has the keyboard: its window looks active and its app has the menu bar. */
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
  interface Entry extends DeskWindow {
    level: number
    shown: boolean
    minimized: boolean
  }
  const stack: Entry[] = []

  function restack() {
    for (const [place, window] of stack.entries()) window.element.style.zIndex = stackAt(window.level, place)
  }

  function activate(window: DeskWindow) {
    for (const each of stack) each.element.classList.toggle('active', each === window)
    front(window.owner)
  }

  function activateFocused() {
    const window = stack.find((each) => each.element.contains(document.activeElement))
    if (!window) return
    window.raise()
    activate(window)
  }

  function focusFront() {
    const next = stack.findLast((each) => each.shown && !each.minimized && each.level === levels.window)
    if (next) next.focus()
    else screen.focus()
  }

  function add(options: DeskWindowOptions): DeskWindow {
    const { content, owner } = options
    let bounds = options.bounds
    let beforeZoom: Rectangle | undefined
    let lastFocused: HTMLElement | undefined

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
        button('minimize', 'Minimize', () => {
          entry.minimized = true
          root.hidden = true
          focusFront()
        }),
        button('zoom', 'Zoom', zoom),
      ),
      title,
    )
    const root = element(
      'section',
      { className: 'window', ariaLabel: options.title, tabIndex: -1 },
      titleBar,
      content,
    )
    root.dataset.app = owner

    function place(next: Rectangle) {
      bounds = next
      Object.assign(root.style, {
        left: `${next.x}px`,
        top: `${next.y}px`,
        width: `${next.width}px`,
        height: `${next.height}px`,
      })
    }

    function zoom() {
      const to = beforeZoom ?? workArea()
      beforeZoom = beforeZoom ? undefined : bounds
      place(to)
      options.moved?.(bounds)
    }

    titleBar.addEventListener('dblclick', (event) => {
      if (!(event.target as Element).closest('button')) zoom()
    })
    titleBar.addEventListener('pointerdown', (event) => {
      if (event.button !== 0 || (event.target as Element).closest('button')) return
      const from = bounds
      const area = workArea()
      titleBar.setPointerCapture(event.pointerId)
      // A frame with a process of its own would take the pointer when it gets over it.
      screen.classList.add('dragging')
      titleBar.onpointermove = (move) => {
        beforeZoom = undefined
        // A bit of the title bar always stays within reach.
        const x = from.x + move.clientX - event.clientX
        const y = from.y + move.clientY - event.clientY
        place({
          ...bounds,
          x: Math.min(Math.max(x, area.x + 80 - bounds.width), area.x + area.width - 80),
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
      lastFocused = event.target as HTMLElement
      activate(entry)
    })

    const entry: Entry = {
      element: root,
      owner,
      content,
      level: levels.window,
      shown: true,
      minimized: false,
      bounds: () => bounds,
      setTitle(text) {
        title.textContent = text
        root.ariaLabel = text
      },
      setBounds: place,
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
      raise() {
        stack.push(...stack.splice(stack.indexOf(entry), 1))
        restack()
      },
      focus() {
        entry.minimized = false
        root.hidden = false
        entry.raise()
        const target = lastFocused?.isConnected ? lastFocused : content
        target.focus({ preventScroll: true })
        if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
      },
      remove() {
        const had = root.contains(document.activeElement)
        stack.splice(stack.indexOf(entry), 1)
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
