/*
 * Runs scripted model replies against a fake screen and checks what the hands ask the user, what
 * they press and how a run ends. A test passes one list of tool calls per model turn, changes the
 * fake's capture, title, draft or refusals, and then starts the run. Afterwards it reads three
 * traces: the questions put to `ask`, the acts in `screen.inputs`, and through `toldIn(n)` what
 * the nth model request contained. Entries in `screen.refusals` answer the executor's acts in
 * order, so an `{ ok: true }` in front lets the typing pass before a later act is held. The
 * consent tests rest on the rule that a yes covers just the act, draft and app it was given for.
 */
import { describe, expect, test, vi } from 'vitest'
import { STOPPED_SUMMARY } from '../../tools/hands-receipt.ts'
import { FINISH, handsOnFakeScreen, row, sequence, use } from './hands.testing.ts'

/**
 * Typing this leaves a draft in row 0 and needs no consent by itself. The Return after it is what
 * counts as the send, so most consent tests pair the two in one sequence.
 */
const TYPE = { op: 'ax_type', index: 0, text: 'hello' }
const RETURN = { op: 'key', text: 'return' }
/**
 * The executor's own refusal of an act it takes for publishing. It is a second barrier behind the
 * question that the hands may already have asked, and a refused act does not show up in
 * `screen.inputs`.
 */
const HELD = { ok: false, danger: 'publish', label: 'Message' }
const actionsOf = (inputs: { action?: unknown }[]) => inputs.map(({ action }) => action)

