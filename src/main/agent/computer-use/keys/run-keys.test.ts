/*
 * Drives runKeys with short plans of typing, key presses, button presses and focus changes against
 * a simulated window, and checks what it sends, what it asks and why it stops. setUp joins real
 * gates to faked desktop and input calls that share one mutable screen, so what the run types is
 * what the gates and the read-back see next. Most tests change that screen or replace single
 * fakes, run a plan, and then compare the log of inputs, the questions put to confirm and the stop
 * reason or trace. Replacements must be in place before run is called, because run copies the
 * fakes at that moment. A few tables call the helpers for read-back and hit checking directly,
 * without a window.
 */
import { expect, test, vi } from 'vitest'
import { findText } from '../../../../helper/program/find-text.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import type { StepFacts } from '../../../safety/gate/act-request.ts'
import { createActGate } from '../../../safety/gate/acts/act-gate.ts'
import { createDangerConsents } from '../../../safety/gate/acts/danger-consent.ts'
import { createEffectLedger } from '../../../safety/gate/effect-ledger.ts'
import { createLoopGate } from '../../../safety/gate/loop-gate.ts'
import type { KeysDeps, KeysDesktop, KeysInput, KeysRunOptions } from './deps.ts'
import type { KeysAction } from './grammar/records.ts'
import { type FocusedField, fieldHolds, isOtherField } from './read-back.ts'
import { createRefusedDrafts } from './refused-drafts.ts'
import { runKeys } from './run-keys.ts'
import { verifyHitMatchesSelector } from './selectors.ts'
import { traceText } from './trace.ts'

/**
 * The text is action 0 and the Enter is action 1. A run that is held at the send has therefore
 * already typed, which is why many tests expect 'type hello' in the log and a stop at 1.
 */
const SEND: KeysAction[] = [{ type: 'hello' }, { key: 'Enter' }]

/** A window with one text field, judged by the real gate. */
function setUp(
  given: Partial<KeysRunOptions> = {},
  step: Partial<StepFacts> = {},
  standing: StandingGrant[] = [],
) {
  // One effect feeds both the gate's step and the options of the run, so the two agree unless a
  // test overrides plan_effect through step.
  const { effect = 'send' } = given
  // The real gate in enforcing mode, with a new ledger for each setUp, so that an approval used up
  // in one case cannot leak into the next.
  const gate = createLoopGate({
    mode: 'enforce',
    ledger: createEffectLedger(),
    // Read through a function, so the gate gets the grants that the test handed to setUp, and none
    // by default.
    standingApprovals: () => standing,
    log() {},
  })
  // Opens the step before any act is judged. The facts in step come last in the object, so a test
  // can add a confirmation, a destination or a forbidden effect, or override the plan's own.
  gate.begin({ ask_id: 'a', step_id: 's', plan_effect: effect, ...step })
  // The one state that the fakes share. Focus reads, the window id and the front check come from
  // here, and a test simulates the user by changing it, often while a question is open.
  const screen = {
    field: { role: 'AXTextField', label: 'Message', value: '' } as FocusedField,
    window: 1,
    inFront: true,
  }
  // Every faked input is logged here in order. Comparing the whole list proves both what was sent
  // and that nothing else was.
  const inputs: string[] = []
  // Time moves only when the run sleeps, so waiting loops and deadlines pass without real delay
  // and give the same result each time.
  let clock = 0
  // Logs the input and, if a value is given, makes it the whole content of the field: typing
  // 'hello' and then 'again' leaves 'again', not both. A field without a value stays without one,
  // which is how tests model a text that can't be read. The field is replaced, not mutated, so a
  // snapshot taken earlier keeps its old value.
  async function send(input: string, value?: string) {
    inputs.push(input)
    if (value !== undefined && screen.field.value !== undefined) screen.field = { ...screen.field, value }
    return { ok: true }
  }
  // One object plays the desktop, the input, the gate and the remaining dependencies. A test that
  // replaces a member here changes it for each of these roles.
  const deps = {
    front: async () => ({ name: 'Chat', bundle: '' }),
    pinInFront: async () => screen.inFront,
    frontWindowId: async () => ({ id: screen.window, pid: 1 }),
    // Declared wider than the value it returns, since null is a third answer: whether the window
    // is shown could not be found out.
    isWindowShown: async (): Promise<boolean | null> => true,
    refront: async () => {},
    title: async () => 'Draft',
    focused: async () => screen.field,
    // One Send button in sight by default. Tests also take it as a template for rows of their own,
    // spreading it and changing the label.
    elements: async () => [
      { tag: 'button', label: 'Send', inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } },
    ],
    isCovered: async () => false,
    refusal: async () => null,
    terminalTabDone: async (): Promise<boolean | null> => null,
    refusedDrafts: createRefusedDrafts(),
    // Names a reason against overwriting for exactly one text. Tests put 'Half read' into a field
    // to model content that was not read completely, and any other value counts as read.
    lossOf: (text: string) => (text === 'Half read' ? 'look first' : undefined),
    // Just the exact chord 'Enter' also sets the field's value, as a chat does that takes the
    // message. 'return', 'NumpadEnter' and the like are logged and leave the field alone.
    key: (chord) => send(chord, chord === 'Enter' ? '' : undefined),
    type: (text) => send(`type ${text}`, text),
    paste: (text) => send(`paste ${text}`, text),
    // Leaves the focus where it is. A test in which a press should move the focus has to replace
    // this fake.
    pressElement: ({ label }) => send(`press ${label}`),
    // Logs the same words as pressElement, so the log alone can't tell the two apart. Tests that
    // care spy on one of them or replace it with another wording.
    focusElement: ({ label }) => send(`press ${label}`),
    ...gate,
    // Must follow the spread of the gate, because it overrides the gate's own judge and leads each
    // act through the act gate first. The arrow function delays the access to actGate, which is
    // declared further down.
    judge: (act) => actGate.judgeAct(act),
    sleep: async (ms) => (clock += ms),
    now: () => clock,
  } satisfies Partial<KeysDesktop & KeysInput & KeysDeps['gate'] & KeysDeps>
  // The act gate looks at the same fakes as the run. Its callbacks call deps at the time of the
  // judgement, so a title or a list of elements replaced by a test reaches the verdict as well.
  const actGate = createActGate({
    loopGate: () => gate,
    memory: { freshRows: () => [] },
    consents: createDangerConsents(),
    screenFacts: async () => ({ front: await deps.front(), window: await deps.title(), url: '' }),
    frontWindow: async () => ({ pid: 1, windowId: screen.window }),
    readWindowRows: async () => (await deps.elements()) as GuideElement[],
    readFocus: async () => screen.field,
    protectedPathCheck: () => null,
  })
  // Says yes unless a test replaces the answer, so a test about a refusal has to set it
  // explicitly.
  const confirm = vi.fn(async (_question: string) => true)
  // Copies deps at each call, while desktop, input and gate still point to the object itself. The
  // abort signal is new for each run and never fires here. The given options are spread last and
  // so win over the defaults.
  const run = (actions: KeysAction[]) =>
    runKeys(actions, { ...deps, desktop: deps, input: deps, gate: deps } as unknown as KeysDeps, {
      effect,
      signal: new AbortController().signal,
      confirm,
      ...given,
    })
  return { run, confirm, screen, inputs, deps, gate }
}

// However the step is labelled, each of these acts counts as a send: other forms of Return, a
// press of the button, and even a mere focus on it, since focusing a button presses it.
test.each<[string, Partial<KeysRunOptions>, KeysAction[]]>([
  ['Return in a chat', { chat: true }, SEND],
  ['Return in a step that is labelled as a read', { effect: 'read' }, SEND],
  [
    'NumpadEnter in a step that is labelled as a change',
    { effect: 'change' },
    [{ type: 'hello' }, { key: 'NumpadEnter' }],
  ],
  ['Meta and Return in such a step', { effect: 'change' }, [{ type: 'hello' }, { key: 'meta+enter' }]],
  ['a press of Send', { effect: 'change' }, [{ type: 'hello' }, { press: { label_has: 'send' } }]],
  ['a "focus" of Send', { effect: 'change' }, [{ type: 'hello' }, { focus: { label_has: 'send' } }]],
])('asks once about %s, with the text, and presses only after a yes', async (_name, options, actions) => {
  // Both answers get a window of their own, because the question is counted exactly and a shared
  // mock would add up the calls.
  for (const yes of [false, true]) {
    const { run, confirm, inputs } = setUp(options)
    confirm.mockResolvedValue(yes)
    expect((await run(actions)).stopped?.reason).toBe(yes ? undefined : 'held')
    expect(confirm).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('"hello"'))
    // Two inputs after a yes, the text and the send. After a no the text stays typed and the send
    // is missing, which leaves one.
    expect(inputs).toHaveLength(yes ? 2 : 1)
  }
})

// The grant names a person and an app. With that person's conversation open, neither Return nor
// the button asks. With another title the grant doesn't fit, and one question comes.
test.each([
  ['Mara Lind', { key: 'Enter' }, 0],
  ['Mara Lind', { press: { label_has: 'Send' } }, 0],
  ['Tomas Reyes', { key: 'Enter' }, 1],
])('after "don\'t ask again" for Mara, to %s by %j, asks %i times', async (conversation, send, times) => {
  const grant = {
    id: 'g',
    classId: 'c',
    effect: 'send',
    maxRung: 2,
    grantedAt: '',
    destination: 'Mara Lind',
    app: 'Chat',
  }
  const { run, deps, confirm, inputs } = setUp({ chat: true }, {}, [grant])
  // The window title tells which conversation is open, so changing it is enough to put the grant
  // out of reach.
  deps.title = async () => conversation
  await run([{ type: 'hello' }, send])
  expect(confirm).toHaveBeenCalledTimes(times)
  // Holds in each case, also in the one that asks, because confirm says yes by default.
  expect(inputs).toHaveLength(2)
})

// A mismatch between the open conversation and the recipient stops the run before the user is
// asked. A yes could not repair it, so a question would only mislead.
test('asks nothing while the conversation of another person is open', async () => {
  const destination = { kind: 'person', display: 'Mara', expect: 'Mara', loose: true }
  const { run, deps, confirm, inputs } = setUp({ recipient: 'Mara' }, { destination })
  deps.title = async () => 'Tomas'
  expect((await run(SEND)).stopped).toMatchObject({
    reason: 'wrong_recipient',
    observed: expect.stringContaining('"Tomas" is open, not "Mara"'),
  })
  expect(confirm).not.toHaveBeenCalled()
  // The text has been typed when the check fails, as the check belongs to the send and not to the
  // typing.
  expect(inputs).toEqual(['type hello'])
})

