/*
 * Checks the help that Jarn gives a developer outside of a conversation with an agent: test
 * results, a better prompt, running servers and simulators, and build errors. Each test first puts
 * real material in place, such as a Node project, a local web server or a packed build log, and
 * then reads what Jarn says about it. The app, its permissions and the shop project are set up
 * once and shared. The local `ask` runs a one-step plan to its end and hands back what the step
 * put out.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { beforeAll, expect, it } from 'vitest'
import { installCodingAgent } from '../practice/coding-agent/install.ts'
import { openDevices } from '../practice/mac/simulator/devices.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * Twelve tests, of which the fourth and the ninth fail. That is where "2 of 12 tests failed"
 * further down comes from.
 */
const TESTS = `import { test } from 'node:test'
import assert from 'node:assert'
for (let n = 1; n <= 12; n++) test('adds item ' + n, () => assert(n !== 4 && n !== 9))
`

/**
 * The callback refers to the constant that is just being assigned, so it can run only after
 * `jarnForTests` has returned.
 */
const jarn = jarnForTests({ prepare: () => installCodingAgent(jarn.home) })
const shop = () => join(jarn.home, 'code', 'shop')
const terminalText = () =>
  jarn.onScreen<string>(`document.querySelector('[data-app=Terminal]')?.innerText ?? ''`)
/**
 * Reads the spoken form of each outcome, which can be longer than what the island shows.
 */
const outcomes = () =>
  jarn.run<string[]>(
    'index.html',
    'jarn.getOperations().then(({ outcomes }) => outcomes.map(({ spoken }) => spoken))',
  )

beforeAll(async () => {
  for (const permission of ['accessibility', 'automation', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  mkdirSync(shop(), { recursive: true })
  writeFileSync(join(shop(), 'cart.test.js'), TESTS)
  // The script checks for `go.txt` every 0.2 seconds and runs the tests only once it is there. The
  // test can thus start the run, move to another tab and only then let it finish.
  const test = 'while [ ! -e go.txt ]; do sleep 0.2; done; node --test'
  // The module type is needed because the test file uses `import` under a plain `.js` name.
  writeFileSync(join(shop(), 'package.json'), JSON.stringify({ type: 'module', scripts: { test } }))
})

async function ask(said: string, step: Partial<WireStep>) {
  const plan = wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'session', effect: 'change', ...step })],
    next: 'continue',
  })
  // Two replies, because a plan that says "continue" goes back to the planner after its step. The
  // second one ends the ask.
  jarn.model.queue({ json: plan }, answerWith('All right.'))
  await jarn.ask(said)
  await jarn.untilEnded(said)
  // A step without output gives an empty string, so the list keeps one item for each logged step.
  return entriesOf(loggedAsk(jarn.userData, said), 'step').map(({ result }) => result.out ?? '')
}

