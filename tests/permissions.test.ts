import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { jarnForTests, soon } from './jarn.ts'

const jarn = jarnForTests()

const settings = '[data-app=Settings]'

it('asks for a permission that an update has cost, and leads to where it is given', async () => {
  for (const permission of ['screen', 'accessibility'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.quit()
  await jarn.start()
  // Jarn looks at its permissions once it has settled.
  await soon(jarn.log).toContain('screen=granted ax=granted')
  expect(await jarn.island()).not.toContain('permission')
  await jarn.quit()
  await jarn.person.call('openApp', { name: 'Settings' })
  await jarn.press('Screen Recording', settings)
  await jarn.press('Jarn', settings)
  await jarn.press('Accessibility', settings)
  writeFileSync(join(jarn.macFolder, 'installed.json'), JSON.stringify({ version: '99.0.0' }))
  await jarn.start()

  await soon(jarn.island).toContain('macOS switched Screen Recording off for Jarn after the update.')
  expect((await jarn.island()).match(/Open Settings/g)).toHaveLength(1)
  await jarn.press('Open Settings', 'island.html')
  await soon(jarn.shownWindows).toEqual([])
  await jarn.press('Jarn', settings)

  await jarn.press('Jarn', '.tray')
  await jarn.press('Open Jarn', '[role=menu]')
  await soon(jarn.shownWindows).toEqual(['Jarn', 'Jarn island'])
  await soon(jarn.island).not.toContain('Screen Recording')
})