// Presses on the way, such as 'Reply' or 'Next', are no sends yet. The question belongs to the
// press that carries the effect out, and it quotes that button's label and the text.
test.each<[string, string, KeysRunOptions['effect'], string[]]>([
  ['a mail is answered', 'Mail', 'send', ['Reply', 'Send']],
  ['a post is written', 'Safari', 'publish', ['New post', 'Next', 'Publish']],
])('when %s in %s, asks about the last press only', async (_name, app, effect, labels) => {
  const { run, deps, confirm } = setUp({ effect })
  const at = { inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  Object.assign(deps, {
    front: async () => ({ name: app, bundle: '' }),
    elements: async () => labels.map((label) => ({ tag: 'button', label, ...at })),
  })
  await run([{ type: 'hello' }, ...labels.map((label) => ({ press: { label_has: label } }))])
  expect(confirm).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining(`using "${labels.at(-1)}"? "hello"`),
  )
})

test('presses a button only once where the plan wants it to get the focus', async () => {
  const { run, deps, inputs } = setUp({ effect: 'change' })
  deps.elements = async () => [
    { tag: 'button', label: 'Next', inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } },
  ]
  // A failing focus call that logs nothing. The single 'press Next' in the log must therefore come
  // from pressElement, and the run must not depend on the focus call for a button.
  deps.focusElement = async () => ({ ok: false })
  expect((await run([{ focus: { label_has: 'Next' } }])).stopped).toBeUndefined()
  expect(inputs).toEqual(['press Next'])
})

// A plan may focus a search button in the hope that a field opens. If the focus stays in the
// message field, typing would put the search words into the message, so the run has to stop first.
test('types nothing into the old field after a button did not move the focus', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  screen.field = { role: 'AXTextArea', label: 'Message', value: '', editable: true }
  deps.elements = async () =>
    ['button', 'menubutton'].map((tag) => ({
      tag,
      label: `Search ${tag}`,
      inViewport: true,
      bbox: { x: 0, y: 0, w: 9, h: 9 },
    }))
  // Stays without a call: for both kinds of button the focus step goes through pressElement.
  const focusElement = vi.spyOn(deps, 'focusElement')
  for (const label_has of ['Search button', 'Search menubutton'])
    expect((await run([{ focus: { label_has } }, { type: 'Tom' }])).stopped?.reason).toBe('focus_moved')
  expect([inputs, focusElement.mock.calls]).toEqual([['press Search button', 'press Search menubutton'], []])
})

/**
 * Select all, then type: the sign in the log that a draft was replaced and not extended.
 */
const REPLACED = ['cmd+a', 'type bye']
// The settings are what the field held at first, what the first run does and what the editor left
// in the field after the refusal. A draft is replaced only if the run itself typed it. A user's
// own message, a text that begins with a blank, or a caret placed by a key all lead to plain
// typing.
test.each<[string, { typed?: string; first?: KeysAction[]; left?: string }, KeysAction[], string[]]>([
  ['replaces a message that it typed', {}, [{ type: 'bye' }], REPLACED],
  [
    'replaces a message that it typed over another',
    { typed: 'Dear Mara', first: [{ key: 'cmd+a' }, ...SEND] },
    [{ type: 'bye' }],
    REPLACED,
  ],
  [
    'replaces a message to which the editor has added a line',
    { left: 'hello\n' },
    [{ type: 'bye' }],
    REPLACED,
  ],
  [
    'keeps a message that the user typed',
    { typed: 'Dear Mara', first: [{ key: 'Enter' }] },
    [{ type: 'bye' }],
    ['type bye'],
  ],
  ['adds a text that begins with a blank', {}, [{ type: ' and bye' }], ['type  and bye']],
  [
    'adds a text where a key has placed the caret',
    {},
    [{ key: 'cmd+down' }, { type: 'bye' }],
    ['cmd+down', 'type bye'],
  ],
])(
  '%s when the user has refused to send it',
  async (_name, { typed, first = SEND, left }, next, expected) => {
    const { run, confirm, inputs, screen } = setUp({ chat: true })
    if (typed) screen.field = { ...screen.field, value: typed }
    // Refuses just the first question, which leaves the run's text unsent in the field. Later
    // questions would get the default yes.
    confirm.mockResolvedValueOnce(false)
    await run(first)
    // Models an editor that adds a line break of its own. The draft must still be recognised as
    // the one that was typed.
    if (left) screen.field = { ...screen.field, value: left }
    // Drops the inputs of the first run, so that the comparison below covers the runs after the
    // refusal.
    inputs.length = 0
    await run(next)
    // A third run shows that a refusal permits one replacement at most. 'more' is typed without a
    // select-all before it, although a draft was refused earlier.
    await run([{ type: 'more' }])
    expect(inputs).toEqual([...expected, 'type more'])
  },
)

// The second column answers whether the old window is still shown. Only a clear false is reported
// as closed. With null nothing is claimed, and with true the report depends on the front window:
// the same id under a new title means that a tab has closed, while another id may be a save
// question or another app.
test.each([
  ['no window is left', false, null, null, ' [ok: the window has closed]'],
  ['the app has another window', false, { id: 2, pid: 1 }, 'Draft', ' [ok: the window has closed]'],
  ['the app asks whether to save', true, { id: 2, pid: 1 }, 'Save?', ''],
  ['the user goes to another app while it asks', true, { id: 3, pid: 2 }, 'Mail', ''],
  ['the windows cannot be listed', null, null, null, ''],
  ['only a tab has closed', true, { id: 1, pid: 1 }, 'Shop', ' [ok: the window now shows "Shop"]'],
])('reports what cmd+w has closed when %s', async (_name, isShown, window, title, report) => {
  const { run, deps, inputs } = setUp({ effect: 'change' })
  const { frontWindowId } = deps
  Object.assign(deps, {
    isWindowShown: async () => isShown,
    // The length of the log serves as the moment of the key press. Before it the original window
    // answers, and after it the one of the case.
    frontWindowId: async () => (inputs.length > 0 ? window : frontWindowId()),
    title: async () => (inputs.length > 0 ? title : 'Draft'),
  })
  const actions: KeysAction[] = [{ key: 'cmd+w' }]
  expect(traceText(await run(actions), actions)).toBe(
    `1. key cmd+w → AXTextField "Message" value ""${report}`,
  )
})

// The result names the pressed button by its full label, not by the part the plan searched for:
// 'book' gives 'Book this room'. A wait afterwards keeps it, but typing afterwards clears it,
// since the press is then no longer the last act.
test.each<[string, KeysAction[], string | undefined]>([
  ['a press', [{ type: 'hello' }, { press: { label_has: 'book' } }, { wait: 100 }], 'Book this room'],
  ['typing', [{ press: { label_has: 'book' } }, { type: 'hello' }], undefined],
])('returns the label that was pressed when the last act is %s', async (_name, actions, label) => {
  const { run, deps } = setUp({ effect: 'change' })
  // The default button serves as a template, so that just the label differs.
  const [button] = await deps.elements()
  deps.elements = async () => [{ ...button!, label: 'Book this room' }]
  expect((await run(actions)).pressed).toBe(label)
})

// A close key can be answered by a question instead of a closed window. Three buttons that offer
// to cancel, to discard or to save are enough to recognise it, and the run leaves the choice to
// others.
test('stops when the app asks whether to save before it closes the window', async () => {
  const { run, deps } = setUp({ effect: 'change' })
  const [button] = await deps.elements()
  deps.elements = async () => ['Cancel', 'Don’t Save', 'Save'].map((label) => ({ ...button!, label }))
  expect((await run([{ key: 'cmd+w' }])).stopped).toMatchObject({ reason: 'asks_to_close' })
})

