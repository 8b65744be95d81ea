/*
 * Runs the character window against a real operations hub and a fake voice service, and checks
 * whether background news is spoken, becomes a card or is dropped. `setUp` joins the two: hub
 * changes are emitted to the page, and the page's calls are answered by the hub. The tests then
 * publish outcomes, push lines or press keys, let the delivery timers run with `wait`, and compare
 * what the voice was given with what the hub still holds.
 */
import { describe, expect, it } from 'vitest'
import { OperationHub } from '../../../main/daily/operations/hub.ts'
import { tempStorage } from '../../../main/daily/stored-file.testing.ts'
import { meetingNoticeKey, type OperationReport, operationId } from '../../../shared/daily/operations.ts'
import { NOTIFY_IPC, OPERATIONS_IPC, RESULT_CHECKS_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { SPEECH_MUTED_KEY } from '../speaking/speech.ts'
import { openWindow } from '../window/app.testing.ts'
import { OUTCOME_INBOX_KEY } from './background-speech.ts'
import { FLUSH_DELAY_MS } from './flush-scheduler.ts'
import { TAP_GREET_STALE_MS } from './greeting/tap-greeting.ts'
import { awayOpener } from './inbox/away-summary.ts'
import { INBOX_WAIT_MS } from './inbox/outcome-inbox.ts'
import { LATE_BEAT_MS } from './queue/outcome-queue.ts'
import { DELIVERY_RETRY_MS } from './queue/queued-deliveries.ts'
import { DELIVERY_QUEUE_KEY } from './queue/saved-queue.ts'

const { background, ptt, settings } = IPC_DOMAIN
const TIMER = 'Your 2 second timer is done.'
/**
 * Long enough for a scheduled flush to run and for the one that it schedules in turn.
 */
const A_FEW_TICKS_MS = 4 * FLUSH_DELAY_MS

/** The character window, with the real operations hub as its main process and a voice service that connects. */
async function setUp({ held = [] as string[], saved = undefined as unknown } = {}) {
  const moment = { locked: false, onCall: false }
  const hub: OperationHub = new OperationHub({
    storagePath: tempStorage().storagePath,
    // `bridge` is read only when the hub changes. It is assigned while the window opens, so
    // nothing may be published before that.
    onChange: (snapshot) => bridge.emit(background, OPERATIONS_IPC.update, snapshot),
  })
  // Holds back the answer to `takeSpoken` until the voice is set to connect. Otherwise a held line
  // could reach the page while no live line can open for it.
  const started = Promise.withResolvers<void>()
  let bridge: Awaited<ReturnType<typeof openWindow>>['main']
  const page = await openWindow((main) => {
    bridge = main
    if (saved) window.localStorage.setItem(DELIVERY_QUEUE_KEY, JSON.stringify(saved))
    main.answer(background, OPERATIONS_IPC.get, () => hub.snapshot())
    main.answer(background, OPERATIONS_IPC.publish, (report) => hub.publish(report))
    main.answer(background, OPERATIONS_IPC.deliver, (ids, state) => hub.deliver(ids, state))
    main.answer(background, OPERATIONS_IPC.acknowledge, (id) => hub.acknowledge(id))
    main.answer(background, NOTIFY_IPC.takeSpoken, () => started.promise.then(() => held))
    main.answer(background, RESULT_CHECKS_IPC.quiet, () => ({ ...moment, inMeeting: false, reasons: [] }))
    main.answer(settings, 'jarn:busy:quiet', () => ({ quiet: moment.onCall, reasons: [] }))
  })
  const { app, main, voice, wait } = page
  voice.outcome = 'connect'
  started.resolve()
  await wait()

  return {
    ...page,
    hub,
    moment,
    notify: (line: string) => main.emit(background, NOTIFY_IPC.speak, line),
    finish(id: string, report: Partial<OperationReport>) {
      const operation = { id, kind: report.kind ?? 'background-task' }
      // The hub files an outcome only for a change that it saw, so an operation has to run before
      // it completes.
      hub.publish({ ...operation, status: 'running' })
      return hub.publish({ ...operation, status: 'completed', ...report })!
    },
    async openLine() {
      app.line.host.attachAmbient()
      await wait()
      return voice.lines.at(-1)!
    },
    async tap() {
      main.emit(ptt, 'ptt:down', 'act')
      await wait(100)
      main.emit(ptt, 'ptt:up')
      await wait()
    },
    // Joins the lines of all sessions in order. A test that cares which session spoke has to read
    // `voice.lines` itself.
    spoken: () => voice.lines.flatMap((line) => line.spoken()),
    narrated: () => voice.lines.flatMap(({ session }) => session.narrate.mock.calls as unknown[][]),
    // Lists every outcome that the hub holds, with its state. An entry that is still `pending` is
    // therefore not yet a card, and an empty list means that nothing is left to show.
    cards: () => hub.snapshot().outcomes.map(({ state, spoken }) => `${state}: ${spoken}`),
  }
}

describe('a notification’s line', () => {
  it('is said once and in order, whether it was held for the page or pushed to it', async () => {
    // The wording matters: the speech contract would drop a line about looking at a chart as a
    // false claim if it were not tagged as `visualRendered`.
    const reminder = 'This is your reminder to take a look at the chart and verify it.'
    const { notify, wait, spoken, voice, cards } = await setUp({ held: [TIMER] })
    notify(reminder)
    await wait(2 * INBOX_WAIT_MS)
    expect([spoken(), voice.lines.length, cards()]).toEqual([[TIMER, reminder], 1, []])
  })

  it.each([true, false])('waits while the keys are held (a line is up: %s)', async (lineIsUp) => {
    const { main, notify, wait, spoken, voice, openLine } = await setUp()
    if (lineIsUp) await openLine()
    main.emit(ptt, 'ptt:down', 'act')
    notify(TIMER)
    await wait(A_FEW_TICKS_MS)
    // A flush opens no line during a capture, but it keeps the wish for one. The count thus stays
    // at 0 or 1 until the cancel, and the timer is said after it.
    expect([spoken(), voice.lines.length]).toEqual([[], Number(lineIsUp)])
    main.emit(ptt, 'ptt:cancel')
    await wait(A_FEW_TICKS_MS)
    expect(spoken()).toEqual([TIMER])
  })

  it('waits for the voice to finish, and opens a new line when that one ends first', async () => {
    const { notify, wait, voice, openLine } = await setUp()
    const first = await openLine()
    // A speaking session is not free, so the timer waits. The wish for a line outlives that
    // session, and the next flush opens a second one.
    first.session.speaking = true
    notify(TIMER)
    await wait(A_FEW_TICKS_MS)
    first.session.stop()
    await wait(A_FEW_TICKS_MS)
    expect(voice.lines.map((line) => line.spoken())).toEqual([[], [TIMER]])
  })

  it('becomes no card when it is about a meeting, which the island lists itself', async () => {
    const { finish, notify, wait, spoken, voice, cards } = await setUp()
    // The notice and the pushed line must have the same text, because `fileAsCards` recognises a
    // meeting's line by comparing it with the notice's result.
    const line = 'Standup starts in 5 minutes.'
    voice.outcome = 'refuse'
    const id = operationId('notify', `${meetingNoticeKey('a')}:1`)
    finish(id, { kind: 'notification', title: 'Standup', result: line, delivered: true })
    notify(line)
    await wait(2 * INBOX_WAIT_MS)
    expect([spoken(), cards()]).toEqual([[], []])
  })

  it.each(['without a voice service', 'while the voice is muted'])('becomes a card %s', async (when) => {
    const { hub, finish, notify, wait, spoken, voice, stored, cards } = await setUp()
    if (when.includes('muted')) stored.set(SPEECH_MUTED_KEY, '1')
    else voice.outcome = 'refuse'
    // The card takes its title from the notification whose result equals the line. Without such a
    // match it would be called "Notification".
    finish('notify:1', { kind: 'notification', title: 'Timer', result: TIMER, delivered: true })
    notify(TIMER)
    await wait(2 * INBOX_WAIT_MS)
    expect([spoken(), cards()]).toEqual([[], [`away: ${TIMER}`]])
    expect(hub.snapshot().outcomes).toMatchObject([{ title: 'Timer' }])
    // The wish for a line is cleared with the first attempt, so a voice service that refuses is
    // not called again and again.
    expect(voice.lines.length).toBeLessThan(2)
  })
})

describe('an outcome of the hub', () => {
  it('is said on a free line and then leaves the hub, unless another voice owns it', async () => {
    const { finish, wait, spoken, openLine, cards } = await setUp()
    await openLine()
    // The asterisks check that markup is removed before the voice gets the text.
    finish('background:1', { spoken: 'The **report** is ready.' })
    finish('notify:1', { spoken: 'Listed.', voice: 'list' })
    finish('delegated:1', { spoken: 'External.', voice: 'external' })
    await wait(2 * INBOX_WAIT_MS)
    expect([spoken(), cards()]).toEqual([['The report is ready.'], ['away: Listed.', 'pending: External.']])
  })

  it('becomes a card without a line, and is counted aloud once after the next answer', async () => {
    const { finish, wait, spoken, voice, cards, ask, end } = await setUp()
    finish('background:1', { spoken: 'Ready.' })
    await wait(2 * INBOX_WAIT_MS)
    // A hub outcome alone does not open a line, unlike a pushed notification. It waits for one and
    // is then filed as away.
    expect([voice.lines, cards()]).toEqual([[], ['away: Ready.']])

    await ask('open Notes')
    await wait(A_FEW_TICKS_MS)
    // The inbox stays quiet while a task is open, even though the ask has brought up a line.
    expect(spoken()).toEqual([])
    await end()
    await wait(INBOX_WAIT_MS)
    expect(spoken().filter((line) => line.startsWith('While'))).toEqual([
      "While you were away, 1 thing finished. It's in the notch.",
    ])
    // Counting does not tell the result itself, so the card has to stay.
    expect(cards()).toEqual(['away: Ready.'])
  })

  it('is counted by its status', () => {
    const statuses = ['completed', 'canceled', 'failed', 'waiting'] as const
    // A canceled operation counts as finished: completed and canceled make 2, failed makes 1 and
    // waiting makes 1.
    expect(awayOpener(statuses.map((status) => ({ status })))).toBe(
      "While you were away, 2 things finished, 1 failed and 1 needs you. They're in the notch.",
    )
  })
})

describe('the delivery queue', () => {
  it('files a coding session’s end as a card, and tells it later as old news', async () => {
    const { app, finish, wait, openLine, narrated, cards } = await setUp()
    finish('delegated:s', { spoken: 'Site finished.', voice: 'external' })
    app.delivery.background.queued.parkDelegated('done', 'The session ended.', 's')
    // With no line up, the beat grows too old to count as fresh news. The age in the expected text
    // below comes from this wait.
    await wait(2 * LATE_BEAT_MS)
    expect(cards()).toEqual(['away: Site finished.'])
    await openLine()
    await wait(2 * DELIVERY_RETRY_MS)
    expect(narrated()).toEqual([['finding', expect.stringMatching(/^The session ended\.\n.* 2 minutes ago/)]])
    // Once the voice has told it, the away card is gone as well.
    expect(cards()).toEqual([])
  })

  it('drops a line that a press cut off when the press turns out to be a new ask', async () => {
    const { app, wait, openLine, spoken } = await setUp()
    const line = await openLine()
    app.delivery.background.queued.parkSpoken({ kind: 'caption', text: 'And it closes at five.' })
    // The press ends with speech to come, so the parked caption must wait until the words are
    // known. A new ask then drops it, since a caption is a reply to the earlier conversation.
    line.on.onCaptureEnd({ committed: true, reason: 'release' })
    await wait(A_FEW_TICKS_MS)
    await line.hear('How are you')
    line.say('Fine.')
    await wait(2 * DELIVERY_RETRY_MS)
    expect(spoken()).toEqual([])
  })

  it('does not keep the island from resting when no line can drain it', async () => {
    const { app, voice, stored, notify, wait } = await setUp()
    voice.outcome = 'refuse'
    // The switch is read for each line, so setting it here sends the timer to the saved queue
    // instead of the inbox.
    stored.set(OUTCOME_INBOX_KEY, '0')
    notify(TIMER)
    await wait(A_FEW_TICKS_MS)
    expect(stored.get(DELIVERY_QUEUE_KEY)).toContain(TIMER)
    expect(app.controller.session.taskRest?.hold()).toBeNull()
  })

  it('shows what an earlier launch left unsaid as cards, and never speaks it', async () => {
    const row = { kind: 'outcome', at: Date.now() }
    // Only the first row becomes a card. The second names an operation, whose outcome is the hub's
    // to show, the caption belongs to a conversation that is over, and the null stands for a
    // damaged entry.
    const saved = [
      { ...row, id: 'a', text: TIMER },
      { ...row, id: 'b', text: 'The hub has this one.', operationId: 'background:1' },
      { ...row, id: 'c', text: 'Which one?', kind: 'caption' },
      null,
    ]
    const { wait, openLine, spoken, cards, stored } = await setUp({ saved })
    await openLine()
    await wait(INBOX_WAIT_MS)
    expect([spoken(), cards(), stored.has(DELIVERY_QUEUE_KEY)]).toEqual([[], [`away: ${TIMER}`], false])
  })
})

it('says nothing of the previous account', async () => {
  const { app, voice, notify, finish, signInAs, openLine, wait, spoken, stored } = await setUp()
  // The line neither connects nor fails, so all three texts are still waiting when the account
  // changes: one pushed, one from the hub and one parked in the queue.
  voice.outcome = null
  notify(TIMER)
  finish('background:1', { spoken: 'Ready.' })
  app.delivery.background.queued.parkSpoken({ kind: 'outcome', text: 'Parked.' })
  await signInAs('grace')
  voice.outcome = 'connect'
  await openLine()
  await wait(INBOX_WAIT_MS)
  // The live session shows that the silence is not just for want of a line.
  expect([app.line.host.liveSession() !== null, spoken(), stored.has(DELIVERY_QUEUE_KEY)]).toEqual([
    true,
    [],
    false,
  ])
})

describe('a tap', () => {
  it('greets once, on a line that it opens', async () => {
    const { tap, narrated } = await setUp()
    await tap()
    // The line is still up from the first tap, so this one adds no greeting.
    await tap()
    expect(narrated()).toEqual([['greeting', expect.stringContaining('no recap is needed.')]])
  })

  it('does not greet during a call, or when the line connects too late', async () => {
    const { tap, narrated, moment, voice, wait } = await setUp()
    moment.onCall = true
    await tap()
    expect(voice.lines).toEqual([])

    moment.onCall = false
    // Leaves the line connecting until the test connects it by hand, one millisecond after the
    // greeting has gone stale.
    voice.outcome = null
    await tap()
    await wait(TAP_GREET_STALE_MS + 1)
    voice.lines[0]!.connect()
    expect(narrated()).toEqual([])
  })

  it('tells of missed terminal results once, but not on a locked screen', async () => {
    const { hub, finish, tap, wait, moment, spoken, cards } = await setUp()
    const { id } = finish('terminal:1', {
      kind: 'terminal-command',
      voice: 'external',
      spoken: 'The tests passed.',
    })
    hub.deliver([id], 'away')
    // A greeting would open a line, and a tap on an open line is only a silent hold.
    moment.onCall = true
    // The counts are running totals, because `spoken` gathers everything said so far. The locked
    // tap says nothing and keeps the result, the first unlocked tap tells it, and the last adds
    // nothing.
    for (const [locked, lines] of [
      [true, 0],
      [false, 1],
      [false, 1],
    ] as const) {
      moment.locked = locked
      await tap()
      await wait(A_FEW_TICKS_MS)
      expect(spoken()).toHaveLength(lines)
    }
    expect([spoken(), cards()]).toEqual([['While you were away, the tests passed.'], []])
  })
})
