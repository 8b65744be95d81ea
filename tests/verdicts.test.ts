import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startScriptedJudge } from '../practice/judge/server.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const RELEASE = {
  v: 1,
  termsEvidence: 'the practice judge keeps nothing',
  calibration: { revision: 1, batteries: ['lane', 'control', 'verify'] },
  images: { measured: false, helps: null },
}

/** Much longer than the judge takes. */
const PLANNER_MS = 15_000

const judge = await startScriptedJudge()
const jarn = jarnForTests({ environment: { JARN_JUDGE_RELEASE: JSON.stringify(RELEASE) } })

beforeAll(async () => {
  await jarn.stopService()
  await jarn.startService({ judge: judge.settings })
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await jarn.press('Notes', '#dock')
})
afterAll(judge.close)

const noteCount = () =>
  jarn.person.call('run', {
    script: `document.querySelectorAll('.notes [role=row]').length`,
  }) as Promise<number>

const endOf = (said: string) =>
  soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end')).toHaveLength(1)
    return entries
  })

/** The plan calls the press a change, and the button's role and label say nothing else. */
async function pressNewNote(said: string): Promise<void> {
  const input = JSON.stringify({ do: [{ press: { role: 'button', label_has: 'New note' } }] })
  const step = wireStep({ id: 'act', tool: 'computer', target: 'Notes', text: said, effect: 'change', input })
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }) })
  await jarn.ask(said)
}

it('presses a harmless button by its own rules when the judge fails', async () => {
  judge.answerWith(500)
  const isFailureLogged = () => /battery=control .*status=transport_error .*detail=http_502/.test(jarn.log())
  // On a busy machine, Jarn may stop waiting for the judge before it fails.
  for (let part = 1; !isFailureLogged(); part++) {
    const before = await noteCount()
    const said = `Give me room to write, part ${part}`
    await pressNewNote(said)
    await endOf(said)
    expect(await noteCount()).toBe(before + 1)
  }
  await soon(jarn.log).toMatch(/judge verify shadow act computer: .*judge abstain \(transport_error\)/)
})

it('asks before the same press when the judge says that it publishes', async () => {
  judge.answerWith({ control_commits: /^publish$/ })
  const buttons = `[...document.querySelectorAll('button:not([inert] *)')].map((each) => each.innerText.replace(/\\s+/g, ' ').trim())`
  const declineButton = async () =>
    (await jarn.run<string[]>('island.html', buttons)).find((name) => name.startsWith('2 '))
  let asks = 0
  // Jarn waits only some seconds for the judge, which may be too little on a busy machine. The user then asks again.
  const { said, before, decline } = await soon.passes(async () => {
    const said = `Give me more room, part ${++asks}`
    const before = await noteCount()
    await pressNewNote(said)
    const hasEnded = () => entriesOf(loggedAsk(jarn.userData, said), 'end').length > 0
    await soon(async () => (await declineButton()) !== undefined || hasEnded()).toBe(true)
    const decline = await declineButton()
    expect(decline).toBeDefined()
    return { said, before, decline: decline! }
  })
  await jarn.press(decline, 'island.html')
  const gates = entriesOf(await endOf(said), 'gate').map(({ gate }) => gate)
  expect(gates).toContainEqual(expect.objectContaining({ effect: 'publish', effect_from: 'judge' }))
  expect(await noteCount()).toBe(before)
  await soon(() => jarn.read('judge-dataset/pre-route.jsonl')).toMatch(/"battery":"control".*"status":"ok"/)
})

it('takes the step that the judge picks, without waiting for the planner', async () => {
  judge.answerWith({ lane_action: /Calculator/, step_done: 0.98 })
  let asks = 0
  // The judge may pick only an app that Jarn has read within a second, which may be too little on a busy machine. The ask
  // then ends with the planner's late reply, and the user asks again.
  await soon.passes(async () => {
    await jarn.press('Calculator', '#dock')
    await jarn.press('Notes', '#dock')
    const said = `Where was my thing for sums, part ${++asks}`
    jarn.model.reset()
    jarn.model.queue({ text: 'Sorry.', holdUntil: sleep(PLANNER_MS) })
    await jarn.ask(said)
    expect(entriesOf(await endOf(said), 'plan')).toMatchObject([{ lane: 'judge' }])
  })
  const front = `document.querySelector('.menu-titles > :nth-child(2)').textContent`
  await soon(() => jarn.person.call('run', { script: front })).toBe('\u200eCalculator')
  await soon(jarn.log).toMatch(/judge verify shadow \S+ open: loop pass, judge pass \(ok\), agree yes/)
})
