import { expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { MenuRow } from '../menus.ts'
import { joinFakeMac } from './mac.testing.ts'
import { createMenus } from './menus.ts'

it('runs the chosen item of a menu and of the tray', async () => {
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
  for (const index of [1, 2]) await fake.host().call('trayChosen', { index })
  expect(chosen).toEqual(['settings', false])
  tray.destroy()
  await fake.host().call('trayChosen', { index: 2 })
  expect(chosen).toEqual(['settings', false])
  await soon(() => fake.told.at(-1)).toEqual(['setTray', null])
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
