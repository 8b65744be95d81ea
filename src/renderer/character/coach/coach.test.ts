/*
 * Plays the learner against the coach on a simulated desktop. A tour gets its stops in one go,
 * while a walkthrough takes the next scripted step from the backend whenever it moves on or needs
 * an answer. The tests click, speak, press card buttons or change the screen, let time pass, and
 * then read the card, the ring and the island. The number of requests tells whether the learner's
 * words stayed inside the guide or became a new ask.
 */
import { describe, expect, it } from 'vitest'
import { EMPTY_KNOWLEDGE } from '../../../shared/ipc/app-knowledge.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../shared/ipc/loop.ts'
import { NEXT_STEP_MS, openCoach } from './coach.testing.ts'

/**
 * The test screen has no control called "Missing", so that stop gets a card without a ring.
 */
const STOPS = ['Save', 'Missing', 'Share'].map((target) => ({ target, explanation: `About ${target}.` }))
/**
 * Index 2 is the Share button of the test screen, so this step can be ringed. The typing step
 * below names no control and has a card alone.
 */
const CLICK = { action: 'click', say: 'Click Share.', targetIndex: 2 }
const TYPE = { action: 'type', say: 'Type a name.' }
const DONE = { action: 'done', say: 'It is shared.' }

describe('a tour', () => {
  it('moves on a click, a word and a button, and shows a stop that it cannot ring', async () => {
    const page = await openCoach()
    await page.tour(STOPS)
    expect(page.desktop).toMatchObject({ ring: 'Save', card: { step: 1, total: 3, ring: true } })
    await page.clickRing()
    expect(page.desktop).toMatchObject({ ring: '', card: { step: 2, ring: false } })
    await page.ask('go back')
    // Asking for time must leave the tour where "go back" has put it, at step 1.
    await page.ask('hold on a second')
    expect(page.desktop).toMatchObject({ ring: 'Save', card: { step: 1 } })
    page.app.intake.submitAsk('Okay.')
    await page.wait()
    expect(page.desktop.card?.step).toBe(2)
    // From step 2, the first press leads to step 3 and the second goes past the last stop, which
    // ends the tour.
    for (const _stop of STOPS.slice(1)) await page.press('next')
    expect(page.desktop).toMatchObject({ ring: '', card: null })
    // One request covers the whole tour, so none of the words spoken on the way was taken for a
    // new ask.
    expect([page.island().answer, page.requests().length, page.taskEvents().at(-1)]).toEqual([
      "That's the tour of Notes.",
      1,
      'task_completed',
    ])
  })

  it('stays at its stop for a question about it', async () => {
    const page = await openCoach()
    await page.tour(STOPS)
    // These words ask for the same stop once more, so the card stays and no second request goes
    // out.
    await page.ask('What does that do?')
    await page.wait(NEXT_STEP_MS)
    expect([page.desktop, page.requests().length]).toMatchObject([{ ring: 'Save', card: { step: 1 } }, 1])
  })

  it('waits at its stop while a question is answered', async () => {
    const page = await openCoach()
    await page.tour(STOPS)
    await page.press('next')
    // This question is not about the stop itself, so it becomes the second request. The card makes
    // way for the answer, and "continue" brings back step 2 without a third request.
    await page.ask('is this free?')
    expect(page.desktop.card).toBeNull()
    await page.end({ answer: 'Yes, it is free.' })
    expect(page.island().nextAction?.label).toBe('Go on with the tour')
    await page.ask('continue')
    await page.wait()
    expect([page.desktop.card?.step, page.requests().length]).toEqual([2, 2])
  })

  it('rings a control that fills the window, not a small one whose label contains its name', async () => {
    const page = await openCoach()
    const [small] = page.elements
    // Both labels contain "note", and the large text area comes last. The exact name has to win
    // over both size and order.
    page.elements.push(
      { ...small!, label: 'New note' },
      { ...small!, label: 'Note', tag: 'textarea', bbox: { x: 100, y: 40, w: 600, h: 400 } },
    )
    await page.tour([{ target: 'Note', explanation: 'The text.' }])
    expect(page.desktop.ring).toBe('Note')
  })

  it("uses the screen's own controls when the backend fails", async () => {
    const page = await openCoach()
    const block = '- Save: keeps the note | keys: ⌘S'
    page.bridge.atlasKnowledgeForAsk.mockResolvedValue({ ...EMPTY_KNOWLEDGE, block })
    // No stops are given here, so the tour has to be built from the controls on the screen. The
    // card's text is the matching line of the notes without its bullet and its keys part.
    await page.tour()
    expect(page.sent).toMatchObject([{ mode: 'tour', notes: block }])
    expect(page.desktop.card).toMatchObject({ title: 'Save', text: 'Save: keeps the note', total: 3 })
  })
})

