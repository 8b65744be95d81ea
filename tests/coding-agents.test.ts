import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { installCodingAgent } from '../practice/coding-agent/install.ts'
import type { AgentSession } from '../src/shared/coding/live-work.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ prepare: () => installCodingAgent(jarn.home) })
const shop = () => join(jarn.home, 'code', 'shop')

const terminalText = () =>
  jarn.onScreen<string>(`document.querySelector('[data-app=Terminal]')?.innerText ?? ''`)

async function typeInTerminal(line: string) {
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('typeText', { text: line })
  await jarn.person.call('pressKeys', { keys: 'enter' })
}

const sessions = () => jarn.run<AgentSession[]>('island.html', 'jarnIsland.getAgentSessions()')
const summons = () => jarn.log().match(/summoned for attention/g)?.length ?? 0

beforeAll(async () => {
  for (const permission of ['accessibility', 'automation', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  mkdirSync(shop(), { recursive: true })
})

/** The scripted model names a session by the first words of its first prompt. */
const NAME = 'Wait for go.txt, then'

it('comes forward once when an agent needs the user, and takes its question back when the terminal has the answer', async () => {
  await jarn.press('Terminal', '#dock')
  await soon(terminalText).toContain('%')
  await typeInTerminal('cd code/shop && claude')
  await soon(terminalText).toContain('? for shortcuts')
  await typeInTerminal('wait for go.txt, then ask Which colour should the cart have?')
  await soon(sessions).toMatchObject([{ state: 'working', hostApp: 'Terminal', projectName: 'shop' }])
  await jarn.press('Notes', '#dock')
  writeFileSync(join(shop(), 'go.txt'), '')
  await soon(jarn.island).toContain('Which colour should the cart have?')

  await jarn.press('shop, needs you. Open tasks', 'island.html')
  await soon(jarn.island).toContain('Needs you: Which colour should the cart have?')

  await jarn.press('Terminal', '#dock')
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(terminalText).toContain('I took red')
  await soon(sessions).toMatchObject([{ state: 'done', doneSummary: 'I took red.', title: NAME }])
  await soon(jarn.island).not.toContain('Which colour should the cart have?')

  await typeInTerminal('run npm publish')
  await soon(terminalText).toContain('Do you want to proceed?')
  await soon(sessions).toMatchObject([{ question: { text: 'May Claude Code run "npm publish"?' } }])
  // The page of the live agents is still open.
  await jarn.summon()
  await soon(jarn.island).toContain('Needs you: May Claude Code run "npm publish"?')
  await jarn.run('island.html', `document.querySelector('[title^="${NAME} ·"]').click()`)
  await soon(jarn.island).toContain('You asked: run npm publish')
  await jarn.press('Back', 'island.html')
  expect(summons()).toBe(1)
})
