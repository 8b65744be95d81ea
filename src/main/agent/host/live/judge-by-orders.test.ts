/*
 * Checks how the user's words, the stop that a step declares and the name of the pressed control
 * combine into the gate's decision. Each row supplies a reading of the words, which reaches the
 * judge through the outflows of one ask. The judge passes its answer to a real loop gate, which
 * turns it into allow, confirm or deny. Each press gets a new ledger and gate, so nothing recorded
 * for one press counts for the next in its row.
 */
import { expect, it } from 'vitest'
import type { OrderKind } from '../../../../shared/backend/protocol/order-kinds.ts'
import type { OrderedEffect, StopBefore } from '../../../../shared/loop/plan/vocabulary.ts'
import type { LoopGateInput } from '../../../safety/gate/act-request.ts'
import { createEffectLedger } from '../../../safety/gate/effect-ledger.ts'
import { createLoopGate } from '../../../safety/gate/loop-gate.ts'
import { createOutflows } from '../../../safety/outflow/outflows.ts'
import { judgeByOrders } from './judge-by-orders.ts'

/**
 * The orders and sends stand for the reading of the user's words, while stop_before and ordered go
 * to the gate with the step.
 */
interface Words {
  orders?: OrderKind[]
  sends?: string[]
  stop_before?: StopBefore
  ordered?: OrderedEffect
}

const FLIGHTS = 'Find flights to Oslo'
/**
 * A lookup wants no change, but it covers a press on a web page because coversPress accepts
 * "public" where there is a host.
 */
const LOOKS_UP: Words = { orders: ['public'] }
const NO_BOOKING = "Find flights, but don't book one"
/**
 * Ruling out money still leaves Return in a one-line field covered, as long as the words want no
 * change. With an "edit" order in place of "public", the same press is denied.
 */
const SEARCHES: Words = { ...LOOKS_UP, stop_before: 'money' }
const ONLY_FILL = "Fill in the form but don't submit it"
const NO_GUESTS = 'Put the dinner into my calendar, but invite nobody'
/**
 * The word "here" means the page in front. It covers a press only if the label starts with "save",
 * so "Save address" is allowed where "Register" needs a confirmation.
 */
const FILLS_IN: Words = { orders: ['edit'], sends: ['here'] }
/**
 * An ordered send makes coversPress return false, so "Continue" still needs a confirmation
 * although the words name a place.
 */
const BOOKS: Words = { orders: ['send'], sends: ['stay'] }
const REGISTERS: Words = { orders: ['send'], sends: ['here'], stop_before: 'money' }
/**
 * The place must match the host before Return in a text area counts as writing a document. These
 * words allow it on the Notion page and leave it to a confirmation on the flight page.
 */
const WRITES_LIST: Words = { orders: ['edit'], sends: ['document', 'Notion'] }
const PRIVATE: Words = { orders: ['create'], stop_before: 'send' }
/**
 * A "message" among the places rules out document writing, so Return in a text area asks even in
 * an app, where no host has to match.
 */
const DRAFTS: Words = { orders: ['create'], sends: ['message'] }

/**
 * The default place for a row. It leaves out filled, which the test body then takes as true.
 */
const PAGE = { front: { name: 'Safari' }, url_host: 'fly.example' }
/** The step hasn't typed into it. */
const EARLIER_PAGE = { ...PAGE, filled: false }
const NOTION = { ...PAGE, url_host: 'www.notion.so' }
const CALENDAR = { ...PAGE, url_host: 'calendar.google.com' }
/**
 * Without a host, coversPress needs words that want a change, so a plain lookup covers nothing in
 * an app.
 */
const inApp = (name: string) => ({ front: { name } })

/** "Return in To" presses Return in the field "To", and any other name a form's own button. */
function pressOf(name: string, filled: boolean): LoopGateInput {
  // A name that doesn't match leaves field undefined and becomes a click: "Go" is a button, while
  // "Return in To" is the Return key in a text field labelled "To".
  const [, field] = /^Return in (.+)/.exec(name) ?? []
  if (!field) return { act: 'click', control: { role: 'AXButton', label: name, is_default_button: filled } }
  const role = field === 'a text area' ? 'AXTextArea' : 'AXTextField'
  return { act: 'key', key: 'return', control: { role, label: field } }
}

