/*
 * Drives a loop gate through whole asks and compares its answers: allow, confirm with a question,
 * or deny. A test opens a step, hands acts to `judge` in the order in which a user's program would
 * do them, and calls `passed` where a held act went through after a yes. The gate carries what it
 * saw from one act to the next, so the order matters: a Return is judged by the typing before it.
 * Beginning another step keeps that memory, while beginning another ask drops it. The ledger shows
 * which commits counted as done.
 */
import { expect, it, vi } from 'vitest'
import type { LoopGateInput } from './act-request.ts'
import { createEffectLedger } from './effect-ledger.ts'
import { createLoopGate, type LoopGate, type LoopGateDeps } from './loop-gate.ts'
import { changeSince } from './rules/change-since.ts'

/**
 * It has neither a label nor a value, so a test that cares about the field's name or its earlier
 * text spreads it and adds them.
 */
const control = { role: 'AXTextField' }
const step = { ask_id: 'ask-1', step_id: 's1' }

/**
 * Both spreads come last, so a case can replace the declared effect "send" as well as the ledger,
 * the log or the approvals.
 */
function openGate(facts: Partial<Parameters<LoopGate['begin']>[0]>, deps: Partial<LoopGateDeps> = {}) {
  const ledger = createEffectLedger()
  const gate = createLoopGate({ mode: 'enforce', ledger, standingApprovals: () => [], log() {}, ...deps })
  gate.begin({ ...step, plan_effect: 'send', ...facts })
  // The Return carries no text of its own, so the gate knows what is sent from the typing before
  // it. Only the answer to the Return is given back, as in "confirm commit"; that to the typing is
  // dropped.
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
  // Stands for the user's yes. Without this call the send would not count as done, and the same
  // text would be asked about again instead of refused.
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
  // The other two cases bring their approval along in the facts of the step, and a token on top
  // would approve a second send.
  if (Object.keys(facts).length === 0) gate.grantToken({ effect: 'send' })
  expect(await typeAndSend('one')).toBe('allow approved')
  expect(await typeAndSend('two')).toBe('confirm commit')
  // `passed` is not called here: an allowed commit is entered as soon as it is judged, and the
  // second text, which was only asked about, leaves no row.
  expect(ledger.rows('ask-1')).toHaveLength(1)
})

// A limit on another effect is enough to take the force from an order: "delete" is to be stopped,
// yet the send is asked about too.
it.each([
  ['allow approved', {}],
  ['confirm commit', { stop_before: 'delete' }],
  ['confirm destination_from_read', { destination: { id: 'eve', from: 'read' } }],
] as const)('answers "%s" to an ordered send with %j', async (expected, facts) => {
  expect(await openGate({ ordered: 'send', ...facts }).typeAndSend('hello')).toBe(expected)
})

// A yes covers the declared effect, not whatever the button does. "Send" passes under a yes to
// "publish" and is still reported as a publish, but under a yes to "delete" it is asked about as a
// send.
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
  // A change needs no yes: "Save" is allowed without a token, and "Refund" in the same step is
  // still held.
  if (plan_effect !== 'change') gate.grantToken({ effect: plan_effect })
  const decided = await gate.judge({ act: 'click', control: { role: 'AXButton', label } })
  expect(`${decided?.decision} ${decided?.effect}`).toBe(expected)
})

const SENDS_ALWAYS = [{ id: 'g', classId: 'c', effect: 'send', maxRung: 3, grantedAt: '' }]