describe('consent', () => {
  test('shows the text before it sends, and ends on a no with the draft in place', async () => {
    const { run, ask, screen } = handsOnFakeScreen([[sequence(TYPE, RETURN), FINISH]])
    ask.mockResolvedValue(false)
    // A no is not a failure: the run hands the open question back as `heldQuestion`, and the typed
    // text stays because nothing undoes the first act.
    expect(await run('send')).toMatchObject({ status: 'needs_user', heldQuestion: { kind: 'post' } })
    expect(ask.mock.calls).toEqual([[{ kind: 'post', question: 'Should I send this in Chat? "hello"' }]])
    expect(actionsOf(screen.inputs)).toEqual(['type'])
  })

  test('sends what the user approved although the helper has to start again meanwhile', async () => {
    const readFocusedElement = vi.fn<() => Promise<unknown>>()
    const { run, ask, screen, deps } = handsOnFakeScreen([[sequence(TYPE, RETURN), FINISH]])
    const { accessibility, computerAct } = deps
    // The mock passes through to the fake's own reader, so that the single null queued below is
    // the one reading that differs.
    readFocusedElement.mockImplementation(accessibility.readFocusedElement)
    Object.assign(accessibility, { readFocusedElement })
    // The disturbance happens while the question is open: the next capture fails once and the next
    // focus read returns null once. Neither is evidence that the draft changed, so the approved
    // Return must still go out after another look.
    ask.mockImplementation(async () => {
      vi.mocked(computerAct.computerTurn).mockResolvedValueOnce({ ok: false, error: 'capture-failed' })
      readFocusedElement.mockResolvedValueOnce(null)
      return true
    })
    expect(await run('send')).toMatchObject({ status: 'done' })
    expect(actionsOf(screen.inputs)).toEqual(['type', 'key'])
  })

  test.each([
    ['a sequence', [sequence(TYPE, RETURN)]],
    ['a typed line', [use('type', { text: 'hello' }), use('key', { text: 'return' })]],
  ])('names the recipient before %s sends in a web chat', async (_name, uses) => {
    const { run, ask, screen } = handsOnFakeScreen([[...uses, FINISH]])
    Object.assign(screen.capture, { url: 'https://chat.example/' })
    // The window title tells which conversation is open, and the question takes the recipient's
    // name from there once it fits the destination of the step.
    screen.title = 'Mara Lind'
    // With separate calls the typing passes and the executor then holds the Return, which leads to
    // the question. The sequence gets no refusal at all, so there the hands must ask on their own
    // account.
    screen.refusals = uses.length > 1 ? [{ ok: true }, HELD] : []
    const destination = { kind: 'person', id: 'person:mara', display: 'Mara Lind', from: 'user' } as const
    await run('send', { step: { ask_id: 'a', id: 's', confirmed: false, effect: 'send', destination } })
    expect(ask.mock.calls).toEqual([[{ kind: 'post', question: 'Should I send this to Mara Lind? "hello"' }]])
  })

  test('names the open conversation, and asks nothing while that of another person is open', async () => {
    const { run, ask, screen, toldIn } = handsOnFakeScreen([
      [sequence(TYPE, RETURN)],
      [sequence(TYPE, RETURN)],
      [FINISH],
    ])
    screen.title = 'Tomas'
    // The title changes after the second input. The first turn types while Tomas is open, and its
    // Return is refused as `wrong_recipient` without a question. The second turn types again, the
    // title becomes Mara Lind, and now the user is asked. That gives type, type, key.
    screen.afterInput = () => {
      if (screen.inputs.length > 1) screen.title = 'Mara Lind'
    }
    const destination = { kind: 'person', id: 'person:mara', display: 'Mara', from: 'user' } as const
    await run('send', { step: { ask_id: 'a', id: 's', confirmed: false, effect: 'send', destination } })
    expect(toldIn(2)).toMatch(/wrong_recipient.*"Tomas.* is open, not .*"Mara/)
    // The destination says "Mara" but the question says "Mara Lind": the user is shown the name of
    // the conversation that is really open.
    expect(ask.mock.calls).toEqual([
      [{ kind: 'post', question: expect.stringContaining('Should I send this to Mara Lind?') }],
    ])
    expect(actionsOf(screen.inputs)).toEqual(['type', 'type', 'key'])
  })

  // A menu command that destroys something is refused outright instead of being put to the user,
  // and the model is pointed to another way. The words alone do not decide: "Undo Delete" contains
  // Delete and still runs.
  test.each([
    [['Edit', 'Delete'], false],
    [['Mailbox', 'Empty Trash…'], false],
    [['Edit', 'Undo Delete'], true],
    [['File', 'New Note'], true],
  ])('asks nothing about the menu command %j, which runs: %s', async (path, runs) => {
    const menuPress = vi.fn(async () => ({ ok: true }))
    const { run, ask, deps, toldIn } = handsOnFakeScreen([[use('ax_menu', { path })], [FINISH]], {
      computerAct: { menuPress },
    })
    Object.assign(deps.apps, { runningAppsDetailed: async () => [{ name: 'Chat', pid: 1 }] })
    await run()
    // `Number(runs)` turns the expected outcome into a call count, so one comparison covers both
    // that nothing was asked and whether the menu was pressed.
    expect([ask.mock.calls.length, menuPress.mock.calls.length]).toEqual([0, Number(runs)])
    if (!runs) expect(toldIn(2)).toContain('Use its button, the context menu or a key')
  })

  test('says where a refused message still stands, and tells the model of the next run that it is no draft of the user', async () => {
    const { run, ask, screen, toldIn } = handsOnFakeScreen([[sequence(TYPE, RETURN)], [FINISH]])
    ask.mockResolvedValue(false)
    const elements = [row(0, 'textfield', 'Message', { value: 'hello' })]
    // Once the text is typed, the capture shows it in the Message field. This is how the result
    // can report the draft together with the app it stands in.
    screen.afterInput = () => Object.assign(screen.capture, { elements })
    expect(await run('send')).toMatchObject({ draft: { text: 'hello', app: 'Chat' } })
    // The first run used up one model request before the no ended it, so request 2 is the opening
    // request of this second run. The note must therefore outlive the run in which the user
    // refused; without it the model could take the leftover text for something the user wrote.
    await run('send')
    expect(toldIn(2)).toContain('the user did not want it sent')
  })

  // An approval of a payment is worth little if the page has just altered its terms. The click on
  // 15:00 brings up a row offering 15:30, so Confirm in the same sequence is turned back with
  // `look_first`. In the next turn the model has read that row, and the user is asked about the
  // payment for the first time.
  test('does not pay in the sequence that has changed the page, until the model has seen the change', async () => {
    const pay = { op: 'ax_click', label: 'Confirm' }
    const { run, ask, screen, toldIn } = handsOnFakeScreen([
      [sequence({ op: 'ax_click', label: '15:00' }, pay)],
      [sequence(pay)],
      [FINISH],
    ])
    const buttons = [row(0, 'button', '15:00'), row(1, 'button', 'Confirm')]
    screen.capture.elements = buttons
    const news = row(2, 'text', '15:00 is taken, we chose 15:30.')
    screen.afterInput = () => Object.assign(screen.capture, { elements: [...buttons, news] })
    const step = { ask_id: 'a', id: 's', confirmed: false, effect: 'money' } as const
    await run('change', { step })
    expect(toldIn(2)).toMatch(/look_first.*15:30/)
    expect(ask.mock.calls).toEqual([[{ kind: 'money', question: expect.stringContaining('Confirm') }]])
    // One click on 15:00 and one on Confirm; the Confirm of the first sequence never reached the
    // executor.
    expect(screen.inputs).toHaveLength(2)
  })

  test.each([
    ['a sequence', sequence({ op: 'ax_click', label: 'Send' })],
    ['a click', use('left_click', { coordinate: [5, 5] })],
  ])('shows the draft when %s presses Send and the focus is elsewhere', async (_name, press) => {
    // With no focused element to read, the draft has to come from the rows of the capture, where
    // the Message field holds "hello".
    const { run, ask, screen } = handsOnFakeScreen([[press, FINISH]], {
      accessibility: { readFocusedElement: async () => null },
    })
    const elements = [row(0, 'textfield', 'Message', { value: 'hello' }), row(1, 'button', 'Send')]
    Object.assign(screen.capture, { elements })
    // The click at a point is held by the executor first, while the sequence must raise the
    // question without such a refusal.
    screen.refusals = press.name === 'left_click' ? [HELD] : []
    await run('send')
    expect(ask.mock.calls).toEqual([[{ kind: 'post', question: expect.stringContaining('"hello"') }]])
  })

  test('shows the whole draft when only its end was typed before a press of Send', async () => {
    const { run, ask, screen } = handsOnFakeScreen([
      [sequence(TYPE, { op: 'ax_click', label: 'Send' }), FINISH],
    ])
    // The field already holds "PS: " before "hello" is added. The question has to quote "PS:
    // hello", since that is what would be sent, and not just the part this run typed.
    screen.draft = 'PS: '
    await run('send')
    expect(ask.mock.calls).toEqual([
      [{ kind: 'post', question: 'Should I send this using "Send"? "PS: hello"' }],
    ])
  })

  test.each([
    ['sends', 'is unchanged', {}, ['type', 'left_click']],
    ['sends nothing', 'has changed', { draft: 'goodbye' }, ['type']],
  ])('%s by a click at a point when the draft %s after the yes', async (_name, _state, change, inputs) => {
    const click = { op: 'click', coordinate: [5, 5] }
    const { run, ask, screen } = handsOnFakeScreen([[sequence(TYPE, click)], [FINISH]])
    screen.refusals = [{ ok: true }, HELD]
    // `Object.assign` returns the screen, which `!!` turns into true. The user thus says yes in
    // both cases, and the draft changes while the question is still open.
    ask.mockImplementation(async () => !!Object.assign(screen, change))
    await run('send')
    expect(ask).toHaveBeenCalledOnce()
    // A `click` step reaches the executor as `left_click`. With the draft now "goodbye" the yes no
    // longer fits the text, so the typing stays the last act.
    expect(actionsOf(screen.inputs)).toEqual(inputs)
  })

  test('asks once when the executor holds the act that the user has just approved', async () => {
    const { run, ask, screen, deps } = handsOnFakeScreen([[sequence(TYPE, RETURN), FINISH]])
    // The typing passes, then the executor holds the Return although the user has just approved
    // it. The hands must pass that yes on through `dangerConsent` and repeat the key, not ask a
    // second time.
    screen.refusals = [{ ok: true }, HELD]
    expect((await run('read')).status).toBe('done')
    expect(ask).toHaveBeenCalledTimes(1)
    // The consent is bound to the label the executor named, and `allowMoney: false` keeps a yes to
    // a message from covering a payment.
    expect(deps.computerAct.dangerConsent).toHaveBeenCalledExactlyOnceWith('Message', { allowMoney: false })
    expect(actionsOf(screen.inputs)).toEqual(['type', 'key'])
  })

  test('asks about private text in the words of the gate, and then about the Return after it', async () => {
    const { run, ask, screen } = handsOnFakeScreen([[use('type', { text: 'hello\n' }), FINISH]])
    const question = 'Should I send this text to dune-house.net? "hello"'
    // Both refusals fall on the same `type` act, whose text ends in a newline. The first is
    // answered with the gate's question word for word, the second with a question about
    // submitting, and after two yeses the act shows up once in the inputs.
    screen.refusals = [{ ...HELD, kind: 'private_text', question }, HELD]
    await run('change')
    expect(ask.mock.calls).toEqual([
      [{ kind: 'private_text', question }],
      [{ kind: 'post', question: 'Should I post or submit this in Chat?' }],
    ])
    expect(actionsOf(screen.inputs)).toEqual(['type'])
  })

  test('asks again when the approved send turns out to be a payment', async () => {
    const { run, ask, screen } = handsOnFakeScreen([[sequence(TYPE, RETURN), FINISH]])
    // The user approved a post, but the executor reports money for the same Return. Consent does
    // not stretch from the one kind to the other, so a second question follows.
    screen.refusals = [{ ok: true }, { ...HELD, danger: 'money' }]
    await run('send')
    expect(ask.mock.calls.map(([{ kind }]) => kind)).toEqual(['post', 'money'])
  })

  // The yes is used up by the act it was given for. The second pair is identical to the first, yet
  // it gets its own question, and the consent is closed after each send.
  test('asks for each of two identical sends', async () => {
    const { run, ask, deps } = handsOnFakeScreen([[sequence(TYPE, RETURN, TYPE, RETURN), FINISH]])
    await run('send')
    expect(ask).toHaveBeenCalledTimes(2)
    expect(deps.computerAct.endDangerConsent).toHaveBeenCalledTimes(2)
  })

  test('does not ask again when the approved click was refused as stale and is retried', async () => {
    const click = use('left_click', { coordinate: [5, 5] })
    const { run, ask, screen } = handsOnFakeScreen([[click], [click, FINISH]])
    // The first click is held and approved, and its repeat comes back as stale, so the model has
    // to look and click again. That click is held once more, but the earlier yes was never spent
    // and still counts. Three refusals, one question and one input are the result.
    screen.refusals = [HELD, { ok: false, captureRequired: true }, HELD]
    await run()
    expect(ask).toHaveBeenCalledTimes(1)
    expect(screen.inputs).toHaveLength(1)
  })

  // The state is compared again between the yes and the press. An edited draft or another app in
  // front makes the approval void, whether the send is a key or a button, and the typing remains
  // the sole input.
  test.each([
    ['the draft was edited', RETURN, { draft: 'something else' }],
    ['the draft was edited', { op: 'ax_click', label: 'Send' }, { draft: 'something else' }],
    ['another app came to the front', RETURN, { capture: { frontApp: 'Mail' } }],
  ])('presses nothing after a yes when %s meanwhile, by %j', async (_name, press, change) => {
    const { run, ask, screen } = handsOnFakeScreen([[sequence(TYPE, press)], [FINISH]])
    ask.mockImplementation(async () => !!Object.assign(screen, change))
    await run('send')
    expect(actionsOf(screen.inputs)).toEqual(['type'])
  })

  // These refusals are final: no question is raised, because a yes from the user could not lift
  // them. The last case also shows that the model cannot get past `stop_before` by marking a
  // Return as navigation.
  test.each([
    ['a password field', { ...TYPE, index: 7 }, undefined, 'P5'],
    ['a secret', { ...TYPE, text: `ghp_${'a1B2'.repeat(9)}` }, undefined, 'P6'],
    [
      'a send that the user ruled out, even when it is marked as navigation',
      { ...RETURN, navigation: true },
      'send',
      'P4',
    ],
  ])('refuses %s without a question', async (_name, step, stop_before, rule) => {
    const giveUp = use('finish', { wrap_up: 'No.', unresolved: true })
    const { run, ask, screen } = handsOnFakeScreen([[sequence(step)], [giveUp]])
    // Row 7 is added for the password case and is present in the other cases too; there the steps
    // do not point at it.
    screen.capture.elements = [
      ...screen.capture.elements!,
      row(7, 'textfield', 'Password', { ax: { subrole: 'AXSecureTextField' } }),
    ]
    const result = await run('send', {
      step: { ask_id: 'a', id: 's', confirmed: false, effect: 'send', stop_before },
    })
    // The model gives up in the second turn, and the result still names the rule that stood in the
    // way, so the caller learns more than the model's "No."
    expect(result).toMatchObject({
      status: 'failed',
      error: 'gate_denied',
      summary: expect.stringContaining(`gate-deny ${rule}`),
    })
    expect([ask.mock.calls, screen.inputs]).toEqual([[], []])
  })
})

