/*
 * Runs one send through the gate after different answers to a confirm card. A yes counts only if
 * the card belongs to the same ask and the same step as the running one.
 */
import { expect, it } from 'vitest'
import type { LoopGateInput } from '../../../safety/gate/act-request.ts'
import { createActionGate } from './action-gate.ts'

const pressReturn: LoopGateInput = { act: 'key', key: 'return', control: { role: 'AXTextArea' } }

it.each([
  ['a yes to its own card', 'ask-1', 'sends', true, 'allow'],
  ['a no', 'ask-1', 'sends', false, 'confirm'],
  ['no answer', 'ask-1', 'sends', null, 'confirm'],
  ["a yes to another step's card", 'ask-1', 'other', true, 'confirm'],
  ["a yes to another ask's card", 'ask-2', 'sends', true, 'confirm'],
])("judges a running step's send after %s", async (_, ask_id, id, answer, decision) => {
  const { loopGate, confirm } = createActionGate({
    log: { append() {} },
    standingApprovals: () => [],
    confirm: async () => answer,
  })
  // The step has to begin before the confirm, which compares the card with the step that is
  // running.
  loopGate.begin({
    ask_id: 'ask-1',
    step_id: 'sends',
    plan_effect: 'send',
    destination: { id: 'person:Ana' },
  })
  await confirm({ ask_id, step: { id, tool: 'computer', effect: 'send' }, preview: '' })
  // 'confirm' means that the user would still be asked.
  expect((await loopGate.judge(pressReturn))?.decision).toBe(decision)
})