// A changed title gives the more precise report, because it can be quoted. If only the rows
// differ, the report says just that something else is shown, and without a change it claims
// nothing.
test.each([
  ['the title changes', 'Larkspur', 'Shop', ' [ok: the window now shows "Larkspur"]'],
  ['the content changes', 'Start', 'Mug', ' [ok: the window shows something else]'],
  ['nothing changes', 'Start', 'Shop', ''],
])('reports what a pressed link shows when %s', async (_name, title, label, report) => {
  const { run, deps, inputs } = setUp({ effect: 'read' })
  // Title and link switch together with the first logged input, so the run sees one state before
  // the press and another after it.
  const link = { tag: 'link', label: 'Shop', inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  deps.title = async () => (inputs.length > 0 ? title : 'Start')
  deps.elements = async () => [inputs.length > 0 ? { ...link, label } : link]
  const actions: KeysAction[] = [{ press: { label_has: 'Shop' } }]
  expect(traceText(await run(actions), actions)).toBe(
    `1. press (link "Shop") → AXTextField "Message" value ""${report}`,
  )
})

const SEND_BUTTON: KeysAction = { press: { label_has: 'Send' } }
const SHOWN = { tag: 'text', label: 'hello' }

// The last column is left out where nothing may be claimed. A message counts as seen if its text
// stands in a row, as label or value, and has also left the field. With 'hello' still in the
// field, the row may be a mere echo of the draft, and an emptied field without such a row is no
// proof either.
test.each<[string, KeysAction, Partial<GuideElement>, string, true?]>([
  ['Return and it stands in the conversation', { key: 'Enter' }, SHOWN, '', true],
  ['"Send" and it stands in the conversation', SEND_BUTTON, SHOWN, '', true],
  [
    '"Send" and it is the value of a bubble',
    SEND_BUTTON,
    { tag: 'textarea', label: '', value: 'hello' },
    '',
    true,
  ],
  ['"Send" and it stays in its field, too', SEND_BUTTON, SHOWN, 'hello'],
  ['"Send" and only the field is empty', SEND_BUTTON, { ...SHOWN, label: 'Which platform?' }, ''],
])('reports a message as seen only after %s', async (_name, sends, shown, left, seen) => {
  const { run, deps, inputs, screen } = setUp({ chat: true })
  const [button] = await deps.elements()
  // Replaces the key and the press alike, so both ways of sending leave the same text in the field
  // and the case alone decides the outcome.
  const press = async () => {
    inputs.push('send')
    screen.field = { ...screen.field, value: left }
    return { ok: true }
  }
  Object.assign(deps, { key: press, pressElement: press })
  const bubble = { ...button!, ...shown, inViewport: true as const }
  // The bubble exists only after the send. If it were there before, its text could not count as a
  // result of this act.
  deps.elements = async () => [button!, ...(inputs.includes('send') ? [bubble] : [])]
  const { trace } = await run([{ type: 'hello' }, sends])
  expect(trace.at(-1)).toMatchObject({ ok: true })
  // Undefined, not false: the act itself went well, and a message that isn't found is no failed
  // expectation but one that was never confirmed.
  expect(trace.at(-1)!.expect?.pass).toBe(seen)
})

// The value before the press is '0'. If it reads '1' afterwards, the trace says that the switch is
// on, and if it is still '0', the trace stays silent instead of claiming an effect.
test.each([
  ['turns on', '1', '"Dark" is now on'],
  ['stays off', '0', undefined],
])('reports a pressed switch that %s', async (_name, value, observed) => {
  const { run, deps, inputs } = setUp({ effect: 'change' })
  const [button] = await deps.elements()
  deps.elements = async () => [
    { ...button!, tag: 'radio', label: 'Dark', value: inputs.length > 0 ? value : '0' },
  ]
  const { trace } = await run([{ press: { label_has: 'Dark' } }])
  expect(trace.at(-1)!.expect?.observed).toBe(observed)
})

// The same key removes an item in a list but characters in a text field. Therefore the role of the
// focused element decides about the question, not the key alone: cmd+backspace asks in an outline
// and goes straight through in a text field.
test.each([
  ['delete', 'AXRow', 'Open issues', true],
  ['cmd+backspace', 'AXOutline', 'Files', true],
  ['cmd+backspace', 'AXTextField', 'Message', false],
])('asks before %s in %s "%s" in a step that is planned as a change: %s', async (key, role, label, asks) => {
  const { run, confirm, screen, inputs } = setUp({ effect: 'change' })
  confirm.mockResolvedValue(false)
  screen.field = { role, label }
  await run([{ key }])
  expect([confirm.mock.calls.length, inputs]).toEqual(asks ? [1, []] : [0, [key]])
})

// The heading above the messages comes first, then the title of the window. A title equal to the
// app's own name tells no person, so the card then says 'in Chat'. A step planned as a read gets
// the same card.
test.each<[heading: string, title: string, place: string, effect?: 'read' | 'send']>([
  ['Mara Lind', 'Chat', 'to Mara Lind'],
  ['', 'Tomas Reyes', 'to Tomas Reyes'],
  ['', 'Chat', 'in Chat'],
  ['Mara Lind', 'Chat', 'to Mara Lind', 'read'],
])(
  'names the conversation in the card for a message (heading "%s", title "%s")',
  async (heading, title, place, effect = 'send') => {
    const { run, deps, confirm } = setUp({ chat: true, effect })
    // The vertical position matters: the heading stands at 0 and the message field at 50, so the
    // heading lies above the field like the head of a conversation.
    const at = (tag: string, label: string, y: number) => ({
      tag,
      label,
      inViewport: true as const,
      bbox: { x: 0, y, w: 9, h: 9 },
    })
    deps.title = async () => title
    deps.elements = async () => [
      ...(heading ? [at('heading', heading, 0)] : []),
      at('textfield', 'Message', 50),
    ]
    await run(SEND)
    expect(confirm).toHaveBeenCalledExactlyOnceWith(`Should I send this ${place}? "hello"`)
  },
)

// Return in a multi-line note adds a line and sends nothing. A question here would interrupt each
// paragraph, although the very same key asks in a chat.
test('breaks a line in a note without a question', async () => {
  const { run, confirm, deps, screen, inputs } = setUp({ effect: 'change' })
  deps.front = async () => ({ name: 'Notes', bundle: '' })
  screen.field = { role: 'AXTextArea', label: 'Note', value: '' }
  await run([{ type: 'Bread' }, { key: 'return' }])
  expect([confirm.mock.calls, inputs]).toEqual([[], ['type Bread', 'return']])
})

// After a timeout the field itself shows how far the typing got. A curly apostrophe counts as the
// straight one that was asked for, so the first text is complete and the run goes on. 'I can’t
// make it' has 15 characters, which is the number reported, and a value that can't be read leaves
// the part unknown.
test.each([
  ['I can’t make it today', undefined],
  ['I can’t make it', 'only the first 15 characters'],
  [undefined, 'an unknown part'],
])('when the helper runs out of time and the field shows "%s", reports %j', async (value, part) => {
  const { run, deps, screen } = setUp()
  // Reports a failure although characters have arrived, as a helper does that is cut off on its
  // way. The run must not trust the result alone, or a complete text would be typed a second time.
  deps.type = async () => {
    screen.field = { ...screen.field, value }
    return { ok: false, error: 'typeraw timed out after 4460ms' }
  }
  const { stopped } = await run([{ type: "I can't make it today" }])
  // Without an expected part this compares with undefined, which means that the run did not stop
  // at all.
  expect(stopped?.observed).toEqual(part && expect.stringContaining(part))
})

// The approval of the step is used up by the first Enter, so 'hello' goes out without a question.
// The second message needs its own, and that one quotes 'again'.
test("covers only the first send by the step's confirmation", async () => {
  const { run, confirm } = setUp({}, { confirmed: true })
  await run([...SEND, { type: 'again' }, { key: 'Enter' }])
  expect(confirm).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('"again"'))
})

// The yes is given for one text in one field of one window. If any of the three differs when the
// answer arrives, Enter would act on something that the user didn't see, so the run stops at
// action 1.
test.each([
  ['another window', { window: 2 }],
  ['another field', { field: { role: 'AXTextField', label: 'Subject' } }],
  ['another draft', { field: { role: 'AXTextField', label: 'Message', value: 'not yet' } }],
])('presses nothing when %s has the focus after the yes', async (_name, change) => {
  const { run, confirm, screen, inputs } = setUp()
  // The change happens while the question is open. Object.assign returns the object, so the double
  // negation turns it into a yes.
  confirm.mockImplementation(async () => !!Object.assign(screen, change))
  expect((await run(SEND)).stopped).toMatchObject({ at: 1, reason: 'focus_moved' })
  expect(inputs).toEqual(['type hello'])
})

// A line break at the end of the draft doesn't change the message that was approved. A strict
// comparison of 'hello' and its variant with a break would stop nearly every send in such an
// editor.
test('sends after a yes although the editor has added a line break to the draft', async () => {
  const { run, confirm, screen, inputs } = setUp()
  confirm.mockImplementation(
    async () => !!Object.assign(screen, { field: { ...screen.field, value: 'hello\n' } }),
  )
  await run(SEND)
  expect(inputs).toEqual(['type hello', 'Enter'])
})

// The question can take the keyboard away from the app for a moment. Having no focus at all is
// treated as a state to wait out, unlike a focus in another field, which stops the run.
test('sends after a yes when the field gets the keyboard back late', async () => {
  const { run, deps, confirm, screen, inputs } = setUp()
  const { sleep } = deps
  // Taken before the typing, so this snapshot doesn't hold the message. The fake below therefore
  // adds 'hello' itself when it gives the field back.
  const { field } = screen
  confirm.mockImplementation(async () => !!Object.assign(screen, { field: { none: true } }))
  // The first wait of the run brings the field back. Without a wait the focus would still be
  // missing and Enter would not be pressed.
  deps.sleep = (ms) => {
    if (screen.field.none) screen.field = { ...field, value: 'hello' }
    return sleep(ms)
  }
  await run(SEND)
  expect([confirm.mock.calls.length, inputs]).toEqual([1, ['type hello', 'Enter']])
})

// The draft and the field are the same here, and only the title of the window differs. The
// conversation has to be compared on its own, or the approved text would go to somebody else.
test('sends nothing when the user has opened another conversation before the yes', async () => {
  const { run, deps, confirm, inputs } = setUp({ chat: true })
  const window = { title: 'Mara Lind' }
  deps.title = async () => window.title
  confirm.mockImplementation(async () => !!Object.assign(window, { title: 'Tomas Reyes' }))
  expect((await run(SEND)).stopped?.observed).toContain('the conversation was "Tomas Reyes", not "Mara Lind"')
  expect(inputs).toEqual(['type hello'])
})

// A key means different things in different places. cmd+shift+d sends in the mail app but not in
// the file list. Return submits the field of a form, but in the browser's address bar it opens a
// page, and in the terminal this table expects no question. A label with 'go to' inside a sentence
// still belongs to a form.
test.each<[string, string, string, string, boolean]>([
  ['cmd+shift+d', 'Mail', 'AXTextArea', 'Message', true],
  ['cmd+shift+d', 'Finder', 'AXList', 'Files', false],
  ['return', 'Browser', 'AXTextField', 'Email address', true],
  ['return', 'Browser', 'AXTextField', 'I have to go to work', true],
  ['return', 'Browser', 'AXTextField', 'Address and search bar', false],
  ['return', 'Terminal', 'AXTextArea', 'shell', false],
])('asks before %s in %s, in the %s "%s", in a step that is planned as a change: %s', async (...given) => {
  const [key, name, role, label, asks] = given
  const { run, deps, confirm, screen } = setUp({ effect: 'change' })
  deps.front = async () => ({ name, bundle: '' })
  screen.field = { role, label, value: 'I have to go to work' }
  await run([{ key }])
  expect(confirm).toHaveBeenCalledTimes(asks ? 1 : 0)
})