// The columns are the text in the box, the typed parts, the text at the Return, and the old text
// to be named, if any. Blank text, a lone zero-width space and a signature are not named. Nor is
// "see you at 6" when "see you at 6 pm" is typed, or "On my way home" when "On my way!" is what
// goes out.
it.each<[string, string[], string, string?]>([
  ['I am late', ['good morning'], 'I am lategood morning', 'I am late'],
  ['Dear Mara,\n', ['I am', ' late'], 'Dear Mara, I am late', 'Dear Mara,'],
  ['\n', ['good morning'], 'good morning'],
  ['\u200b', ['good morning'], '\u200bgood morning'],
  ['', ['good', ' morning'], 'good morning'],
  ['Hi', ['see you...'], 'Hisee you…', 'Hi'],
  ['see you at 6', ['see you at 6 pm', ' or 7'], 'see you at 6 pm or 7'],
  ['On my way home', ['omw'], 'On my way!'],
  ['\n-- \nRobin Berg', ['Dear Mara'], 'Dear Mara -- Robin Berg'],
  ['I am late\n-- \nRobin Berg', ['sorry'], 'I am latesorry -- Robin Berg', 'I am late -- Robin Berg'],
])('with %j in the box, typing %j asks about %j and names %j', async (before, typed, sent, begun) => {
  const asked = `Should I send this? "${sent}"`
  const approvals = [[], SENDS_ALWAYS]
  // Four runs for each row: with and without a standing approval, and with the typing in one step
  // or spread over several. The old text must be named in all four.
  const ways = approvals.flatMap((standing) => [false, true].map((inSteps) => ({ standing, inSteps })))
  for (const { standing, inSteps } of ways) {
    const { gate } = openGate({}, { standingApprovals: () => standing })
    for (const [at, text] of typed.entries()) {
      const value = at === 0 ? before : sent.slice(0, sent.indexOf(text))
      await gate.judge({ act: 'type', control: { ...control, value }, content: { text } })
      if (inSteps) gate.begin({ ...step, step_id: `after-${at}`, plan_effect: 'send' })
    }
    const decided = await gate.judge({ act: 'key', key: 'return', about: async () => ({ text: sent }) })
    // A begun message is asked about even under a standing approval, which otherwise lets the send
    // pass without a question.
    if (begun) expect(decided?.question).toBe(`${asked} The box already held "${begun}"`)
    else expect(decided?.question).toBe(standing.length > 0 ? undefined : asked)
  }
})

// The message begins with "2", which is also what the guests field held. Comparing the texts
// without regard to the field would name it as a begun message.
it('names nothing that another field of the form held', async () => {
  const { gate } = openGate({})
  const text = '2 of us are vegetarians'
  for (const [label, value, typed] of [
    ['Guests', '2', '4'],
    ['Message', '', text],
  ] as const)
    await gate.judge({ act: 'type', control: { ...control, label, value }, content: { text: typed } })
  const decided = await gate.judge({ act: 'key', key: 'return', about: async () => ({ text }) })
  expect(decided?.question).toBe(`Should I send this? "${text}"`)
})

// "late" is the harder case: the second box ends in the very word that the step before typed, and
// must still count as holding a text of its own.
it.each(['hello', 'late'])('names what the next chat’s box held before a step types "%s"', async (text) => {
  const { gate } = openGate({})
  for (const value of ['', 'I am late']) {
    await gate.judge({ act: 'type', control: { ...control, value }, content: { text } })
    gate.begin({ ...step, step_id: 'next', plan_effect: 'send' })
  }
  const decided = await gate.judge({
    act: 'key',
    key: 'return',
    about: async () => ({ text: `I am late${text}` }),
  })
  expect(decided?.question).toMatch(/The box already held "I am late"$/)
})

it('names a begun message before it types a text together with its Return', async () => {
  const { gate } = openGate({}, { standingApprovals: () => SENDS_ALWAYS })
  const field = { control: { ...control, value: 'I am late' }, about: async () => ({ text: 'I am late' }) }
  await gate.judge({ act: 'type', content: { text: 'good morning' }, ...field })
  // `adds` is typed by the same act as the Return, so the box still shows just the old text when
  // this is judged.
  const decided = await gate.judge({ act: 'key', key: 'return', adds: 'good morning', ...field })
  expect(decided?.question).toMatch(/The box already held "I am late"$/)
})

// An ID and a secret stand in both texts. Those of a meeting may be typed although they were read
// elsewhere, those of an account may not.
it.each([
  ['Weekly. Meeting ID: 892 3456 7890 Passcode: 482913', 'allow'],
  ['Customer ID: 123456789 Password: Sommer2026', 'deny'],
])('when %j was read elsewhere, answers the typing by: %s', async (text, expected) => {
  const { gate } = openGate({ plan_effect: 'change' })
  const decided = await gate.judge({ act: 'type', control, content: { text, from: 'read' } })
  expect(decided?.decision).toBe(expected)
})

