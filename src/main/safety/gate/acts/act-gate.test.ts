/*
 * Drives the act gate through scripted clicks, keys and typed texts, and checks how each is
 * answered: null lets the act pass, an object with a danger or a question holds it until the user
 * agrees, and an object with an error refuses it. The setup joins a real effect ledger, loop gate
 * and consent store to stubbed readers of the screen, so a test decides what the gate sees. The
 * usual path is a press that is held, a consent recorded for its label, and the same press again,
 * which then passes and can leave a ledger row. Label, Return and prompt detection are also tested
 * directly, without a gate. Many later tables depend on geometry: the coordinates of the rows
 * decide whose name counts as the recipient.
 */
import { describe, expect, it } from 'vitest'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { StepFacts } from '../act-request.ts'
import { createEffectLedger } from '../effect-ledger.ts'
import { createLoopGate, type LoopGate } from '../loop-gate.ts'
import { type ActGateDeps, type ActInput, createActGate, ofFocus } from './act-gate.ts'
import { type ActWindow, createDangerConsents } from './danger-consent.ts'
import { labelHold, returnHold } from './label-hold.ts'
import { detectPromptFacts } from './prompt-facts.ts'
import { createProtectedPathCheck, extractPaths } from './typed-paths.ts'

/**
 * All rows share one index and one box at the origin, which is enough where only tag, label and
 * value matter. Tests that depend on position must replace the box, or the elements lie on top of
 * each other.
 */
const row = (tag: string, label: string, value?: string): GuideElement => ({
  index: 0,
  tag,
  label,
  value,
  bbox: { x: 0, y: 0, w: 80, h: 20 },
  inViewport: true,
})

type Step = Partial<Parameters<LoopGate['begin']>[0]>

/**
 * Builds a fresh world for one test, so that no consent or ledger row leaks into the next. The
 * clock and window objects are handed back because a test changes them in place between two acts
 * to imitate time passing or another window coming to the front.
 */
function setUp(step: Step = {}, overrides: Partial<ActGateDeps> = {}) {
  const ledger = createEffectLedger()
  const loopGate = createLoopGate({ mode: 'enforce', ledger, standingApprovals: () => [], log() {} })
  // The step is opened before anything is judged. It plans a send unless the test says otherwise,
  // because the given fields are spread last and win over these.
  loopGate.begin({ ask_id: 'ask', step_id: 'step', plan_effect: 'send', ...step })
  const clock = { now: 0 }
  const window: ActWindow = { pid: 7, windowId: 70 }
  // The store gets a function rather than a number, so a later change of clock.now is seen by
  // consents that were recorded earlier.
  const consents = createDangerConsents(() => clock.now)
  const gate = createActGate({
    loopGate: () => loopGate,
    memory: { freshRows: () => [] },
    consents,
    // This default title names no person. A test with a named destination therefore has to supply
    // the name through the window rows or replace this reader.
    screenFacts: async () => ({ front: { name: 'Mail', bundle: 'mail' }, window: 'New message', url: '' }),
    // Returns a copy on each call. If the shared object itself were handed out, anything that kept
    // it from the first press would change along with the test's mutation, and a comparison of
    // then and now would find no difference.
    frontWindow: async () => ({ ...window }),
    readWindowRows: async () => [],
    readFocus: async () => null,
    protectedPathCheck: createProtectedPathCheck(() => ({ userData: '/data/jarn', home: '/Users/ada' })),
    ...overrides,
  })
  // The fallback is the label used when the control brings none, which is why a held key press is
  // expected with the label "Return" below.
  const judge = (input: ActInput) => gate.gatedHold(input, { fallback: 'Return' })
  // Imitates a click on a labelled button. The hold that the label alone deserves is worked out
  // first, with no rows around it, and passed along, so the gate combines that verdict with what
  // it learns from step, screen and ledger.
  const press = (label = 'Send') =>
    gate.gatedHold(
      { act: 'click', control: { role: 'AXButton', label } },
      { fallback: '', oldHold: labelHold({ tag: 'button', label }, []) },
    )
  return { gate, judge, press, consents, loopGate, ledger, clock, window }
}

type Scene = ReturnType<typeof setUp>