describe('aiming', () => {
  // The label belongs to the last act, provided that was a press. A screenshot afterwards is not
  // an act and leaves "Next" in place, whereas typing after the press clears it, and a click into
  // a text field does not count as a press.
  test.each([
    ['a click on an element', [sequence({ op: 'ax_click', index: 1 })], 'Next'],
    ['a click at a point', [use('left_click', { coordinate: [20, 25] }), use('screenshot')], 'Next'],
    ['a click into a field', [use('left_click', { coordinate: [20, 5] })], undefined],
    ['typing', [sequence({ op: 'ax_click', index: 1 }, TYPE)], undefined],
  ])('returns the label that was pressed when the last act is %s', async (_name, uses, label) => {
    const { run, screen } = handsOnFakeScreen([[...uses, FINISH]])
    screen.capture = {
      frontApp: 'Chat',
      displayBounds: { x: 0, y: 0, width: 1024, height: 640 },
      elements: [row(0, 'textfield', 'Message'), row(1, 'button', 'Next')],
    }
    expect((await run()).pressed).toBe(label)
  })

  test("scales the model's coordinates to the capture, and refuses one outside its picture", async () => {
    // The capture has twice the size of the picture the model sees: (100, 50) becomes (200, 100),
    // and (1023, 639) becomes (2046, 1278). The tool call and the sequence step must be scaled
    // alike.
    const clicks = [
      use('left_click', { coordinate: [100, 50] }),
      sequence({ op: 'click', coordinate: [1023, 639] }),
    ]
    const { run, screen } = handsOnFakeScreen([
      clicks,
      [use('left_click', { coordinate: [1024, 0] })],
      [FINISH],
    ])
    await run()
    expect(screen.inputs.map(({ coordinate }) => coordinate)).toEqual([
      [200, 100],
      [2046, 1278],
    ])
  })

  test('follows a row whose index changed after an earlier act of the sequence', async () => {
    const { run, screen, deps } = handsOnFakeScreen([
      [sequence({ op: 'ax_click', index: 0 }, { op: 'ax_click', index: 1 }), FINISH],
    ])
    // The first look returns the old rows, copied here before `screen.capture` is replaced. Looks
    // after that show a Help link on top, which pushes the others down by one.
    vi.mocked(deps.computerAct.computerTurn).mockResolvedValueOnce({
      ok: true,
      screenshot: '',
      width: 1,
      height: 1,
      ...screen.capture,
    })
    screen.capture = {
      frontApp: 'Chat',
      elements: [row(0, 'link', 'Help'), row(1, 'button', 'Delete'), row(2, 'button', 'Send')],
    }
    await run()
    // Index 1 meant Send when the model chose it. Send is now row 2 and Delete stands at 1, so
    // pressing the bare number would hit the wrong button.
    expect(screen.inputs.map(({ index }) => index)).toEqual([0, 2])
  })

  // A label given along with an index serves as a cross-check. "Send" with index 0 presses
  // nothing, while the looser "the Send button" is accepted for index 1.
  test.each([
    [{ index: 0, label: 'Send' }, []],
    [{ index: 1, label: 'the Send button' }, ['press']],
    [{ index: 0, label: 'Mara' }, ['press']],
  ])('does not press by an index that contradicts the label: %j', async (target, pressed) => {
    const { run, screen } = handsOnFakeScreen([[sequence({ op: 'ax_click', ...target })], [FINISH]])
    await run('send')
    expect(actionsOf(screen.inputs)).toEqual(pressed)
  })

  const press = (label: string) => ({ op: 'ax_click', label })
  const comment = { op: 'ax_type', label: 'Comment', text: 'Fine' }
  // When two buttons carry the same label, the label alone suffices for an act that can be undone,
  // or for the button of a form just filled in. Deleting needs an index, and so does paying when
  // no such form leads to the button. The last column lists the rows acted on: 0 and 1 are the
  // twins, 9 is the Comment field and 8 the Post button.
  test.each([
    ['one that deletes, by its label', [press('Cancel booking')], []],
    ['one that deletes, by its index', [{ ...press('Cancel booking'), index: 1 }], [1]],
    ['one that pays, by its label', [press('Pay')], []],
    ['one that can be undone', [press('Add to cart')], [0]],
    ['the one of a form that was just filled in', [comment, press('Send')], [9, 0]],
    ['one that deletes, in such a form', [comment, press('Cancel booking')], [9]],
    ["none for the browser's own field", [{ ...comment, label: 'Address' }, press('Send')], [10]],
    ['none for a search', [{ ...comment, label: 'Search bills' }, press('Pay')], [11]],
    ['none above the text', [{ ...comment, text: 'A second draft' }, press('Send')], [9]],
    ['one after the form was sent', [comment, press('Post'), press('Approve')], [9, 8]],
  ])('of two equal buttons of a page, presses %s', async (_, steps, pressed) => {
    const { run, screen } = handsOnFakeScreen([[sequence(...steps)], [FINISH]])
    const inPage = (index: number, tag: string, label: string) =>
      row(index, tag, label, { target: { id: `${index}`, document: 'https://stays.example/' } })
    const { label } = steps.at(-1)!
    // The twins take their label from the last step, so the ambiguity always concerns the final
    // press.
    const twins = [0, 1].map((index) => inPage(index, 'button', label))
    const others = [inPage(8, 'button', 'Post'), inPage(9, 'textfield', 'Comment')]
    // This field already holds "A second draft", the same text that one case types into Comment.
    // In that case neither twin is pressed.
    const below = { ...inPage(11, 'textfield', 'Search bills'), value: 'A second draft' }
    // The Address row is built without a document in its target, which marks it as the browser's
    // own field and not part of the page.
    const elements = [...twins, ...others, row(10, 'textfield', 'Address'), below]
    screen.capture = { frontApp: 'Browser', elements }
    await run()
    expect(screen.inputs.map(({ index }) => index)).toEqual(pressed)
  })

  test.each([
    ['neither, by its label', 'Amount', {}, [0]],
    ['the second, by its index', 'Amount', { index: 3 }, [0, 3]],
    ['the first below a card number', 'Card number', {}, [0, 1]],
  ])('in a payment with two equal buttons, presses %s', async (_, label, target, pressed) => {
    const fill = { op: 'ax_type', index: 0, text: '20' }
    const { run, screen } = handsOnFakeScreen([[sequence(fill, { ...press('Pay'), ...target })], [FINISH]])
    // Odd positions become buttons, so the page reads field, Pay, Amount, Pay in rows 0 to 3.
    // Filling row 0 decides between the two Pay buttons when that field is a card number, but not
    // when it is one of two Amount fields; then an index is needed.
    const elements = [label, 'Pay', 'Amount', 'Pay'].map((name, index) =>
      row(index, index % 2 ? 'button' : 'textfield', name, {
        target: { id: `${index}`, document: 'https://bills.example/' },
      }),
    )
    screen.capture = { frontApp: 'Browser', elements }
    await run('change', { step: { ask_id: 'a', id: 's', confirmed: false, effect: 'money' } })
    expect(screen.inputs.map(({ index }) => index)).toEqual(pressed)
  })

  // The direction may come under either name and in any case, and scrolling goes down if none is
  // given. A word that is no direction is refused instead of falling back to down.
  test.each([
    [{ direction: 'Up' }, ['up']],
    [{ scroll_direction: 'left' }, ['left']],
    [{}, ['down']],
    [{ direction: 'sideways' }, []],
  ])('scrolls as %j says', async (step, directions) => {
    const { run, screen } = handsOnFakeScreen([[sequence({ op: 'scroll', ...step })], [FINISH]])
    await run()
    expect(screen.inputs.map(({ scroll_direction }) => scroll_direction)).toEqual(directions)
  })

  test('does not press Return when the field does not hold the typed text', async () => {
    // The focused field reports "he" although "hello" was typed. Pressing Return now would send a
    // fragment.
    const readFocusedElement = async () => ({
      none: false,
      role: 'AXTextField',
      subrole: '',
      autocomplete: false,
      value: 'he',
    })
    const { run, screen, toldIn } = handsOnFakeScreen([[sequence(TYPE, RETURN), FINISH], [FINISH]], {
      accessibility: { readFocusedElement },
    })
    await run('send')
    expect(actionsOf(screen.inputs)).toEqual(['type'])
    // The finish in the same reply is turned down as well, because an earlier call of that turn
    // failed. The model has to finish anew in its second turn.
    expect(toldIn(2)).toMatch(/not_typed.*an earlier call of this turn failed/)
  })
})

