import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { bareSituation } from '../src/main/agent/situation/bare-situation.ts'
import { inspectImageDimensions } from '../src/main/desktop/perception/images/inspect.ts'
import { DEBUG_TOKEN_HEADER } from '../src/main/reporting/debug-server/request.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ environment: { JARN_DEBUG: '1' } })
beforeAll(() => jarn.signIn())

/** Calls a route of the debug server as a local tool does, with the token from its file. */
async function call(path: string, body?: object) {
  const [, address, tokenFile = ''] = /listening on (\S+); the token is in (\S+)/.exec(jarn.log()) ?? []
  const token = readFileSync(tokenFile, 'utf8').trim()
  const reply = await fetch(`${address}${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', [DEBUG_TOKEN_HEADER]: token },
    body: body && JSON.stringify(body),
  })
  return reply.json()
}

it('answers an ask, and proposes a click on a picture of the answer without clicking', async () => {
  // An answer with code stays up until it is closed. The code is on a line of its own in the page's text.
  jarn.model.queue(answerWith('The capital of Peru is `Lima`.'))
  const shown = async () => (await jarn.island()).replaceAll('\n', '')
  const text = 'What is the capital of Peru?'
  expect(await call('/ask', { text })).toEqual({ ok: true, text })
  await soon(shown).toContain('The capital of Peru is Lima.')

  const folder = join(jarn.folder, 'capture')
  const path = join(folder, 'island.png')
  expect(await call('/island-shot', { path })).toMatchObject({ ok: true, path })
  const { width, height } = inspectImageDimensions(readFileSync(path))!
  const close = { label: 'Close', role: 'AXButton', source: 'ax', frame: { x: 0, y: 0, w: 10, h: 10 } }
  const capture = { app: { name: 'Jarn' }, image: 'island.png', width, height, controls: [close] }
  writeFileSync(join(folder, 'capture.json'), JSON.stringify(capture))

  const input = { coordinate: [width - 70, 70] }
  jarn.model.queue({ kind: 'hands', calls: [{ name: 'left_click', toolset: 'computer', input }] })
  expect(await call('/click-dry', { ask: 'Close the answer', captureDir: folder })).toMatchObject({
    ok: true,
    acted: false,
    toolUses: [{ action: 'left_click', capturePoint: { x: width - 70, y: 70 } }],
  })
  const [turn] = jarn.model.requests('hands')
  expect([turn?.ask, turn?.text]).toEqual(['Close the answer', expect.stringContaining('[2] button "Close"')])
  expect(await shown()).toContain('The capital of Peru is Lima.')
})

it('makes the planner calls of an ask without running their plans', async () => {
  const ask = { said: '', via: 'typed' } as const
  const situation = bareSituation('', ask, ['open', 'answer'], new Date().toISOString())
  const opensNotes = { ok: true, plan: { steps: [{ tool: 'open', target: 'Notes' }] } }
  expect(await call('/lane-dry', { ask: 'open Notes', situation })).toMatchObject({
    ok: true,
    reply: {
      question: false,
      card: { ok: true, yes: false },
      sonnet: opensNotes,
      haiku: { ...opensNotes, refusal: null },
      first: { ...opensNotes, ok_move: true },
    },
  })
  const notes = `document.querySelector('.window[data-app=Notes]')`
  expect(await jarn.person.call('run', { script: notes })).toBeNull()
})

it('lists the main process with its CPU and memory use', async () => {
  const { processes } = await call('/processes')
  expect(processes).toMatchObject([{ type: 'Browser', cpuPercent: expect.any(Number) }])
  expect(jarn.running()).toContain(processes[0].pid)
  expect(processes[0].memoryMB).toBeGreaterThan(20)
})
