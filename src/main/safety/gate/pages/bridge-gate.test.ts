/*
 * Runs the bridge gate on top of a real loop gate in enforce mode, so that a row tests the ruling,
 * the label check and the user's consent together. A row lays its node fields over one harmless
 * button, then says whether the user has consented, which refusal must come out and, where it
 * matters, whether the tab was filled before.
 */
import { expect, it } from 'vitest'
import type { ProbedNode } from '../../../browsers/bridge/contract.ts'
import { createEffectLedger } from '../effect-ledger.ts'
import { createLoopGate } from '../loop-gate.ts'
import { createBridgeGate } from './bridge-gate.ts'

const BUTTON: ProbedNode = {
  nodeId: 't:n1',
  backendNodeId: 1,
  tabId: 't',
  frameId: 't',
  url: 'https://shop.example/basket',
  origin: 'https://shop.example',
  role: 'button',
  tag: 'button',
  label: 'Show more',
  disabled: false,
}

// Consent lets "Pay now" through, but neither the token settings page nor the password field.
it.each<['click' | 'type', Partial<ProbedNode>, boolean, object | null, boolean?]>([
  ['click', {}, false, null],
  ['click', { label: '' }, false, null],
  ['click', { label: '' }, false, { danger: 'publish' }, true],
  ['click', { label: 'Pay now' }, false, { danger: 'money', label: 'Pay now' }],
  ['click', { label: 'Pay now' }, true, null],
  ['click', { label: 'Submit', url: 'https://forms.example/' }, false, { danger: 'publish' }],
  ['click', { label: 'Submit', url: 'https://forms.example/' }, true, null],
  ['click', { url: 'https://shop.example/settings/tokens' }, true, { denied: true }],
  ['type', { role: 'axsecuretextfield', tag: 'input' }, true, { denied: true }],
])('judges a %s on %j (approved: %s)', async (act, node, consented, refusal, tabFilled) => {
  // A new ledger for each row keeps a commit allowed in one from counting as a repeat in the next.
  const gate = createLoopGate({
    mode: 'enforce',
    ledger: createEffectLedger(),
    standingApprovals: () => [],
    log() {},
  })
  const destination = { kind: 'tab', expect: 'Basket', tab_url: BUTTON.url, loose: true }
  // With no step open, the loop gate would judge nothing and resolve to null.
  gate.begin({ ask_id: 'ask', step_id: 'step', plan_effect: 'change', destination })
  const request = {
    site: 'browser_bridge:click_node',
    act,
    node: { ...BUTTON, ...node },
    tabFilled,
    opts: { consented },
  } as const
  expect(await createBridgeGate(() => gate).enforceBridgeGate(request)).toEqual(
    refusal && expect.objectContaining(refusal),
  )
})
