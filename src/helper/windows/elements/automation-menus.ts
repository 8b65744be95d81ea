import { setTimeout as sleep } from 'node:timers/promises'
import { comboIsBlocked } from '../../../shared/desktop/blocked-combos.ts'
import { LABEL_EQUAL, labelMatch } from '../../../shared/desktop/label-match.ts'
import type { MenuItem, Menus } from '../../program/back.ts'
import { MAYBE_ACTED, Refusal } from '../../program/commands/command.ts'
import type { OpenWindows } from '../desktop/open-windows.ts'
import type { Rights } from '../input/rights.ts'
import type { ComObject } from '../system/com.ts'
import type { AutomationClient } from './automation-client.ts'
import { createDeadlines } from './deadlines.ts'

const MENU = 50009
const MENU_BAR = 50010
const MENU_ITEM = 50011
/**
 * Tool bars, custom elements, groups, documents, windows and panes. Menu bars lie only in these, and so the search
 * skips long lists and texts, and the title bar, which has the menu that moves and closes the window.
 */
const CONTAINERS = [50021, 50025, 50026, 50030, 50032, 50033]
const MAX_CONTAINERS = 300
const MAX_DEPTH = 6

const CLOSED = 0
const OPEN = 1

const LIST_MS = 6000
const PRESS_MS = 4000
/** How long a program may take to show a menu. */
const OPEN_MS = 1000
const LOOK_EVERY_MS = 50

/** Some programs add the shortcut to the item's name: "Save Ctrl+S". */
const NAME_WITH_KEYS = /^(.+?)\s+((?:\p{L}{2,}\+)+\S+|F\d{1,2})$/u

interface Item extends Omit<MenuItem, 'path'> {
  title: string
  /** It opens a menu of its own. */
  hasMenu: boolean
}

interface Reading {
  pid: number
  items: MenuItem[]
  /** Opens the menus that have no items while they are closed. */
  opens: boolean
  hasClosedMenus: boolean
  deadline: number
}

/** Wraps what a callback returned, to tell it from a search that found nothing. */
type Used<T> = { result: T } | undefined