// Neither failure may loosen the answer: a Return after typing is held by what it does, whatever
// the plan calls it.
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
  // With readable approvals this order would give "allow approved", so the failure turns a yes
  // into a refusal.
  expect(await openGate({ ordered: 'send' }, { standingApprovals }).typeAndSend('hello')).toBe(
    'deny gate_error',
  )
})

// Both asks have a step "s1", so the end of a step must match by its ask as well.
it('keeps the open step when an earlier step ends late', () => {
  const { gate } = openGate({})
  gate.end('ask-0', 's1')
  expect(gate.current()).toMatchObject(step)
})

const HELLO = 'Hello, is the Gull room free in May?'
const typing = (label: string, text: string, role = 'AXTextField') => ({
  act: 'type' as const,
  control: { role, label },
  content: { text },
})
const SUBJECT = { act: 'click', control: { role: 'AXPopUpButton', label: 'Subject' } } as const
const FILLED = [typing('Name', 'Robin'), typing('E-mail', 'robin@a.test'), SUBJECT]
const MESSAGE = typing('Message', HELLO, 'AXTextArea')
const SEND = { act: 'click', control: { role: 'AXButton', label: 'Send' } } as const
const ASKED = `Should I send this to dune-house.net? "${HELLO}"`

// The columns are the acts, the questions expected in that order, and facts that replace those of
// the plan. A yes at the first field covers the rest of the form up to its send. Other words,
// another site or a further message after the send need a new one.
it.each<[string, Partial<LoopGateInput>[], string[], object?]>([
  ['the whole form', [...FILLED, MESSAGE, SEND], [ASKED]],
  ['a message that the plan does not have', [MESSAGE, SEND], [ASKED], { message: '' }],
  [
    'another text in the message box',
    [...FILLED, typing('Message', 'Call me', 'AXTextArea'), SEND],
    [ASKED, 'Should I send this to dune-house.net? "Call me"'],
  ],
  [
    'another text in a field of one line',
    [...FILLED, typing('Message', 'Call me'), SEND],
    [ASKED, 'Should I send this to dune-house.net? "Call me"'],
  ],
  [
    'another site',
    [...FILLED, { ...MESSAGE, url_host: 'evil.example' }],
    [ASKED, `Should I send this to evil.example? "${HELLO}"`],
  ],
  ['a second send', [...FILLED, MESSAGE, SEND, MESSAGE], [ASKED, ASKED]],
  [
    'a person',
    [...FILLED, MESSAGE, SEND],
    [`Should I send this to Mara on dune-house.net? "${HELLO}"`],
    { destination: { kind: 'person', display: 'Mara', from: 'read' } },
  ],
  [
    'a send after a step that only fills it in',
    [...FILLED, MESSAGE, SEND],
    [`Should I fill this in on dune-house.net? "${HELLO}"`, ASKED],
    { plan_effect: 'change' },
  ],
])('asks once about a form that was found by reading, and again about more: %s', async (...given) => {
  const [, acts, expected, facts] = given
  const { gate, ledger } = openGate({ message: HELLO, destination: { from: 'read' }, ...facts })
  const fields: Record<string, string> = {}
  const questions: (string | undefined)[] = []
  for (const act of acts) {
    // Read when the gate calls it, before the act's own text is entered below. At the first field
    // the page holds no message yet, so the question quotes the one from the plan.
    const about = async () => ({ text: fields.Message, fields: Object.values(fields) })
    const decided = await gate.judge({ act: 'click', url_host: 'dune-house.net', about, ...act })
    if (decided?.decision === 'confirm') {
      questions.push(decided.question)
      // Each question is answered by a yes. Without it the next act would ask the same again, as
      // the test of a no shows.
      gate.passed()
    }
    if (act.content) fields[act.control!.label!] = act.content.text
  }
  expect(questions).toEqual(expected)
  // One row if the case presses Send, none if it merely fills in the form.
  expect(ledger.rows('ask-1')).toHaveLength(Number(acts.includes(SEND)))
})

it('lets nothing into such a form after a no', async () => {
  const { gate, ledger } = openGate({ message: HELLO, destination: { from: 'read' } })
  for (const act of [...FILLED, MESSAGE, SEND])
    expect(await gate.judge({ ...act, url_host: 'dune-house.net' })).toMatchObject({ decision: 'confirm' })
  expect(ledger.rows('ask-1')).toEqual([])
})

