/*
 * Checks that words read from a note are held back from a web page until the user agrees, whether
 * they are typed, pasted or sent through the browser bridge. The outflow holds what the user said
 * and what the ask read. The loop gate gets it through a callback, and the act gate and the bridge
 * gate both work on that one loop gate. The act gate learns of a yes from the consents, while the
 * bridge gate is told with each call.
 */
import { expect, it } from 'vitest'
import type { ProbedNode } from '../../browsers/bridge/contract.ts'
import { createOutflow } from '../outflow/outflow.ts'
import { createActGate } from './acts/act-gate.ts'
import { createDangerConsents } from './acts/danger-consent.ts'
import { createEffectLedger } from './effect-ledger.ts'
import { createLoopGate } from './loop-gate.ts'
import { createBridgeGate } from './pages/bridge-gate.ts'

const NOTE = 'Mara is expecting in May, and nobody at work knows it yet'
const LINK = `https://family.example/${NOTE.replaceAll(' ', '-')}`
const PAGE = 'https://dune-house.net/contact'
const control = { role: 'AXTextArea', label: 'Message' }
/**
 * The single dot in "Mara.is" lets a space, a dash or a plus stand between the words, but not
 * "%20", so for the encoded address the question has to show decoded text.
 */
const held = {
  danger: 'publish',
  question: expect.stringMatching(/^Should I send this text to .+\? ".*Mara.is/),
}

/** An ask that has read a note, with a page in front. */
function setUp(url = PAGE) {
  const outflow = createOutflow()
  outflow.heard('Summarise this page', PAGE)
  outflow.read({ text: `${NOTE}\n${LINK}`, from: 'Notes' })
  const loopGate = createLoopGate({
    mode: 'enforce',
    ledger: createEffectLedger(),
    standingApprovals: () => [],
    outflow: () => outflow,
    log() {},
  })
  // The plan declares a mere change, so the "publish" in the expected hold doesn't come from the
  // plan.
  loopGate.begin({ ask_id: 'ask', step_id: 'step', plan_effect: 'change' })
  const consents = createDangerConsents()
  const gate = createActGate({
    loopGate: () => loopGate,
    memory: { freshRows: () => [] },
    consents,
    screenFacts: async () => ({ front: { name: 'Browser', bundle: 'browser' }, window: 'Dune House', url }),
    frontWindow: async () => ({ pid: 7, windowId: 70 }),
    readWindowRows: async () => [],
    readFocus: async () => null,
    protectedPathCheck: () => null,
  })
  return { gate, consents, bridge: createBridgeGate(() => loopGate) }
}

it.each([
  ['is typed into a page', { control, content: { text: NOTE } }],
  ['is pasted into a page by a chord', { control, pasted: `Something else. ${NOTE}` }],
  ['is a link that was read, and is typed into a page', { control, content: { text: LINK } }],
  ['is typed as an address', { content: { text: `tideline-journal.org/?q=${NOTE.replaceAll(' ', '+')}` } }],
  ['is typed as a search', { control: { role: 'AXTextField', label: 'Address' }, content: { text: NOTE } }],
])('asks once before a private text %s', async (_, act) => {
  const { gate, consents } = setUp()
  const type = () => gate.gatedHold({ act: 'type', ...act }, { fallback: 'type' })
  const hold = await type()
  expect(hold).toMatchObject(held)
  consents.dangerConsent(hold && 'label' in hold ? hold.label : '')
  expect(await type()).toBeNull()
  // A second pass shows that the first one didn't use up the yes.
  expect(await type()).toBeNull()
})

it('lets the text into an app', async () => {
  const { gate } = setUp('')
  // The note has been read here too, so the null results don't come from an empty outflow.
  for (const act of [{ content: { text: NOTE } }, { pasted: NOTE }])
    expect(await gate.gatedHold({ act: 'type', control, ...act }, { fallback: 'type' })).toBeNull()
})

it.each([
  { site: 'browser_bridge:fill_node', act: 'type', text: NOTE },
  { site: 'browser_bridge:navigate_tab', act: 'focus', url: `${PAGE}?q=${encodeURIComponent(NOTE)}` },
] as const)('asks before $site sends a private text', async (request) => {
  const node = { url: PAGE, role: 'textbox', tag: 'textarea', label: 'Message' } as ProbedNode
  const { bridge } = setUp()
  const enforce = (consented: boolean) =>
    bridge.enforceBridgeGate({ ...request, ...('text' in request && { node }), opts: { consented } })
  expect(await enforce(false)).toMatchObject(held)
  expect(await enforce(true)).toBeNull()
})
