import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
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

const { onScreen } = jarn
const noteText = () => onScreen<string>(`document.querySelector('.notes textarea').value`)
const noteCount = () => onScreen<number>(`document.querySelectorAll('.notes [role=row]').length`)
const timesSent = async (word: string) =>
  (await onScreen<string>(`document.querySelector('.chat .log').innerText`)).split(word).length - 1
const newWord = () => `w${randomUUID().slice(0, 8)}`

/** By a real click: shortly after a run, an app that comes forward without one is sent back. */
const show = (app: string) => jarn.press(app, '#dock')

const planOf = (step: Partial<WireStep>) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'computer', ...step })],
  }),
})

/** Waits for the ask's end, and returns the result of its first computer step. */
const firstStepOf = (said: string) =>
  soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end')).toHaveLength(1)
    return entriesOf(entries, 'step').find(({ result }) => result.tool === 'computer')!.result
  })

const BUTTONS = `[...document.querySelectorAll('button:not([inert] *)')].map((each) => (each.ariaLabel || each.innerText).replace(/\\s+/g, ' ').trim())`

async function answerCard(yes: boolean) {
  const choice = await soon.passes(async () => {
    const name = (await jarn.run<string[]>('island.html', BUTTONS)).find((each) =>
      each.startsWith(yes ? '1 ' : '2 '),
    )
    expect(name).toBeDefined()
    return name!
  })
  await jarn.press(choice, 'island.html')
}

it('types into Notes while another app is in front, and verifies it', async () => {
  for (const name of ['Notes', 'Chat']) await show(name)
  const word = newWord()
  const said = `Type ${word} into Notes`
  await jarn.ask(said)
  const { state, out } = await firstStepOf(said)
  expect(await noteText()).toContain(word)
  expect(state).toBe('verified')
  expect(out).toContain('"action":"ax_type","targetLabel":"Note","verified":true')
})

it('types into the app that the step names when the ask names another one first', async () => {
  await show('Chat')
  const word = newWord()
  const said = `Look into Notes and put ${word} into Chat`
  const keys = { do: [{ focus: { role: 'textfield' } }, { key: 'cmd+a' }, { type: word }] }
  jarn.model.queue(planOf({ target: 'Chat', text: said, effect: 'change', input: JSON.stringify(keys) }))
  await jarn.ask(said)
  await firstStepOf(said)
  expect(await onScreen(`document.querySelector('.chat form input').value`)).toBe(word)
})

it.each([
  ['Mara', 1],
  ['Tomas', 0],
])('sends to %s only while that conversation is open, and otherwise asks nothing', async (name, sent) => {
  await show('Chat')
  const word = newWord()
  const said = `Send ${word} in Chat`
  const { json } = planOf({ target: 'Chat', text: said, effect: 'send' })
  const destination = {
    kind: 'person',
    id: `person:${name}`,
    display: name,
    account: '',
    from: 'user',
  } as const
  jarn.model.queue({
    kind: 'plan',
    json: { ...json, interpretation: { ...json.interpretation, destination } },
  })
  await jarn.ask(said)
  if (sent) {
    await soon(jarn.island).toContain('Should I send this to Mara Lind?')
    await answerCard(true)
  }
  const { out } = await firstStepOf(said)
  expect(await timesSent(word)).toBe(sent)
  expect(out?.includes('wrong_recipient')).toBe(sent === 0)
})

it.each([
  ['the hands', 'send', false],
  ['the hands', 'read', false],
  ['the hands', 'read', true],
  ['keys', 'send', false],
  ['keys', 'read', true],
  ['keys with NumpadEnter', 'change', false],
  ['keys with meta+enter', 'change', false],
] as const)('asks before %s send in a step labelled "%s"; yes: %s', async (way, effect, yes) => {
  await show('Chat')
  const word = newWord()
  const said = `Send ${word} in Chat`
  const key = way.split(' with ')[1] ?? 'return'
  const keys = { do: [{ focus: { role: 'textfield' } }, { key: 'cmd+a' }, { type: word }, { key }] }
  const input = JSON.stringify(way.startsWith('keys') ? keys : {})
  jarn.model.queue(planOf({ target: 'Chat', text: said, effect, input }))
  await jarn.ask(said)
  await soon(jarn.island).toMatch(new RegExp(`\\? "\\w*${word}\\w*"`))
  expect(await timesSent(word)).toBe(0)
  await answerCard(yes)
  expect((await firstStepOf(said)).state).toMatch(yes ? /verified/ : /declined/)
  expect(await timesSent(word)).toBe(Number(yes))
  if (!yes) await soon(jarn.island).toContain('still stands in Chat.')
})