it('reports the tests that Jarn started, while the user works in another tab', async () => {
  const input = JSON.stringify({ agent: 'shell', cwd: '~/code/shop' })
  await ask('Run the tests of shop in a terminal', { action: 'start', text: 'npm test', input })
  await soon(terminalText).toContain('npm test')
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  // A decoy: a line that looks like a test result, in a tab where Jarn started nothing. The list
  // of outcomes has to stay empty.
  await jarn.person.call('typeText', { text: 'echo 7 tests failed' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  expect(await outcomes()).toEqual([])
  // Starts before the tests are let go, so that a message shown only briefly is still caught.
  const shownTexts = await jarn.recordIsland()
  writeFileSync(join(shop(), 'go.txt'), '')
  await soon(outcomes).toEqual(['2 of 12 tests failed. Want me to look?'])
  await soon(shownTexts).toContain('2 of 12 tests failed.')
  // The offer to look belongs to the spoken outcome and is not among the texts shown.
  expect(await shownTexts()).not.toContain('Want me to look?')
  await jarn.summon()
  // Closing and summoning again checks that the result is still there to read later.
  await jarn.press('Close', 'island.html')
  await jarn.summon()
  await soon(jarn.island).toContain('2 of 12 tests failed')
})

it('improves the prompt on the clipboard, and keeps the text when nothing usable comes back', async () => {
  // `JSON.stringify` turns the text into a quoted literal that can stand inside the page's code,
  // with its quotes and line breaks escaped.
  const copy = (text: string) => jarn.run('index.html', `jarn.writeClipboardText(${JSON.stringify(text)})`)
  const choose = async () => {
    await jarn.chooseInTray('Enhance from clipboard')
  }
  await jarn.press('Notes', '#dock')
  const prompt = 'Add a login form with email and password.\n- Disable "Sign in" until both are valid.'
  jarn.model.queue({ kind: 'enhanced_prompt', json: { text: prompt } })
  await copy('make a login form')
  await choose()
  const notes = () =>
    jarn.onScreen<string>(`document.querySelector('.window[data-app=Notes] textarea').value`)
  await soon(notes).toContain('Disable "Sign in" until both are valid.')
  await copy('dark mode')
  // A reply that is a remark and not an improved prompt. Jarn has to tell the two apart and leave
  // "dark mode" on the clipboard.
  jarn.model.queue({ kind: 'enhanced_prompt', json: { text: 'I need more context.' } })
  const shown = await jarn.recordIsland()
  await choose()
  await soon(shown).toContain('Your text is still on the clipboard')
})

it('lists the booted simulator, and the dev server that an agent has started until it stops', async () => {
  const icon =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="red" d="M0 0h8v8H0z"/></svg>'
  // Port 0 lets the system choose a free port, which is then read back for the address. Any path
  // gets the same picture, so a request for an icon succeeds wherever it looks.
  const site = createServer((_request, reply) => void reply.end(icon)).listen(0, '127.0.0.1')
  await new Promise((resolve) => site.once('listening', resolve))
  const address = `http://localhost:${(site.address() as AddressInfo).port}/`
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  await jarn.person.call('typeText', { text: 'cd ~/code/shop && claude' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(terminalText).toContain('? for shortcuts')
  // The test process runs the server. The address becomes known through the agent's session, which
  // is how the server gets listed under shop.
  await jarn.person.call('typeText', { text: `The dev server is ready: ${address}` })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  const runtime = 'com.apple.CoreSimulator.SimRuntime.iOS-18-2'
  openDevices(jarn.home).write({
    udid: '0A1B2C3D-0000-4000-8000-00000000000A',
    name: 'iPhone 16',
    runtime,
    state: 'Booted',
    apps: ['Shop.app'],
    front: 'com.example.shop',
  })
  await jarn.summon()
  // The click throws as long as the element is missing, so the whole call is repeated until it
  // succeeds.
  await soon.passes(() => jarn.run('island.html', `document.querySelector('[data-tour=live]').click()`))
  await soon(jarn.island).toContain('iOS 18.2 · Simulator')
  await soon(jarn.island).toContain('shop (Local Dev)')
  const picture = `document.querySelector('[title="Open ${address}"] img')?.src ?? ''`
  await soon(() => jarn.run('island.html', picture)).toMatch(/^data:image\/svg/)
  site.close()
  // `close` only refuses new connections. Ones that are kept alive would remain open, so they are
  // cut as well.
  site.closeAllConnections()
  await soon(jarn.island).not.toContain('(Local Dev)')
})

it('reads why the Xcode build failed', async () => {
  const log =
    'Library/Developer/Xcode/DerivedData/Shop-abcdefghijklmnopqrstuvwxyzab/Logs/Build/1.xcactivitylog'
  mkdirSync(dirname(join(jarn.home, log)), { recursive: true })
  const texts = [
    'Cart.swift:4:9: error: cannot find total',
    'List.swift:2:1: error: expected }',
    'Build failed',
  ]
  // The log is gzipped, and each string in it is preceded by its length and a quote mark: "Build
  // failed" becomes `12"Build failed`. The texts are plain ASCII, so the length in characters is
  // also the length in bytes.
  writeFileSync(
    join(jarn.home, log),
    gzipSync(`SLF010#${texts.map((text) => `${text.length}"${text}`).join('')}`),
  )
  // Takes the output of the first and only step.
  const [read] = await ask('Why did my Xcode build fail?', {
    tool: 'projects',
    action: 'developer_tools',
    effect: 'read',
  })
  expect(read).toContain('Errors:\n- Cart.swift:4:9: error: cannot find total')
  // The voice gets the same facts before it answers by itself.
  const state = `jarn.getDevToolsState('Why did my build fail?', { code: true }).then(({ fact }) => fact ?? '')`
  await soon(() => jarn.run('index.html', state)).toContain('- Cart.swift:4:9: error: cannot find total')
})
