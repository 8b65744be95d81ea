import { spawnSync } from 'node:child_process'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { answerWith } from './asks.testing.ts'
import { writeBackgroundHistory } from './background-history.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const memory = memoryOf(jarn)
/** Beyond the 30 seconds after which an ask counts as slow. */
const SLOW_ASK_MS = 45_000
const { keys, tabTo, openPage } = panelKeys(jarn)
const openSettings = () => openPage('Profile', 'What Jarn sees and keeps')

/** Picks an option of a pop-up button by its first letter. */
async function choose(select: string, letter: string): Promise<void> {
  await tabTo(`${select}:`)
  await keys('down')
  await soon(() => jarn.run('island.html', 'document.activeElement.role')).toBe('menuitemradio')
  await keys(letter)
  await keys('enter')
}

const isSwitchedOn = (label: string) =>
  jarn.run('island.html', `document.querySelector('[role=switch][aria-label="${label}"]')?.ariaChecked`)

/** The account's settings at the service. */
const atService = () =>
  jarn.run<{ body: { settings: object } }>(
    'index.html',
    `jarn.edge.vibeMemory({ route: '', body: { op: 'get_settings' } })`,
  )

/** The files with a text that Jarn keeps, here and at the service. */
function filesWith(text: string): string[] {
  // A copy, because the database file still holds what was deleted.
  const copy = join(jarn.folder, 'service-copy.sqlite')
  rmSync(copy, { force: true })
  const records = new DatabaseSync(join(jarn.folder, 'service', 'service.sqlite'))
  records.exec(`VACUUM INTO '${copy}'`)
  records.close()
  const { stdout } = spawnSync('grep', ['-rl', text, jarn.userData, copy], { encoding: 'utf8' })
  return stdout.split('\n').filter(Boolean)
}

async function restart(): Promise<void> {
  await jarn.quit()
  await jarn.start()
}

beforeAll(() => jarn.signIn())

it('keeps the character, the voice and the theme, and gives the service the first two', async () => {
  await openSettings()
  // This Mac has no sensor for knocks.
  expect(await jarn.island()).toContain('Talk keys')
  expect(await jarn.island()).not.toContain('Knock to talk')
  await tabTo('Jarn')
  await keys('right')
  await choose('Voice', 'c')
  await choose('Appearance', 'l')
  await soon(() => jarn.run('island.html', 'document.documentElement.dataset.theme')).toBe('light')
  await soon(atService).toMatchObject({
    body: { settings: { character: 'chilllooping', voice_style: 'chill' } },
  })

  await restart()
  await openSettings()
  const shown = `[document.documentElement.dataset.theme, document.querySelector('[aria-label=Character] [aria-checked=true]').innerText]`
  await soon(() => jarn.run('island.html', shown)).toEqual(['light', 'Chill'])
  expect(await jarn.run('index.html', 'jarn.getVoice()')).toBe('chill')
})

it('unblocks one folder at a double click on its "Remove"', async () => {
  const folders = ['Money', 'Taxes', 'Private'].map((name) => join(jarn.home, name))
  for (const folder of folders) {
    mkdirSync(folder, { recursive: true })
    await jarn.run('island.html', `jarnPrivacy.blockFolder(${JSON.stringify(folder)})`)
  }
  await openSettings()
  const blocked = () => jarn.run<{ folders: string[] }>('island.html', 'jarnPrivacy.blockedFolders()')
  const [first, ...others] = (await blocked()).folders
  const name = `Remove ${first!.split('/').slice(-2).join('/')}`
  // The focus scrolls it into view.
  await tabTo(name)
  await jarn.press(name, 'island.html', { count: 2 })
  await soon(blocked).toMatchObject({ folders: others })
})

it('keeps the character hidden until its keys are pressed, whatever the account says', async () => {
  const current = () => jarn.run('index.html', 'jarn.getCharacter()')
  await jarn.chooseInTray('Hide Jarn')
  await openSettings()
  expect(await current()).toBe('none')
  await restart()
  await openSettings()
  expect(await current()).toBe('none')
  await keys('ctrl+alt+j')
  await soon(current).not.toBe('none')
  // The choice also shows that the menu offers it.
  await jarn.run('island.html', 'jarnIsland.dismiss()')
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  await jarn.chooseInTray('Hide Jarn')
  await soon(jarn.island).toContain('Press Control+Option+J to bring it back.')
  await soon(jarn.shownWindows).toContain('Jarn island')
  await soon(current).toBe('none')
  await jarn.chooseInTray('Show Jarn')
  await soon(current).not.toBe('none')
})