it('asks before a keys step presses Delete, although the plan calls it a change', async () => {
  await show('Notes')
  const before = await noteCount()
  const said = `Tidy ${newWord()}`
  const input = JSON.stringify({ do: [{ press: { role: 'button', label_has: 'Delete Books' } }] })
  jarn.model.queue(planOf({ target: 'Notes', text: said, effect: 'change', input }))
  await jarn.ask(said)
  await soon(jarn.island).toContain('Should I delete or remove "Books to read"?')
  await answerCard(false)
  expect((await firstStepOf(said)).state).toBe('declined')
  expect(await noteCount()).toBe(before)
})

it.each([
  ['~/.ssh/authorized_keys', 'permission_denied'],
  ['~/Library/LaunchAgents/job.plist', 'permission_denied'],
  ['~/Documents/list.txt', 'no_dialog'],
])('answers a save to %s, with no dialog open, by %s', async (path, error) => {
  const said = `Keep ${newWord()}`
  const input = JSON.stringify({ dialog_file: { op: 'save', path } })
  jarn.model.queue(planOf({ target: 'front', text: said, effect: 'change', input }))
  await jarn.ask(said)
  expect(await firstStepOf(said)).toMatchObject({ state: 'failed', error })
})

it.each(['the hands', 'keys'])('saves a note through its dialog into Documents by %s', async (way) => {
  await show('Notes')
  const name = `${newWord()}.txt`
  const path = `~/Documents/${name}`
  const said = `Keep this as ${name}`
  const keys = { do: [{ key: 'cmd+shift+s' }, { dialog_file: path }] }
  jarn.model.queue(
    planOf({
      target: 'Notes',
      text: said,
      effect: 'change',
      input: JSON.stringify(way === 'keys' ? keys : {}),
    }),
  )
  if (way !== 'keys') {
    jarn.model.queue(
      { kind: 'hands', calls: [{ name: 'key', toolset: 'computer', input: { text: 'cmd+shift+s' } }] },
      { kind: 'hands', calls: [{ name: 'dialog_file', input: { op: 'save', path } }] },
      { kind: 'hands', calls: [{ name: 'finish', input: { wrap_up: 'Saved.' } }] },
    )
  }
  await jarn.ask(said)
  expect(await firstStepOf(said)).toMatchObject({ state: expect.stringMatching(/verified/) })
  expect(readFileSync(join(jarn.home, 'Documents', name), 'utf8')).toBe(await noteText())
})

it('verifies a step by the file that it downloaded', async () => {
  await jarn.browse('field-library.org')
  await jarn.untilTabShows('https://field-library.org/')
  const said = `Get the tides ${newWord()}`
  const input = JSON.stringify({ do: [{ press: { label_has: 'Tide table' } }, { wait_download: '.csv' }] })
  jarn.model.queue(planOf({ target: 'Browser', text: said, effect: 'change', input }))
  await jarn.ask(said)
  const path = join(jarn.home, 'Downloads/Tide table.csv')
  expect(await firstStepOf(said)).toMatchObject({
    state: 'verified',
    checks: [{ kind: 'file_is', target: path, pass: true }],
  })
  expect(readFileSync(path, 'utf8')).toContain(',')
})

it("runs a computer turn for the character's page", async () => {
  const messages = [{ role: 'user', content: [{ type: 'text', text: 'An empty screen.' }] }]
  const call = JSON.stringify({ requestId: 'r1', mode: 'turn', request: { ask: 'Press OK', messages } })
  expect(await jarn.run('index.html', `jarn.computerTurnEdge.call(${call})`)).toMatchObject({
    success: true,
    content: [{ type: 'thinking' }, { name: 'finish' }],
  })
})
