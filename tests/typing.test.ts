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
