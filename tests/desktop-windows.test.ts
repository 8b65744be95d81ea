/*
 * Changes the desktop through jarn.person and jarn.browse, then checks what the page index.html
 * reads back about windows, displays, icons and the browser. All tests use one jarn, and only the
 * first one grants accessibility, so the later ones should stay below it.
 */
import { expect, it } from 'vitest'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const allow = (permission: 'accessibility' | 'automation', word: 'granted' | 'denied') =>
  jarn.person.call('setPermission', { permission, word })
const listWindows = () => jarn.run<WindowList>('index.html', 'jarnWindows.list()')

it('gives two windows of an application the left and the right half of the screen', async () => {
  await allow('accessibility', 'granted')
  await jarn.person.call('openApp', { name: 'Files' })
  // Tiling into halves needs two Files windows, and this file address is opened to get the second.
  await jarn.browse(`file://${jarn.home}/Desktop/To%20do.txt`)
  const files = async () => (await listWindows()).windows.filter(({ app }) => app === 'Files')
  await soon(files).toHaveLength(2)

  expect(await jarn.run('index.html', `jarnWindows.tile('files')`)).toMatchObject({ ok: true, moved: 2 })
  // The halves are cut from the work area: with x 0 and w 1440 they begin at 0 and 720, each 720
  // wide. The left one must be listed first.
  const { x, y, w, h } = (await listWindows()).displays![0]!.workArea
  expect(await files()).toMatchObject([
    { x, y, w: w / 2, h },
    { x: x + w / 2, y, w: w / 2, h },
  ])
})

it('lists a window on a second display, and on the first once that is unplugged', async () => {
  const notes = async () => (await listWindows()).windows.find(({ app }) => app === 'Notes')
  await jarn.person.call('openApp', { name: 'Notes' })
  await jarn.person.call('setSecondDisplay', { on: true })
  await soon(notes).toBeDefined()
  const { x, y } = (await notes())!
  // The window is held 200 right of and 12 below its corner. Dropped at 1700, its corner lands at
  // 1700 - 200 = 1500, beyond the second display's start at 1440.
  await jarn.person.call('drag', { from: { x: x + 200, y: y + 12 }, to: { x: 1700, y: 200 } })
  await soon(notes).toMatchObject({ x: 1500, display: 2 })
  expect((await listWindows()).displays).toMatchObject([{ id: 1 }, { id: 2, workArea: { x: 1440 } }])

  await jarn.person.call('setSecondDisplay', { on: false })
  await soon(notes).toMatchObject({ display: 1 })
})

it('reads an application’s icon from its bundle', async () => {
  expect(await jarn.run('index.html', `jarn.getAppIcon('Notes')`)).toMatch(/^data:image\/png;base64,.{500}/)
  expect(await jarn.run('index.html', `jarn.getAppIcon('No such app')`)).toBeNull()
})

it('reads the browser’s page with either permission, and not without one', async () => {
  const seen = () =>
    jarn.run('index.html', 'Promise.all([jarn.frontmostBrowserUrl(), jarn.openBrowserTabs()])')
  const url = `${jarn.serviceAddress}/`
  // Accessibility alone gives address and tabs, neither gives empty values, and automation alone
  // gives the address without tabs.
  await allow('automation', 'denied')
  await jarn.browse(url)
  await soon(seen).toEqual([url, [{ browser: 'Browser', url }]])
  await allow('accessibility', 'denied')
  await soon(seen).toEqual(['', []])
  await allow('automation', 'granted')
  await soon(seen).toEqual([url, []])
})