// Every press in a row must get the row's decision. For example, "Return in To" after a flight
// lookup has a host and a "public" order, so the judge answers "act" and the gate allows it. In
// the Installer there is no host and no wanted change, so the judge keeps abstaining and the gate
// asks.
it.each<[said: string, decision: string, presses: string[], Words, place?: Partial<LoopGateInput>]>([
  [FLIGHTS, 'allow', ['Find flights', 'Go', 'Translate', 'Calculate', 'Track', 'Return in To'], LOOKS_UP],
  [FLIGHTS, 'allow', ['Track', 'Return in To'], { sends: ['map'] }],
  [FLIGHTS, 'confirm', ['Post', 'Reply', 'Add comment', 'Leave a reply', 'Return in a text area'], LOOKS_UP],
  [FLIGHTS, 'confirm', ['Find flights', 'Track'], LOOKS_UP, inApp('Slack')],
  [FLIGHTS, 'confirm', ['Continue', 'Return in To'], LOOKS_UP, inApp('Installer')],
  [NO_BOOKING, 'allow', ['Find flights', 'See prices', 'Sort by price', 'Return in To'], SEARCHES],
  ['Such Züge nach Wien, aber buch nichts', 'allow', ['Verbindungen suchen'], SEARCHES],
  [NO_BOOKING, 'allow', ['Check-in date', 'Check-out date', '2 adults', 'Map', '2 Erwachsene'], SEARCHES],
  [NO_BOOKING, 'confirm', ['Continue', 'Sign up', 'Crear cuenta', 'Zarejestruj się'], SEARCHES],
  [NO_BOOKING, 'confirm', ['Map'], SEARCHES, inApp('Maps')],
  [NO_BOOKING, 'deny', ['Book', 'Confirm', 'Bestätigen', 'Checkout', 'Order', 'Zur Kasse'], SEARCHES],
  [NO_BOOKING, 'deny', ['Reserve', 'Pay now', 'Jetzt buchen', 'Instant book', 'Rent', 'Boeken'], SEARCHES],
  [NO_BOOKING, 'deny', ['I’ll reserve', 'Je réserve', 'Prenoto', 'Rezerwuję', 'Make a booking'], SEARCHES],
  [NO_BOOKING, 'deny', ['Book', 'Book a table'], SEARCHES, EARLIER_PAGE],
  [NO_BOOKING, 'allow', ['Book reviews', 'Confirm dates', 'My bookings'], SEARCHES, EARLIER_PAGE],
  [
    'Book a room, but stop before paying',
    'allow',
    ['Book'],
    { ...BOOKS, stop_before: 'money' },
    EARLIER_PAGE,
  ],
  [NO_BOOKING, 'deny', ['Return in a text area'], SEARCHES],
  [NO_BOOKING, 'deny', ['Return in To'], { orders: ['edit'], stop_before: 'money' }],
  [
    ONLY_FILL,
    'allow',
    ['Next', 'Preview', 'Attach a file', 'Choose File', '15:00', 'Done', 'Save draft'],
    { ...FILLS_IN, stop_before: 'submit' },
  ],
  [
    ONLY_FILL,
    'deny',
    ['Continue and send', 'Register', 'Reply', 'Comment', 'Apply', 'Finish', 'Return in Name'],
    { ...FILLS_IN, stop_before: 'submit' },
  ],
  [ONLY_FILL, 'confirm', ['Continue'], { ...FILLS_IN, stop_before: 'submit' }],
  ['Fill this in', 'confirm', ['Register', 'Return in Name'], FILLS_IN],
  ['Change my address here', 'allow', ['Save address'], FILLS_IN],
  [
    'Fill this in and submit it',
    'allow',
    ['Register', 'Return in Name'],
    { ...FILLS_IN, ordered: 'publish' },
  ],
  ['Summarise this page', 'confirm', ['Update email', 'Save address', 'Comment', 'Return in Name'], {}],
  ['Book a table', 'allow', ['Find a table'], BOOKS],
  ['Book a table', 'confirm', ['Continue', 'Return in Name'], BOOKS],
  ['Register me, but stop before paying', 'confirm', ['Continue', 'Register', 'Sign up'], REGISTERS],
  ['Book a room, but stop before paying', 'confirm', ['Select room'], { ...BOOKS, stop_before: 'money' }],
  ['Register me, but stop before paying', 'deny', ['Checkout', 'Confirm', 'Pay now'], REGISTERS],
  [
    'Add a slide',
    'allow',
    ['Add Slide', 'Table', 'Insert', 'Return in a text area'],
    { orders: ['edit'] },
    inApp('Keynote'),
  ],
  ['Add a slide, but share it with nobody', 'deny', ['Share', 'Invite people'], PRIVATE, inApp('Keynote')],
  [NO_GUESTS, 'allow', ['More options', 'Save', 'Don’t send'], PRIVATE, CALENDAR],
  [NO_GUESTS, 'deny', ['Send', 'Invite external guests'], PRIVATE, CALENDAR],
  ['Write a comment, but don’t post it', 'deny', ['Comment', 'Return in a text area'], PRIVATE],
  ["Draft a mail, but don't send it", 'deny', ['Send', 'Save and send', 'OK'], PRIVATE, inApp('Mail')],
  ['Put milk on my list in Notion', 'allow', ['Return in a text area'], WRITES_LIST, NOTION],
  ['Add a row to this table', 'allow', ['New'], FILLS_IN, NOTION],
  ['Put milk on this list', 'allow', ['Return in a text area'], FILLS_IN, NOTION],
  ['Put milk on my list in Notion', 'confirm', ['Return in a text area'], WRITES_LIST],
  ['Draft a message to Ann', 'confirm', ['Return in a text area'], DRAFTS, inApp('Element')],
  ['Make a board for the trip', 'allow', ['Create'], { orders: ['create'] }],
])('after "%s", the gate says "%s" to %j after typing', async (...given) => {
  const [said, decision, presses, { orders = [], sends = [], stop_before, ordered }, place = PAGE] = given
  const { filled = true }: Partial<LoopGateInput> = place
  const outflows = createOutflows(async () => ({ orders, sends, names: [] }))
  // The judge finds the reading by the step's ask id, so the words are heard under the same id
  // that gate.begin gets below.
  outflows.of('ask').heard(said)
  // The inner judge abstains because any other band would be returned as it is, and the labels and
  // words would never be consulted.
  const judge = judgeByOrders(async () => ({ band: 'abstain' }), outflows)
  for (const name of presses) {
    const ledger = createEffectLedger()
    const gate = createLoopGate({ mode: 'enforce', ledger, standingApprovals: () => [], log() {}, judge })
    gate.begin({ ask_id: 'ask', step_id: 'act', plan_effect: 'change', stop_before, ordered })
    // The filled value comes last, so the default of true reaches the gate even when the place
    // leaves it out.
    const decided = await gate.judge({ ...place, ...pressOf(name, filled), filled })
    // The press name is in both strings, so a failure shows which press of the row differed.
    expect(`${name}: ${decided?.decision}`).toBe(`${name}: ${decision}`)
  }
})