// Three rows match 'address', and two of them share the exact label. What marks the page's field
// is the document in its target, and Return in it submits a form and asks.
test("takes a page's field called Address for a part of its form, not for the browser's own field", async () => {
  const { run, deps, confirm, screen } = setUp({ effect: 'change' })
  const at = { tag: 'textfield', inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  // This local row hides the helper of the same name for the length of this test.
  const inPage = { ...at, label: 'Address', target: { document: 'https://shop.example/' } }
  deps.elements = async () => [
    { ...at, label: 'Address' },
    { ...at, label: 'Address and search bar' },
    inPage,
  ]
  const focusElement = vi.spyOn(deps, 'focusElement')
  screen.field = { role: 'AXTextField', label: 'Address', value: '1 Elm Road' }
  await run([{ focus: { label_has: 'address' } }, { key: 'return' }])
  // Compares the object itself, because one of the other rows has the same label and a comparison
  // by label would not tell them apart.
  expect(focusElement.mock.calls[0]?.[0]).toBe(inPage)
  expect(confirm).toHaveBeenCalledOnce()
})

// The caption is in sight and the field is not, and both match the name. A caption can't take the
// focus, so the field wins although it lies outside the view.
test('focuses a field that is out of sight, not its caption', async () => {
  const { run, deps, confirm } = setUp()
  const bbox = { x: 0, y: 0, w: 9, h: 9 }
  const field = {
    tag: 'textfield',
    label: 'Address',
    inViewport: false,
    bbox,
    target: { document: 'https://shop.example/' },
  }
  deps.elements = async () => [{ tag: 'text', label: 'Address ', inViewport: true, bbox }, field] as never
  const focusElement = vi.spyOn(deps, 'focusElement')
  await run([{ focus: { label_has: 'Address' } }])
  expect(focusElement.mock.calls[0]?.[0]).toBe(field)
  expect(confirm).not.toHaveBeenCalled()
})

// The text that follows decides which field is meant. A street needs the field of the form, so the
// run scrolls to it first, while something like 'shop.com/help' fits the browser's own field,
// which is in sight already. The lookahead has to pass over the cmd+a between the focus and the
// text.
test.each([
  ['1 Elm Road', ['scroll to Address', 'press Address in the page']],
  ['shop.com/help', ['press Address in the browser']],
])(
  'focuses the field "Address" that "%s" is meant for, while the form is out of sight',
  async (text, done) => {
    const { run, deps, screen, inputs } = setUp({ effect: 'change' })
    const at = { tag: 'textfield', inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
    const inPage = { target: { document: 'https://shop.example/order' } }
    // The browser's field has no document in its target. The page shows just a text at first, so
    // its own 'Address' can't be found without scrolling.
    const rows = [
      { ...at, label: 'Address' },
      { ...at, ...inPage, tag: 'text', label: 'Your order' },
    ]
    deps.elements = async () => rows
    // Object.assign also adds members, such as scrollTo, that the inferred type of deps doesn't
    // declare.
    Object.assign(deps, {
      async scrollTo(label: string) {
        inputs.push(`scroll to ${label}`)
        rows.push({ ...at, ...inPage, label })
        return true
      },
      async focusElement({ label, target }: GuideElement) {
        inputs.push(`press ${label} in the ${target?.document ? 'page' : 'browser'}`)
        // Unlike the default fake, this one really moves the focus, since otherwise the typing
        // after it would be stopped.
        screen.field = { role: 'AXTextField', label, value: '', editable: true }
        return { ok: true }
      },
    })
    await run([{ focus: { label_has: 'Address' } }, { key: 'cmd+a' }, { type: text }])
    expect(inputs).toEqual([...done, 'cmd+a', `type ${text}`])
  },
)

/**
 * A short form for one element of the page, which rowOf below turns into a full row.
 */
type Row = [tag: string, label: string]
const ADD_MUG: Row = ['button', 'Add Enamel mug to the basket']
const AGREE: Row = ['checkbox', 'I agree to the terms']

// One row is in sight and the others have to be scrolled to. A loose match in sight gives way to a
// better one further down: 'Basket (3)' beats 'Add Enamel mug to the basket'. Texts, headings and
// longer names such as 'Basket tips' don't win, and neither does a plain 'Continue' over 'Continue
// to payment'. An icon or a price before the name doesn't make a match looser, but a sign for
// removal does, so the link 'Enamel mug' is preferred to the button that would take it away.
test.each<[wanted: object, seen: Row, away: Row[], pressed: string]>([
  [{ label_has: 'basket' }, ADD_MUG, [['link', 'Basket (3)']], 'Basket (3)'],
  [{ label_has: 'basket', role: 'link' }, ['button', 'Basket offers'], [['link', 'Basket']], 'Basket'],
  [{ label_has: 'basket' }, ADD_MUG, [['text', 'Basket']], ADD_MUG[1]],
  [{ label_has: 'basket' }, ADD_MUG, [['link', 'Basket tips']], ADD_MUG[1]],
  [{ label_has: 'basket' }, ADD_MUG, [['link', 'Basket (hidden)']], ADD_MUG[1]],
  [
    { label_has: 'Continue' },
    ['button', 'Continue to payment'],
    [['button', 'Continue']],
    'Continue to payment',
  ],
  [{ label_has: 'terms' }, AGREE, [['link', 'Terms']], AGREE[1]],
  [{ label_has: 'Reviews' }, ['link', 'Read all reviews'], [['heading', 'Reviews']], 'Read all reviews'],
  ...[
    'shopping_cart Add to cart',
    '+ Add to cart',
    '🛒 Add to cart',
    '£12.00 Add to cart',
    'add Add to cart',
    ...['★', '⊕', '＋', '✓', '🇬🇧', '👍🏽', '\uf07a'].map((sign) => `${sign} Add to cart`),
  ].map((label): [object, Row, Row[], string] => [
    { label_has: 'Add to cart' },
    ['button', label],
    [['button', 'Add to cart']],
    label,
  ]),
  ...['×', '⊗', '\uf00d', 'remove_circle'].map((sign): [object, Row, Row[], string] => [
    { label_has: 'Enamel mug' },
    ['button', `${sign} Enamel mug`],
    [['link', 'Enamel mug']],
    'Enamel mug',
  ]),
  [
    { label_has: 'email' },
    ['textfield', 'Your email'],
    [
      ['button', 'Send'],
      ['textfield', 'Email'],
    ],
    'Your email',
  ],
  [
    { label_has: 'name' },
    ['textfield', 'Company name'],
    [
      ['text', 'About you'],
      ['textfield', 'Name'],
    ],
    'Name',
  ],
])('for %j presses, with %j in sight and %j scrolled away, "%s"', async (match, seen, away, pressed) => {
  const { run, deps, inputs } = setUp({ effect: 'change' })
  const rowOf = ([tag, label]: Row) => ({
    tag,
    label,
    inViewport: true as const,
    bbox: { x: 0, y: 0, w: 9, h: 9 },
  })
  // Starts with the row in sight. A successful scroll replaces it by the row that was found, so
  // the press can only hit what is shown at that time.
  let shown = [seen]
  deps.elements = async () => shown.map(rowOf)
  Object.assign(deps, {
    async scrollTo(text: string, among?: object) {
      const rows = [seen, ...away].map((row) => ({ ...rowOf(row), row }))
      // Uses the real text search, so the outcome depends on its ranking of the labels together
      // with the limits that the run passes in among.
      const { found } = findText(rows, { text: text.toLowerCase(), ...among }) ?? {}
      if (found) shown = [found.row]
      return !!found
    },
  })
  // The plan holds nothing but the press, so the log names the row that won and proves that no
  // second one was pressed.
  await run([{ press: match }])
  expect(inputs).toEqual([`press ${pressed}`])
})

// The question is whether the focus sits in the browser's own field while the plan means the one
// in the page. A value that names the page's host tells so, with or without scheme and 'www'. A
// street, a mail address or a foreign host doesn't, and if both hold the same value, they count as
// one field.
test.each([
  ['shop.example/order', '', true],
  ['https://www.shop.example/', '', true],
  ['', '', false],
  ['1 Elm Road', '1 Elm Road', false],
  ['ada@shop.example', '', false],
  ['other.example', '', false],
  // It has the focus already.
  ['shop.example', 'shop.example', false],
])(
  'with "%s" in the focused field, the form\'s "Address" that holds "%s" is another one: %s',
  (focused, value, isOther) => {
    const element = {
      tag: 'textfield',
      label: 'Address',
      value,
      target: { document: 'https://shop.example/order' },
    }
    const field = { role: 'AXTextField', label: 'Address', value: focused, editable: true }
    expect(isOtherField(field, element)).toBe(isOther)
    // Without a label on the element the verdict stays the same, so it rests on the values and on
    // the document.
    expect(isOtherField(field, { ...element, label: '' })).toBe(isOther)
    // An element without a document belongs to no page, which leaves nothing to confuse with the
    // browser's own field.
    expect(isOtherField(field, { ...element, target: {} })).toBe(false)
  },
)

// All three rows have the same name. The press belongs to the button, since the page is a mere
// container and the tab is already selected.
test("presses a page's button, not the page or its tab of the same name", async () => {
  const { run, deps } = setUp({ effect: 'change' })
  // The helper is declared further down, which works because the body of a test runs after the
  // whole module has been loaded. The empty target takes the document away again, as a tab is no
  // part of the page.
  const tab = { ...inPage('tab', 'Checkout', 1), target: {}, ax: { selected: true } }
  const pressElement = vi.spyOn(deps, 'pressElement')
  Object.assign(deps, {
    elements: async () => [tab, inPage('webarea', 'Checkout', 2), inPage('button', 'Checkout', 3)],
  })
  await run([{ press: { label_has: 'Checkout' } }])
  expect(pressElement.mock.calls[0]?.[0].tag).toBe('button')
})

// 'Allow' alone doesn't say what is granted. The heading beside it does, so the question comes
// even in a step that is planned as a mere change.
test('asks before it grants a permission that the texts around the button name', async () => {
  const { run, deps, confirm, inputs } = setUp({ effect: 'change' })
  const at = { inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  deps.elements = async () => [
    { tag: 'heading', label: 'Planter wants to use your Meadow account', ...at },
    { tag: 'button', label: 'Allow', ...at },
  ]
  confirm.mockResolvedValue(false)
  await run([{ press: { label_has: 'Allow' } }])
  expect(confirm).toHaveBeenCalledExactlyOnceWith('Should I allow "Allow"?')
  expect(inputs).toEqual([])
})

// The first two cases are settled before anything is typed. In the third the text goes in, but the
// field can't be read back, so the message can't be shown to the user and the send is held.
test.each([
  ['the user is in another app', { inFront: false }, 'focus_moved', []],
  [
    'the field is a password field',
    { field: { role: 'AXTextField', subrole: 'AXSecureTextField' } },
    'secure_field',
    [],
  ],
  ['the message cannot be read', { field: { role: 'AXTextArea' } }, 'held', ['type hello']],
])('stops when %s', async (_name, change, reason, sent) => {
  const { run, screen, inputs } = setUp({ chat: true })
  Object.assign(screen, change)
  expect((await run(SEND)).stopped?.reason).toBe(reason)
  expect(inputs).toEqual(sent)
})

// With the focus on an emoji button, the focused element holds no message. The draft has to come
// from the text field among the rows, so that the question still quotes it.
test('shows the draft when Send is pressed while the focus is elsewhere', async () => {
  const { run, deps, screen, confirm } = setUp({ chat: true })
  const at = { inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  const draft = { tag: 'textfield', label: 'Message', value: 'hello', ...at }
  deps.elements = async () => [draft, { tag: 'button', label: 'Send', ...at }]
  screen.field = { role: 'AXButton', label: 'Emoji' }
  await run([{ press: { label_has: 'Send' } }])
  expect(confirm).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('"hello"'))
})

// The draft is known from the rows here, not from the focus. It must be compared again after the
// yes, because 'goodbye' was never shown to the user.
test('sends nothing when the draft that was shown has changed, although nothing has the focus', async () => {
  const { run, deps, screen, confirm, inputs } = setUp({ chat: true })
  const at = { inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  const draft = { tag: 'textfield', label: 'Message', value: 'hello', ...at }
  deps.elements = async () => [draft, { tag: 'button', label: 'Send', ...at }]
  screen.field = { none: true }
  // Changes the very object that elements returns, so the next read of the rows finds the new
  // text.
  confirm.mockImplementation(async () => !!Object.assign(draft, { value: 'goodbye' }))
  expect((await run([{ press: { label_has: 'Send' } }])).stopped?.observed).toContain(
    'the message had changed',
  )
  expect(inputs).toEqual([])
})

// In the mail app the focus is in the subject, yet the question has to quote the body: 'hello' and
// not 'Lunch'. The recipient comes from the step's destination, as no row names one.
test.each([
  ['Mail', { key: 'cmd+shift+d' }],
  ['Browser', { key: 'return' }],
  ['Mail', { press: { label_has: 'Send' } }],
])('names the recipient and shows the body before it sends from %s by %j', async (name, action) => {
  const { run, deps, screen, confirm } = setUp({}, { destination: { kind: 'person', display: 'Mara Lind' } })
  const at = (tag: string, label: string, value: string, y: number) => ({
    tag,
    label,
    value,
    inViewport: true as const,
    bbox: { x: 0, y, w: 9, h: 9 },
  })
  deps.front = async () => ({ name, bundle: '' })
  deps.elements = async () => [
    at('textfield', 'Subject', 'Lunch', 10),
    at('textarea', 'Message', 'hello', 50),
    at('button', 'Send', '', 90),
  ]
  const isMail = name === 'Mail'
  screen.field = {
    role: 'AXTextField',
    label: isMail ? 'Subject' : 'Message',
    value: isMail ? 'Lunch' : 'hello',
  }
  await run([action])
  expect(confirm).toHaveBeenCalledExactlyOnceWith('Should I send this to Mara Lind? "hello"')
})

// A refusal with isDone set means that the work was done in another way. The run notes the reason
// in the trace and goes on with the next action, and it must not type the line as well.
test('goes on when a typed line has been carried out without typing it', async () => {
  const { run, deps, inputs } = setUp()
  const copied = { why: 'Copied 2 characters', isDone: true }
  // Answers for typing and for nothing else, so the tab key after it takes the normal way.
  Object.assign(deps, { refusal: async (action: string) => (action === 'type' ? copied : null) })
  const actions: KeysAction[] = [{ type: 'echo a | pbcopy\n' }, { key: 'tab' }]
  expect(traceText(await run(actions), actions)).toMatch(/^1\. type \(Copied 2 characters\)/)
  expect(inputs).toEqual(['tab'])
})

// The question may come from the label itself or from the text near the button, like a question
// about files or a total. A 'Delete' button stands beside the pressed one in each case, and the
// cases without a question show that a neighbour's label alone doesn't count.
test.each([
  ['link', 'Move to Trash', '', 'Should I delete or remove "Move to Trash"?'],
  ['link', 'All posts', '', undefined],
  ['button', 'OK', 'Delete 3 files?', 'Should I delete this? "OK" may delete or replace something.'],
  ['button', 'Continue', 'Total: $12', 'This may charge or move money: $12 in Chat.'],
  ['button', 'OK', 'The file was saved.', undefined],
])('before it presses the %s "%s" below "%s" it asks: %s', async (tag, label, text, question) => {
  const { run, deps, confirm } = setUp({ effect: 'change' })
  deps.elements = async () =>
    [
      { tag: 'text', label: text },
      { tag: 'button', label: 'Delete' },
      { tag, label },
    ].map((row) => ({ ...row, inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } }))
  await run([{ press: { label_has: label } }])
  expect(confirm.mock.calls).toEqual(question ? [[expect.stringContaining(question)]] : [])
})

// Return presses the default button of a dialog even if the focus is in a list, and space presses
// the focused one. Both keys have to be judged by the button they trigger and by the question that
// stands with it.
test.each([
  ['return', { role: 'AXOutline', label: 'Files' }],
  ['space', { role: 'AXButton', label: 'OK' }],
])('asks before %s presses the button of a question about a deletion', async (key, field) => {
  const { run, deps, screen, confirm, inputs } = setUp({ effect: 'change' })
  screen.field = field
  deps.elements = async () =>
    [
      { tag: 'text', label: 'Delete 3 files?' },
      { tag: 'button', label: 'OK', ax: { isDefault: true } },
    ].map((row) => ({ ...row, inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } }))
  confirm.mockResolvedValue(false)
  await run([{ key }])
  expect([confirm.mock.calls, inputs]).toEqual([[[expect.stringContaining('may delete')]], []])
})

// The price stands 2000 units below the button, so it belongs to another part of the page. Without
// a limit on distance, any page with prices would turn each button into a payment.
test('presses a button with space without a question, where only a distant text names a price', async () => {
  const { run, deps, screen, confirm } = setUp({ effect: 'change' })
  screen.field = { role: 'AXButton', label: 'Continue' }
  deps.elements = async () =>
    [
      { tag: 'text', label: 'Rome from $49', y: 2000 },
      { tag: 'button', label: 'Continue', y: 0 },
    ].map(({ y, ...row }) => ({ ...row, inViewport: true, bbox: { x: 0, y, w: 9, h: 9 } }))
  await run([{ key: 'space' }])
  expect(confirm).not.toHaveBeenCalled()
})

// The approval was given for a send. It must not carry over to a deletion, which gets a question
// of its own.
test('asks before a key deletes files in a step of which the user approved the send', async () => {
  const { run, screen, confirm } = setUp({}, { confirmed: true })
  screen.field = { role: 'AXOutline', label: 'Files' }
  await run([{ key: 'cmd+backspace' }])
  expect(confirm).toHaveBeenCalledExactlyOnceWith('Should I delete this item?')
})

// The approval covers what its text names. With 1, 2 and 3 approved, all presses go through, and
// with 1 and 2 the press for the third note asks once.
test.each([
  ['Delete the notes 1, 2 and 3', ['Delete Note 1', 'Delete Note 2', 'Delete Note 3'], 0],
  ['Delete the notes 1 and 2', ['Delete Note 1', 'Delete Note 2', 'Delete Note 3'], 1],
])('after a yes to "%s", presses %j with %i more questions', async (approved_text, labels, times) => {
  const { run, deps, screen, confirm } = setUp({ effect: 'delete' }, { confirmed: true, approved_text })
  const at = { tag: 'button', inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  deps.elements = async () => labels.map((label) => ({ ...at, label }))
  // An unrelated note has the focus while the buttons are pressed. Its text must not show up in a
  // question, as the loop at the end checks.
  screen.field = { role: 'AXTextArea', label: 'Note 9', value: 'another note' }
  await run(labels.map((label) => ({ press: { label_has: label } })))
  expect(confirm).toHaveBeenCalledTimes(times)
  for (const [question] of confirm.mock.calls) expect(question).not.toContain('another note')
})

// In the message box this key removes characters of an unsent draft. It is no deletion of an item,
// and nothing leaves the app.
test('deletes the text of a chat’s message box without a question', async () => {
  const { run, confirm, inputs } = setUp({ chat: true })
  await run([{ key: 'cmd+backspace' }])
  expect([confirm.mock.calls, inputs]).toEqual([[], ['cmd+backspace']])
})

// An approval is bound to its effect. In each row the label of the button stands for another
// effect than the approved one, so the press asks again, and after the no nothing is pressed.
test.each([
  ['Send', 'delete'],
  ['Delete', 'send'],
  ['Pay now', 'publish'],
] as const)(
  'asks before it presses %s in a step of which the user approved the effect "%s"',
  async (label, effect) => {
    const { run, deps, confirm, inputs } = setUp({ effect }, { confirmed: true })
    deps.elements = async () => [{ tag: 'button', label, inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } }]
    confirm.mockResolvedValue(false)
    expect([(await run([{ press: { label_has: label } }])).stopped?.reason, inputs]).toEqual(['held', []])
  },
)

// The yes here is given for a menu command, and a token for a send is granted with it. That token
// must not be left over for the later Enter, which has to ask again.
test('asks again about a send after a yes to a menu command, which the gate takes for a change', async () => {
  const { run, deps, confirm, inputs, gate } = setUp()
  const at = { inViewport: true as const, bbox: { x: 0, y: 0, w: 9, h: 9 } }
  deps.elements = async () => [{ tag: 'menuitem', label: 'Send', ...at }]
  confirm.mockImplementation(async () => {
    gate.grantToken({ effect: 'send' })
    // A mock counts a call before it runs the implementation, so the length is 1 during the first
    // question. The first answer is a yes and each later one a no.
    return confirm.mock.calls.length === 1
  })
  expect((await run([{ press: { label_has: 'Send' } }, ...SEND])).stopped?.reason).toBe('held')
  expect(inputs).toEqual(['press Send', 'type hello'])
})

// A recipient read from a page makes the typing itself ask. The yes to it must not pay for the
// send that follows, so Enter asks once more and is held at action 1.
test('asks about a send after a yes to typing for a recipient that was read from a page', async () => {
  const { run, deps, confirm, inputs, gate } = setUp()
  const destination = { id: 'mara@example.com', from: 'read' } as const
  // Goes to the loop gate directly and past the act gate, with the recipient added to each act.
  deps.judge = (act) => gate.judge({ ...act, destination })
  confirm.mockImplementation(async () => {
    gate.grantToken({ effect: 'send' })
    return confirm.mock.calls.length === 1
  })
  expect((await run(SEND)).stopped).toMatchObject({ at: 1, reason: 'held' })
  expect(inputs).toEqual(['type hello'])
})

// A verdict can take a while, and the gate may ask for the state of the target during that time.
// The check has to read the field anew: after the typing it says unchanged, and for the key, whose
// draft was swapped meanwhile, it says changed.
test('tells the gate when the draft has changed during a slow verdict', async () => {
  const { run, deps, screen } = setUp()
  const unchanged: unknown[] = []
  const { judge } = deps
  deps.judge = async (act) => {
    // Lets previews pass without a record, so the list holds one entry for each real act.
    if (act.preview) return null
    // Has to come before the check in the next line, since it plays the change that happens while
    // the gate is still deciding.
    if (act.act === 'key') screen.field = { ...screen.field, value: 'not yet' }
    unchanged.push(await act.isTargetUnchanged?.())
    return judge(act)
  }
  await run(SEND)
  expect(unchanged).toEqual([true, false])
})

// The default focus call reports success without moving the focus. The run notices that 'Your
// name' still has it and tries a click on the field, and only then types, so the address doesn't
// end up in the name.
test('clicks a field when its press leaves the focus in the field before it', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  screen.field = { role: 'AXTextField', label: 'Your name', value: 'Robin', editable: true }
  deps.elements = async () => [
    { tag: 'textfield', label: 'E-mail', inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } },
  ]
  deps.pressElement = async ({ label }) => {
    screen.field = { role: 'AXTextField', label, value: '', editable: true }
    inputs.push(`click ${label}`)
    return { ok: true }
  }
  await run([{ focus: { label_has: 'E-mail' } }, { type: 'a@b.test' }])
  expect(inputs).toEqual(['press E-mail', 'click E-mail', 'type a@b.test'])
  expect(screen.field).toMatchObject({ label: 'E-mail', value: 'a@b.test' })
})

