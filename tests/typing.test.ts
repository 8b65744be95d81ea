import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const note = () => jarn.onScreen<string>(`document.querySelector('[data-app=Notes] textarea').value`)
const field = () =>
  jarn.run<string>('island.html', `document.querySelector('[placeholder^="Ask Jarn"]').value`)

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone', 'input'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('leaves the keyboard to the user’s app while the pointer rests at the notch, and takes it after a tap', async () => {
  await jarn.press('Notes', '#dock')
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Note')
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  const x = await jarn.onScreen<number>('innerWidth / 2')
  await jarn.person.call('movePointer', { x, y: 2 })
  await soon(jarn.shownWindows).toContain('Jarn island')
  await jarn.pointAtIsland()
  await jarn.person.call('typeText', { text: 'Buy lemons' })
  await soon(note).toContain('Buy lemons')
  expect(await field()).toBe('')

  await soon(jarn.keysHealth).toBe('ok')
  await soon.passes(async () => {
    await jarn.holdKeys()
    await jarn.releaseKeys()
    await soon(() => jarn.run('island.html', 'document.hasFocus()')).toBe(true)
  })
  await jarn.person.call('typeText', { text: 'hello' })
  await soon(field).toBe('hello')
  expect(await note()).not.toContain('hello')
})

it('keeps an attached file and a timer that has ended in sight', async () => {
  await jarn.ask('set a timer for 6 seconds')
  await soon(jarn.island).toMatch(/timer/i)
  await jarn.press('Notes', '#dock')
  await jarn.person.call('typeText', { text: ' and bread' })
  await soon(jarn.shownWindows).toContain('Jarn island')
  await soon(jarn.island).toMatch(/Timer\s+Ended \d/)

  const path = join(jarn.folder, 'notes.txt')
  writeFileSync(path, 'Buy milk')
  await jarn.summon()
  await jarn.press('Attach files', 'island.html')
  await jarn.fill('Paths', '[role=alertdialog]', path)
  await jarn.press('Attach', '[role=alertdialog]')
  await soon(jarn.island).toContain('notes.txt')
  expect(await jarn.shownWindows()).toContain('Jarn island')
})

it('takes the word that an answer waits for, and leaves the keyboard to the app after any other', async () => {
  const typedIn = () => jarn.run<string>('island.html', 'document.activeElement.value ?? ""')
  await jarn.press('Notes', '#dock')
  await jarn.ask('how many open issues are in Linear?')
  await soon(jarn.island).toMatch(/say connect/i)
  await soon(() => jarn.run('island.html', 'document.hasFocus()')).toBe(true)
  await jarn.person.call('typeText', { text: 'connect' })
  await soon(typedIn).toBe('connect')
  expect(await note()).not.toContain('connect')

  await jarn.person.call('pressKeys', { keys: 'escape' })
  await jarn.press('Notes', '#dock')
  await jarn.ask('15% of 240')
  await soon(jarn.island).toContain('36')
  await jarn.person.call('typeText', { text: ' thirty-six' })
  await soon(note).toContain('thirty-six')
})

it('closes by the "×" below a tooltip, and takes all timers that have ended off the panel with one', async () => {
  /** Where a control of the island is on the screen. */
  async function placeOf(selector: string) {
    const box = (element: string) => `document.querySelector('${element}').getBoundingClientRect().toJSON()`
    const window = await jarn.onScreen<DOMRect>(box('iframe[title="Jarn island"]'))
    const { x, y, width, height } = await jarn.run<DOMRect>('island.html', box(selector))
    return { x: window.x + x + width / 2, y: window.y + y + height / 2 }
  }
  await jarn.summon()
  await jarn.person.call('movePointer', await placeOf('[aria-label="Attach files"]'))
  const tooltip = `document.querySelector('[role=tooltip][data-open]')?.textContent`
  await soon(() => jarn.run('island.html', tooltip)).toBe('Attach files')
  await jarn.person.call('click', await placeOf('[aria-label=Close]'))
  await soon(jarn.shownWindows).not.toContain('Jarn island')

  const timers = Array.from({ length: 15 }, (_, index) => `tea ${index}`)
  for (const label of timers)
    await jarn.run('index.html', `jarn.setTimer({ durationMs: 1000, label: '${label}' })`)
  await jarn.summon()
  const closeName = () =>
    jarn.run<string>('island.html', `document.querySelector('[aria-label^="Close tea"]')?.ariaLabel ?? ''`)
  await soon.passes(async () => {
    const name = await closeName()
    for (const label of timers) expect(name).toContain(label)
  })
  expect((await jarn.island()).match(/Ended/g)).toHaveLength(1)
  await jarn.press(await closeName(), 'island.html')
  await soon(jarn.island).not.toContain('Ended')
})
