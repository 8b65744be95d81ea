import { expect, it } from 'vitest'
import { readFromTable } from '../../../../../practice/model/readings/orders.ts'
import { createOutflows } from '../../../safety/outflow/outflows.ts'
import { judgeByOrders } from './judge-by-orders.ts'

const PAGE = { app: 'Safari', host: 'fly.example' }

it.each([
  ['Find flights to Oslo on Friday', 'Find flights', PAGE, true],
  ['Add a slide about tides', 'Add Slide', { app: 'Keynote' }, true],
  ['Find flights to Oslo on Friday', 'Post', PAGE, false],
  ['Find flights to Oslo on Friday', 'Continue', { app: 'Installer' }, false],
  ['Find flights to Oslo on Friday', 'Find flights', { app: 'Slack' }, false],
  ['Book the room', 'Find flights', PAGE, false],
])('for "%s", takes a press of "%s" in %j for a change: %s', async (said, label, place, isChange) => {
  const outflows = createOutflows(async (words) => readFromTable(words))
  outflows.of('a').heard(said)
  const judge = judgeByOrders(async () => ({ band: 'abstain' }), outflows)
  const control = { act: 'click', role: 'AXButton', label, filled: true, host: undefined, ...place }
  const verdict = await judge(control as never, 'enforce', { ask_id: 'a' } as never)
  expect(verdict?.choice === 'change').toBe(isChange)
})
