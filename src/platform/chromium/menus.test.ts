/*
 * Checks against the fake Mac that a choice made there runs the row's callback in this process: by
 * index for a menu that pops up, by label for the tray.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { MenuRow } from '../menus.ts'
import { joinFakeMac } from './mac.testing.ts'
import { createMenus } from './menus.ts'

it('runs the chosen item of a menu and of the tray', async () => {
  // Index 0 chooses the first row, "Settings".
  const { fake, mac } = await joinFakeMac({ popUpMenu: () => 0 })
  const menus = createMenus(mac)
  const chosen: unknown[] = []
  const rows: MenuRow[] = [
    { kind: 'item', label: 'Settings', click: () => chosen.push('settings') },
    { kind: 'separator' },
    { kind: 'checkbox', label: 'Sounds', checked: true, click: (checked) => chosen.push(checked) },
  ]
  menus.popUp(rows, undefined as never)
  await soon(() => chosen).toEqual(['settings'])

  const tray = menus.createTray({ width: 1, height: 1, png: new Uint8Array([1]), template: false })
  tray.setMenu(rows)
  await fake.host().call('trayChosen', { label: 'Sounds' })
  // The row is checked, so its click receives the opposite, false.
  expect(chosen).toEqual(['settings', false])
  tray.destroy()
  // Destroying the tray has emptied its rows, so the same label no longer finds a callback.
  await fake.host().call('trayChosen', { label: 'Sounds' })
  expect(chosen).toEqual(['settings', false])
  await soon(() => fake.told.at(-1)).toEqual(['setTray', null])
  // The rows arrive without their callbacks, and the image's single byte 1 arrives as "AQ==".
  expect(fake.told.at(-2)).toEqual([
    'setTray',
    {
      rows: [
        { kind: 'item', label: 'Settings' },
        { kind: 'separator' },
        { kind: 'checkbox', label: 'Sounds', checked: true },
      ],
      toolTip: '',
      image: 'AQ==',
      template: false,
    },
  ])
})

it('runs the chosen item of a tray menu whose rows have changed since it was opened', async () => {
  const { fake, mac } = await joinFakeMac({})
  const chosen: string[] = []
  const rowsOf = (...labels: string[]): MenuRow[] =>
    labels.map((label) => ({ kind: 'item', label, click: () => chosen.push(label) }))
  const tray = createMenus(mac).createTray({ width: 1, height: 1, png: new Uint8Array([1]), template: false })
  tray.setMenu(rowsOf('Sign in', 'Quit'))
  tray.setMenu(rowsOf('Account', 'Sign out', 'Quit'))
  // By index, "Quit" from the first menu would be 1 and now run "Sign out". "Sign in" is gone from
  // the rows, so choosing it runs nothing.
  for (const label of ['Quit', 'Sign in']) await fake.host().call('trayChosen', { label })
  expect(chosen).toEqual(['Quit'])
})
