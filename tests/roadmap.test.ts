import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { createRepository, userGit, writeFiles } from '../src/main/desktop/toolchain/git/git.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { keys, tabTo, openPage } = panelKeys(jarn)

async function pressByKey(name: string): Promise<void> {
  await tabTo(name)
  await keys('enter')
}

beforeAll(() => jarn.signIn())

it('finds the repositories on this Mac', async () => {
  const names = ['bakery', 'tide-clock']
  for (const name of names) createRepository(join(jarn.home, 'Projects'), name, { 'README.md': `${name}\n` })
  await openPage('Roadmap', 'See where your project stands')
  await pressByKey('Find projects on this Mac')
  for (const name of names) await soon(jarn.island).toContain(join('Projects', name))
})

it('shows where a folder and an idea stand, hands a step over, and forgets a project for good', async () => {
  const { root } = createRepository(join(jarn.home, 'code'), 'shop', {
    'package.json': JSON.stringify({ name: 'shop', dependencies: { react: '19', vite: '7' } }),
    'index.html': '<div id="root"></div>\n',
    'src/app.tsx': 'export const App = () => <h1>Shop</h1>\n',
  })
  await openPage('Roadmap', 'See where your project stands')
  await pressByKey('Choose a folder')
  await jarn.fill('Paths', '[role=alertdialog]', root)
  await keys('enter')
  await openPage('Roadmap', 'Assessed')
  await soon(jarn.island).toMatch(/shop.*Vite.*Start a history/s)

  for (const price of [3, 4]) {
    writeFiles(root, { 'price.txt': `${price}\n` })
    userGit(jarn.home, root)('add', '-A')
    userGit(jarn.home, root)('commit', '-qm', `Tea costs ${price}`)
  }
  await openPage('Roadmap', '2 commits since')

  await pressByKey('Plan the idea')
  await pressByKey('Do it with Jarn')
  await soon(() => jarn.model.requests('plan').map(({ ask }) => ask)).toContainEqual(
    expect.stringContaining(`Folder: ${root}`),
  )
  await soon(() => existsSync(join(root, 'README.md'))).toBe(true)

  await openPage('Roadmap', '‹ Projects')
  await pressByKey('‹ Projects')
  await pressByKey('Add a project')
  await pressByKey('Start from an idea')
  await tabTo('What are you making?')
  await jarn.person.call('typeText', { text: 'A diary for plants' })
  await pressByKey('Create my plan')
  await soon(jarn.island).toMatch(/Planned.*Not connected/s)

  await pressByKey('‹ Projects')
  await pressByKey('S shop')
  await jarn.stopService()
  await pressByKey('Remove from this list')
  await pressByKey('Remove')
  await soon(jarn.island).not.toMatch(/^shop$/m)
  await jarn.startService()
  await jarn.quit()
  await jarn.start()
  await openPage('Roadmap', 'Planned')
  expect(await jarn.island()).not.toMatch(/^shop$/m)

  const { root: leaves } = createRepository(join(jarn.home, 'code'), 'leaves', {
    'index.html': '<h1>Leaves</h1>\n',
  })
  await pressByKey('Connect code')
  await jarn.fill('Paths', '[role=alertdialog]', leaves)
  await keys('enter')
  // Only a project without others is open at once.
  await openPage('Roadmap', 'Assessed')
  await soon(jarn.island).toMatch(/diary for plants/i)
})
