import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import type { Point } from '../src/platform/screen.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({
  firstRun: true,
  // The opening takes half a minute.
  prepare() {
    mkdirSync(jarn.userData, { recursive: true })
    writeFileSync(join(jarn.userData, `${SETTINGS_STORE}.json`), JSON.stringify({ liveSetupScene: 'setup' }))
  },
})
const onStage = <T>(script: string) => jarn.run<T>('stage.html', script)
const scene = () => onStage('document.querySelector("main").dataset.scene')
const stageText = () => onStage<string>('document.body.innerText')

async function holdAndSay(text: string): Promise<void> {
  await jarn.holdKeys()
  await soon(jarn.island).toContain('Listening')
  await jarn.say(text)
  await jarn.releaseKeys()
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'microphone', 'input', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('listens to the user in the scenes, answers a question, and repairs the cell that they circle', async () => {
  await soon(stageText).toContain('What should I call you?')
  await jarn.person.call('typeText', { text: 'Ada' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await jarn.press('Continue', 'stage.html')
  await soon(scene).toBe('keys')
  await soon(jarn.keysHealth).toBe('ok')
  await holdAndSay('hello')
  await soon(scene).toBe('character')

  await holdAndSay('can you read my mail')
  await soon(stageText).toContain('I am practice-script')
  await jarn.press('Continue', 'stage.html')
  await jarn.press('Work Sheets, email & decks Formula fixes, inbox triage, and weekly reports', 'stage.html')
  await jarn.press('Continue', 'stage.html')

  const cell = `document.querySelector('[data-anchor="ws-cell-ref"]')`
  await soon(() => onStage(`${cell}?.textContent`)).toBe('#REF!')
  await soon(stageText).toContain('Why is total sales showing an error?')
  const { x, y } = await onStage<Point>(`${cell}.getBoundingClientRect().toJSON()`)
  await jarn.person.call('movePointer', { x: x - 10, y: y - 10 })
  await jarn.holdKeys()
  await soon(jarn.island).toContain('Listening')
  for (const [right, down] of [
    [150, -10],
    [150, 45],
    [-10, 45],
    [-10, -10],
  ] as const)
    await jarn.person.call('movePointer', { x: x + right, y: y + down })
  await jarn.releaseKeys()
  await soon(() => onStage(`${cell}?.textContent`)).toBe('$48,920')

  await soon(stageText).toContain('Brief me on my inbox every morning')
  await holdAndSay('brief me on my inbox every morning')
  await soon(stageText).toContain('Morning inbox briefing')
  await soon(scene).toBe('tour')
  expect(jarn.log()).toContain('answering a question asked during character')
})
