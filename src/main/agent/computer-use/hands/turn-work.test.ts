/*
 * Runs one scripted turn on a fake screen and checks the single event that the first `onTurn` call
 * receives. Each case pairs tool uses with the expected menu count, wait time and idle kind.
 */
import { expect, it } from 'vitest'
import { FINISH, handsOnFakeScreen, row, sequence, use } from './hands.testing.ts'

const POPUP = 1
const MENU_TITLE = 2

// The menu case expects 5: the menu path, the right click, the left click and both steps of the
// sequence count one each.
it.each([
  ['looks', [use('screenshot')], { menus: 0, waitMs: 0, idle: 'looked' }],
  ['waits', [use('wait', { duration: 2 }), use('screenshot')], { menus: 0, waitMs: 2000, idle: 'waited' }],
  [
    'opens menus',
    [
      use('ax_menu', { path: ['File', 'Export'] }),
      use('right_click', { coordinate: [5, 5] }),
      use('left_click', { coordinate: [20, 25] }),
      sequence({ op: 'ax_click', index: MENU_TITLE }, { op: 'ax_click', index: POPUP }),
    ],
    { menus: 5, waitMs: 0 },
  ],
  ['fails to act', [use('left_click', { coordinate: [5000, 0] })], { menus: 0, waitMs: 0 }],
])('reports what a turn came to that %s', async (_what, uses, work) => {
  // The menu press has to succeed, since a failed result would drop out of the count.
  const { run, screen, deps } = handsOnFakeScreen([uses, [FINISH]], {
    computerAct: { menuPress: async () => ({ ok: true }) },
  })
  screen.capture = {
    frontApp: 'Chat',
    displayBounds: { x: 0, y: 0, width: 1024, height: 640 },
    elements: [
      row(0, 'textfield', 'Message'),
      row(POPUP, 'popupbutton', 'Font'),
      row(MENU_TITLE, 'menubar', 'Edit'),
    ],
  }
  Object.assign(deps.apps, { runningAppsDetailed: async () => [{ name: 'Chat', pid: 1 }] })
  await run()
  expect(deps.onTurn.mock.calls[0]).toEqual([{ ask_id: 'a', kind: 'screen_turn', ...work }])
})
