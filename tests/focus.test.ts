import { expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

it('knows the app that the user is in, also while they work in the island', async () => {
  for (const name of ['Chat', 'Notes']) {
    await jarn.person.call('openApp', { name })
    await soon(() => jarn.run('index.html', 'jarn.frontmostApp()')).toBe(name)
  }
  await jarn.summon()
  await jarn.press('Email', 'island.html')
  expect(await jarn.run('index.html', 'jarn.frontmostAppInfo()')).toMatchObject({
    name: 'Notes',
    bundle: 'practice.notes',
  })
  await jarn.quit()
})