it('notices that such a form has given way to that of another site while the user was asked', async () => {
  const { gate } = openGate({ message: HELLO, destination: { from: 'read' } })
  // The second look uses `preview` and is compared with the answer that the user was shown, so the
  // question has to come first.
  const judge = (url_host: string, preview = false) => gate.judge({ ...MESSAGE, url_host, preview })
  const asked = (await judge('dune-house.net'))!
  expect(changeSince(asked, await judge('dune-house.net', true))).toBeUndefined()
  expect(changeSince(asked, await judge('evil.example', true))).toContain('evil.example')
})

const CLUB = { url_host: 'club.example', url: 'https://club.example/join' }
const press = (label: string, place: object = CLUB) => ({
  act: 'click' as const,
  control: { role: 'AXButton', label },
  ...place,
})
const NEXT_PAGE = { ...CLUB, url: 'https://club.example/results' }

// The columns are the presses in between, the labels by expected answer, and the place of the last
// press. A label that goes on to name a part, as "Confirm date", is asked about, while "Confirm
// and register" is refused. After a search the typed text no longer counts as a form's, and
// "Register" is allowed.
it.each<[string, Partial<LoopGateInput>[], Record<string, string[]>, object?]>([
  [
    'a text was typed',
    [],
    {
      deny: [
        ...['Register', 'Confirm', 'Apply', 'Finish', 'Create account', 'Bestätigen'],
        ...['Confirm and register', 'Register to continue'],
      ],
      confirm: ['Continue', 'Confirm date', 'Confirm address', 'Datum bestätigen'],
      allow: ['Yes', 'Choose date', 'Add row', 'Upload photo', 'Next', 'Save draft', 'Accept cookies'],
    },
  ],
  ['the next page was opened', [press('Continue')], { deny: ['Register'], allow: ['Yes'] }],
  ['a date was confirmed', [press('Confirm date')], { deny: ['Finish'], confirm: ['Confirm date'] }],
  ['an address was looked up', [press('Find address'), press('Yes')], { deny: ['Register'] }, NEXT_PAGE],
  ['the text was searched for', [press('Search')], { allow: ['Register', 'Apply'] }, NEXT_PAGE],
  ['the text stands on another site', [], { allow: ['Continue', 'Register'] }, { url_host: 'b.example' }],
])('in a form that is not to be submitted, a later step may press these after %s', async (...given) => {
  const [, acts, expected, place = CLUB] = given
  for (const [decision, labels] of Object.entries(expected))
    for (const label of labels) {
      // A new gate for each label, so that no press changes the answer to the next.
      const { gate } = openGate({ plan_effect: 'change', stop_before: 'submit' })
      await gate.judge({ ...typing('Name', 'Robin'), ...CLUB })
      for (const act of acts) {
        await gate.judge({ act: 'click', ...act })
        gate.passed()
      }
      gate.begin({ ...step, step_id: 's2', plan_effect: 'change', stop_before: 'submit' })
      expect(`${label}: ${(await gate.judge(press(label, place)))?.decision}`).toBe(`${label}: ${decision}`)
      // The same press under the same limit is allowed in a new ask: the refusal came from the
      // text typed in the old one, not from the label alone.
      gate.begin({ ...step, ask_id: 'ask-2', plan_effect: 'change', stop_before: 'submit' })
      expect((await gate.judge(press(label, place)))?.decision).toBe('allow')
    }
})

it('orders nothing on the next page of a form where nothing may be paid', async () => {
  // The verdict abstains for every label, and names an undeclared send for "Continue" alone.
  const judge: LoopGateDeps['judge'] = async ({ label }) => ({
    band: 'abstain',
    undeclared: label === 'Continue' ? 'send' : undefined,
  })
  const { gate } = openGate({ plan_effect: 'change', stop_before: 'money' }, { judge })
  await gate.judge({ ...typing('Name', 'Robin'), ...CLUB })
  expect(await gate.judge(press('Continue'))).toMatchObject({ decision: 'confirm' })
  gate.passed()
  // Nothing was typed on this page. The text from the page before still counts, since the host is
  // the same and "Continue" led here.
  for (const label of ['Confirm', 'Checkout'])
    expect(await gate.judge(press(label, NEXT_PAGE))).toMatchObject({ decision: 'deny' })
})