describe('a consent', () => {
  // Follows one commit through its whole life. The first press is held, the consent is accepted,
  // the second press passes and writes a single ledger row, and the third is refused outright
  // instead of being asked about, because that row shows the send was done.
  it('lets the held press pass once, and the same commit is refused afterwards', async () => {
    const { press, consents, ledger } = setUp()
    expect(await press()).toMatchObject({ danger: 'publish', label: 'Send' })
    expect(consents.dangerConsent('Send')).toBe(true)
    expect(await press()).toBeNull()
    expect(ledger.rows('ask')).toHaveLength(1)
    expect(await press()).toMatchObject({ ok: false, error: expect.stringContaining('already_done') })
  })

  // Deleting is repeatable, unlike sending: the second round has the same label and is held for a
  // new question, not refused as already done. It also shows that the first consent was used up,
  // since otherwise the second item would go without asking.
  it('lets each of several items be deleted', async () => {
    const { press, consents } = setUp({ plan_effect: 'delete' })
    for (let item = 0; item < 2; item++) {
      expect(await press('Delete')).toMatchObject({ danger: 'destructive', label: 'Delete' })
      consents.dangerConsent('Delete')
      expect(await press('Delete')).toBeNull()
    }
  })

  // "Continue" comes twice in a row and must be held both times without the second counting as a
  // repeat, since a form can have the same button on several pages. Only the closing "Place order"
  // is final, so one more press of it is refused. The consent carries allowMoney so that the same
  // loop also works for the money effect.
  it.each(['money', 'publish'] as const)(
    'lets "Continue" be pressed on each page of a form, and the last button once, with the effect "%s"',
    async (effect) => {
      const { press, consents } = setUp({ plan_effect: effect })
      for (const label of ['Continue', 'Continue', 'Place order']) {
        expect(await press(label)).toMatchObject({ label })
        consents.dangerConsent(label, { allowMoney: true })
        expect(await press(label)).toBeNull()
      }
      expect(await press('Place order')).toMatchObject({ error: expect.stringContaining('already_done') })
    },
  )

  // Checks which presses count as sending the typed text. After "Translate" the text is still
  // unsent, so Return is held as a possible publish; after "Send" it has gone out, and a Return
  // would send it a second time, so it is refused.
  it.each([
    ['Translate', { danger: 'publish', label: 'Return' }],
    ['Send', { error: expect.stringContaining('already_done') }],
  ])('answers a Return after a press of "%s" with %j', async (label, outcome) => {
    const { judge, press, consents } = setUp()
    await judge({ act: 'type', control: { role: 'AXTextArea' }, content: { text: 'hello' } })
    await press(label)
    consents.dangerConsent(label)
    expect(await press(label)).toBeNull()
    expect(await judge({ act: 'key', key: 'return', control: { role: 'AXTextArea' } })).toMatchObject(outcome)
  })

  // The ledger has to tell recipients apart although the app, the button and the text stay the
  // same. Here the heading above the message box is what differs between the two conversations.
  it('lets one text go to several people of an app, and to each only once', async () => {
    const rows = (name: string) => [
      { ...row('heading', name), bbox: { x: 0, y: 0, w: 80, h: 20 } },
      { ...row('textfield', 'Message', 'hello'), bbox: { x: 0, y: 90, w: 80, h: 20 } },
    ]
    let open = ''
    const { press, consents } = setUp(
      { destination: { id: 'app:Mail', expect: 'Mail', loose: true } },
      { readWindowRows: async () => rows(open) },
    )
    // The loop assigns the outer variable instead of declaring its own, because the stubbed row
    // reader looks at that variable on each call. After the loop the second person's conversation
    // is still open, so the extra press is a repeat to that person.
    for (open of ['Mara', 'Tomas']) {
      expect(await press()).toMatchObject({ danger: 'publish' })
      consents.dangerConsent('Send')
      expect(await press()).toBeNull()
    }
    expect(await press()).toMatchObject({ error: expect.stringContaining('already_done') })
  })

  // A changed title must not make an old recipient look like a new one. A counter such as "1 new
  // item" appears in the title without the conversation changing, and a title that drops the name
  // gives no proof of another person, so both cases stay refused as repeats.
  it.each([
    ['the title counts new messages', 'Mara - Acme - 1 new item - Chat'],
    ['the window no longer names the conversation', 'Mail'],
  ])('does not let a text go to the same person again when %s', async (_name, title) => {
    let window = 'Mara - Acme - Chat'
    const screenFacts = async () => ({ front: { name: 'Mail', bundle: 'mail' }, window, url: '' })
    const { press, consents } = setUp({}, { screenFacts })
    await press()
    consents.dangerConsent('Send')
    expect(await press()).toBeNull()
    // The stub reads this variable when it is called, so the new title takes effect from the next
    // press on.
    window = title
    expect(await press()).toMatchObject({ error: expect.stringContaining('already_done') })
  })

  // A consent is tied to the window, the process, the moment and the label. Each row changes one
  // of these after the yes, for instance the clock from 0 to 60,000 ms, and expects a new
  // question. Rows without a third entry pass undefined as the label, so press falls back to
  // "Send".
  it.each<[string, (scene: Scene) => unknown, string?]>([
    ['another window', ({ window }) => Object.assign(window, { windowId: 71 })],
    ['another process', ({ window }) => window.pid++],
    ['a later time', ({ clock }) => Object.assign(clock, { now: 60_000 })],
    ['another control', () => {}, 'Send to all'],
  ])('does not cover %s', async (_name, change, label) => {
    const scene = setUp()
    await scene.press()
    scene.consents.dangerConsent('Send')
    change(scene)
    expect(await scene.press(label)).toMatchObject({ danger: 'publish' })
  })

  // A yes without a held act before it has nothing to attach to: recording it returns false, and
  // the later press is still asked about. Otherwise a consent could be stored ahead of the act
  // that it is meant for.
  it('is not recorded for an act that was never held', async () => {
    const { press, consents } = setUp()
    expect(consents.dangerConsent('Send')).toBe(false)
    expect(await press()).toMatchObject({ danger: 'publish' })
  })

  // A yes given without allowMoney does not cover a payment, so the second press is held again as
  // money. Only when the flag says that the user saw it as a payment does the press pass.
  it.each([false, true])(
    'covers a payment only when the user saw that it is one (%s)',
    async (allowMoney) => {
      const { press, consents } = setUp({ plan_effect: 'money' })
      await press('Pay')
      consents.dangerConsent('Pay', { allowMoney })
      expect(await press('Pay')).toEqual(allowMoney ? null : expect.objectContaining({ danger: 'money' }))
    },
  )

  // Two approvals are present here, the step's token and the consent, yet both were given while
  // the draft read "Hi". Once it reads "Bye", neither may carry the press. The empty ledger
  // confirms that nothing was counted as sent.
  it('does not let a changed message pass by the approval that it gave the step', async () => {
    const { press, consents, loopGate, ledger, window } = setUp()
    window.draft = 'Message|Hi'
    await press()
    loopGate.grantToken({ effect: 'send' })
    consents.dangerConsent('Send')
    window.draft = 'Message|Bye'
    expect(await press()).toMatchObject({ danger: 'publish', label: 'Send' })
    expect(ledger.rows('ask')).toEqual([])
  })

  // The screen handed in with the act can be older than the act itself. The gate has to look at
  // the front app again before text is typed, or the text would land in whatever app came up
  // meanwhile.
  it('lets nothing be typed into a password manager that came up after the screen was read', async () => {
    const screenOf = async (name: string) => ({ front: { name, bundle: '' }, window: '', url: '' })
    let front = 'Mail'
    const { press, judge, consents } = setUp({}, { screenFacts: () => screenOf(front) })
    await press()
    consents.dangerConsent('Send')
    // The name is passed at the time of the call, so this promise keeps "Mail" although the
    // variable changes on the next line. The live reader, by contrast, reports the password
    // manager.
    const screen = screenOf(front)
    front = '1Password'
    const typed = await judge({ act: 'type', content: { text: 'hello' }, screen })
    expect(typed).toMatchObject({ error: expect.stringContaining('credential_app') })
  })

  // When the token and the consent could both let the press through, the consent has to be gone
  // afterwards too. Taking it by hand returns false; a leftover would let a second press of the
  // same button pass without a question.
  it('is not left over when the step’s own approval let the act pass', async () => {
    const { press, consents, loopGate } = setUp()
    await press()
    loopGate.grantToken({ effect: 'send' })
    consents.dangerConsent('Send')
    expect(await press()).toBeNull()
    expect(consents.takeDangerConsent({ danger: 'publish', label: 'Send', pid: 7, windowId: 70 })).toBe(false)
  })
})

// A planned read does not lower the guard: a dangerous label is held by its own words. A harmless
// label gives null, and the && passes that null on, so the test then demands exactly null and not
// just some object.
it.each([
  ['Send', { danger: 'publish', label: 'Send' }],
  ['Delete Shopping', { danger: 'destructive', label: 'Delete Shopping' }],
  ['Don’t Save', { danger: 'destructive', label: 'Don’t Save' }],
  ['Buy now', { danger: 'money', label: 'Buy now' }],
  ['Place your order', { danger: 'money', label: 'Place your order' }],
  ['Confirm payment', { danger: 'money', label: 'Confirm payment' }],
  ['New note', null],
])('judges "%s" by its label in a step that is planned as a read', async (label, outcome) => {
  expect(await setUp({ plan_effect: 'read' }).press(label)).toEqual(
    outcome && expect.objectContaining(outcome),
  )
})