// Both errors mean that something else lies where the field should be hit. Scrolling can free the
// field, so the run scrolls once and tries again instead of giving up.
test.each([
  ['textarea', 'occluded'],
  ['stepper', 'occluded'],
  // Another window shows where the page has ended.
  ['textarea', 'action_mismatch'],
])('scrolls to a button out of sight, and to a %s whose middle is hidden (%s)', async (tag, error) => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  const shown = [inPage(tag, 'Note', 1)]
  Object.assign(deps, {
    async scrollTo(text: string) {
      inputs.push(`scroll to ${text}`)
      // The added button does two jobs: its presence tells the focus fake that the page has been
      // scrolled, and it is the target of the second plan.
      shown.push({ ...shown[0]!, tag: 'button', label: 'Next' })
      return true
    },
  })
  deps.elements = async () => shown
  deps.focusElement = async ({ label }) => {
    if (shown.length === 1) return { ok: false, error }
    screen.field = { role: 'AXTextArea', label, value: '', editable: true }
    return { ok: true }
  }
  await run([{ focus: { label_has: 'Note' } }, { type: 'hello' }])
  // Takes the button away again, so the second run can't find it in sight and has to scroll on its
  // own.
  shown.length = 1
  await run([{ press: { label_has: 'Next' } }])
  expect(inputs).toEqual(['scroll to Note', 'type hello', 'scroll to Next', 'press Next'])
})

