import { afterAll, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { OpenWindow } from '../desktop/open-windows.ts'
import { createAutomationMenus } from './automation-menus.ts'
import { createAutomationStandIn } from './automation-stand-in.testing.ts'

const [MENU, MENU_BAR, ITEM, LIST, DOCUMENT] = [50009, 50010, 50011, 50008, 50030]
const [WINDOW, PANE, TITLE_BAR] = [50032, 50033, 50037]
const [TYPE, NAME, KEYS, ENABLED, EXPANSION, TOGGLED, VALUE] = [
  30003, 30005, 30006, 30010, 30070, 30086, 30045,
] as const
/**
 * An item counts as having a menu only at 0 or 1, so 3 marks a plain command.
 */
const [CLOSED, OPEN, NO_MENU] = [0, 1, 3]
const [PID, MAIN, POPUP] = [9, 4, 5]

const { element, clientOf, unfreed, free } = createAutomationStandIn()
afterAll(free)

/**
 * The facts are spread last, so a test can override the type, the name or the state.
 */
const command = (name: string, facts = {}, press = () => {}) =>
  element({ [TYPE]: ITEM, [NAME]: name, [EXPANSION]: NO_MENU, ...facts }, [], { press })

/** A program whose menus exist only while they are open: in a window of their own, or below their item. */
function editor(place: 'window' | 'item') {
  const events: string[] = []
  const popups = new Map<number, bigint>()
  let lastWindow = POPUP

  function menu(name: string, items: bigint[]) {
    // The element looks its properties up in this object at each query, so a press changes what
    // the client reads next.
    const state = { [TYPE]: ITEM, [NAME]: name, [EXPANSION]: CLOSED }
    const below: bigint[] = []
    // Inner menus are built before the outer ones that take them as arguments: Recent gets window
    // 5, File 6 and View 7.
    const id = lastWindow++
    const shown = element({ [TYPE]: MENU, [NAME]: name }, items)
    return element(state, below, {
      press() {
        const opens = state[EXPANSION] === CLOSED
        events.push(`${opens ? 'open' : 'close'} ${name}`)
        state[EXPANSION] = opens ? OPEN : CLOSED
        // Changes the array in place, because the element holds on to this very array. Opening
        // puts the menu into the empty list; closing takes it out and adds nothing.
        if (place === 'item') below.splice(0, 1, ...(opens ? [shown] : []))
        else if (opens) popups.set(id, element({ [TYPE]: WINDOW }, [shown]))
        else popups.delete(id)
      },
    })
  }

  const run = (name: string) => () => events.push(`run ${name}`)
  // Save has its shortcut as a property, while Save As… carries it in the name, which has to be
  // split. The item without a name must not be listed.
  const bar = element({ [TYPE]: MENU_BAR }, [
    menu('File', [
      command('Save', { [KEYS]: 'Ctrl+S' }, run('Save')),
      command('Save As… Ctrl+Shift+S', {}, run('Save As')),
      command('', {}),
      menu('Recent', [command('milk.txt', {}, run('milk.txt'))]),
      command('Beenden', { [KEYS]: 'Alt+F4' }, run('Beenden')),
    ]),
    menu('View', [command('Wrap', { [TOGGLED]: 1 }), command('Zoom', { [ENABLED]: false }, run('Zoom'))]),
  ])
  // The first three branches hold menus that the search must pass over: it enters neither title
  // bars nor lists, and stops at a document whose value is a web address. They stand before the
  // real bar, so entering one would yield the wrong menu.
  const main = element({ [TYPE]: WINDOW }, [
    element({ [TYPE]: TITLE_BAR }, [element({ [TYPE]: MENU_BAR }, [command('System')])]),
    element({ [TYPE]: DOCUMENT, [VALUE]: 'https://jarn.test/' }, [
      element({ [TYPE]: MENU_BAR }, [command('Shop')]),
    ]),
    element({ [TYPE]: LIST }, [element({ [TYPE]: MENU })]),
    element({ [TYPE]: PANE }, [bar]),
  ])
  const windows = {
    // Open menus come first but aren't ordinary, so the search for the bar skips them, while the
    // search for a new menu looks into them.
    list: () =>
      [...popups.keys(), MAIN].map(
        (id) => ({ id, pid: PID, ordinary: id === MAIN, minimized: false }) as OpenWindow,
      ),
    isHung: () => false,
  }
  const client = clientOf((id) => popups.get(id) ?? main)
  return { events, menus: createAutomationMenus(client, windows, { checkWindow: () => {} }) }
}

test.each(['window', 'item'] as const)(
  'opens menus to read them, and closes them again: %s',
  async (place) => {
    const { menus, events } = editor(place)
    expect(await menus.list(PID, true)).toEqual({
      items: [
        { path: ['File', 'Save'], enabled: true, checked: false, keys: 'Ctrl+S' },
        { path: ['File', 'Save As…'], enabled: true, checked: false, keys: 'Ctrl+Shift+S' },
        { path: ['File', 'Recent', 'milk.txt'], enabled: true, checked: false },
        { path: ['File', 'Beenden'], enabled: true, checked: false, keys: 'Alt+F4' },
        { path: ['View', 'Wrap'], enabled: true, checked: true },
        { path: ['View', 'Zoom'], enabled: false, checked: false },
      ],
      partial: false,
      route: 'uia',
    })
    // Recent lies within File's menu, so it is opened and closed again before File closes.
    const nested = ['open Recent', 'close Recent']
    expect(events).toEqual(['open File', ...nested, 'close File', 'open View', 'close View'])
    expect(unfreed()).toBe(0)
  },
)

test('opens no menu unless it may, and says that items are missing', async () => {
  const { menus, events } = editor('window')
  // File and View have nothing below them while closed, so there is no item to return, only the
  // note that some were skipped.
  expect(await menus.list(PID)).toMatchObject({ items: [], partial: true, skipped: 'closed menus' })
  expect(events).toEqual([])
})

test.each<[path: string[], events: string[]]>([
  [
    ['File', 'save as...'],
    ['open File', 'run Save As'],
  ],
  [
    ['File', 'Recent', 'milk.txt'],
    ['open File', 'open Recent', 'run milk.txt'],
  ],
])('presses an item, and leaves the closing to it: %s', async (path, pressed) => {
  const { menus, events } = editor('window')
  await menus.press(PID, path)
  // No closing is expected: once the command has begun, `isDone` holds for each menu opened on the
  // way, and none is pressed again.
  expect(events).toEqual(pressed)
  expect(unfreed()).toBe(0)
})

test.each([
  [['View', 'Zoom'], 'disabled'],
  [['View', 'Print'], 'not-found'],
  [['File', 'Beenden'], 'quit-item'],
])('closes the menu when the item can’t be pressed: %s', async (path, error) => {
  const { menus, events } = editor('window')
  await expect(menus.press(PID, path)).rejects.toThrow(error)
  // Each refusal comes after the menu was opened but before a command has begun, so the menu is
  // closed on the way out. Beenden is refused for its Alt+F4, not for its name.
  expect(events).toEqual([`open ${path[0]}`, `close ${path[0]}`])
})

/** A program whose only menu can be read while it is closed. */
function viewer(...commands: bigint[]) {
  // The commands lie directly below the item though its state stays closed, so they are reached
  // without a press.
  const help = element({ [TYPE]: ITEM, [NAME]: 'Help', [EXPANSION]: CLOSED }, commands)
  const main = element({ [TYPE]: WINDOW }, [element({ [TYPE]: MENU }, [help])])
  const windows = {
    list: () => [{ id: MAIN, pid: PID, ordinary: true, minimized: false } as OpenWindow],
    isHung: () => false,
  }
  return createAutomationMenus(
    clientOf(() => main),
    windows,
    { checkWindow: () => {} },
  )
}

test('answers two calls at once, and presses the item of each', async () => {
  const pressed: string[] = []
  const names = ['About', 'Licence']
  const menus = viewer(...names.map((name) => command(name, {}, () => pressed.push(name))))
  // Both calls use the same key, `list 9 false`, and each must still get the whole list.
  for (const { items, partial } of await Promise.all([menus.list(PID), menus.list(PID)]))
    expect([items.map(({ path }) => path[1]), partial]).toEqual([names, false])
  // Presses are numbered in their keys, so the second isn't taken for the first.
  await Promise.all(names.map((name) => menus.press(PID, ['Help', name])))
  expect(pressed.sort()).toEqual(names)
})

test('says that a command may have run when it answers only after the time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // The time runs out in the middle of the press: 60 seconds pass where 4 are allowed. By then the
  // command has begun, so the answer can't be a plain refusal.
  const menus = viewer(command('About', {}, () => vi.advanceTimersByTime(60_000)))
  await expect(menus.press(PID, ['Help', 'About']))
    .rejects.toThrow('maybe-acted')
    .finally(() => vi.useRealTimers())
  // The work goes on.
  await soon(unfreed).toBe(0)
})
