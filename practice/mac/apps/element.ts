/*
 * Supplies the DOM pieces that the practice apps share. `element` is the base for the icons and
 * buttons, while `oneWindow` and `selectableRows` add behaviour to what an app has built. The
 * selection lives in the rows' own attributes rather than in a variable, and rows are looked up at
 * each event, so a list may gain or lose rows at any time.
 */
import type { MacForApps, PracticeWindow } from './practice-app.ts'

/** Creates an element. Roles and ARIA states are ordinary properties (`role`, `ariaLabel`). */
export function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  // These are DOM properties, not attributes: the class is `className`, and `onclick` takes a
  // function.
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...children)
  return made
}

/**
 * Each drawing is a single path in a box of 16 by 16. The keys double as the permitted icon names.
 */
const strokes = {
  back: 'M10 3 5 8l5 5',
  forward: 'm6 3 5 5-5 5',
  reload: 'M13 8a5 5 0 1 1-1.5-3.6M13 2v3h-3',
  plus: 'M8 3v10M3 8h10',
  close: 'm4.5 4.5 7 7m0-7-7 7',
  bin: 'M3 4.5h10M6.5 4.5V3h3v1.5M4.5 4.5l.6 8.5h5.8l.6-8.5',
  folder: 'M2 4.5a1 1 0 0 1 1-1h3.2l1.3 1.5H13a1 1 0 0 1 1 1v6a1 1 0 0 1-1 1H3a1 1 0 0 1-1-1z',
  file: 'M4 2h5l3 3v9H4zM9 2v3h3',
  home: 'm2.5 7.5 5.5-5 5.5 5M4 6.5V13h8V6.5',
  down: 'M8 3v8M4.5 7.5 8 11l3.5-3.5M3 13.5h10',
  desk: 'M2 3h12v8H2zM6 13.5h4M8 11v2.5',
  microphone: 'M8 2a2 2 0 0 1 2 2v3.5a2 2 0 0 1-4 0V4a2 2 0 0 1 2-2zM3.8 7.5a4.2 4.2 0 0 0 8.4 0M8 11.7V14',
  person: 'M8 3.6a.9.9 0 1 0 0-1.8.9.9 0 0 0 0 1.8zM3.5 5.5 8 6l4.5-.5M8 6v3.5L5.8 14M8 9.5 10.2 14',
  lock: 'M4 7.5h8v6H4zM5.5 7.5V5.3a2.5 2.5 0 0 1 5 0v2.2',
  keyboard: 'M2 4.5h12v7H2zM4.5 7h.01M7 7h.01M9.5 7h.01M11.8 7h.01M5 9.3h6',
  cog: 'M8 5.7a2.3 2.3 0 1 0 0 4.6 2.3 2.3 0 0 0 0-4.6M8 2v2M8 12v2M2 8h2M12 8h2M3.8 3.8l1.4 1.4M10.8 10.8l1.4 1.4M12.2 3.8l-1.4 1.4M5.2 10.8l-1.4 1.4',
  sun: 'M8 2.5a5.5 5.5 0 1 0 0 11zM8 2.5a5.5 5.5 0 0 1 0 11',
  calendar: 'M2.5 4h11v9.5h-11zM2.5 7h11M5.5 2.5v3M10.5 2.5v3',
  list: 'M6 4.5h7.5M6 8h7.5M6 11.5h7.5M3 4.5h.01M3 8h.01M3 11.5h.01',
  card: 'M2 3.5h12v9H2zM6 8.2a1.2 1.2 0 1 0 0-2.4 1.2 1.2 0 0 0 0 2.4M3.9 10.8a2.2 1.6 0 0 1 4.2 0M10 6.5h2.2M10 9h2.2',
  arrows: 'M3 5.5h9.5M10 3l2.5 2.5L10 8M13 10.5H3.5M6 8l-2.5 2.5L6 13',
}

export type IconName = keyof typeof strokes

export function icon(name: IconName) {
  const drawing = element('span', { className: 'icon', ariaHidden: 'true' })
  // Parsing the markup gives real SVG elements, which `document.createElement` would not.
  drawing.innerHTML = `<svg viewBox="0 0 16 16"><path d="${strokes[name]}" /></svg>`
  return drawing
}

/**
 * The explicit button type keeps it from submitting a form around it, such as the browser's
 * address bar. The drawing is hidden from assistive technology, so the label is the button's name.
 */
export function iconButton(name: IconName, label: string, onclick: () => void) {
  return element(
    'button',
    { type: 'button', className: 'bare', ariaLabel: label, title: label, onclick },
    icon(name),
  )
}

/** A picture for the dock: a glyph on a rounded tile, 64 by 64. */
export function appIcon(color: string, glyph: string) {
  // The icons share a page, so their ids must differ.
  const shine = `shine-${color.slice(1)}`
  // The colour without its "#" makes the id: "#4a63c4" gives "shine-4a63c4". The white shine fades
  // from top to bottom over the tile, and the glyph is drawn last, on top of it.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><linearGradient id="${shine}" x2="0" y2="1"><stop stop-color="#fff" stop-opacity=".22"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient><rect x="4" y="4" width="56" height="56" rx="14" fill="${color}"/><rect x="4" y="4" width="56" height="56" rx="14" fill="url(#${shine})"/>${glyph}</svg>`
}

/** For an app with one window: returns the open one, brought forward, or creates it. */
export function oneWindow<T extends { window: PracticeWindow }>(build: (mac: MacForApps) => T) {
  // Kept for each call of `oneWindow`, so an app must call it once and reuse the function it
  // returns.
  let open: T | undefined
  return (mac: MacForApps) => {
    // A closed window has left the document and is built again, with fresh state.
    if (open?.window.element.isConnected) open.window.show()
    else open = build(mac)
    return open
  }
}

/** Rows that are selected by a click or by the arrow keys; the selected one takes the keyboard. */
export function selectableRows(list: HTMLElement, selected: (row: HTMLElement) => void) {
  const rows = () => [...list.querySelectorAll<HTMLElement>('[role="row"], [role="option"]')]

  function select(row: HTMLElement) {
    for (const other of rows()) {
      // The attributes change before `selected` runs, so the callback finds the new selection in
      // place.
      other.ariaSelected = String(other === row)
      other.tabIndex = other === row ? 0 : -1
    }
    selected(row)
  }

  list.addEventListener('focusin', (event) => {
    const row = event.target as HTMLElement
    // Rows must start with `ariaSelected` "false" to be selectable by focus. A row that is already
    // selected does not call back again, and a control inside a row is not taken for one.
    if (row.ariaSelected === 'false' && rows().includes(row)) select(row)
  })
  // By the native helper, which does not focus it.
  list.addEventListener('select', (event) => {
    // Text fields fire an event of this name too, so the target has to be a row.
    const row = event.target as HTMLElement
    if (!rows().includes(row)) return
    // For a cancelable event, this makes the sender's `dispatchEvent` return false, a sign that
    // the row was handled.
    event.preventDefault()
    select(row)
  })
  list.addEventListener('keydown', (event) => {
    const all = rows()
    const at = all.indexOf(event.target as HTMLElement)
    // Keys pressed in a control inside a row are left to that control.
    if (at < 0) return
    const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: all.length - 1 }[event.key]
    // Compared with undefined because 0, the first row, is a valid target.
    if (to === undefined) return
    event.preventDefault()
    // Focusing is enough, as the focusin listener does the selecting. Past either end there is no
    // row, and the focus stays.
    all[to]?.focus()
  })
}