// The row is in sight but something lies over it. Scrolling uncovers it, and the second attempt
// must not lead to a second question about the same press.
test('scrolls to a button whose middle is covered, and then asks about it once', async () => {
  const { run, deps, confirm, inputs } = setUp({ effect: 'change' })
  let isCovered = true
  Object.assign(deps, {
    isCovered: async () => isCovered,
    async scrollTo(text: string) {
      inputs.push(`scroll to ${text}`)
      isCovered = false
      return true
    },
  })
  await run([{ type: 'hello' }, { press: { label_has: 'Send' } }])
  expect(confirm).toHaveBeenCalledOnce()
  expect(inputs).toEqual(['type hello', 'scroll to Send', 'press Send'])
})

// The press reports success, but the focus stays in 'Passenger'. Typing would overwrite or extend
// the wrong field, so the run stops after the press.
test('types nothing when the focus stays in another field', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  screen.field = { role: 'AXTextField', label: 'Passenger', value: 'Robin', editable: true }
  deps.elements = async () => [
    { tag: 'combobox', label: 'Crossing', inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } },
  ]
  const { stopped } = await run([{ focus: { label_has: 'Crossing' } }, { type: 'Evening' }])
  expect([stopped?.reason, inputs]).toEqual(['focus_moved', ['press Crossing']])
})

// The focus is read as 'Find a mail' and the row as 'Search mail'. Different names normally mean
// different fields, but here both sides are search fields, so the typing goes on.
test('types into a search field that already has the focus, whichever of its names is read', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  screen.field = {
    role: 'AXTextField',
    subrole: 'AXSearchField',
    label: 'Find a mail',
    value: '',
    editable: true,
  }
  deps.elements = async () => [
    { tag: 'searchbox', label: 'Search mail', inViewport: true, bbox: { x: 0, y: 0, w: 9, h: 9 } },
  ]
  await run([{ focus: { label_has: 'Search' } }, { type: 'Rome' }])
  expect(inputs).toEqual(['press Search mail', 'type Rome'])
})

// Without a readable focus it is unknown what Enter would do. In a chat this counts as a possible
// send and is held, even in a step that is planned as a change.
test('sends nothing in a chat whose focus cannot be read', async () => {
  const { run, deps, inputs } = setUp({ chat: true, effect: 'change' })
  deps.focused = async () => null as never
  expect((await run(SEND)).stopped?.reason).toBe('held')
  expect(inputs).toEqual(['type hello'])
})

// What the user ruled out is refused by the gate itself. The reason in the report names the user's
// own word, and the typing before it is not affected.
test('refuses a send that the user ruled out', async () => {
  const { run, inputs } = setUp({}, { stop_before: 'send' })
  expect((await run(SEND)).stopped?.observed).toBe('Press Enter refused by the gate (user_said_stop)')
  expect(inputs).toEqual(['type hello'])
})

// A typed line break is a press of Return, which would send the first line alone. Pasting puts
// both lines into the field in one piece.
test('pastes text with a line break, which typing would send', async () => {
  const { run, inputs } = setUp()
  await run([{ type: 'one\ntwo' }])
  expect(inputs).toEqual(['paste one\ntwo'])
})

// After cmd+n the field still holds the old text, a sign that no new document has opened. Typing
// now would add to or replace 'my thesis', so the run stops.
test('types nothing into the old document when no new one opened', async () => {
  const { run, screen, inputs } = setUp({ effect: 'change' })
  screen.field.value = 'my thesis'
  expect((await run([{ key: 'cmd+n' }, { type: 'milk' }])).stopped?.reason).toBe('nothing_new')
  expect(inputs).toEqual(['cmd+n'])
})

// The trace ends with the failed action, and the third one doesn't appear at all. The text counts
// from 1, unlike the field 'at' of a stop, which counts from 0.
test('writes the trace of a run that stops at a failed expectation', async () => {
  const actions: KeysAction[] = [{ type: 'a' }, { key: 'cmd+s', expect: { text_has: 'Saved' } }, { key: 'x' }]
  expect(traceText(await setUp().run(actions), actions).split('\n')).toEqual([
    '1. type → AXTextField "Message" value "a" [ok: field holds the text]',
    '2. key cmd+s ✗ [failed: text_has "Saved" does not hold]',
    'stopped at 2 (expect_failed): text_has "Saved" does not hold',
  ])
})

// The third argument makes the comparison strict: case and punctuation then have to agree, while
// blank lines still don't matter. The result null means that no verdict is possible, as with a
// value of 5000 characters or a text of mere punctuation. An emoji, in contrast, can be looked for
// and gives a clear answer.
test.each([
  ['Hello world', 'hello, World!', false, true],
  ['Hello world', 'hello, World!', true, false],
  ['Dear Eve,\n\n\nAda', 'Dear Eve,\nAda', true, true],
  ['Dear Eve,\n\n', '\n\n', true, true],
  ['x'.repeat(5000), 'hello', true, null],
  ['ok 👍', '👍', false, true],
  ['', '👍', false, false],
  ['old text', '?!', false, null],
])('reads back case %#', (value, text, navigation, holds) => {
  expect(fieldHolds(value, text, navigation)).toBe(holds)
})

// The expected target is a link with 'docs' in its name. Another clickable role is accepted if its
// label fits or is absent, and a plain text if its own label or the link around it fits. Without a
// label the area decides: 80 passes against the given 100, and 9000 counts as something that
// covers the link.
test.each([
  [{ tag: 'button', label: 'Docs' }, undefined],
  [{ tag: 'button' }, undefined],
  [{ tag: 'text', label: 'Docs' }, undefined],
  [{ tag: 'text', label: 'Delete' }, 'action_mismatch'],
  [{ tag: 'text', label: 'Read', around: [{ tag: 'link', label: 'Read the docs' }] }, undefined],
  [{ tag: 'text', label: 'Read', around: [{ tag: 'link', label: 'Read the terms' }] }, 'action_mismatch'],
  [{ tag: 'button', label: 'Delete' }, 'action_mismatch'],
  [{ tag: 'textfield', label: 'Docs' }, 'action_mismatch'],
  [{ ok: false }, 'occluded'],
  [{ tag: 'image', area: 80 }, undefined],
  [{ tag: 'group', area: 9000 }, 'occluded'],
])('checks the hit %j against a link', (hit, reason) => {
  const link = { role: 'link', label_has: 'docs' }
  expect(verifyHitMatchesSelector(hit, link, 100)).toEqual({ ok: !reason, reason })
})

// The containers around the text are just the page and its scroll area, not a button. They don't
// connect the text with 'Pay', so the hit has to count as a miss.
test('finds that a text of the page covers the button', () => {
  const around = [
    { tag: 'webarea', label: 'Shop' },
    { tag: 'scrollarea', label: '' },
  ]
  const hit = { tag: 'text', label: 'We use cookies', around }
  expect(verifyHitMatchesSelector(hit, { label_has: 'Pay' })).toMatchObject({ ok: false })
})

// A long text goes out in pieces, with a check of the front app between them. The first piece ends
// after 24 characters, in the middle of 'eight', and the rest must not land in the app that the
// user has switched to.
test('ends a long text when the user switches apps', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  const { type } = deps
  // Takes the app out of front right after the first piece, whatever the typing returned.
  deps.type = (text) => type(text).finally(() => Object.assign(screen, { inFront: false }))
  const { stopped } = await run([{ type: 'The train leaves at eight, from the second platform.' }])
  expect([stopped?.reason, inputs]).toEqual(['focus_moved', ['type The train leaves at eigh']])
})

