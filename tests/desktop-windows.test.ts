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
  await jarn.browse(`file://${jarn.home}/Desktop/To%20do.txt`)
  const files = async () => (await listWindows()).windows.filter(({ app }) => app === 'Files')
  await soon(files).toHaveLength(2)

  expect(await jarn.run('index.html', `jarnWindows.tile('files')`)).toMatchObject({ ok: true, moved: 2 })
  const { x, y, w, h } = (await listWindows()).displays![0]!.workArea
  expect(await files()).toMatchObject([
    { x, y, w: w / 2, h },
    { x: x + w / 2, y, w: w / 2, h },
  ])
})

it('reads the browser’s page with either permission, and not without one', async () => {
  const seen = () =>
    jarn.run('index.html', 'Promise.all([jarn.frontmostBrowserUrl(), jarn.openBrowserTabs()])')
  const url = `${jarn.serviceAddress}/`
  await allow('automation', 'denied')
  await jarn.browse(url)
  await soon(seen).toEqual([url, [{ browser: 'Browser', url }]])
  await allow('accessibility', 'denied')
  await soon(seen).toEqual(['', []])
  await allow('automation', 'granted')
  await soon(seen).toEqual([url, []])
})