/** The menu bars of programs that draw their own, through UI Automation. */
export function createAutomationMenus(
  client: AutomationClient,
  windows: Pick<OpenWindows, 'list' | 'isHung'>,
  rights: Pick<Rights, 'checkWindow'>,
): Menus {
  const within = createDeadlines()
  let presses = 0

  const typeOf = (object: ComObject) => client.property(object, 'type') as number
  const idOf = (object: ComObject) => String(client.property(object, 'id'))
  const isWebsite = (object: ComObject) => /^https?:/i.test(String(client.property(object, 'value')))

  function read(object: ComObject): Item {
    const name = String(client.property(object, 'name') ?? '').trim()
    const [, title = name, shownKeys] = NAME_WITH_KEYS.exec(name) ?? []
    const keys = client.property(object, 'keys') || shownKeys
    const expansion = client.property(object, 'expansion')
    return {
      title,
      enabled: client.property(object, 'enabled') !== false,
      checked: client.property(object, 'toggled') === 1 || client.property(object, 'selected') === true,
      ...(keys ? { keys: String(keys) } : {}),
      hasMenu: expansion === CLOSED || expansion === OPEN,
    }
  }

  /** Calls `look` for each element directly below the object, until it returns something. */
  const firstBelow = <T>(object: ComObject, look: (child: ComObject) => Promise<T | undefined>) =>
    client.usingAll(object, 'children', async (children, length) => {
      for (let index = 0; index < length; index++) {
        const found = await client.usingItem(children, index, look)
        if (found !== undefined) return found
      }
      return undefined
    })

  async function search<T>(
    object: ComObject,
    isWanted: (object: ComObject) => boolean,
    use: (found: ComObject) => Promise<T>,
    left = { containers: MAX_CONTAINERS },
  ): Promise<Used<T>> {
    if (isWanted(object)) return { result: await use(object) }
    if (!CONTAINERS.includes(typeOf(object)) || isWebsite(object) || left.containers-- <= 0) return undefined
    return firstBelow(object, (child) => search(child, isWanted, use, left))
  }

  async function usingBar<T>(pid: number, use: (bar: ComObject, window: number) => Promise<T>): Promise<T> {
    const isBar = (object: ComObject) => [MENU_BAR, MENU].includes(typeOf(object))
    for (const { id, ordinary, minimized, pid: owner } of windows.list()) {
      if (owner !== pid || !ordinary || minimized || windows.isHung(id)) continue
      const found = await client.usingWindow(id, (top) => search(top, isBar, (bar) => use(bar, id)))
      if (found) return found.result
    }
    throw new Refusal('menu-bar')
  }

  /** Passes on what has the item's menu below it, if the program keeps that in the item. */
  const usingOwnMenu = <T>(item: ComObject, use: (menu: ComObject) => Promise<T>): Promise<Used<T>> =>
    firstBelow(item, async (child) => {
      const type = typeOf(child)
      if (type === MENU) return { result: await use(child) }
      return type === MENU_ITEM ? { result: await use(item) } : undefined
    })

  /** Passes on a menu that lies in any window of the program, except those that were open before. */
  async function usingNewMenu<T>(
    pid: number,
    known: readonly string[],
    use: (menu: ComObject) => Promise<T>,
  ): Promise<Used<T>> {
    const isNew = (object: ComObject) => typeOf(object) === MENU && !known.includes(idOf(object))
    for (const { id } of windows.list().filter((window) => window.pid === pid)) {
      const found = await client.usingWindow(id, (top) => search(top, isNew, use))
      if (found) return found
    }
    return undefined
  }

  /** Opens the item's menu and passes it on. Closes it again unless `isDone` says that a command has closed it. */
  async function usingOpenedMenu<T>(
    item: ComObject,
    pid: number,
    known: readonly string[],
    use: (menu: ComObject) => Promise<T>,
    isDone = () => false,
  ): Promise<Used<T>> {
    const isOpen = async () => (await client.propertyNow(item, 'expansion')) === OPEN
    if (!(await isOpen())) await client.press(item)
    const deadline = performance.now() + OPEN_MS
    try {
      for (;;) {
        const found = (await usingOwnMenu(item, use)) ?? (await usingNewMenu(pid, known, use))
        if (found || performance.now() > deadline) return found
        await sleep(LOOK_EVERY_MS)
      }
    } finally {
      if (!isDone() && (await isOpen())) await client.press(item)
    }
  }

  async function readMenu(
    menu: ComObject,
    above: readonly string[],
    known: readonly string[],
    reading: Reading,
  ): Promise<void> {
    const seen = [...known, idOf(menu)]
    await firstBelow(menu, async (object) => {
      if (performance.now() > reading.deadline) return 'late'
      const { title, hasMenu, ...item } = read(object)
      if (!title) return undefined
      const path = [...above, title]
      if (!hasMenu || !item.enabled) reading.items.push({ path, ...item })
      else if (path.length < MAX_DEPTH) {
        const readBelow = (below: ComObject) => readMenu(below, path, seen, reading)
        const found =
          (await usingOwnMenu(object, readBelow)) ??
          (reading.opens && (await usingOpenedMenu(object, reading.pid, seen, readBelow)))
        if (!found) reading.hasClosedMenus = true
      }
      return undefined
    })
  }

  /** Returns the place of the item with this title. A model writes "Save as..." for "Save As…". */
  async function placeOf(menu: ComObject, title: string): Promise<number> {
    const titles: string[] = []
    await firstBelow(menu, async (object) => void titles.push(read(object).title))
    const exact = titles.indexOf(title)
    if (exact >= 0) return exact
    const alike = titles.filter((each) => labelMatch(each, title) === LABEL_EQUAL)
    if (alike.length !== 1) throw new Refusal('not-found', { missing: title })
    return titles.indexOf(alike[0]!)
  }

  return {
    async list(pid, opens = false) {
      const deadline = performance.now() + LIST_MS
      const reading: Reading = { pid, items: [], opens, hasClosedMenus: false, deadline }
      const read = await within(`list ${pid} ${opens}`, LIST_MS + OPEN_MS, () =>
        usingBar(pid, async (bar, window) => {
          if (opens) rights.checkWindow(window)
          await readMenu(bar, [], [], reading)
          return { reading, isWhole: performance.now() <= deadline }
        }),
      )
      // An earlier call that still runs may have done the reading.
      const { items, hasClosedMenus } = read?.reading ?? reading
      const partial = !read?.isWhole || hasClosedMenus
      return { items, partial, route: 'uia', ...(hasClosedMenus && { skipped: 'closed menus' }) }
    },

    async press(pid, path) {
      let begun = false
      let isTooLate = () => false

      async function pressIn(menu: ComObject, titles: readonly string[], known: readonly string[]) {
        const [title = '', ...below] = titles
        const place = await placeOf(menu, title)
        const seen = [...known, idOf(menu)]
        await client.usingAll(menu, 'children', (items) =>
          client.usingItem(items, place, async (object) => {
            const { enabled, keys = '' } = read(object)
            if (!enabled) throw new Refusal('disabled')
            if (below.length === 0) {
              if (comboIsBlocked(keys, 'win32')) throw new Refusal('quit-item')
              // The caller has given up, and may have tried another way.
              if (isTooLate()) throw new Refusal('not-responding')
              begun = true
              return client.press(object)
            }
            const pressBelow = (opened: ComObject) => pressIn(opened, below, seen)
            const found =
              (await usingOwnMenu(object, pressBelow)) ??
              (await usingOpenedMenu(object, pid, seen, pressBelow, () => begun))
            if (!found) throw new Refusal('not-found', { missing: below[0] })
          }),
        )
      }

      const pressed = await within(`press ${++presses}`, PRESS_MS, async (isLate) => {
        isTooLate = isLate
        await usingBar(pid, (bar, window) => {
          rights.checkWindow(window)
          return pressIn(bar, path, [])
        })
        return true
      })
      // A command that opens a dialog may answer only when that is closed.
      if (!pressed) throw new Refusal(begun ? MAYBE_ACTED : 'not-responding')
    },
  }
}