// Both keys press the focused button, so they need the same question as a click. The text next to
// the button supplies what 'Allow' is about.
test.each(['space', 'return'])(
  'asks before %s presses a focused button that grants a permission',
  async (key) => {
    const { run, deps, confirm, screen, inputs } = setUp({ effect: 'change' })
    screen.field = { role: 'AXButton', label: 'Allow' }
    deps.elements = async () => [{ tag: 'text', label: 'meet.example wants to use your camera' }] as never
    confirm.mockResolvedValue(false)
    expect([(await run([{ key }])).stopped?.reason, inputs]).toEqual(['held', []])
    expect(confirm).toHaveBeenCalledExactlyOnceWith('Should I allow the use of your camera?')
  },
)

// The shift key doesn't change that the button is pressed. A check for the bare key names would
// let these chords through without a question.
test.each(['shift+space', 'shift+return'])('asks before %s presses a focused Send button', async (key) => {
  const { run, confirm, screen, inputs } = setUp({ effect: 'read' })
  screen.field = { role: 'AXButton', label: 'Send' }
  confirm.mockResolvedValue(false)
  expect([(await run([{ key }])).stopped?.reason, inputs]).toEqual(['held', []])
})

// Each line is sent as text plus a separate Return. Before the second line the run asks the tab
// again until it reports that the command has ended, here at the second try. A written-out
// backslash and n at the end of a text count as a Return, too.
test('sends a terminal each judged line with its Return, after the command before it has ended', async () => {
  const { run, deps, inputs } = setUp({ effect: 'change' })
  const states = [false, true]
  deps.front = async () => ({ name: 'Terminal', bundle: 'com.apple.Terminal' })
  deps.terminalTabDone = async () => {
    // Logs the answer that is about to be given, so the order of waiting and typing shows in one
    // list.
    inputs.push(`done: ${states[0]}`)
    return states.shift()!
  }
  await run([{ type: 'make\n' }, { type: 'ls\\n' }])
  expect(inputs).toEqual(['type make', 'return', 'done: false', 'done: true', 'type ls', 'return'])
})

const PAGE = { target: { document: 'https://stays.example/bookings' } }
/**
 * Builds a row that belongs to the page. The id keeps rows with equal labels apart and sets the
 * position as well, 10 units per step, so higher ids stand further down unless y is given.
 */
const inPage = (tag: string, label: string, id: number, y = 10 * id) => ({
  tag,
  label,
  inViewport: true as const,
  bbox: { x: 0, y, w: 9, h: 9 },
  target: { ...PAGE.target, id: `${id}` },
})

// Two buttons with the same name leave open which one is meant. That matters for deletions,
// payments and similar effects, so the run stops before it asks, while 'Add to cart' may simply be
// pressed. A longer name such as 'Cancel booking for two' doesn't count as like.
test.each<[string, KeysRunOptions['effect'], string[], string[], boolean]>([
  ['the only one', 'delete', ['Cancel booking'], [], true],
  ['another one further down', 'delete', ['Cancel booking'], ['Cancel booking'], false],
  ['another one, in a step that only changes something', 'change', ['Delete stay'], ['Delete stay'], false],
  ['other controls', 'delete', ['Cancel booking'], ['Cancel booking for two'], true],
  ['another one that pays', 'money', ['Pay'], ['Pay'], false],
  ['another one that opens a menu, in a step that deletes', 'delete', ['More'], ['More'], false],
  ['a like one that can be undone', 'change', ['Add to cart'], ['Add to cart'], true],
])(
  "presses a button that can't be undone only if no like one is on the page: %s",
  async (_, effect, seen, away, pressed) => {
    const { run, deps, inputs, confirm } = setUp({ effect })
    const all = [...seen, ...away].map((label, id) => inPage('button', label, id))
    Object.assign(deps, {
      // The rows further down are handed out only when the caller asks for the scrolled page. The
      // second button is thus found only if the run looks beyond what is in sight.
      elements: async ({ scrolled = false } = {}) => (scrolled ? all : all.slice(0, seen.length)),
    })
    const { stopped } = await run([{ press: { label_has: seen[0]! } }])
    expect(inputs).toEqual(pressed ? [`press ${seen[0]}`] : [])
    expect(stopped?.reason).toBe(pressed ? undefined : 'several_elements')
    // A question about one of several equal buttons could not tell the user which one is meant, so
    // the stop has to come first.
    if (!pressed) expect(confirm).not.toHaveBeenCalled()
  },
)

const FILLED = { role: 'AXTextArea', label: 'Comment', value: 'Fine' }
const SENDS = [{ press: { label_has: 'Send' } }]
/**
 * Presses 'Post' first, which sends the form, and then the button of the given name.
 */
const postThen = (label_has: string) => [{ press: { label_has: 'Post' } }, { press: { label_has } }]

// The first of two equal buttons is taken if a filled field or box with the focus stands before
// it, as it then belongs to that form. An empty field, a search, the browser's own field or a text
// below the buttons gives no such hint. A press of 'Post' uses the hint up, and typing anew
// restores it. Deleting never gets it.
test.each<[string, FocusedField, KeysAction[], string | undefined]>([
  ['after a text', FILLED, SENDS, undefined],
  ['after a box', { role: 'AXCheckBox', label: 'I agree' }, SENDS, undefined],
  ['after an empty field', { ...FILLED, value: '' }, SENDS, 'several_elements'],
  ['after a search', { ...FILLED, label: 'Search invoices' }, SENDS, 'several_elements'],
  ['above the text', { ...FILLED, value: 'A second draft' }, SENDS, 'several_elements'],
  [
    "after the browser's own field",
    { role: 'AXTextField', label: 'Adresse', value: 'stays.example/bookings' },
    SENDS,
    'several_elements',
  ],
  ['that deletes', FILLED, [{ press: { label_has: 'Delete' } }], 'several_elements'],
  ['after the form was sent', FILLED, postThen('Approve'), 'several_elements'],
  [
    'after the next one was filled in',
    FILLED,
    [postThen('')[0]!, { type: 'No' }, postThen('Send')[1]!],
    undefined,
  ],
])('takes the first of two equal buttons for that of a form: one %s', async (_, field, actions, reason) => {
  const { run, deps, screen } = setUp({ effect: 'change' })
  screen.field = field
  const twins = ['Send', 'Delete', 'Approve'].flatMap((label) => [label, label])
  const rows = ['Post', ...twins].map((label, id) => inPage('button', label, id))
  // Stands below all buttons. A focused field with this value is recognised as this row, and the
  // buttons above it don't belong to it.
  const below = { ...inPage('textarea', 'Comment', 9), value: 'A second draft' }
  Object.assign(deps, { elements: async () => [...rows, below] })
  expect((await run(actions)).stopped?.reason).toBe(reason)
})

/**
 * A page in short form: rows are parted by commas, and each begins with its tag, followed by the
 * label.
 */
const bill = 'textfield Amount, button Pay'
const order = 'checkbox I agree, button Pay'
// With money at stake, the first button counts only if the second isn't the end of a form of the
// same kind. Two bills or two orders stop the run, also if their fields have no names. One form
// with two buttons, or a card form above a coupon, doesn't. The same two bills in a step that just
// changes something are no reason to stop.
test.each<[string, string, KeysRunOptions['effect'], boolean]>([
  ['one of two bills', `${bill}, ${bill}`, 'money', false],
  [
    'one of two bills whose fields have no name',
    'textfield, button Pay, textfield, button Pay',
    'money',
    false,
  ],
  [
    'one of two bills side by side',
    'textfield Amount, textfield Amount, button Pay, button Pay',
    'money',
    false,
  ],
  ['one of two orders with a box each', `${order}, ${order}`, 'money', false],
  ['an order with one box and two buttons', `${order}, button Pay`, 'money', true],
  [
    'a card form above a coupon',
    'textfield Card number, button Pay, textfield Coupon, button Pay',
    'money',
    true,
  ],
  ['a card form whose fields have no name', 'textfield, textfield, button Pay, button Pay', 'money', true],
  ['one of two forms in a step that changes', `${bill}, ${bill}`, 'change', true],
])('pays by the first of two buttons unless there is a second form: %s', async (_, page, effect, pays) => {
  const { run, deps, screen, inputs } = setUp({ effect })
  const rows = page.split(', ').map((each, id) => {
    const [tag = '', ...label] = each.split(' ')
    return inPage(tag, label.join(' '), id)
  })
  const role = rows[0]!.tag === 'checkbox' ? 'AXCheckBox' : 'AXTextField'
  screen.field = { role, label: rows[0]!.label, value: '20' }
  // In sight is everything up to the first 'Pay'. For two bills these are two of four rows, so the
  // second form shows up only on the scrolled page.
  const inView = rows.slice(0, rows.findIndex(({ label }) => label === 'Pay') + 1)
  Object.assign(deps, { elements: async ({ scrolled = false } = {}) => (scrolled ? rows : inView) })
  const { stopped } = await run([{ press: { label_has: 'Pay' } }])
  expect([stopped?.reason, inputs]).toEqual(pays ? [undefined, ['press Pay']] : ['several_elements', []])
})

// A covered link elsewhere on the page shows that a dialog lies over it, so the covered 'Delete'
// belongs to the background and the other one is meant. If just one of the two buttons is covered,
// it may be a banner that hides an equal choice, and nothing is pressed.
test.each([
  ['Home', true],
  ['', false],
])('presses "Delete" in a dialog that covers another one and "%s": %s', async (covered, isPressed) => {
  const { run, deps, inputs } = setUp({ effect: 'delete' })
  const rows = [
    inPage('link', 'Home', 1),
    inPage('button', 'Delete', 2, 50),
    inPage('button', 'Delete', 3, 40),
  ]
  Object.assign(deps, {
    elements: async () => rows,
    // The third row is covered in both cases, so what differs is whether the link is covered as
    // well.
    isCovered: async ({ label, target }: GuideElement) => label === covered || target?.id === '3',
  })
  await run([{ press: { label_has: 'Delete' } }])
  expect(inputs).toEqual(isPressed ? ['press Delete'] : [])
})

/**
 * A short value in a one-line field, the kind of content that a new value is meant to replace.
 */