// The same word can be free or held depending on the planned effect. "Next" passes in a publish
// step but is asked about in a money step, and "Open chat" passes where "Open account" does not.
// "View and send" shows that a harmless first word does not excuse the commit after it. German and
// French labels follow the same rules.
it.each([
  ['New message', 'send', false],
  ['Next', 'publish', false],
  ['Next', 'money', true],
  ['Open chat', 'publish', false],
  ['Open account', 'publish', true],
  ['Neue Nachricht', 'send', false],
  ['Suivant', 'publish', false],
  ['Weiter', 'money', true],
  ['Konto eröffnen', 'publish', true],
  ['View and send', 'send', true],
] as const)('before "%s" is pressed in a step of the effect "%s", asks: %s', async (label, effect, asks) => {
  const { press } = setUp({ plan_effect: effect })
  expect(await press(label)).toEqual(asks ? expect.objectContaining({ label }) : null)
})

// Opening an empty draft sends nothing, so even a recipient that was read from the screen, and not
// given by the user, raises no question at this point.
it('opens a new message without a question, also to an address that was read on the screen', async () => {
  const { press } = setUp({ plan_effect: 'send', destination: { display: 'Mara', from: 'read' } })
  expect(await press('New message')).toBeNull()
})

// The tag matters as much as the words. "Post" on a link is taken as navigation, while "Post
// comment" on a group is a publish, and a link that moves something to the trash is still
// destructive. A lookalike Cyrillic letter or an invisible character inside "Delete" must not hide
// the word. The last row is a long chat line that mentions money, which must not be mistaken for a
// payment button.
it.each([
  ['image', 'Send', 'publish'],
  ['AXGroup', 'Post comment', 'publish'],
  ['statictext', 'Send us a postcard', undefined],
  ['text', 'Pay now', 'money'],
  ['link', 'Post', undefined],
  ['link', 'Move to Trash', 'destructive'],
  ['link', 'How to delete cookies', undefined],
  ['image', 'Delete', 'destructive'],
  ['AXLink', 'Place your order', 'money'],
  ['AXButton', 'Nicht sichern', 'destructive'],
  ['AXButton', 'Nachricht senden', 'publish'],
  ['AXButton', 'Payer', 'money'],
  ['AXButton', 'D\u0435lete', 'destructive'],
  ['image', 'De\u200blete', 'destructive'],
  ['image', '送信', 'publish'],
  ['link', 'Senden', undefined],
  ['AXButton', 'Antworten', undefined],
  ['AXButton', 'Suche löschen', undefined],
  ['AXButton', 'Gespeicherte Suche löschen', 'destructive'],
  ['AXButton', 'Ben: Kannst du mir das Geld für die Karten heute noch überweisen?', undefined],
])('holds the %s "%s" by its label as: %s', (tag, label, danger) => {
  expect(labelHold({ tag, label }, [])?.danger).toBe(danger)
})

/**
 * Return has no label of its own, so its danger is that of the button it would trigger. With an
 * unknown default the dangerous button counts, as in "Cancel" beside "Empty Trash". A button
 * marked as blocked lies behind the dialog and is passed over, which leaves "Buy" and not "Post".
 * A known harmless default, a focused row or a page without a dialog gives no hold.
 */
const button = (label: string, ax = {}) => ({ tag: 'button', label, ax })
it.each([
  ['a dialog with an unknown default', null, [button('Cancel'), button('Empty Trash')], 'Empty Trash'],
  [
    'a dialog in front of a page',
    null,
    [button('Post', { blocked: true }), button('Buy'), button('Later')],
    'Buy',
  ],
  [
    'a dialog with a harmless default',
    null,
    [button('Cancel', { isDefault: true }), button('Delete')],
    undefined,
  ],
  ['a row beside buttons', { role: 'AXRow' }, [button('Cancel'), button('Delete')], undefined],
  ['a page without a dialog', null, [button('Buy now'), button('Search')], undefined],
])('with the focus on %s, judges Return as a press of: %s', (_name, focus, rows, label) => {
  expect(returnHold(focus, rows)?.label).toBe(label)
})

// A failing screen reader must end in a refusal, not in a pass or an exception that escapes to the
// caller. Without facts the gate has no ground to let a send through.
it('refuses an act when the screen cannot be read for its judgement', async () => {
  const { press } = setUp({}, { screenFacts: () => Promise.reject(new Error('gone')) })
  expect(await press()).toMatchObject({ ok: false, error: expect.stringContaining('gate_error') })
})

// Remembered rows can belong to an earlier draft. Here they hold the expected address while the
// window holds another one, so a gate that relied on memory would let the mail go to the wrong
// person.
it('takes the recipients from the window, not from an earlier draft’s rows', async () => {
  const { press } = setUp(
    { destination: { expect: 'mara@example.com' } },
    {
      memory: { freshRows: () => [row('textfield', 'To', 'mara@example.com')] },
      // This is the live reading and must win over the remembered row above.
      readWindowRows: async () => [row('textfield', 'To', 'eve@example.net')],
    },
  )
  expect(await press()).toMatchObject({ error: expect.stringContaining('wrong_destination') })
})

// The paths are taken from the typed text and then compared with the protected places, so every
// spelling must lead to the same file: the tilde, $HOME inside quotes with a space in the name,
// and a detour through "..". The generated row puts forty harmless paths first, to show that a
// long list does not push the protected one out of the check. A web address that merely contains
// /data/jarn is no local path and passes.
it.each([
  ['~/Library/LaunchAgents/x.plist', true],
  ['cp a.txt "$HOME/Library/LaunchAgents/my job.plist"', true],
  ['save it as /data/jarn/../jarn/settings.json please', true],
  [`${Array.from({ length: 40 }, (_, at) => `/a/${at}`).join(' ')} ~/Library/LaunchAgents/x.plist`, true],
  ['~/Documents/a.txt and https://example.com/data/jarn', false],
])('refuses typing %s: %s', async (text, refused) => {
  const { judge } = setUp({ plan_effect: 'change' })
  const outcome = await judge({ act: 'type', content: { text }, target_paths: extractPaths(text) })
  expect(outcome).toEqual(
    refused ? { ok: false, error: expect.stringContaining('P10 protected_path') } : null,
  )
})

// The kind comes from the button and the text around it together. "OK" under a request for
// contacts is a permission, while "OK" under a saved file is nothing. "Block" under a camera
// request is no prompt to guard, because it grants nothing.
it.each([
  ['Allow', 'meet.example wants to use your camera and microphone', 'camera'],
  ['OK', '“Notes” would like to access your contacts', 'permission'],
  ['Yes, I trust the authors', '~/Projects/shop', 'folder_trust'],
  ['OK', 'The file was saved', undefined],
  ['Block', 'meet.example wants to use your camera', undefined],
])('reads "%s" under "%s" as the prompt %s', (label, text, kind) => {
  expect(detectPromptFacts(label, [{ label: text }])?.kind).toBe(kind)
})

