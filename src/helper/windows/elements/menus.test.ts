import { expect, test, vi } from 'vitest'
import type { Menus } from '../../program/back.ts'
import type { OpenWindow } from '../desktop/open-windows.ts'
import type { WindowsApi } from '../system/api.ts'
import { createMenus } from './menus.ts'

const [WINDOW, PID, BAR, FILE, EDIT] = [4, 9, 100, 101, 102]
const [GREYED, CHECKED, SEPARATOR] = [1, 8, 0x800]

/** By menu: the text, the state, and the menu below or the command. */
const MENUS: Record<number, [text: string, state: number, next: number][]> = {
  [BAR]: [
    ['&File', 0, FILE],
    ['&Edit', 0, EDIT],
  ],
  [FILE]: [
    ['&Save\tCtrl+S', 0, 3],
    ['', SEPARATOR, 0],
    ['Save && Close', GREYED, 5],
  ],
  [EDIT]: [['&Word Wrap', CHECKED, 6]],
}

function setUp(bar = BAR, drawnMenus?: Menus) {
  const itemOf = (menu: number, place: number) => MENUS[menu]![place]!
  const posted = vi.fn((..._message: number[]) => 1)
  const api = {
    GetMenu: () => bar,
    GetMenuItemCount: (menu: number) => MENUS[menu]!.length,
    GetMenuState: (menu: number, place: number) => itemOf(menu, place)[1],
    // `write` returns bytes, while Windows returns characters of two bytes each: "&File" takes 10
    // bytes and gives 5.
    GetMenuStringW: (menu: number, place: number, text: Buffer) =>
      text.write(itemOf(menu, place)[0], 'utf16le') / 2,
    // Only items of the bar have a menu below. For the others the third number is a command, so it
    // must not be returned as a menu here.
    GetSubMenu: (menu: number, place: number) => (menu === BAR ? itemOf(menu, place)[2] : 0),
    GetMenuItemID: (menu: number, place: number) => itemOf(menu, place)[2],
    SendMessageTimeoutW: () => 1,
    PostMessageW: posted,
  } as unknown as WindowsApi
  const windows = { list: () => [{ id: WINDOW, pid: PID } as OpenWindow], isHung: () => false }
  return { menus: createMenus(api, windows, { checkWindow: () => {} }, drawnMenus), posted }
}

test('lists the commands of the menus, with their shortcuts and states', async () => {
  // "&Save\tCtrl+S" is split at the tab into title and keys, the separator is dropped, and the
  // doubled "&&" becomes a single "&".
  expect((await setUp().menus.list(PID)).items).toEqual([
    { path: ['File', 'Save'], enabled: true, checked: false, keys: 'Ctrl+S' },
    { path: ['File', 'Save & Close'], enabled: false, checked: false },
    { path: ['Edit', 'Word Wrap'], enabled: true, checked: true },
  ])
  // No window belongs to process 1.
  await expect(setUp().menus.list(1)).rejects.toThrow('not-running')
})

test('sends the program the command of the pressed item', async () => {
  const { menus, posted } = setUp()
  await menus.press(PID, ['Edit', 'Word Wrap'])
  // The message goes to the window that has the bar, with command 6 of "Word Wrap" from the table.
  expect(posted.mock.calls).toEqual([[WINDOW, 0x111, 6, 0]])
  await expect(menus.press(PID, ['File', 'Save & Close'])).rejects.toThrow('disabled')
  // "File" exists at the first level, so the refusal names "Print", the first title that isn't
  // found.
  await expect(menus.press(PID, ['File', 'Print'])).rejects.toMatchObject({ facts: { missing: 'Print' } })
  // Still the one message from before: neither refused press has posted anything.
  expect(posted).toHaveBeenCalledTimes(1)
})

test('reads the menus that a program draws itself only where it has no classic ones', async () => {
  const drawn = { list: vi.fn(async () => ({ items: [], partial: false })), press: vi.fn(async () => {}) }
  expect((await setUp(BAR, drawn).menus.list(PID)).items).toHaveLength(3)
  expect(drawn.list).not.toHaveBeenCalled()
  // A bar of 0 means that the window has no classic menu.
  const { menus } = setUp(0, drawn)
  await menus.list(PID, true)
  await menus.press(PID, ['File', 'Save'])
  expect([drawn.list.mock.calls, drawn.press.mock.calls]).toEqual([[[PID, true]], [[PID, ['File', 'Save']]]])
  // Without a bar and without `drawnMenus` there is nothing left to ask.
  await expect(setUp(0).menus.list(PID)).rejects.toThrow('menu-bar')
})