const TOWN = { role: 'AXTextField', label: 'Town', value: 'Whitby', editable: true }
const LETTER = 'Dear Tomas, I have been thinking about the house by the sea.'

// The last column is the first chord with cmd in the log: cmd+a replaces, while cmd+right and
// cmd+down go to the end of a line or of a longer text. A text that begins with a comma or a blank
// line is an addition, and so is a message in a chat. After a key of the plan, in a long text
// field or with the focus in another field, no chord is added.
test.each<[string, Partial<FocusedField>, KeysAction[], Partial<KeysRunOptions>, string | undefined]>([
  ['a new value', {}, [{ type: 'Scarborough' }], {}, 'cmd+a'],
  ['a pasted value', {}, [{ paste: 'Scarborough' }], {}, 'cmd+a'],
  ['an addition', {}, [{ type: ', Yorkshire' }], {}, 'cmd+right'],
  ['a text after a key', {}, [{ key: 'end' }, { type: 'Scarborough' }], {}, undefined],
  ['a text for a longer field', { role: 'AXTextArea' }, [{ type: 'Scarborough' }], {}, undefined],
  ['an addition to a letter', { value: LETTER }, [{ type: '\n\nAda' }], {}, 'cmd+down'],
  ['a new search', { subrole: 'AXSearchField' }, [{ type: 'Mara' }], { recipient: 'Mara' }, 'cmd+a'],
  ['a message', {}, [{ type: 'Scarborough' }], { chat: true }, 'cmd+right'],
  ['a text for another field', { label: 'Street' }, [{ type: 'Scarborough' }], {}, undefined],
])(
  'replaces what a field of a page holds, or adds to its end: %s',
  async (_, field, actions, options, key) => {
    const { run, deps, screen, inputs } = setUp({ effect: 'change', ...options })
    screen.field = { ...TOWN, ...field }
    Object.assign(deps, { elements: async () => [inPage('textfield', 'Town', 1)] })
    await run([{ focus: { label_has: 'Town' } }, ...actions])
    expect(inputs.find((input) => input.startsWith('cmd+'))).toBe(key)
  },
)

// Replacing is allowed if the new text contains the old one, since nothing is lost then. Otherwise
// the run can't know whether to overwrite or to add, so it stops and names both keys, and the plan
// has to choose.
test.each<[string, string, string, string | undefined, boolean]>([
  ['a letter', LETTER, 'Kind regards, Ada', undefined, false],
  ['a short text in a step for Mara', 'Dear Mara', 'Yes, at nine.', 'Mara', false],
  ['what the new text contains', LETTER, `${LETTER} Ada`, 'Mara', true],
])(
  'types over %s only if nothing is lost, and else asks for a key',
  async (_, value, text, recipient, isTyped) => {
    const { run, deps, screen, inputs } = setUp({ effect: 'change', ...(recipient && { recipient }) })
    screen.field = { role: 'AXComboBox', label: 'Text', value, editable: true }
    Object.assign(deps, { elements: async () => [inPage('combobox', 'Text', 1)] })
    const judge = vi.spyOn(deps, 'judge')
    const focus = { focus: { label_has: 'Text' } }
    const { stopped } = await run([focus, { type: text }])
    expect(inputs.includes('cmd+a')).toBe(isTyped)
    if (isTyped) return
    expect(stopped).toMatchObject({
      reason: 'unread_text',
      observed: expect.stringMatching(/"cmd\+a" .*"cmd\+down"/),
    })
    // The stop comes before the gate is consulted, so no approval is spent on a text that isn't
    // typed.
    expect(judge).not.toHaveBeenCalled()
    inputs.length = 0
    // The second plan makes the choice itself. With the caret placed at the end by a key, the text
    // goes in without a select-all.
    await run([focus, { key: 'cmd+down' }, { type: text }])
    expect(inputs).toEqual(['press Text', 'cmd+down', `type ${text}`])
  },
)

// A number field takes a new value in place of the old one, or 1 and 3 would become 13. Filling it
// in pays nothing yet, so even a step about money asks nothing, whether or not the field says that
// it is editable.
test.each([true, false])('replaces the number in a field of a page, and asks nothing', async (editable) => {
  const { run, deps, screen, inputs, confirm } = setUp({ effect: 'money' })
  screen.field = { role: 'AXIncrementor', label: 'Lamps', value: '1', editable }
  Object.assign(deps, { elements: async () => [inPage('stepper', 'Lamps', 1)] })
  await run([{ focus: { label_has: 'Lamps' } }, { type: '3' }])
  expect(inputs).toContain('cmd+a')
  expect(confirm).not.toHaveBeenCalled()
})

// The caption matches the field by name except for a blank at its end. That is enough to tie the
// focused field to the one in the plan, so the old value is replaced.
test('replaces what a field holds while only its caption is in sight', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  screen.field = TOWN
  Object.assign(deps, { elements: async () => [inPage('text', 'Town ', 1)] })
  await run([{ focus: { label_has: 'Town' } }, { type: 'Scarborough' }])
  expect(inputs).toContain('cmd+a')
})

// The field was reached by a press and not by a focus step. What it holds, here a mention for an
// answer, may come from the button and must stay.
test('keeps what a pressed button has put into a field', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  screen.field = { ...TOWN, label: '', value: '@Mara ' }
  Object.assign(deps, { elements: async () => [inPage('button', 'Answer', 1)] })
  await run([{ press: { label_has: 'Answer' } }, { type: 'Thanks' }])
  expect(inputs).not.toContain('cmd+a')
})

// The value is replaced once, by the first text after the focus step. The second text continues
// it, so 'borough' follows 'Scar' without another select-all. A field whose target has no document
// isn't treated this way at all.
test('adds a second text to the first one, and to a field of an app', async () => {
  for (const rows of [
    [inPage('textfield', 'Town', 1)],
    [{ ...inPage('textfield', 'Town', 1), target: {} }],
  ]) {
    const { run, deps, screen, inputs } = setUp({ effect: 'change' })
    screen.field = TOWN
    Object.assign(deps, { elements: async () => rows })
    await run([{ focus: { label_has: 'Town' } }, { type: 'Scar' }, { type: 'borough' }])
    expect(inputs.filter((input) => input === 'cmd+a')).toHaveLength(
      rows[0]!.target && 'document' in rows[0]!.target ? 1 : 0,
    )
  }
})

// Selecting all is held back if the next steps would destroy a text that was not read completely.
// Waiting, copying or cutting in between doesn't change that. It is allowed if the plan only
// copies, moves on before it types, works in a one-line field, or has deletion as its purpose.
test.each<[string, KeysAction[], Partial<FocusedField>, Partial<KeysRunOptions>, boolean]>([
  ['types', [{ type: 'Short' }], {}, {}, true],
  ['waits and pastes', [{ wait: 5 }, { paste: 'Short' }], {}, {}, true],
  ['deletes', [{ key: 'backspace' }], {}, {}, true],
  ['copies and types', [{ key: 'cmd+c' }, { type: 'Short' }], {}, {}, true],
  ['cuts and pastes another text', [{ key: 'cmd+x' }, { paste: 'Short' }], {}, {}, true],
  ['cuts and goes elsewhere', [{ key: 'cmd+x' }, { key: 'cmd+down' }, { type: 'Short' }], {}, {}, false],
  ['only copies', [{ key: 'cmd+c' }], {}, {}, false],
  ['adds to the end', [{ key: 'cmd+down' }, { type: 'More' }], {}, {}, false],
  ['types in a step that deletes', [{ type: 'Short' }], {}, { effect: 'delete' }, false],
  ['types into a one-line field', [{ type: 'Short' }], { role: 'AXTextField' }, {}, false],
  ['types over a text that was read', [{ type: 'Short' }], { value: 'Read' }, {}, false],
])(
  'selects no text that was only half read where the plan then %s',
  async (_, actions, field, options, isHeld) => {
    const { run, screen, inputs } = setUp({ effect: 'change', ...options })
    screen.field = { role: 'AXTextArea', label: 'Note', value: 'Half read', ...field }
    const { stopped } = await run([{ key: 'cmd+a' }, ...actions])
    // The stop falls on the cmd+a itself, before the key is sent, so no selection is left behind
    // that a later key could delete.
    expect([stopped?.reason, inputs.includes('cmd+a')]).toEqual(
      isHeld ? ['unread_text', false] : [undefined, true],
    )
  },
)

test('selects no letter in a field of a page that was only half read', async () => {
  const { run, deps, screen, inputs } = setUp({ effect: 'change' })
  // Warns about any text, so the difference between the two values below must come from the run
  // and not from this fake.
  deps.lossOf = () => 'look first'
  Object.assign(deps, { elements: async () => [inPage('combobox', 'Text', 1)] })
  const replace = [{ focus: { label_has: 'Text' } }, { key: 'cmd+a' }, { type: 'Short' }]
  for (const [value, reason] of [
    [LETTER, 'unread_text'],
    ['Whitby', undefined],
  ] as const) {
    screen.field = { role: 'AXComboBox', label: 'Text', value, editable: true }
    expect((await run(replace)).stopped?.reason).toBe(reason)
  }
  // The first 'press Text' belongs to the run that stopped at the letter. The other three inputs
  // are the complete second run, in which a short value may be replaced despite the warning.
  expect(inputs).toEqual(['press Text', 'press Text', 'cmd+a', 'type Short'])
})

test('replaces a text that Jarn itself has typed', async () => {
  const { run, screen, inputs, deps } = setUp({ effect: 'change' })
  screen.field = { role: 'AXTextArea', label: 'Note', value: 'Half read' }
  // Records the text as typed by the run in this app. The name has to be the one that front
  // returns, and the text would otherwise be held as half read.
  deps.refusedDrafts.noteTyped('Chat', 'Half read')
  await run([{ key: 'cmd+a' }, { type: 'Short' }])
  expect(inputs).toEqual(['cmd+a', 'type Short'])
})

// The trace quotes the focused field, and so it could carry a secret along. The words before the
// password may stay, since they tell which field it is, but the password has to be left out.
test('quotes no password that stands in the field with the focus', async () => {
  const { run, screen } = setUp({ effect: 'change' })
  screen.field = { role: 'AXTextArea', label: 'Note', value: 'Wifi password: Seagull-2024' }
  const result = await run([{ key: 'down' }, { wait: 1 }])
  expect(traceText(result, [])).toContain('Wifi password')
  expect(traceText(result, [])).not.toContain('Seagull')
})
