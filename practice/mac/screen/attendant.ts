import type { PageMessage } from '../apps/browser/calls.ts'
import type { DocumentNews } from './calls.ts'
import type { Chord } from './keys.ts'

export interface AttendantOrders {
  /** Whose document this is: the screen's own page, one of Jarn's windows, or another page on the screen. */
  role: 'screen' | 'jarn' | 'site'
  /** A press in a window that takes no keyboard leaves the keyboard where it is. */
  takesKeyboard: boolean
  shortcuts: Chord[]
}

declare const tellMac: (news: string) => void

/**
 * Runs in an isolated world of every document on the screen, invisible to the page. It is injected as its
 * source text, so it may refer to nothing outside itself. Returns a function that takes new orders.
 */
export function attend(orders: AttendantOrders) {
  const tell = (news: DocumentNews) => tellMac(JSON.stringify(news))
  const listen = <E extends keyof WindowEventMap>(type: E, heard: (event: WindowEventMap[E]) => void) =>
    addEventListener(type, heard, { capture: true, passive: false })

  const at = (event: Event) => performance.timeOrigin + event.timeStamp
  const pointed = (event: MouseEvent, use?: 'click' | 'scroll') =>
    tell({
      kind: 'input',
      at: at(event),
      pointer: { x: event.screenX, y: event.screenY },
      ...(use && { use }),
    })
  listen('mousemove', (event) => pointed(event))
  listen('wheel', (event) => pointed(event, 'scroll'))
  listen('mousedown', (event) => {
    pointed(event, 'click')
    if (orders.role !== 'jarn') return
    tell({ kind: 'pressed' })
    // Sliders, lists and draggable elements need the press's default behaviour.
    const needed = 'input[type=range], select, [draggable=true]'
    if (!orders.takesKeyboard && !(event.target as Element).closest?.(needed)) event.preventDefault()
  })

  listen('mouseup', () => tell({ kind: 'released' }))

  // Chromium's own menu and keys would reload, close or leave the whole screen.
  listen('contextmenu', (event) => event.preventDefault())
  listen('keydown', (event) => {
    if (event.code === 'F5' || (event.ctrlKey && /^Key[NOPQRSTUW]$/.test(event.code))) event.preventDefault()
  })

  listen('keydown', (event) => {
    tell({ kind: 'input', at: at(event), pointer: null })
    const { code, metaKey: meta, ctrlKey: ctrl, altKey: alt, shiftKey: shift } = event
    const shortcut = orders.shortcuts.find(
      (keys) =>
        keys.code === code &&
        keys.shift === shift &&
        keys.alt === alt &&
        // Keyboards without a command key have control in its place.
        ((keys.meta === meta && keys.ctrl === ctrl) || (keys.meta && !keys.ctrl && !meta && ctrl)),
    )
    if (shortcut) {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!event.repeat) tell({ kind: 'shortcut', chord: shortcut })
    } else if (orders.role === 'site' && (meta || ctrl)) {
      tell({ kind: 'chord', chord: { code, meta, ctrl, alt, shift } })
    }
  })
  // A browser gets no fn key, so control + alt on a real keyboard are the push-to-talk keys.
  for (const type of ['keydown', 'keyup'] as const) {
    listen(type, ({ key, ctrlKey, altKey }) => {
      if (key === 'Control' || key === 'Alt') tell({ kind: 'talk-keys', held: ctrlKey && altKey })
    })
  }
  listen('focus', (event) => {
    if (event.target === window) tell({ kind: 'focused' })
  })

  // Chromium blurs a page's field when another page gets the keyboard. On a Mac, the field keeps it for later.
  if (orders.role !== 'screen') {
    let left: HTMLElement | undefined
    listen('focusout', ({ target }) => {
      left = target as HTMLElement
      // The page still has the keyboard when its own script or a press has blurred the field.
      setTimeout(() => {
        if (document.hasFocus()) left = undefined
      }, 100)
    })
    listen('focus', (event) => {
      if (event.target !== window) return
      if (document.activeElement === document.body) left?.focus({ preventScroll: true })
      left = undefined
    })
  }

  // Frames within Jarn's pages are part of them.
  if (orders.role === 'jarn' && parent === top) {
    const prefersDark = matchMedia('(prefers-color-scheme: dark)')
    let dark: boolean | undefined
    const tellLook = () => {
      const own = getComputedStyle(document.documentElement).colorScheme
      const named = document.querySelector<HTMLMetaElement>('meta[name=color-scheme]')?.content ?? ''
      const schemes = own === 'normal' ? named : own
      const now = schemes.includes('dark') && (prefersDark.matches || !schemes.includes('light'))
      if (now !== dark) tell({ kind: 'look', dark: now })
      dark = now
    }
    prefersDark.addEventListener('change', tellLook)

    // A guest page never starts here, because its element is unknown to the engine.
    const seen = new WeakSet<Element>()
    const findGuests = () => {
      for (const guest of document.getElementsByTagName('webview')) {
        const address = guest.getAttribute('src')
        if (!address || seen.has(guest)) continue
        seen.add(guest)
        tell({ kind: 'guest', address })
      }
    }

    document.addEventListener('DOMContentLoaded', () => {
      tellLook()
      new MutationObserver(tellLook).observe(document.documentElement, { attributes: true })
      findGuests()
      new MutationObserver(findGuests).observe(document, { childList: true, subtree: true })
    })
    listen('load', () => {
      tellLook()
      const painted = () => tell({ kind: 'painted' })
      // A page outside the screen is never painted, so the wait has a timeout.
      const late = setTimeout(painted, 300)
      requestAnimationFrame(() =>
        requestAnimationFrame(() => {
          clearTimeout(late)
          painted()
        }),
      )
    })
  }

  // The browser can't inspect a tab's frame, so the page reports its address and its links' requests.
  if (orders.role === 'site' && parent === top && /^https?:/.test(location.href)) {
    const tellBrowser = (kind: PageMessage['kind'], address: string) =>
      parent.postMessage({ kind, address, title: document.title } satisfies PageMessage, '*')
    document.addEventListener('DOMContentLoaded', () => tellBrowser('shown', location.href))
    addEventListener('hashchange', () => tellBrowser('shown', location.href))
    addEventListener('click', (event) => {
      const link = (event.target as Element).closest?.<HTMLAnchorElement>('a[href]')
      if (!link || event.defaultPrevented) return
      if (link.hasAttribute('download')) tellBrowser('download', link.href)
      else if (!/^https?:/.test(link.href)) tellBrowser('open', link.href)
      else if (link.target === '_blank' || event.metaKey || event.ctrlKey) tellBrowser('new-tab', link.href)
      else return
      event.preventDefault()
    })
  }

  return (next: AttendantOrders) => {
    orders = next
  }
}
