import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const onScreen = <T>(script: string) => jarn.person.call('run', { script }) as Promise<T>
const appsOfWindows = () =>
  onScreen<string[]>(`[...document.querySelectorAll('.window[data-app]')].map(({ dataset }) => dataset.app)`)
const frontApp = () => onScreen<string>(`document.querySelector('.menu-titles > :nth-child(2)').textContent`)
const tabs = () =>
  onScreen<string[]>(
    `[...document.querySelectorAll('[data-app=Browser] [role=tab]')].map((tab) => (tab.ariaSelected === 'true' ? '*' : '') + tab.textContent)`,
  )
const siteAddress = async (name: string) => `http://${name}.localhost:${await onScreen('location.port')}/`

const planOf = (step: Partial<WireStep>) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'open', ...step })],
  }),
})

/** Asks, waits for the ask's end, and returns the results of its steps. */
async function stepsOf(said: string) {
  const before = loggedAsk(jarn.userData, said)[0]?.ask_id
  await jarn.ask(said)
  return soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end').filter(({ ask_id }) => ask_id !== before)).toHaveLength(1)
    return entriesOf(entries, 'step').map(({ result }) => result)
  })
}

it('launches Notes, and later brings its window forward without opening a second one', async () => {
  expect(await stepsOf('Open Notes')).toMatchObject([{ tool: 'open', state: 'verified', reused: false }])
  expect(await frontApp()).toBe('Notes')

  await jarn.person.call('openApp', { name: 'Calculator' })
  expect(await stepsOf('Open Notes')).toMatchObject([{ tool: 'open', state: 'verified', reused: true }])
  expect(await frontApp()).toBe('Notes')
  expect((await appsOfWindows()).filter((app) => app === 'Notes')).toHaveLength(1)
})

it('opens one tab when the same site is asked for twice', async () => {
  const target = await siteAddress('shop')
  for (const reused of [false, true]) {
    await jarn.person.call('openApp', { name: 'Notes' })
    jarn.model.queue(planOf({ target }))
    expect(await stepsOf('Take me to where I buy things')).toMatchObject([{ state: 'verified', reused }])
    expect(await frontApp()).toBe('Browser')
    expect(await tabs()).toEqual(['*Larkspur: things for the home'])
  }
})

it('opens a folder, refuses a program, and reports an app that does not exist', async () => {
  const folder = join(jarn.home, 'Documents', 'Recipes')
  mkdirSync(folder)
  writeFileSync(join(folder, 'cook'), '#!/bin/sh\n', { mode: 0o755 })
  expect(await stepsOf('open ~/Documents/Recipes/cook')).toMatchObject([
    { state: 'blocked', error: 'not_allowed' },
    {},
  ])
  expect(await stepsOf('open Zither')).toMatchObject([{ state: 'failed', error: 'not_found' }, {}])
  expect(await stepsOf('open ~/Documents/Recipes')).toMatchObject([{ state: 'verified' }])
  expect(await frontApp()).toBe('Files')
})