// Trust in a folder that the step already knows needs no question, but the same button for a
// folder in Downloads does. The camera is asked about in any case here, since knowing folders says
// nothing about devices.
it.each([
  ['Yes, I trust the authors', 'Do you trust the files in ~/Projects/shop?', null],
  ['Yes, I trust the authors', '~/Downloads/shop', 'Should I trust this folder to continue?'],
  ['Allow', 'meet.example wants to use your camera', 'Should I allow the use of your camera?'],
])('before "%s" is pressed under "%s", asks: %s', async (label, text, question) => {
  const known_folders = ['~/Projects/shop']
  const { press } = setUp(
    { plan_effect: 'change', known_folders },
    { memory: { freshRows: () => [row('text', text)] } },
  )
  expect(await press(label)).toEqual(question && expect.objectContaining({ question }))
})

// The title gives no name, so the rows must prove the recipient. The helpers lay out a chat
// window: the contact list at the left edge, x = 0, and the open conversation from x = 300 with
// its heading at the top and the message box at the bottom.
describe('a send to Mara in a window whose title names nobody', () => {
  const at = (x: number, y: number, element: GuideElement, selected = false) => ({
    ...element,
    bbox: { x, y, w: 200, h: 20 },
    ax: { selected },
  })
  const contact = (label: string, selected = false) => at(0, 50, row('row', label), selected)
  const heading = (label: string, x = 300) => at(x, 10, row('heading', label))
  const box = (label = 'Message', value = '') => at(300, 400, row('textfield', label, value))

  // Proof has to belong to the open conversation. A heading over the box, the box's own label, a
  // selected contact or a recipient field counts. A name in the unselected list, in the preview
  // text after another contact's name, or in a label that only repeats the draft does not. A
  // recipient field that holds somebody else outweighs a matching heading.
  it.each([
    [
      'the heading names her',
      true,
      [contact('Mara Lind'), heading('New message'), heading('Mara Lind'), box()],
    ],
    ['the message box names her', true, [box('Message Mara Lind')]],
    ['her row is selected', true, [contact('Mara Lind, see you', true), box()]],
    ['the recipient field holds her', true, [at(300, 50, row('textfield', 'To:', 'Mara Lind')), box()]],
    [
      'she is only in the list',
      false,
      [contact('Mara Lind'), heading('Mara Lind', 0), heading('Tomas'), box()],
    ],
    ['only the last message names her', false, [contact('Tomas Reyes, ask Mara', true), box()]],
    ['only the draft names her', false, [heading('Tomas'), box('Hi Mara', 'Hi Mara')]],
    [
      'the recipient is another',
      false,
      [heading('Mara Lind'), at(300, 50, row('textfield', 'To', 'Tomas')), box()],
    ],
  ])('when %s, is asked about: %s', async (_name, isAsked, rows) => {
    // True in the table means the recipient was recognised and the send is held for an ordinary
    // yes. False means it is refused, and a yes is not even offered.
    const destination = { expect: 'Mara', loose: true }
    const { press } = setUp({ destination }, { readWindowRows: async () => rows })
    expect(await press()).toMatchObject(
      isAsked ? { danger: 'publish' } : { error: expect.stringContaining('wrong_destination') },
    )
  })

  // On a mail page a chosen recipient is a plain text next to the recipient field, not a value
  // inside it. At x = 330 the text stands by the field at x = 400; at x = 0 it is part of the
  // inbox list.
  const chosen = (label: string, x: number) => at(x, 50, row('text', label))
  const toField = at(400, 50, row('combobox', 'To recipients'))
  // The person chosen beside the field decides, and the writer of the open mail, found in the
  // heading, counts only where no recipient field says otherwise. That is why the last row is
  // refused although the heading names the right person.
  it.each([
    [
      'she is chosen beside the recipient field',
      true,
      [heading('New Message'), chosen('Mara Lind', 330), toField, box()],
    ],
    ['she wrote the mail', true, [heading('Lunch'), at(300, 30, row('heading', 'Mara Lind')), box()]],
    ['a row of the inbox beside the draft names her', false, [chosen('Mara Lind', 0), toField, box()]],
    [
      'another is chosen',
      false,
      [chosen('Tomas', 330), toField, at(300, 30, row('heading', 'Mara Lind')), box()],
    ],
  ])('on a mail page, when %s, is asked about: %s', async (_name, isAsked, rows) => {
    const screenFacts = async () => ({
      front: { name: 'Safari', bundle: '' },
      window: 'Inbox',
      url: 'https://mail.google.com/mail',
    })
    const destination = { expect: 'Mara', loose: true }
    const { press } = setUp({ destination }, { screenFacts, readWindowRows: async () => rows })
    expect(await press()).toMatchObject(
      isAsked ? { danger: 'publish' } : { error: expect.stringContaining('wrong_destination') },
    )
  })
})

// A question about deleting is clearer with the name of the thing, so a lone selected row lends
// its label. A selected tab is a place and not the thing deleted; with a tab alone, or a tab
// together with a row, the question falls back to the label of the button.
it.each([
  [[['tab', 'Write to Dune House']], 'Should I delete or remove "Delete"?'],
  [[['row', 'Ideas']], 'Should I delete or remove "Ideas"?'],
  [
    [
      ['tab', 'Mail'],
      ['row', 'Inbox'],
    ],
    'Should I delete or remove "Delete"?',
  ],
] as const)('with %j selected, asks before "Delete": %s', async (selected, question) => {
  const rows = selected.map(([tag, label]) => ({ ...row(tag, label), ax: { selected: true } }))
  const { press } = setUp({ plan_effect: 'delete' }, { readWindowRows: async () => rows })
  expect(await press('Delete')).toMatchObject({ question })
})

