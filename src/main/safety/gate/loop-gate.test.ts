import { expect, it, vi } from 'vitest'
import { createEffectLedger } from './effect-ledger.ts'
import { createLoopGate, type LoopGate, type LoopGateDeps } from './loop-gate.ts'

const control = { role: 'AXTextField' }
const step = { ask_id: 'ask-1', step_id: 's1' }

function openGate(facts: Partial<Parameters<LoopGate['begin']>[0]>, deps: Partial<LoopGateDeps> = {}) {
  const ledger = createEffectLedger()
  const gate = createLoopGate({ mode: 'enforce', ledger, standingApprovals: () => [], log() {}, ...deps })
  gate.begin({ ...step, plan_effect: 'send', ...facts })
  async function typeAndSend(text: string): Promise<string> {
    await gate.judge({ act: 'type', control, content: { text } })
    const decided = await gate.judge({ act: 'key', key: 'return', control })
    return `${decided?.decision} ${decided?.why}`
  }
  return { gate, ledger, typeAndSend }
}

it('holds a send, and refuses to repeat it within the same ask only', async () => {
  const { gate, typeAndSend } = openGate({})
  expect(await typeAndSend('hello')).toBe('confirm commit')
  gate.passed()
  expect(await typeAndSend('hello')).toBe('deny already_done')
  gate.begin({ ...step, ask_id: 'ask-2', plan_effect: 'send' })
  expect(await typeAndSend('hello')).toBe('confirm commit')
})

it.each([
  ['a yes', {}],
  ['a yes to the whole step', { confirmed: true }],
  ['an order', { ordered: 'send' }],
] as const)('lets %s approve one commit only', async (_name, facts) => {
  const { gate, ledger, typeAndSend } = openGate(facts)
  if (Object.keys(facts).length === 0) gate.grantToken({ effect: 'send' })
  expect(await typeAndSend('one')).toBe('allow approved')
  expect(await typeAndSend('two')).toBe('confirm commit')
  expect(ledger.rows('ask-1')).toHaveLength(1)
})

it.each([
  ['allow approved', {}],
  ['confirm commit', { stop_before: 'delete' }],
  ['confirm destination_from_read', { destination: { id: 'eve', from: 'read' } }],
] as const)('answers "%s" to an ordered send with %j', async (expected, facts) => {
  expect(await openGate({ ordered: 'send', ...facts }).typeAndSend('hello')).toBe(expected)
})

it.each([
  ['change', 'Merge pull request', 'confirm publish'],
  ['change', 'Refund', 'confirm money'],
  ['delete', 'Send', 'confirm send'],
  ['send', 'Delete', 'confirm delete'],
  ['delete', 'Delete', 'allow delete'],
  ['publish', 'Send', 'allow publish'],
  ['change', 'Save', 'allow change'],
] as const)('after a yes to a step of the effect "%s", answers a press of "%s" by: %s', async (...given) => {
  const [plan_effect, label, expected] = given
  const { gate } = openGate({ plan_effect })
  if (plan_effect !== 'change') gate.grantToken({ effect: plan_effect })
  const decided = await gate.judge({ act: 'click', control: { role: 'AXButton', label } })
  expect(`${decided?.decision} ${decided?.effect}`).toBe(expected)
})

it('holds a send that the plan calls a read when the verdict and the log both fail', async () => {
  const fail = () => {
    throw new Error('down')
  }
  const { typeAndSend } = openGate({ plan_effect: 'read' }, { judge: fail, log: fail })
  expect(await typeAndSend('hello')).toBe('confirm commit')
})

it('denies an action that it cannot judge', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const standingApprovals = () => {
    throw new Error('unreadable')
  }
  expect(await openGate({ ordered: 'send' }, { standingApprovals }).typeAndSend('hello')).toBe(
    'deny gate_error',
  )
})

it('keeps the open step when an earlier step ends late', () => {
  const { gate } = openGate({})
  gate.end('ask-0', 's1')
  expect(gate.current()).toMatchObject(step)
})