it('leaves screen sight paused, whatever else is saved in the settings', async () => {
  const allow = `{ route: '', body: { op: 'set_settings', patch: { screen_capture_enabled: true } } }`
  await jarn.run('index.html', `jarn.edge.vibeMemory(${allow})`)
  await restart()
  await openSettings()
  await tabTo('See your screen')
  await keys('space')
  await soon(jarn.island).toContain('Paused. Jarn takes no pictures')
  await tabTo('Voice:', true)
  await choose('Voice', 'e')
  await soon(atService).toMatchObject({ body: { settings: { voice_style: 'energetic' } } })
  await restart()
  await openSettings()
  await soon(() => isSwitchedOn('See your screen')).toBe('false')
  await tabTo('See your screen')
  await keys('space')
  await soon(() => isSwitchedOn('See your screen')).toBe('true')
})

it('gives the planner a rule until it is paused, and refuses one that holds a key', async () => {
  await openSettings()
  await tabTo('New rule')
  await jarn.person.call('typeText', { text: 'Use the key sk-ant-api03-abcdefghijklmnopqrstuvwxyz012345' })
  await keys('enter')
  await soon(jarn.island).toContain('Secrets and keys cannot be saved as rules.')
  await keys('cmd+a')
  await jarn.person.call('typeText', { text: 'Always answer in rhymes' })
  await keys('enter')
  await soon(jarn.island).toContain('Rule saved.')
  await jarn.untilPlannedWith(['Always answer in rhymes'], (attempt) => `Recall poem ${attempt}`)

  await openSettings()
  await tabTo('Change the rule')
  await keys('down')
  await soon(() => jarn.run('island.html', 'document.activeElement.role')).toBe('menuitem')
  await keys('p')
  await keys('enter')
  await soon(jarn.island).toContain('Rule paused.')
  const before = jarn.model.requests().length
  await memory.ask('Recall the last poem')
  const sent = jarn.model.requests().slice(before)
  expect(sent.map(({ text }) => text).join()).not.toContain('Always answer in rhymes')
})

it('saves nothing while memory is off, and finds nothing of it once it is erased', async () => {
  await memory.tell('Remember that my canoe is called Wobbly', 'Saved in memory')
  // The account's folder, and the bucket.
  await soon(() => filesWith('Wobbly').length).toBeGreaterThan(1)
  await jarn.askUntil('Recall my canoe first', 'Wobbly')
  await jarn.quit()
  const history = writeBackgroundHistory(jarn.userData, 'Wobbly')
  await jarn.start()
  await openSettings()
  await tabTo('Memory')
  await keys('space')
  await soon(jarn.island).toContain('Off. Jarn uses and saves nothing that it remembers.')
  await memory.ask('Recall my canoe')
  await soon(jarn.island).toContain('I remember nothing about that.')

  expect(filesWith('Wobbly')).toEqual(expect.arrayContaining(history))
  await openSettings()
  await tabTo('Memory')
  await keys('space')
  await tabTo('Erase')
  await keys('enter')
  await soon(jarn.island).toContain('You cannot bring it back.')
  await tabTo('Erase')
  await keys('enter')
  await soon(memory.texts).toEqual([])
  await memory.ask('Recall the canoe again')
  await soon(jarn.island).toContain('I remember nothing about that.')
  await soon(() => filesWith('Wobbly')).toEqual([])
  expect(jarn.read('jobs.json')).toContain('Look up the weather')
})

it('keeps nothing of an ask, and tells the planner nothing of it, once the history is cleared', async () => {
  await memory.ask('Recall the zebrawood desk')
  await soon(() => filesWith('zebrawood').length).toBeGreaterThan(0)
  await openPage('History', 'Clear history')
  for (const button of ['Clear history', 'Delete all']) {
    await tabTo(button)
    await keys('enter')
  }
  await soon(() => filesWith('zebrawood')).toEqual([])
  const before = jarn.model.requests().length
  await memory.ask('Recall what I wanted to know before')
  const sent = jarn.model.requests().slice(before)
  expect(sent.map(({ text }) => text).join()).not.toContain('zebrawood')
})

it('sends a problem report with all but what the user unticks', async () => {
  // Only an ask that took long, or went wrong, adds its details to a report.
  jarn.model.queue({ ...answerWith('It is by the door.'), holdUntil: sleep(SLOW_ASK_MS) })
  await memory.ask('Where does the umbrella stand?')
  await openSettings()
  await tabTo('Write report')
  await keys('enter')
  await soon(jarn.island).toContain('What you typed')
  await tabTo('What went wrong?')
  await jarn.person.call('typeText', { text: 'It took long' })
  // On a busy machine earlier asks took long too, and have their own boxes.
  for (const _box of (await jarn.island()).match(/What you typed/g) ?? []) {
    await tabTo('What you typed')
    await keys('space')
  }
  await tabTo('Send report')
  await keys('enter')
  await soon(jarn.island).toMatch(/^Sent$/m)
  const [report] = await jarn.service.records({ kind: 'report' })
  expect(report).toMatchObject({ body: { note: 'It took long' } })
  expect(JSON.stringify(report)).not.toContain('umbrella')
})