describe('endings', () => {
  test.each([
    [
      'with a question',
      false,
      { status: 'needs_user', summary: expect.stringContaining('You switched to Mail') },
    ],
    ['when a background task goes on in the window', true, { status: 'failed', error: 'still_working' }],
  ])('ends %s when the user has switched to another app', async (_, ok, ending) => {
    const { run, screen, deps, requests } = handsOnFakeScreen([[sequence(TYPE)]])
    const window = { app: 'Chat', pid: 1, windowId: 2 }
    // Without this the fake's default answer applies, and the run ends with a question to the
    // user. With a window handed over, the run reports `still_working` because the task goes on
    // there.
    if (ok) deps.handoffToBackground.mockResolvedValue({ ok, window })
    // The run must first see Chat in front, so that the later refusal under Mail reads as a switch
    // made by the user.
    vi.mocked(deps.computerAct.computerTurn).mockResolvedValueOnce({
      ok: true,
      screenshot: '',
      width: 1,
      height: 1,
      ...screen.capture,
    })
    screen.capture = { frontApp: 'Mail' }
    screen.refusals = [{ ok: false, focusChanged: true }]
    expect(await run()).toMatchObject(ending)
    expect(deps.handoffToBackground).toHaveBeenCalledWith(
      expect.objectContaining({ app: 'Chat', goal: 'the task', front: 'Mail' }),
    )
    // The run ends without another model request: the model gets no chance to act in the app the
    // user has moved to.
    expect(requests).toHaveLength(1)
  })

  test('goes on when the user returns from an app in which the task may not type', async () => {
    const { run, screen, deps, toldIn } = handsOnFakeScreen([[sequence(TYPE)], [sequence(TYPE)], [FINISH]])
    const error = 'task-focus: Mail is in front but this task has not chosen it, so nothing was typed.'
    const shown = { ok: true, screenshot: '', width: 1, height: 1, ...screen.capture }
    // Mail is in front for the first look only; later looks show Chat again. The refused typing is
    // reported to the model with its reason, and the second attempt goes through, so the inputs
    // hold a single `type`.
    vi.mocked(deps.computerAct.computerTurn).mockResolvedValueOnce({ ...shown, frontApp: 'Mail' })
    screen.refusals = [{ ok: false, focusChanged: true, error }]
    expect(await run()).toMatchObject({ status: 'done' })
    expect(toldIn(2)).toContain(error)
    expect(actionsOf(screen.inputs)).toEqual(['type'])
  })

  test('does not ask the model while a system dialog is on screen', async () => {
    const { run, deps, requests } = handsOnFakeScreen([[FINISH]])
    const systemDialog = { kind: 'permission', line: 'A dialog.' }
    // The dialog is there for one look. The hands look a second time before they involve the
    // model, which makes two captures but one request.
    vi.mocked(deps.computerAct.computerTurn).mockResolvedValueOnce({
      ok: true,
      screenshot: '',
      width: 1,
      height: 1,
      systemDialog,
    })
    expect((await run()).status).toBe('done')
    expect([vi.mocked(deps.computerAct.computerTurn).mock.calls.length, requests.length]).toEqual([2, 1])
  })

  test('names the observation that shows the end', async () => {
    const { run, deps } = handsOnFakeScreen([[sequence(TYPE)], [FINISH]])
    const { lastObservation } = await run()
    const observation = expect.objectContaining({ observationId: lastObservation })
    // This check comes first because an id that is undefined on both sides could otherwise count
    // as a match.
    expect(lastObservation).toBeTruthy()
    expect(deps.computerAct.computerTurn).toHaveBeenLastCalledWith(observation)
  })

  test('does not take a failed capture as proof that something is gone', async () => {
    const finish = use('finish', { wrap_up: 'Closed.', checks: [{ label: 'Send', state: 'gone' }] })
    const { run, deps } = handsOnFakeScreen([[finish]])
    // The argument is evaluated before the mock is changed, so the first look is a good capture
    // taken from the fake and later ones fail. A failed capture has no Send row either, but that
    // absence must not fulfil the check for `gone`.
    deps.computerAct.computerTurn
      .mockResolvedValueOnce(await deps.computerAct.computerTurn())
      .mockResolvedValue({ ok: false })
    expect(await run('change', { maxSteps: 1 })).toMatchObject({ unresolved: true })
  })

  test('fails when the model gives up after an act that worked', async () => {
    const giveUp = use('finish', { wrap_up: 'I found no such note.', unresolved: true })
    const { run } = handsOnFakeScreen([[sequence({ op: 'key', text: 'tab' })], [giveUp]])
    // Giving up counts as a failure even if an act succeeded, and the summary mentions those acts
    // so that the caller does not assume an untouched screen.
    expect(await run()).toMatchObject({
      status: 'failed',
      summary: 'I found no such note. (some of its acts ran)',
    })
  })

  test('looks up the documented commands of the app in front', async () => {
    const find = (query: string) => use('find_command', { query })
    const windowControls = async () => [{ label: 'Narrow gaps', role: 'button', group: 'Layout' }]
    // "mask" is found among the documented commands for Chat. "gap" is not, so the answer falls
    // back to the labels of the controls in the window and finds "Narrow gaps".
    const { run, toldIn, deps } = handsOnFakeScreen([[find('mask')], [find('gap')], [FINISH]], {
      computerAct: { windowControls },
    })
    deps.apps.runningAppsDetailed = async () => [{ name: 'Chat', pid: 7 }]
    await run()
    expect(toldIn(2)).toContain('mask in Chat')
    expect(toldIn(3)).toMatch(/Nothing that fits is documented.*button .*Narrow gaps.* in .*Layout/)
  })

  test('refuses a finish whose checks do not hold once, and then reports it as unresolved', async () => {
    const finish = use('finish', { wrap_up: 'Sent.', checks: [{ label: 'Send', state: 'appears' }] })
    const { run, toldIn } = handsOnFakeScreen([[finish], [finish]])
    expect(await run()).toMatchObject({ status: 'done', unresolved: true })
    // Send was on screen from the start, so one row before and one after is no appearance. The
    // first finish is sent back with these counts; the second is accepted but marked unresolved,
    // which keeps the model from looping on a check that cannot hold.
    expect(toldIn(2)).toContain('1 before, 1 after, did not hold')
  })

  // The limit is kept between 1 and 40: 0 is raised to one turn and 99 is cut to forty. No finish
  // is scripted, so the limit is what ends the run.
  test.each([
    [0, 1],
    [99, 40],
  ])('stops a run with maxSteps %i after %i turns', async (maxSteps, turns) => {
    const { run } = handsOnFakeScreen([])
    expect(await run('read', { maxSteps })).toMatchObject({
      status: 'stopped',
      summary: expect.stringContaining(`after ${turns} turns`),
    })
  })

  test('ends at once on a stop, although the executor never answers', async () => {
    // The stop comes while the act is under way, and its promise never settles. The run can
    // therefore end only if it does not wait for the executor.
    const { run, stop, deps } = handsOnFakeScreen([[sequence(TYPE, RETURN)]], {
      computerAct: { axAction: () => new Promise(() => stop.abort()) },
    })
    expect(await run()).toMatchObject({ status: 'stopped', summary: STOPPED_SUMMARY })
    expect(deps.input.cancelSynthInput).toHaveBeenCalledWith('signal-abort')
    expect(deps.computerAct.computerToolsetSignal).toHaveBeenCalledWith({ kind: 'abort' })
  })

  test("leaves the next ask's input alone when it was stopped before it began", async () => {
    const { run, stop, deps, requests } = handsOnFakeScreen([[sequence(TYPE)]])
    // Aborting before the run starts takes the early return, where no input is cancelled and no
    // abort is signalled. By then the input in flight may belong to another ask.
    stop.abort()
    expect(await run()).toEqual({ status: 'stopped', summary: STOPPED_SUMMARY, receipts: [] })
    expect(deps.input.cancelSynthInput).not.toHaveBeenCalled()
    expect(deps.computerAct.computerToolsetSignal).not.toHaveBeenCalled()
    expect(requests).toEqual([])
  })

  test('does not make a call that was cut off, and asks for it again', async () => {
    const replies = [{ content: [sequence(TYPE)], cutCalls: [sequence(TYPE).id] }, { content: [FINISH] }]
    const requests: unknown[] = []
    const stream = async (request: unknown) => {
      // The request is copied as it stands at this moment, since later turns could still add to
      // the same object.
      requests.push(structuredClone(request))
      return { success: true, ...replies.shift() } as never
    }
    const { run, screen } = handsOnFakeScreen([], { turnClient: { stream } })
    expect(await run()).toMatchObject({ status: 'done' })
    expect(screen.inputs).toEqual([])
    // The cut-off call may have incomplete arguments, so it is not carried out; the model is told
    // to repeat it in smaller pieces.
    expect(JSON.stringify(requests[1])).toContain('Make it again in smaller pieces')
  })

  // A rate limit or an unavailable model is temporary and the turn is tried again, which reaches
  // the scripted finish. A `lasting` refusal ends the run with its own message as the summary,
  // although its status is 503 as well, and a rejected request fails at once.
  test.each([
    [{ status: 429, kind: 'rate_limited', retryAfterMs: 20 }, { status: 'done' }],
    [{ status: 503, kind: 'model_unavailable' }, { status: 'done' }],
    [
      { status: 503, lasting: true, message: 'Set the key.' },
      { status: 'failed', summary: 'Set the key.' },
    ],
    [
      { status: 400, kind: 'model_rejected' },
      { status: 'failed', error: 'model_failed' },
    ],
  ])('after the refusal %j of a turn, the run ends with %j', async (refusal, ending) => {
    const replies = [
      { success: false, ...refusal },
      { success: true, content: [FINISH] },
    ]
    const { run } = handsOnFakeScreen([], { turnClient: { stream: async () => replies.shift() as never } })
    expect(await run()).toMatchObject(ending)
  })

  test('carries out nothing of a reply that broke off', async () => {
    // The reply claims success and contains a complete call, but `streamFailed` outweighs both.
    // Every attempt gets this same reply, so the run ends as failed with no input.
    const stream = async () => ({ success: true, streamFailed: true, content: [sequence(TYPE)] }) as never
    const { run, screen } = handsOnFakeScreen([], { turnClient: { stream } })
    expect(await run()).toMatchObject({ status: 'failed', error: 'model_failed' })
    expect(screen.inputs).toEqual([])
  })
})

test.each([
  ['€ 14', 1],
  ['€ 41', 0],
])(
  'names the amount before a payment, and pays nothing when it has become %s meanwhile',
  async (total, presses) => {
    const { screen, ask, run } = handsOnFakeScreen([[sequence({ op: 'ax_click', index: 0 })], [FINISH]])
    const basket = (sum: string) => ({
      frontApp: 'Safari',
      url: 'https://shop.example/basket',
      elements: [row(0, 'button', 'Place order'), row(1, 'text', `Total: ${sum}`)],
    })
    screen.capture = basket('€ 14')
    ask.mockImplementation(async ({ question }) => {
      screen.capture = basket(total)
      // The yes depends on the question ending with the amount and the shop's host, so the first
      // case also proves that the user was told both. While the question is open, the total
      // becomes the one under test: € 14 still matches and is paid, € 41 does not and nothing is
      // pressed.
      return question.endsWith('money: € 14 at shop.example.')
    })
    await run('change', { step: { ask_id: 'a', id: 's', confirmed: false, effect: 'money' } })
    expect([ask.mock.calls.length, screen.inputs.length]).toEqual([1, presses])
  },
)