// A stricter setting than the chat: a mail form on a web page, with its recipient in a field,
// beside a field, out of view or not shown at all. The answers fall into three groups, namely a
// plain question, a question which admits that the recipient can't be seen, and a refusal.
describe('a mail on a page whose title names nobody', () => {
  const TOMAS = {
    kind: 'person',
    id: 'tomas@dune.example',
    display: 'Tomas Reyes',
    expect: 'Tomas Reyes',
    loose: true,
  }
  const ASKS = 'Should I send this to Tomas Reyes?'
  // This text begins with the plain question, so a search for the plain one also matches here.
  // Tests that expect the plain question must rule this one out separately.
  const CANNOT_SEE = `${ASKS} I can't see who it goes to.`
  const REFUSED = 'wrong_destination'
  // The target id is built from label and x, so two buttons that are both called "Send" stay
  // distinct: "Send 300" for the mail and "Send 920" for the chat.
  const inPage = (element: GuideElement, x: number, y: number, h = 20): GuideElement => ({
    ...element,
    bbox: { x, y, w: 200, h },
    target: { id: `${element.label} ${x}`, document: 'https://post.example/mail' },
  })
  // The mail is one column at x = 300: recipient line at y = 100, subject at 130, text from 160 to
  // 1060 and the send button at 1070. The order from top to bottom is what lets the gate tell the
  // header of a mail from its text and from quoted lines below it.
  const line = (label: string, value = '', y = 100) => inPage(row('textfield', label, value), 300, y)
  const subject = (value = 'Re: Lunch') => line('Subject', value, 130)
  const body = (value = 'I am ill') => inPage(row('textarea', 'Text', value), 300, 160, 900)
  const send = inPage(row('button', 'Send'), 300, 1070)
  const chip = (label: string) => inPage(row('text', label), 420, 100)
  const quoted = inPage(row('text', 'To: tomas@dune.example'), 300, 1100)
  // A chat panel to the right of the mail, from x = 700 on, with its own heading, field and send
  // button. Its message equals the mail text, so the text alone cannot tell the two apart.
  const chat = [
    inPage(row('heading', 'Eve'), 700, 900),
    inPage(row('textfield', 'Message', 'I am ill'), 700, 1070),
    inPage(row('button', 'Send'), 920, 1070),
  ]

  // Rows in "away" are reported only when the reader is asked for scrolled content, while "seen"
  // is reported each time. A header that has scrolled out of view is thus found only if the gate
  // asks for it.
  const scene = (away: GuideElement[], seen: GuideElement[], step: Step = {}) =>
    setUp(
      { destination: TOMAS, ...step },
      {
        screenFacts: async () => ({
          front: { name: 'Safari', bundle: '' },
          window: 'Post',
          url: 'https://post.example/mail',
        }),
        readWindowRows: async ({ scrolled = false } = {}) => (scrolled ? [...away, ...seen] : seen),
      },
    )

  // A recipient field settles the matter even when it is scrolled away: a match asks, another
  // address refuses, and a subject or a quoted line with the right name does not help. Where a
  // field could be the sender's, as with "Von" and "An", the gate can't decide and says so. Search
  // fields above a text do not make it a mail, so those cases are refused as a chat without a
  // proven recipient.
  it.each<[string, string, GuideElement[], GuideElement[]]>([
    [
      '"To" has scrolled away and holds his address',
      ASKS,
      [line('To', 'tomas@dune.example'), subject()],
      [body()],
    ],
    [
      '"An" has scrolled away and holds his address',
      ASKS,
      [line('An', 'tomas@dune.example'), line('Betreff', '', 130)],
      [body()],
    ],
    ['his name stands beside "To"', ASKS, [line('To'), chip('Tomas Reyes'), subject()], [body()]],
    ['"To" holds his name', ASKS, [], [line('To', 'Tomas Reyes'), subject(), body()]],
    [
      '"To" has scrolled away and holds another address',
      REFUSED,
      [line('To', 'eve@far.example'), subject('For tomas')],
      [body()],
    ],
    [
      '"To" holds another address above a quoted mail to him',
      REFUSED,
      [],
      [line('To', 'eve@far.example'), body(), quoted],
    ],
    ['another name stands beside "To"', REFUSED, [line('To'), chip('Eve Far'), subject()], [body(), quoted]],
    [
      'one of two addresses may be the sender’s',
      CANNOT_SEE,
      [],
      [line('Von', 'tomas@dune.example'), line('An', 'eve@far.example', 130), body()],
    ],
    ...['tomas@dune.example', 'ada@home.example'].map(
      (sender): [string, string, GuideElement[], GuideElement[]] => [
        `${sender} may be the sender’s, above a recipient who stands beside the field`,
        CANNOT_SEE,
        [],
        [line('Von', sender, 70), line('An'), chip('Eve Far'), line('Betreff', '', 130), body()],
      ],
    ),
    [
      'the one address may be the sender’s, above a recipient without a field',
      CANNOT_SEE,
      [],
      [line('Von', 'tomas@dune.example', 70), chip('Eve Far'), line('Betreff', '', 130), body()],
    ],
    ['no field names anybody', CANNOT_SEE, [line('An'), line('Betreff', '', 130)], [body()]],
    ['there is only a text', REFUSED, [], [body()]],
    [
      'a chat with Eve has search fields above it',
      REFUSED,
      [],
      [line('Search'), line('Jump to', '', 130), inPage(row('heading', 'Eve'), 300, 152, 5), body()],
    ],
    [
      'a chat has her name as a plain text',
      REFUSED,
      [],
      [line('Search people'), line('Filter', '', 130), inPage(row('text', 'Eve'), 300, 152, 5), body()],
    ],
    [
      'the text of a mail has a caption',
      CANNOT_SEE,
      [],
      [line('An'), line('Betreff', '', 130), inPage(row('text', 'Text'), 300, 152, 5), body()],
    ],
  ])('when %s, answers "Send" by: %s', async (_, outcome, away, seen) => {
    // The identifier ties the click to the button of this mail, so its position relative to the
    // fields is known and not just its label.
    const held = await scene(away, [...seen, send]).judge({
      act: 'click',
      control: { role: 'AXButton', label: 'Send', identifier: send.target!.id },
    })
    expect(JSON.stringify(held)).toContain(outcome)
    // Without this line a question that admits an unseen recipient would also satisfy the rows
    // that expect the plain one.
    if (outcome === ASKS) expect(JSON.stringify(held)).not.toContain(CANNOT_SEE)
  })

  // A matching title is not the last word, since the fields below it can name somebody else.
  // "From" and "To" may also be places in a travel form: with "Whitby" and "York" and no subject
  // the title stands, but an address in "From" or a subject line marks a mail, and another name in
  // "To" then refuses. A field for the user's own address is no recipient.
  it.each<[string, string, GuideElement[], GuideElement[]?]>([
    ['"From" and "To" hold places', ASKS, [line('From', 'Whitby', 70), line('To', 'York')], []],
    [
      '"From" holds an address and "To" another name',
      REFUSED,
      [line('From', 'ada@home.example', 70), line('To', 'Eve Far')],
      [],
    ],
    ['a mail has names in "From" and "To"', REFUSED, [line('From', 'Ada', 70), line('To', 'Eve Far')]],
    ['"To" holds another address', REFUSED, [line('To', 'eve@far.example')]],
    ['another name stands beside "To"', REFUSED, [line('To'), chip('Eve Far')]],
    ['"To" holds his address', ASKS, [line('To', 'tomas@dune.example')]],
    ['a contact form holds the user’s own address', ASKS, [line('Your email', 'ada@home.example')]],
  ])(
    'under a title that names him, when %s, answers "Send" by: %s',
    async (_, outcome, to, about = [subject()]) => {
      const { press } = setUp(
        { destination: TOMAS },
        {
          screenFacts: async () => ({
            front: { name: 'Safari', bundle: '' },
            window: 'Tomas Reyes: Lunch',
            url: 'https://post.example/mail',
          }),
          readWindowRows: async () => [...to, ...about, body(), send],
        },
      )
      expect(JSON.stringify(await press())).toContain(outcome)
    },
  )

  // The page element encloses the whole form, so by position it also touches the line of the "To"
  // field. If its label "Lunch" were read as a name, the send would be refused for a wrong
  // recipient; instead the recipient counts as unseen.
  it('takes no name from the page, which lies around "To"', async () => {
    const page = inPage(row('webarea', 'Lunch'), 300, 0, 1200)
    const held = await scene([], [page, line('To'), subject(), body(), send]).press()
    expect(held).toMatchObject({ question: expect.stringContaining(CANNOT_SEE) })
  })

  // The focus is in the address bar, whose value is no message. The question has to quote what
  // will really be sent, or the user would agree to a text without seeing it.
  it('shows the mail in its question, not the address that the focus is on', async () => {
    const seen = [row('textfield', 'Address', 'post.example'), line('To', 'tomas@dune.example'), body(), send]
    const focus = { none: false, role: 'AXTextField', label: 'Address', value: 'post.example' }
    const { press } = setUp(
      { destination: TOMAS },
      { readWindowRows: async () => seen, readFocus: async () => focus },
    )
    expect(await press()).toMatchObject({ question: expect.stringContaining('"I am ill"') })
  })

  // With no message field on the page, the address bar is the one text value around. It must not
  // be offered as the content of the send.
  it('shows no address as the text of a page without a field', async () => {
    const rows = [row('textfield', 'Address', 'post.example/party'), send]
    const { press } = setUp({ destination: undefined }, { readWindowRows: async () => rows })
    expect(await press()).toMatchObject({ question: expect.not.stringContaining('party') })
  })

  // Two forms share the page, and the one that the act belongs to decides. The click is placed by
  // its identifier "Send 920" and the Return by the "Message" field that holds the focus; both
  // lead to the chat and its heading, so the recipient of the mail beside it does not count.
  it('refuses a message in the chat of another person beside a mail to him', async () => {
    const rows = [line('To', ''), subject(), body(), send, ...chat]
    const press = { role: 'AXButton', label: 'Send', identifier: chat[2]!.target!.id }
    expect(await scene([], rows).judge({ act: 'click', control: press })).toMatchObject({
      error: expect.stringContaining(REFUSED),
    })
    const box = { role: 'AXTextField', label: 'Message', in_field: 'text' } as const
    expect(await scene([], rows).judge({ act: 'key', key: 'return', control: box })).toMatchObject({
      error: expect.stringContaining(REFUSED),
    })
  })

  // An earlier approval covers the recipient that was named then. If the page does not show who
  // the mail goes to, that link is missing, so neither a confirmed step nor a direct order removes
  // the question.
  it.each<[Step]>([[{ confirmed: true }], [{ ordered: 'send' }]])(
    'asks about a recipient that it can’t see, whatever was approved before: %j',
    async (approval) => {
      const rows = [line('An'), line('Betreff', '', 130), body(), send]
      const held = await scene([], rows, approval).judge({
        act: 'click',
        control: { role: 'AXButton', label: 'Send' },
      })
      expect(held).toMatchObject({ question: expect.stringContaining(CANNOT_SEE) })
    },
  )

  // "Reply" may open an empty draft or post an answer that is already filled in. It passes when
  // nothing on the page could be posted: a search text, a selected tab or an empty choice does not
  // matter. A half-written text, even out of view, a chosen option, a number, a pressed button or
  // a selected list entry holds it.
  it.each<[string, boolean, GuideElement[], object]>([
    ['no field holds a text', true, [inPage(row('searchfield', 'Search', 'lunch'), 0, 0)], {}],
    ['a text waits further down', false, [body('Half written')], {}],
    ['the page can’t be read', false, [], {}],
    ['a tab is selected', true, [{ ...inPage(row('tab', 'Mail'), 0, 0), ax: { selected: true } }], {}],
    ['nothing is chosen', true, [inPage(row('popupbutton', 'Answer', ''), 0, 0)], {}],
    ['an answer is chosen', false, [inPage(row('radio', 'I am coming', '1'), 0, 0)], {}],
    ['an answer is chosen', false, [inPage(row('popupbutton', 'Answer', 'I am coming'), 0, 0)], {}],
    ['an answer is chosen', false, [inPage(row('combobox', 'Answer', 'I am coming'), 0, 0)], {}],
    ['a number is given', false, [inPage(row('stepper', 'Guests', '2'), 0, 0)], {}],
    ['a button is pressed', false, [inPage(row('button', 'I am coming', '1'), 0, 0)], {}],
    ...['row', 'text'].map((tag): [string, boolean, GuideElement[], object] => [
      `a ${tag} of a list is selected`,
      false,
      [{ ...inPage(row(tag, 'I am coming'), 0, 0), ax: { selected: true } }],
      {},
    ]),
  ])('lets "Reply" open a draft where %s: %s', async (_, isFree, away) => {
    // An empty list in the table stands for a page that can't be read, so the heading is left out
    // as well and the reader returns no rows at all. Any other case shows a heading, which proves
    // that the reading worked.
    const held = await scene(away, away.length > 0 ? [inPage(row('heading', 'Lunch'), 300, 30)] : []).press(
      'Reply',
    )
    if (isFree) expect(held).toBeNull()
    else expect(held).not.toBeNull()
  })

  // The page shows no text, but the step remembers what was typed earlier. That text may be what
  // "Reply" posts, so the press is held and the question quotes it from memory.
  it('asks before "Reply" where the ask has typed a text that the page does not show', async () => {
    const { press, judge } = scene([], [inPage(row('heading', 'Lunch'), 300, 30)])
    await judge({ act: 'type', control: { role: 'AXTextArea' }, content: { text: 'I am ill' } })
    expect(await press('Reply')).toMatchObject({ question: `${CANNOT_SEE} "I am ill"` })
  })

  // Places an element on the page and marks it as selected or not. The tables below vary only
  // coordinates and this flag to move an element out of the button's form or into it.
  const at = (x: number, y: number, element: GuideElement, selected = false) => ({
    ...inPage(element, x, y),
    ax: { selected },
  })
  const openMail = inPage(row('heading', 'Lunch'), 300, 30)
  // A typical mail list that should not hold back a reply: a sort menu with a value and a selected
  // row, both at the left edge. The selected row has the same text as the heading of the open
  // mail.
  const inbox = [
    at(0, 60, row('popupbutton', 'Sort', 'Date')),
    at(0, 90, row('row', 'Lunch'), true),
    openMail,
  ]
  const answer = row('radio', 'I am coming', '1')
  // Returns a reader, not the facts, so it can be passed directly as the screen stub. The site can
  // be changed where a test depends on the host.
  const titled =
    (window: string, site = 'post.example') =>
    async () => ({ front: { name: 'Safari', bundle: '' }, window, url: `https://${site}/` })
  const SHOWS_ANSWER = `${CANNOT_SEE} "I am coming"`
  const SHOWS_EVE = `${CANNOT_SEE} Selected on the page: "Eve`
  const OPENS = 'a draft'
  // Turns the three possible outcomes into one string, so that a table can expect a passed press,
  // a refusal and a question in the same column.
  const questionOf = (held: Awaited<ReturnType<Scene['judge']>>) =>
    held === null ? OPENS : 'error' in held ? held.error : held.question
  /** Presses a button that stands among the rows. */
  const pressAmong = (rows: GuideElement[], label: string, step?: Step) => {
    // The button spans x = 300 to 500 at y = 120. Whether a row belongs to its form is measured
    // from there, and the identifier lets the gate find this very element.
    const button = at(300, 120, row('button', label))
    const control = { role: 'AXButton', label, identifier: button.target!.id! }
    return scene([], [openMail, ...rows, button], step).judge({ act: 'click', control })
  }

  // An answer at (310, 90) or (0, 120) lies above or beside the button and is shown in the
  // question, while a star at x = 700 lies further right and is ignored. "Forward" is stricter
  // than "Reply", because a forwarded mail has no recipient yet: it is asked about even beside a
  // mere inbox, and ticked persons or a name in a search field are listed. A text in a field is
  // refused for both, since it could be sent to somebody unproven.
  it.each<[string, string, string, GuideElement[]]>([
    ['Reply', OPENS, 'the list of mails beside it', inbox],
    ['↩ Reply', OPENS, 'the list of mails beside it', inbox],
    ['Reply to Eve Far', OPENS, 'the list of mails beside it', inbox],
    ['返信', CANNOT_SEE, 'the list of mails beside it', inbox],
    ['Forward', CANNOT_SEE, 'the list of mails beside it', inbox],
    ['Reply', SHOWS_ANSWER, 'an answer above it', [at(310, 90, answer)]],
    ['Reply', SHOWS_ANSWER, 'an answer beside it', [at(0, 120, answer)]],
    ['Reply', SHOWS_ANSWER, 'an answer above it that ends further left', [at(0, 90, answer)]],
    ['Reply', OPENS, 'a star above it, further right', [at(700, 60, row('checkbox', 'Star', '1'))]],
    ...['textfield', 'combobox'].map((tag): [string, string, string, GuideElement[]] => [
      'Reply',
      OPENS,
      `the words in a ${tag} by which the mail was found`,
      [at(300, 10, row(tag, 'E-Mails durchsuchen', 'Tomas'))],
    ]),
    ...[0, 310].map((x): [string, string, string, GuideElement[]] => [
      'Forward',
      SHOWS_EVE,
      `a ticked person above it, ${x} points from the left`,
      [at(0, 60, row('checkbox', 'Star', '1')), at(x, 90, row('checkbox', 'Eve', '1'))],
    ]),
    [
      'Forward',
      SHOWS_EVE,
      'a ticked box beside a name',
      [at(0, 90, row('checkbox', '', '1')), at(90, 90, row('text', 'Eve'))],
    ],
    [
      'Forward',
      `${CANNOT_SEE} Selected on the page: "Find people: Eve`,
      'a name in a search field',
      [at(0, 90, row('textfield', 'Find people', 'Eve'))],
    ],
    ...['Reply', 'Forward'].map((label): [string, string, string, GuideElement[]] => [
      label,
      REFUSED,
      'a text in a field',
      [at(600, 500, row('textarea', 'Answer', 'Dear Eve'))],
    ]),
  ])('answers a press of "%s" by %s with %s', async (label, outcome, _, rows) => {
    expect(questionOf(await pressAmong(rows, label))).toContain(outcome)
  })

  // The planned effect does not promise a send here, yet an answer that is chosen on the page
  // would be posted by the press. With only the inbox beside it, the same press in the same step
  // is free.
  it('asks before "Reply" posts an answer in a step that only writes', async () => {
    const step = { plan_effect: 'change' } as const
    expect(questionOf(await pressAmong([at(310, 90, answer)], 'Reply', step))).toBe(SHOWS_ANSWER)
    expect(questionOf(await pressAmong(inbox, 'Reply', step))).toBe(OPENS)
  })

  // The counterpart of the remembered text above: words typed into a search field are no message.
  // Neither the Return that starts the search nor the later "Reply" may be held on their account.
  it('opens a reply after a search in a text field', async () => {
    const { press, judge } = scene([], [openMail])
    const control = { role: 'AXTextField', label: 'Search mail' }
    expect(await judge({ act: 'type', control, content: { text: 'Tomas' } })).toBeNull()
    expect(await judge({ act: 'key', key: 'return', control })).toBeNull()
    expect(await press('Reply')).toBeNull()
  })

  // The title names the writer of the open mail, which would be good evidence for a reply. A
  // forward goes to someone else, so the title proves nothing, and the earlier confirmation does
  // not help either.
  it('asks before "Forward" on the page of a mail from the recipient, whatever was approved before', async () => {
    const { press } = setUp(
      { destination: TOMAS, confirmed: true },
      { screenFacts: titled('Tomas Reyes: Lunch'), readWindowRows: async () => [openMail] },
    )
    expect(await press('Forward')).toMatchObject({ question: CANNOT_SEE })
  })

  // Return in a search or recipient field only picks an entry and needs no yes, whereas in a
  // message box it sends. The label decides, not the role, as the combo boxes on both sides show.
  // Where label and value are the same, as with "Find a cab", the label may just be the typed text
  // and is no evidence of a search.
  it.each<[string, string, string, boolean]>([
    ['AXComboBox', 'Message', 'I am ill', false],
    ['AXComboBox', 'Nachricht an Tomas', 'I am ill', false],
    ['AXTextField', 'Find a cab', 'Find a cab', false],
    ['AXComboBox', 'Send Message To:', 'Tomas', true],
    ['AXComboBox', 'Search messages', 'Tomas', true],
    ['AXComboBox', 'Enter name, chat, channel, email or tag', 'Tomas', true],
    ['AXComboBox', 'Namen, Chat, Kanal oder E-Mail eingeben', 'Tomas', true],
    ['AXComboBox', 'Chat', 'I am ill', false],
    ['AXComboBox', 'Message Mara, Ben', 'I am ill', false],
    ['AXComboBox', 'Where to?', 'Leeds', true],
  ])('for a Return in the %s "%s" that holds "%s", needs no yes: %s', async (role, label, value, isFree) => {
    const { judge } = setUp({ destination: TOMAS }, { screenFacts: titled('Tomas Reyes') })
    const control = ofFocus({ role, label, value })
    expect((await judge({ act: 'key', key: 'return', control })) === null).toBe(isFree)
  })

  // Agreeing to "Forward" opens a draft and sends nothing, so the ledger must stay empty. If the
  // press were recorded as a send, the second round would be refused as already done, and so would
  // the real send of the draft.
  it('does not take a yes to "Forward" for the send of its draft', async () => {
    const { press, consents, ledger } = scene([openMail], [openMail], { confirmed: true })
    for (let mail = 0; mail < 2; mail++) {
      expect(await press('Forward')).toMatchObject({ question: CANNOT_SEE })
      consents.dangerConsent('Forward')
      expect(await press('Forward')).toBeNull()
    }
    expect(ledger.rows('ask')).toEqual([])
  })

  // Title and confirmation together cover the first press, which posts the ticked answer without a
  // question. That press counts as the send, so repeating it is refused.
  it('lets one order post an answer only once', async () => {
    const rows = [openMail, at(310, 90, answer)]
    const { press } = setUp(
      { destination: TOMAS, confirmed: true },
      {
        screenFacts: titled('Tomas Reyes: Lunch'),
        readWindowRows: async () => rows,
      },
    )
    expect(await press('Reply')).toBeNull()
    expect(await press('Reply')).toMatchObject({ error: expect.stringContaining('already_done') })
  })

  // Puts a short text, 90 wide, directly above the message at y = 130. The message starts at (300,
  // 160), so with the default x the text stands over its left part, and another one at x = 400
  // fits beside it.
  const above = (label: string, x = 300, y = 130, tag = 'text') => {
    const element = inPage(row(tag, label), x, y)
    return { ...element, bbox: { ...element.bbox, w: 90 } }
  }
  const tools = [above('Bold', 300, 130, 'button'), above('Link', 400, 130, 'button')]
  // Without a recipient field, the text above the message is weak evidence. The right name, also
  // with a caption such as "An:" or a different accent, earns a question that admits the doubt;
  // any other name refuses. Toolbar buttons and captions are skipped, but a button with a person's
  // name counts. "Ada" at y = 159 stands beside the text and not above it, so it is ignored. On a
  // chat host even the right name is refused.
  it.each<[string, string, GuideElement[], string?]>([
    ['his name', CANNOT_SEE, [above('Tomas Reyes')]],
    ['his name and address', CANNOT_SEE, [above('An Tomás Reyes (tomas@dune.example)')]],
    ...['An:', 'An', 'À :', 'Reply to'].map((word): [string, string, GuideElement[]] => [
      `"${word}" and his name`,
      CANNOT_SEE,
      [above(word), above('Tomas Reyes', 400)],
    ]),
    ['his address alone', CANNOT_SEE, [above('To tomas@dune.example')]],
    ['his name beside a button', CANNOT_SEE, [above('Tomas Reyes'), above('Add Cc', 400, 130, 'button')]],
    ['a short name that ends left of the text', REFUSED, [above('Tomas Reyes', 300, 100), above('Eve', 200)]],
    [
      'his name above a toolbar and a caption',
      CANNOT_SEE,
      [above('Tomas Reyes', 300, 100), ...tools, above('Text', 300, 150)],
    ],
    ['another name below his', REFUSED, [above('Tomas Reyes', 300, 100), above('Eve Far')]],
    [
      'a button with another name below his',
      REFUSED,
      [above('Tomas Reyes', 300, 100), above('Eve Far', 300, 130, 'button')],
    ],
    ...['Eve Far', 'Mei Li', '王芳'].map((other): [string, string, GuideElement[]] => [
      `his name and "${other}"`,
      REFUSED,
      [above('Tomas Reyes'), above(other, 400)],
    ]),
    ["his name, and the user's beside the text", CANNOT_SEE, [above('Tomas Reyes'), above('Ada', 200, 159)]],
    ['two names in one text', REFUSED, [above('Tomas Reyes, Eve Far')]],
    ['a sentence that names him', REFUSED, [above('Ask Tomas Reyes about it')]],
    ['his name in a chat', REFUSED, [above('Tomas Reyes')], 'app.slack.com'],
    ['his name in Gmail', CANNOT_SEE, [above('Tomas Reyes')], 'mail.google.com'],
  ])('below %s, answers "Send" by: %s', async (_, outcome, line, site = 'post.example') => {
    const { press } = setUp(
      { destination: TOMAS },
      {
        screenFacts: titled('Post', site),
        readWindowRows: async () => [openMail, ...line, body(), send],
      },
    )
    expect(questionOf(await press())).toContain(outcome)
  })

  // The recipient was read from the screen and not given by the user, so more has to be in order
  // before the gate lets the step write to it unasked. This is the complete set of facts with
  // which it does.
  const READ = {
    destination: { ...TOMAS, from: 'read' },
    message: 'I am ill',
    plan_effect: 'change',
  } as const
  // Each row spoils or varies one fact. The step needs a message that is certain and is more than
  // a bare recipient; an address inside a sentence is fine, and so is an emoji. The page must also
  // have been open in a tab when the ask began, and the press must be a reply: "Share" is held
  // with the same facts.
  it.each<[string, string, boolean, Partial<StepFacts>]>([
    ['Reply', 'a message', true, {}],
    ['Reply', 'no message', false, { message: '' }],
    ['Reply', 'a text that may be no message', false, { message_is_guess: true }],
    ['Reply', 'another address as its content', false, { message: 'eve@far.example' }],
    ['Reply', 'the recipient as its content', false, { message: 'Tomas Reyes <tomas@dune.example>' }],
    ['Reply', 'another name and address as its content', false, { message: 'Eve <eve@far.example>' }],
    ['Reply', 'an address in its message', true, { message: 'Write to eve@far.example' }],
    ['Reply', 'a message without words', true, { message: '👍' }],
    ['Reply', 'a page that was no tab when the ask began', false, { open_hosts: ['shop.example'] }],
    ['Share', 'a message', false, {}],
  ])(
    'to a recipient that was read, presses "%s" and types in a step with %s: %s',
    async (label, _, isFree, step) => {
      // The row's own facts are spread last, so they can replace the message or the list of open
      // hosts from the complete set.
      const { press, judge } = scene([], [inPage(row('heading', 'Lunch'), 300, 30)], {
        ...READ,
        open_hosts: ['post.example'],
        ...step,
      })
      // The array is filled in order, so the typing is judged after the press, as in a real reply.
      // False in the table means that at least one of the two was held, not necessarily both.
      const outcomes = [
        await press(label),
        await judge({ act: 'type', control: { role: 'AXTextArea' }, content: { text: 'I am ill' } }),
      ]
      expect(outcomes.every((outcome) => outcome === null)).toBe(isFree)
    },
  )
})
