/*
 * Shows one menu at a time over a cover that fills in for the rest of the screen, and reports the
 * choice as a promise. Clicks, keys and presses on the cover all end in `close`, which takes the
 * menu down and settles the promise. `closeOpen` lets a later `openMenu` or an outside caller
 * dismiss the menu that is showing.
 */
import type { MenuRowShown } from '../../../src/platform/chromium/protocol.ts'
import type { Point } from '../../../src/platform/screen.ts'
import { element } from '../apps/element.ts'
import { levels, stackAt } from './desk.ts'
import { chordSigns } from './keys.ts'

/** Rows of the Mac's own menus may show keys. */
export type ShownRow = MenuRowShown & { keys?: string }

let closeOpen: (() => void) | undefined

/** Opens a menu below a point. Resolves with the index of the chosen row, or null when it was dismissed. */
export function openMenu(
  screen: HTMLElement,
  rows: ShownRow[],
  at: Point,
  level: number = levels.menu,
): Promise<number | null> {
  // Must come before the new menu sets `closeOpen`, since closing the old one clears it.
  closeOpen?.()
  return new Promise((resolve) => {
    const list = element('div', { role: 'menu', className: 'menu' })
    const cover = element('div', { className: 'menu-cover' }, list)
    cover.style.zIndex = stackAt(level)

    function close(choice: number | null) {
      cover.remove()
      removeEventListener('keydown', press, true)
      closeOpen = undefined
      resolve(choice)
    }
    closeOpen = () => close(null)

    const buttons = rows.map((row, place) => {
      // Separators keep their place in the list, so the resolved index counts them too.
      if (row.kind === 'separator') return element('hr')
      const item = element(
        'button',
        {
          type: 'button',
          role: row.kind === 'checkbox' ? 'menuitemcheckbox' : 'menuitem',
          disabled: row.enabled === false,
          tabIndex: -1,
          onclick: () => close(place),
        },
        element('span', {}, row.label),
      )
      if (row.kind === 'checkbox') item.ariaChecked = String(row.checked)
      if (row.keys) item.append(element('kbd', { ariaHidden: 'true' }, chordSigns(row.keys)))
      item.onpointermove = () => mark(item)
      return item
    })
    list.append(...buttons)

    // The keyboard stays with the window below, as it does on a Mac.
    const items = buttons.filter((each) => each instanceof HTMLButtonElement && !each.disabled)
    let marked: HTMLElement | undefined
    function mark(item: HTMLElement | undefined) {
      marked?.classList.remove('marked')
      marked = item
      marked?.classList.add('marked')
    }
    function press(event: KeyboardEvent) {
      event.preventDefault()
      // Listening on the window in the capture phase, this stops the key before handlers further
      // down see it.
      event.stopImmediatePropagation()
      // With nothing marked the place is -1, so down marks the first item and up the last. Both
      // wrap: among three items, down from place 2 gives 3 % 3 = 0.
      const place = marked ? items.indexOf(marked as HTMLButtonElement) : -1
      if (event.key === 'ArrowDown') mark(items[(place + 1) % items.length])
      else if (event.key === 'ArrowUp') mark(items.at(place < 1 ? -1 : place - 1))
      else if (event.key === 'Enter' || event.key === ' ') marked?.click()
      else if (event.key === 'Escape') close(null)
    }
    addEventListener('keydown', press, true)
    cover.addEventListener('pointerdown', (event) => {
      event.preventDefault()
      if (event.target === cover) close(null)
    })
    cover.addEventListener('mousedown', (event) => event.preventDefault())
    cover.addEventListener('contextmenu', (event) => event.preventDefault())

    screen.append(cover)
    // The list has a size only once it is in the document.
    const { offsetWidth, offsetHeight } = list
    // Keeps a margin of 4 pixels: at x 900, a menu 200 wide on a screen of 1000 moves to 796. If
    // it is too wide to fit, the left edge wins.
    list.style.left = `${Math.max(4, Math.min(at.x, screen.clientWidth - offsetWidth - 4))}px`
    list.style.top = `${Math.max(4, Math.min(at.y, screen.clientHeight - offsetHeight - 4))}px`
  })
}

export const closeMenu = () => closeOpen?.()