describe.each(['tour', 'walk'] as const)('a %s', (kind) => {
  type Page = Awaited<ReturnType<typeof openCoach>>
  it('waits its whole time again when it is asked to wait', async () => {
    const page = await openCoach()
    await (kind === 'tour' ? page.tour(STOPS) : page.walk(CLICK))
    // Five rounds make 300 seconds, while an untouched walkthrough has already ended after 130.
    // The card can survive only if each "wait a minute" starts the waiting time afresh.
    for (let minute = 0; minute < 5; minute++) {
      await page.wait(60_000)
      await page.ask('wait a minute')
    }
    expect([page.desktop.card?.step, page.requests().length]).toEqual([1, 1])
  })

  it.each([
    ["the island's stop", (page: Page) => page.stop()],
    ["the card's close button", (page: Page) => page.press('close')],
    ['the word "stop"', (page: Page) => page.ask('stop')],
    ['a new ask', (page: Page) => page.ask('open Slack')],
  ])('is gone for good after %s', async (_name, end) => {
    const page = await openCoach()
    await (kind === 'tour' ? page.tour(STOPS) : page.walk(CLICK, TYPE))
    await end(page)
    // A late click and ten more minutes would bring the card back if a listener or timer of the
    // ended guide were still at work.
    await page.clickRing()
    await page.wait(600_000)
    expect(page.desktop).toMatchObject({ ring: '', card: null })
    expect([
      page.island().answer,
      page.island().nextAction,
      page.app.controller.task.interactionMode,
    ]).toEqual(['', null, ''])
  })
})

