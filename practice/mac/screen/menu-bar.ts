/*
 * Draws the menu bar with its titles, tray item and clock, and runs the commands chosen there by
 * pointer or by keys. Each title opens its menu through `openMenu` and waits for the index of the
 * chosen row, which is also the index of the command. `open` holds the title whose menu is
 * showing; it decides whether moving onto another title switches menus and whether `closeMenu`
 * acts. `setMenus` replaces the titles and also the commands that `press` searches.
 */
import { element } from '../apps/element.ts'
import type { MenuCommand } from '../apps/practice-app.ts'
import type { ScreenCalls } from './calls.ts'
import { levels, stackAt } from './desk.ts'
import { parseChord } from './keys.ts'
import { closeMenu, openMenu, type ShownRow } from './menu.ts'

type Menus = Record<string, MenuCommand[]>

export interface MenuBarDeps {
  screen: HTMLElement
  bar: HTMLElement
  /** The Mac's own menu, at the left edge. */
  systemMenu: MenuCommand[]
  trayChosen(label: string): void
}

/** The mark of this Mac: hills in a ring. */
const mark = `<svg viewBox="0 0 16 16"><circle cx="8" cy="8" r="6" fill="none" stroke="currentcolor"
  stroke-width="1.5" /><path d="M2.5 9.5c2-2.2 3.7-2.2 5.5-.5s3.5 1.7 5.5-.5A5.6 5.6 0 0 1 2.5 9.5z" /></svg>`

export function createMenuBar({ screen, bar, systemMenu, trayChosen }: MenuBarDeps) {
  const titles = element('div', { role: 'menubar', className: 'menu-titles', ariaLabel: 'Menu bar' })
  const tray = element('span', { className: 'tray' })
  const clock = element('time')
  bar.style.zIndex = stackAt(levels.menuBar)
  bar.append(titles, element('div', { className: 'status-items' }, tray, clock))

  let menus: Menus = {}
  let open: HTMLElement | undefined

  function titleButton(title: string, commands: MenuCommand[]) {
    const button = element('button', { type: 'button', role: 'menuitem', tabIndex: -1 }, title)
    button.ariaHasPopup = 'menu'
    async function show() {
      // This settles the previous title's promise, but the rest of that title's `show` runs only
      // later, when `open` is already this button.
      closeMenu()
      open = button
      button.classList.add('open')
      // While a menu is open the titles stand above its cover, so that the pointer can go from one to the next.
      bar.style.zIndex = stackAt(levels.barMenu, 1)
      const { left, bottom } = button.getBoundingClientRect()
      const rows = commands.map(
        ({ label, keys, checked }): ShownRow =>
          checked ? { kind: 'checkbox', label, keys, checked: checked() } : { kind: 'item', label, keys },
      )
      const choice = await openMenu(screen, rows, { x: left, y: bottom + 1 }, levels.barMenu)
      button.classList.remove('open')
      // When another title has taken over, its menu is still open, so `open` and the raised bar
      // must stay as they are.
      if (open === button) {
        open = undefined
        bar.style.zIndex = stackAt(levels.menuBar)
      }
      if (choice !== null) commands[choice]?.run()
    }
    button.addEventListener('mousedown', (event) => {
      event.preventDefault()
      // A second press on the same title closes its menu instead of opening it again.
      if (open === button) closeMenu()
      else void show()
    })
    button.addEventListener('pointerenter', () => {
      if (open && open !== button) void show()
    })
    return button
  }

  function tick() {
    const now = new Date()
    const day = now.toLocaleDateString('en-US', { weekday: 'short', month: 'short', day: 'numeric' })
    const time = now.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
    clock.textContent = `${day.replace(',', '')}  ${time}`
    // Waits for the next full minute instead of a fixed interval, so delays don't add up: at 15
    // seconds past, the next tick comes after 45,000 ms.
    setTimeout(tick, 60_000 - (now.getTime() % 60_000))
  }
  tick()

  return {
    setMenus(next: Menus) {
      menus = next
      const system = titleButton('', systemMenu)
      // The mark replaces the empty title, so the button needs a label for its name.
      system.innerHTML = mark
      system.ariaLabel = 'This Mac'
      titles.replaceChildren(
        system,
        ...Object.entries(menus).map(([title, commands]) => titleButton(title, commands)),
      )
    },
    setTray(item: Parameters<ScreenCalls['setTray']>[0]) {
      tray.replaceChildren()
      if (!item) return
      const button = element('button', {
        type: 'button',
        tabIndex: -1,
        ariaLabel: item.toolTip || 'Jarn',
        title: item.toolTip,
      })
      if (item.image) {
        const src = `data:image/png;base64,${item.image}`
        const image = element('img', { src, alt: '', className: item.template ? 'template' : '' })
        image.style.setProperty('--shape', `url(${src})`)
        button.append(image)
      }
      button.addEventListener('mousedown', async (event) => {
        event.preventDefault()
        const { left, bottom } = button.getBoundingClientRect()
        // This menu doesn't set `open`, so the bar's `closeMenu` leaves it alone and pointing at a
        // title doesn't replace it.
        const choice = await openMenu(screen, item.rows, { x: left, y: bottom + 1 })
        // A dismissed menu gives null, which looks up index -1 and finds no row.
        const row = item.rows[choice ?? -1]
        if (row && row.kind !== 'separator') trayChosen(row.label)
      })
      tray.append(button)
    },
    /** Closes a menu of the bar, as a click outside it does. */
    closeMenu() {
      if (open) closeMenu()
    },
    /** Runs the command that the front app has for these keys; false when there is none. */
    press(event: Pick<KeyboardEvent, 'code' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>): boolean {
      const command = Object.values(menus)
        .flat()
        .find(({ keys }) => {
          // Control alone counts as command: for “cmd+k”, both ⌘K and ⌃K match. A chord with both
          // modifiers needs both held. The first match in menu order runs.
          const chord = keys && parseChord(keys)
          return (
            chord &&
            chord.code === event.code &&
            // Keyboards without a command key have control in its place.
            chord.meta === (event.metaKey || event.ctrlKey) &&
            chord.ctrl === (event.metaKey && event.ctrlKey) &&
            chord.alt === event.altKey &&
            chord.shift === event.shiftKey
          )
        })
      command?.run()
      return command !== undefined
    },
  }
}