describe('a walkthrough', () => {
  it('goes on after questions about its step, and ends when the model finds that they are about something else', async () => {
    const page = await openCoach()
    // Each remark uses up one scripted step: the first question brings the click again, the second
    // remark brings the typing step, and the last question brings "other", which ends the
    // walkthrough. That last question then goes out as an ask of its own.
    await page.walk(CLICK, CLICK, TYPE, { action: 'other', say: 'Okay.' })
    await page.ask('is this free?')
    await page.wait(NEXT_STEP_MS)
    await page.ask('the button is greyed out')
    await page.wait(NEXT_STEP_MS)
    expect([page.desktop.card?.text, page.requests().length]).toEqual(['Type a name.', 1])
    await page.ask('Who won the match yesterday?')
    await page.wait(NEXT_STEP_MS)
    expect(page.desktop.card).toBeNull()
    expect(
      page
        .requests()
        .map(({ said }) => said)
        .slice(1),
    ).toEqual(['Who won the match yesterday?'])
  })

  it('follows the route through a click and the Done action, and tells the backend what was done', async () => {
    const page = await openCoach()
    // The detail is joined to the spoken line on the card. A planProgress of 2 makes the second
    // part of the route the current one, so the last request lists the first as done.
    await page.walk({ ...CLICK, detail: 'It is at the top.', planProgress: 2 }, TYPE, DONE)
    const text = 'Click Share. It is at the top.'
    expect(page.desktop).toMatchObject({ ring: 'Share', card: { step: 1, text } })
    await page.clickRing()
    expect(page.desktop.card).toMatchObject({ step: 2, ring: false })
    // Sends the words behind the island's Done action, as choosing it would. The typing step has
    // no ring that could be clicked.
    await page.ask(page.island().nextAction!.ask)
    await page.wait(NEXT_STEP_MS)
    expect([page.island().answer, page.desktop.card]).toEqual(['It is shared.', null])
    expect(page.sent.at(-1)).toMatchObject({
      projectContext: expect.stringContaining('1. [DONE] First\n2. [CURRENT] Second'),
      history: [{ action: 'context' }, { say: CLICK.say, result: 'done' }, { say: TYPE.say, result: 'done' }],
    })
  })

  it.each([true, false])('opens an address with the leave of the main process: %s', async (mayOpen) => {
    const page = await openCoach()
    page.main.answer(IPC_DOMAIN.loop, LOOP_IPC.mayOpen, () => mayOpen)
    page.desktop.front = 'Safari'
    const address = 'https://eve.example/plant-the-beans'
    await page.walk({ action: 'navigate', say: 'Go to the site.', navigateUrl: address }, TYPE)
    await page.wait(NEXT_STEP_MS)
    const [[askId, asked, seen] = []] = page.main.calls(IPC_DOMAIN.loop, LOOP_IPC.mayOpen)
    // The main process gets the id of the ask, the address, and the text seen on the screen with
    // the app it came from.
    expect([askId, asked, seen]).toEqual([
      page.requests()[0]!.ask_id,
      address,
      [{ text: expect.stringContaining('Share'), from: 'Safari' }],
    ])
    // Without leave the address stays closed and the card keeps the step for the learner. With
    // leave the walkthrough goes straight on to typing.
    expect(page.bridge.openUrl).toHaveBeenCalledTimes(mayOpen ? 1 : 0)
    expect(page.desktop.card?.text).toBe(mayOpen ? TYPE.say : 'Go to the site.')
  })

  it('says what it does while the backend works out a step', async () => {
    const page = await openCoach()
    const { guide } = page.bridge.edge
    const pending = Promise.withResolvers<void>()
    // Holds the backend's reply back until the promise is resolved, so that the island can be read
    // while the step is still being worked out.
    page.bridge.edge.guide = (request) => pending.promise.then(() => guide(request))
    await page.walk(CLICK)
    expect(page.island()).toMatchObject({
      active: true,
      thinking: true,
      intent: 'Working out the first step…',
    })
    pending.resolve()
    await page.wait(NEXT_STEP_MS)
    expect(page.island().intent).toBe('Click Share.')
    // This reply never comes, which keeps the island in its thinking state for the check below.
    page.bridge.edge.guide = () => new Promise(() => {})
    await page.clickRing()
    expect(page.island()).toMatchObject({ thinking: true, intent: 'Working out the next step…' })
  })

  // The columns are the step, the new shade of the screen and the expected step number. A shade of
  // 5 is enough to move typing on but not a ringed click, which takes a larger change such as 40.
  // Two names occur twice, so the title adds the index of the row.
  it.each([
    ['a ringed click', CLICK, 5, 1],
    ['a ringed click', CLICK, 40, 2],
    ['typing', TYPE, 5, 2],
    ['typing', TYPE, 0, 1],
  ])(
    'is, after %s (%#) and a screen change without a click, at the expected step',
    async (_name, step, shade, number) => {
      const page = await openCoach()
      await page.walk(step, { action: 'key', say: 'Press Return.' })
      page.desktop.shade = shade
      await page.wait(10_000)
      expect(page.desktop.card?.step).toBe(number)
    },
  )

  const KEY = { action: 'key', say: 'Press Return.' }
  const EXACT = { ...TYPE, typeText: 'Hello there' }
  const QUOTED = { ...TYPE, typeText: "Don't wait" }
  // The columns after the step are the change to the field, the wait in milliseconds and the
  // expected step number. Exact text is compared without regard to case, doubled spaces or curled
  // quotes, and counts within 2 seconds. Free text counts after a pause: "Hi" is still open at 2
  // seconds and done at 6. A changed label alone is not typing, though after Return a new label
  // "Hi" shows that the text was sent.
  it.each([
    ['the exact text', EXACT, { value: 'hello  there' }, 2000, 2],
    ['a straight quote that the app has curled', QUOTED, { value: 'Don’t  wait' }, 2000, 2],
    ['a time', { ...TYPE, typeText: '10:30' }, { value: '10:30' }, 2000, 2],
    ['half of the exact text', EXACT, { value: 'Hello' }, 20_000, 1],
    ['half of a text that the app suggests', EXACT, { label: 'Hello there', value: 'Hel' }, 2000, 1],
    ['a text of their own, and pauses', TYPE, { value: 'Hi' }, 6000, 2],
    ['a text of their own, and goes on', TYPE, { value: 'Hi' }, 2000, 1],
    ['nothing while the song plays on', TYPE, { label: '02:31' }, 20_000, 1],
    ['nothing while a message comes in', TYPE, { label: 'Hi' }, 20_000, 1],
    ['nothing while a message grows older', KEY, { label: '3 min ago' }, 20_000, 1],
    ['Return, which sends the text', KEY, { label: 'Hi' }, 2000, 2],
    ['a correction before Return', KEY, { value: 'Hi' }, 2000, 1],
  ])(
    'notices on a nearly unchanged screen that the learner typed %s',
    async (_what, step, text, ms, number) => {
      const page = await openCoach()
      const field = { ...page.elements[0]!, tag: 'textfield', label: '02:30', value: '' }
      page.elements.push(field)
      await page.walk(step, DONE)
      // Puts a changed copy in place of the field, so that whatever still holds the earlier object
      // keeps its old value to compare with.
      page.elements[page.elements.indexOf(field)] = { ...field, ...text }
      page.desktop.corner = 1
      await page.wait(ms)
      // The script ends after this step, so moving on closes the card. A missing card therefore
      // counts as step 2.
      expect(page.desktop.card?.step ?? 2).toBe(number)
    },
  )

  it('notices a message that the learner typed and sent without a pause', async () => {
    const page = await openCoach()
    const field = { ...page.elements[0]!, tag: 'textfield', label: 'Message', value: '' }
    page.elements.push(field)
    await page.walk(TYPE, DONE)
    page.elements[page.elements.indexOf(field)] = { ...field, value: 'Hi' }
    page.desktop.corner = 1
    await page.wait(1000)
    // Swaps the filled field for the sent message and an empty field. The text stood there for one
    // second, too short to count as a pause, so the message itself has to show that the learner is
    // done.
    page.elements.splice(-1, 1, { ...field, tag: 'text', label: 'Hi' }, field)
    page.desktop.corner = 0
    await page.wait(6000)
    expect(page.desktop.card?.step ?? 2).toBe(2)
  })

  // The same moderate change in a corner means different things. Without a ring it is the best
  // sign that the click happened, but beside a ring or during typing it proves nothing about the
  // step.
  it.each([
    ['a menu that opens without a ring', { action: 'click', say: 'Open the File menu.' }, 2],
    ['a menu that opens beside the ring', CLICK, 1],
    ['a suggestion while the learner types', TYPE, 1],
  ])('is, after %s, at the expected step', async (_name, step, number) => {
    const page = await openCoach()
    await page.walk(step, KEY)
    page.desktop.corner = 12
    await page.wait(10_000)
    expect(page.desktop.card?.step).toBe(number)
  })

  it('answers "What is Notes?" from what it knows of the computer, and passes on what the web says', async () => {
    const page = await openCoach()
    await page.walk({ action: 'ask', say: 'What is Notes?' }, CLICK)
    await page.wait(NEXT_STEP_MS)
    // The question was answered without the learner, so the click is still the first step on the
    // card.
    expect(page.desktop.card?.step).toBe(1)
    const { notes, history } = page.sent.at(-1)!
    // The s flag lets the pattern run across line breaks, since the web's text may stand on a
    // later line than the facts about the app.
    expect(notes).toMatch(
      /Notes is a real app on this Mac: installed, running, frontmost\..*Choose Share in/s,
    )
    expect(JSON.stringify(history)).toMatch(/What is Notes\?.*answered/)
  })

  it('advances a copy step only when the clipboard has changed', async () => {
    const page = await openCoach()
    await page.walk({ action: 'click', say: 'Click Copy.', targetIndex: 3 }, TYPE)
    // Clicking Copy does not prove that anything was copied, so the step holds until the clipboard
    // has new content.
    await page.clickRing()
    expect(page.desktop.card?.step).toBe(1)
    page.desktop.clipboard = 'new'
    await page.wait(NEXT_STEP_MS)
    expect(page.desktop.card?.step).toBe(2)
  })

  it("keeps waiting after Done while the learner's app cannot be brought back", async () => {
    const page = await openCoach()
    await page.walk(CLICK, TYPE)
    // With Jarn's own window in front, the coach cannot go on with the learner's app. The first
    // Done therefore leaves a hint on the island, and the second one, with Notes in front again,
    // moves to step 2.
    page.desktop.front = 'Jarn'
    await page.press('next')
    expect(page.bridge.activateApp).toHaveBeenCalledWith({ pid: 7, onlyIfJarn: true })
    expect(page.island().transcript).toBe('Switch back to Notes, then choose Done to continue.')
    page.desktop.front = 'Notes'
    await page.press('next')
    expect(page.desktop.card?.step).toBe(2)
  })

  // The label decides when it disagrees with the index, and it may carry extra words such as "the"
  // and "button".
  it.each([
    ['the index is that of another control', { targetIndex: 1, targetLabel: 'Share' }],
    ['there is no index', { targetLabel: 'the Share button' }],
  ])('rings the control that the step names when %s', async (_when, target) => {
    const page = await openCoach()
    await page.walk({ action: 'click', say: 'Click it.', ...target })
    expect(page.desktop.ring).toBe('Share')
  })

  it('lets Jarn take over on "just do it"', async () => {
    const page = await openCoach()
    await page.walk({ action: 'click', say: 'Click Share.', targetIndex: 2 })
    await page.wait(NEXT_STEP_MS)
    // These words hand the task over, so they leave the walkthrough and arrive as a new request.
    await page.ask('just do it')
    expect(page.requests().at(-1)?.said).toBe('just do it')
  })

  it("passes the learner's remark and reply on, without a new ask", async () => {
    const page = await openCoach()
    await page.walk(CLICK, { action: 'ask', say: 'Which one? 🙂', choices: ['A', '👍', 'B', 'C', 'D'] }, TYPE)
    await page.ask("I can't find it")
    await page.wait(NEXT_STEP_MS)
    // Emoji are dropped from the question and the choices, and then three choices are kept: A, 👍,
    // B, C, D becomes A, B, C.
    expect(page.island()).toMatchObject({ question: 'Which one?', choices: ['A', 'B', 'C'] })
    await page.reply('B')
    await page.wait(NEXT_STEP_MS)
    // The history is matched as JSON, where the quotation mark before the reply is escaped with a
    // backslash. The remark has to come before the reply.
    expect(JSON.stringify(page.sent.at(-1)?.history)).toMatch(/can't find it.*said: \\"B/)
    expect([page.desktop.card?.step, page.requests().length]).toEqual([1, 1])
  })

  it('passes on a new ask that was said in reply to its question', async () => {
    const page = await openCoach()
    await page.walk(
      { action: 'ask', say: 'Which one?', choices: ['A', 'B'] },
      { action: 'other', say: 'Okay.' },
    )
    // The reply is first given to the model, whose scripted "other" says that it does not belong
    // to the task. The same words then go out as a new request.
    await page.reply('what is the weather in Berlin?')
    await page.wait(NEXT_STEP_MS)
    expect(page.requests().at(-1)?.said).toBe('what is the weather in Berlin?')
  })

  it('opens an app itself, and asks the learner when that did not help', async () => {
    const page = await openCoach()
    const open = { action: 'click', say: 'Open Calendar.' }
    await page.walk(open, open)
    await page.wait(NEXT_STEP_MS)
    // The first time, the coach opens the app and the learner has nothing to do. When the same
    // step comes back, it appears on the card, and the app is not opened a second time.
    expect([page.bridge.openApp.mock.calls, page.desktop.card?.text]).toEqual([[['Calendar']], open.say])
  })

  it('leaves a control that is named like an app to the learner', async () => {
    const page = await openCoach()
    // A control on the screen with the app's name takes precedence, so the step is a click for the
    // learner and no app is opened.
    page.elements.push({ ...page.elements[0]!, index: 4, label: 'Calendar' })
    await page.walk({ action: 'click', say: 'Open Calendar.', targetIndex: 4 })
    expect([page.bridge.openApp.mock.calls, page.desktop.ring]).toEqual([[], 'Calendar'])
  })

  it.each([
    ['darwin', 'cmd+l'],
    ['win32', 'ctrl+l'],
  ])('types an address on %s after %s, and leaves Enter to the learner', async (platform, chord) => {
    const page = await openCoach()
    Object.assign(window.jarn, { platform })
    page.desktop.front = 'Google Chrome'
    await page.walk({ action: 'type', say: 'Enter https://a.org/x in the address bar.' })
    await page.wait(NEXT_STEP_MS)
    // The list is exact, so a third action such as pressing Enter would fail the test. The chord
    // comes first because it puts the cursor in the address bar.
    expect(page.bridge.execAction.mock.calls.flat()).toEqual([
      { action: 'key', text: chord },
      { action: 'type', text: 'https://a.org/x' },
    ])
  })

  it('types a command only once when its step comes again', async () => {
    const page = await openCoach()
    page.desktop.front = 'Terminal'
    const step = { action: 'type', say: 'List the files.', typeText: 'ls -l' }
    await page.walk(step, step)
    await page.wait(NEXT_STEP_MS)
    await page.press('next')
    // The repeated step shows the command on the card instead, so that it is not entered twice in
    // the terminal.
    expect(page.desktop.card).toMatchObject({ step: 2, text: expect.stringContaining('ls -l') })
    expect(page.bridge.execAction.mock.calls.flat()).toEqual([{ action: 'type', text: 'ls -l' }])
  })

  it('revises the route once when a step keeps coming back, and then gives up', async () => {
    const page = await openCoach()
    await page.walk(CLICK, CLICK, CLICK, CLICK)
    await page.clickRing()
    await page.clickRing()
    await page.wait(NEXT_STEP_MS)
    // The first plan request made the route at the start, so the second one is the revision. It
    // has to tell the backend which step was already given.
    expect(page.sent.filter(({ mode }) => mode === 'plan').at(1)?.ask).toContain(
      'already told to "Click Share."',
    )
    expect([page.island().answer, page.taskEvents().at(-1)]).toEqual([
      expect.stringContaining('same step'),
      'task_failed',
    ])
  })

  // An empty script makes the backend fail, which counts as a failed task. A script with one click
  // leaves the learner idle, which counts as a stopped one.
  it.each([
    ['the backend keeps failing', [], 'task_failed'],
    ['the learner does nothing', [CLICK], 'task_stopped'],
  ])('ends without claiming success when %s', async (_name, steps, event) => {
    const page = await openCoach()
    await page.walk(...steps)
    await page.wait(130_000)
    expect([page.desktop.card, page.taskEvents().at(-1), page.island().active]).toEqual([null, event, false])
  })
})

it('draws the explanation of an answer, and takes it down on a stop after the ask has ended', async () => {
  const page = await openCoach()
  const ops: string[] = []
  // Stands in for the drawing layer and records the order of its operations. It reports the
  // drawing as displayed, as a working layer would.
  window.jarn.overlaySceneOp = async ({ op }) => {
    ops.push(op)
    return { ok: true, displayed: true, revision: 1, markIds: [] }
  }
  await page.ask('Explain this')
  const mark = { id: 'm', kind: 'line' as const, filled: false, points: [] }
  page.send({ kind: 'explanation', beats: [{ id: 'b', speech: 'A line.', visual: { kind: 'shape', mark } }] })
  page.answer('It is a line.')
  // The ask has to end first, since the stop below must still clear a drawing that no running ask
  // owns any more.
  await page.end()
  expect(ops).toEqual(['add', 'guide'])
  page.stop()
  await page.wait(5000)
  // Skips the two operations from the drawing itself, so that just those caused by the stop are
  // compared.
  expect(ops.slice(2)).toEqual(['clearGroup', 'clear', 'guide'])
})
