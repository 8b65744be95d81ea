/*
 * Drives a live host made by hostForTests through whole asks on a fake clock, with scripted plans
 * in place of a model. A test starts an ask, moves the clock with pass, and then reads what the
 * host left behind: the requests the planner got, the events the page got and the journal of side
 * effects. Many asks are started without awaiting them, because their outcome settles only once
 * the clock has moved. The later groups build on asks that stay open: one waiting on a confirm
 * card, and one paused until the user has signed in.
 */
import { describe, expect, it, vi } from 'vitest'
import type { ConfirmCard } from '../../../../shared/loop/events.ts'
import { emptyInterpretation } from '../../../../shared/loop/plan/wire-plan.ts'
import { taskRecord } from '../../../tasks/records/task.testing.ts'
import { createActionLog } from '../../loop/action-log/action-log.ts'
import { threadEntryOfLog } from '../../loop/history/thread-entry.ts'
import { after, answerPlan, fakeClockForTests, plan, step } from '../../loop/turn/loop.testing.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import type { AskHook } from '../base/deps.ts'
import { hostForTests } from '../host.testing.ts'
import { SIGN_IN_RESUME_PREFIX } from './sign-in-resume.ts'

fakeClockForTests()

/**
 * Timers run only when a test calls this. The async variant also lets promises settle between
 * timers, which an ask needs to get from one stage to the next. The default of 100 ms is enough
 * for a scripted ask without slow input.
 */
const pass = (ms = 100) => vi.advanceTimersByTimeAsync(ms)
/**
 * A plan with one deleting step. The host does not run such a step at once but shows a confirm
 * card first, which is what the follow-up tests need.
 */
const forget = (target: string) =>
  plan([step('forget', 'memory_write', { action: 'forget', target, effect: 'delete' })])

describe('one ask', () => {
  it("syncs the account's log first, and replies without waiting for the hooks that follow it", async () => {
    // This promise never settles, so an ask that awaited its afterAsk hooks would never give its
    // outcome. The name hides the imported after inside this test.
    const after = vi.fn<NonNullable<AskHook['afterAsk']>>(() => new Promise(() => {}))
    // Throws synchronously from all three callbacks of the first hook. The ask must still finish,
    // and the second hook must still get its afterAsk call.
    const broken = () => {
      throw new Error('broken hook')
    }
    const hooks = [{ beforeAsk: broken, onEntry: broken, afterAsk: broken }, { afterAsk: after }]
    const interpretation = emptyInterpretation('answer', 'nothing')
    const { ask, journal, events } = hostForTests([answerPlan(' Lima. ', { interpretation })], { hooks })
    const outcome = ask('first-ask')
    await pass()
    expect(await outcome).toMatchObject({ status: 'done', answer: 'Lima.' })
    // The order is the point: 'synced' stands before 'ask', so the log is brought up to date
    // before the new ask is written to it.
    expect(journal).toEqual(['synced', 'ask', 'plan', 'artifact', 'step', 'end'])
    expect(events).toMatchObject([
      { ask_id: 'first-ask', kind: 'reading', mode: 'answer' },
      { ask_id: 'first-ask', kind: 'step', tool: 'answer', state: 'verified' },
    ])
    // The signal handed to afterAsk outlives its own ask and is aborted by the next one. No await
    // stands between the second ask and the last check, so the abort has to happen in the
    // synchronous part of the call.
    expect(after.mock.calls[0]![0].signal.aborted).toBe(false)
    void ask('second-ask')
    expect(after.mock.calls[0]![0].signal.aborted).toBe(true)
  })

  it('refuses a request without words and leaves the running ask alone', async () => {
    // The plan is held back for 50 ms, so the first ask is still running when the blank one
    // arrives. The 100 ms of pass then let it finish.
    const { host, ask } = hostForTests([after(50, answerPlan('Lima.'))])
    const outcome = ask('first-ask')
    expect(await host.run({ ask_id: 'second-ask', said: ' ' })).toEqual({ ok: false, error: 'bad_request' })
    await pass()
    expect((await outcome)?.status).toBe('done')
  })

  it('describes to the planner the routes of the offered tools, which refusals name by id', async () => {
    const { ask, requests } = hostForTests([])
    void ask('first-ask')
    await pass()
    const { read, act } = requests[0]!.situation.means!
    // A route line has its id before the first colon, and only that part is compared, so the
    // descriptions can be reworded freely.
    const idsOf = (lines: string[]) => lines.map((line) => line.split(':')[0])
    expect(idsOf(read)).toEqual(['screen', 'screen_picture', 'terminal'])
    expect(idsOf(act)).toEqual(['app_keys', 'app_gui', 'app_link', 'app_open', 'terminal', 'own_words'])
  })

  it('puts the asks that the page answered into the thread, with what it offered, and drops their records from the memory', async () => {
    // Both records begin alike, but only the first quotes words that the page has answered. The
    // second must survive, which shows that the whole request is compared and not just its
    // beginning.
    const memory = ['Asked "set a timer", Timer set.', 'Asked "set a table", Done.'].map((text) => ({
      id: text,
      text,
    }))
    const { ask, requests } = hostForTests([], {
      buildSituation: async ({ ask_id, said, via }, tools) => ({
        ...bareSituation(ask_id, { said, via }, tools, 'now'),
        memory,
      }),
      // The task shares its askId with the third page answer below. That link turns the answer's
      // thread entry into a 'delegate' step that tells the state of the work.
      tasks: () => [taskRecord('1', { title: 'Export', askId: 'export-ask', status: 'running' })],
    })
    const timer = { askId: 'timer-ask', said: 'set a timer', answer: 'Timer set.', at: 1000 }
    const issues = { ...timer, askId: 'issues-ask', listed: 'Order chairs · T-3', at: 2000 }
    const work = { ...timer, askId: 'export-ask', at: 3000 }
    const offer = { askId: 'timer-ask', line: 'Want another one?' }
    // The fourth answer has a time beyond what a Date can hold (about 8.64e15 ms). It is left out,
    // so four answers give three thread entries. The offer is matched by askId and ends up as the
    // question of the timer entry.
    void ask('first-ask', { page_answers: [timer, issues, work, { ...timer, at: 1e99 }], offer })
    await pass()
    const listed = { tool: 'service', read: expect.stringContaining('Order chairs · T-3') }
    expect(requests[0]!.situation.thread).toMatchObject([
      { ask_id: 'timer-ask', answer: 'Timer set.', question: 'Want another one?', steps: [] },
      { ask_id: 'issues-ask', steps: [listed] },
      { ask_id: 'export-ask', steps: [{ tool: 'delegate', did: '"Export" is at work' }] },
    ])
    expect(requests[0]!.situation.memory).toEqual([memory[1]])
  })

  it('adds earlier work that was left undone to the thread, once', async () => {
    // The time is a parameter because the thread is expected in order of time: '1' for the earlier
    // work comes before '2' for the latest ask.
    const entry = (ask_id: string, at: string) => ({
      ask_id,
      at,
      said: 'tidy up',
      status: 'stopped',
      steps: [],
      outputs: [],
    })
    const log = {
      ...createActionLog({ dir: 'memory', toThread: threadEntryOfLog }),
      sync: async () => {},
      // Answers for whatever id it is given, even a malformed one. If '../etc' is missing from the
      // thread, the host has dropped it, not this stub.
      earlier: async (askIds: readonly string[]) => askIds.map((id) => entry(id, '1')),
    }
    const { ask, requests } = hostForTests([], {
      log,
      buildSituation: async ({ ask_id, said, via }, tools) => ({
        ...bareSituation(ask_id, { said, via }, tools, 'now'),
        thread: [entry('latest-ask', '2')],
      }),
    })
    // One id is already in the thread, one is new and one is no valid id. Only 'early-ask' may be
    // added, and 'latest-ask' must not appear twice.
    void ask('first-ask', { unfinished: ['latest-ask', 'early-ask', '../etc'] })
    await pass()
    expect(requests[0]!.situation.thread.map(({ ask_id }) => ask_id)).toEqual(['early-ask', 'latest-ask'])
  })

  it('puts the dev servers before the places, once for each address', async () => {
    const server = { name: 'site', url: 'http://localhost:3000', from: 'site' } as const
    const docs = { name: 'docs', url: 'https://docs.test', from: 'saved' } as const
    const { ask, requests } = hostForTests([], { devServerPlaces: () => [server] })
    void ask('first-ask', { places: [docs, { ...docs, url: 'http://127.0.0.1:3000/' }] })
    await pass()
    expect(requests[0]!.situation.places).toEqual([server, docs])
  })
})

describe('stopping', () => {
  it('replaces a running ask, cancels its input and shows nothing more of it', async () => {
    // The input lasts 5000 ms, so the second ask arrives in the middle of it.
    const slow = plan([
      step('acts', 'computer', { effect: 'change', say: 'Pressed it.', input: { ms: 5000 } }),
    ])
    const { ask, events, journal } = hostForTests([slow, answerPlan('Lima.')])
    const first = ask('first-ask')
    await pass()
    const second = ask('second-ask')
    // Runs well past the end of the 5000 ms input, so that a late event or a second cancellation
    // of the first ask would show up below.
    await pass(10_000)
    expect(await first).toMatchObject({ status: 'stopped', stopCause: 'user_new_ask' })
    expect((await second)?.status).toBe('done')
    expect(events.filter(({ ask_id }) => ask_id === 'first-ask')).toEqual([])
    expect(journal.filter((line) => line === 'input cancelled')).toHaveLength(1)
  })

  it('tells the next ask what the stopped one still did', async () => {
    const sends = plan([step('sends', 'computer', { effect: 'send', target: 'Chat', input: { ms: 5000 } })])
    const log = createActionLog({ dir: 'memory', toThread: threadEntryOfLog })
    const { host, ask, requests } = hostForTests([sends, answerPlan('Sent.')], {
      log: { ...log, sync: async () => {} },
      // Reads the thread from the same log that the host writes to. The second ask can thus see
      // the first one only if its cancelled step and its end were recorded before this runs.
      buildSituation: async ({ ask_id, said }, tools) => ({
        ...bareSituation(ask_id, { said, via: 'typed' }, tools, 'now'),
        thread: await log.thread(1),
      }),
    })
    void ask('first-ask')
    await pass()
    // The step has run for 100 of its 5000 ms. The next ask follows in the same tick, with no time
    // given for the stop to finish.
    host.stop('first-ask', 'user_new_ask')
    void ask('second-ask')
    await pass(1000)
    expect(requests[1]!.situation.thread).toMatchObject([
      { status: 'stopped', steps: [{ target: 'Chat', state: 'cancelled' }] },
    ])
  })

  // Each row holds the given cause, the recorded cause and the number of onUserStop calls. An
  // unknown cause is recorded as 'user_stop', yet the hook runs only when no cause was given at
  // all.
  it.each([
    [undefined, 'user_stop', 1],
    ['nonsense', 'user_stop', 0],
    ['user_declined', 'user_declined', 0],
  ])('records the cause %s as %s, also while the Situation hangs', async (cause, stopCause, userStops) => {
    const onUserStop = vi.fn()
    const { host, ask, requests } = hostForTests([], {
      // Never settles, so the ask hangs before the planner is reached. The stop has to settle the
      // outcome by itself, and requests stays empty.
      buildSituation: () => new Promise(() => {}),
      hooks: [{ onUserStop }],
    })
    const outcome = ask('first-ask')
    await pass()
    // The calls run from left to right. An unknown id stops nothing, the second call stops the
    // ask, and stopActive then finds nothing left, so a stopped ask must count as gone at once.
    expect([host.stop('other-ask'), host.stop('first-ask', cause), host.stopActive()]).toEqual([
      false,
      true,
      false,
    ])
    expect(await outcome).toMatchObject({ status: 'stopped', stopCause })
    expect(onUserStop).toHaveBeenCalledTimes(userStops)
    expect(requests).toEqual([])
  })
})

describe('a follow-up to an open card', () => {
  // Leaves a first ask waiting on its confirm card, then sends a second ask that refers to that
  // card and follows the given plan. Callers get both outcomes as promises, since the first may
  // stay open until the card is answered or withdrawn.
  async function followUp(turn: ReturnType<typeof plan>) {
    const world = hostForTests([forget('old note'), turn])
    const first = world.ask('first-ask')
    await pass()
    // Relies on the card being the first event of the world. An event sent before it would break
    // each test in this group.
    const card = world.events[0] as ConfirmCard
    // What the page sends along with an ask while a card is open: the card's own step, preview and
    // effect, tied to the ask that showed it.
    const pending_confirm = {
      askId: 'first-ask',
      step: card.step,
      preview: card.preview,
      question: '',
      effect: card.effect,
    }
    const second = world.ask('second-ask', { said: 'which one?', pending_confirm })
    await pass()
    // Replies yes to the first card. The result tells whether that card was still open: true runs
    // the step, false means that the reply came too late.
    const approve = () => world.bridge.onConfirmReply({ ...card, yes: true })
    return { ...world, first, second, approve }
  }

  it('leaves the card answerable when it only answers', async () => {
    const { first, second, approve, requests } = await followUp(answerPlan('The old one.'))
    expect(await second).toMatchObject({ status: 'done', clarifying: true })
    // The planner sees the first ask as still running, with its step waiting for a confirmation,
    // and learns through follows which ask the question is about.
    expect(requests[1]!.situation).toMatchObject({
      ask: { follows: 'first-ask' },
      thread: [{ status: 'running', steps: [{ state: 'awaiting_confirm', sent: 'old note' }] }],
    })
    expect(approve()).toBe(true)
    await pass()
    expect(await first).toMatchObject({ status: 'done', steps: [{ id: 'forget' }] })
  })

  it('withdraws the card when it acts, and shows its own', async () => {
    const { first, approve, events, journal, calls } = await followUp(forget('new note'))
    expect(await first).toMatchObject({ status: 'stopped', stopCause: 'user_new_ask' })
    // The old card must be closed before the new one is shown, so that two cards are never open
    // together.
    expect(events.map(({ kind, ask_id }) => `${kind} ${ask_id}`)).toEqual([
      'confirm first-ask',
      'confirm_closed first-ask',
      'confirm second-ask',
    ])
    expect(approve()).toBe(false)
    // Neither deletion has run: the first card was withdrawn and the second is unanswered. No
    // input was under way either, so there was none to cancel.
    expect(calls).toEqual([])
    expect(journal).not.toContain('input cancelled')
  })

  it('stops the paused ask after the follow-up has ended', async () => {
    const { host, first, approve } = await followUp(answerPlan('The old one.'))
    // The follow-up is done, but the first ask still counts as running while it waits on its card.
    // So stopActive finds it and returns true.
    expect(host.stopActive()).toBe(true)
    expect((await first)?.status).toBe('stopped')
    expect(approve()).toBe(false)
  })
})

describe('the resume after a sign-in', () => {
  // The plan has no steps. What arms the resume is the interpretation, which names a sign-in as
  // the thing that is lacking.
  const asksToSignIn = plan([], {
    interpretation: { ...emptyInterpretation('clarify', 'answer'), lacks: 'sign_in' },
    ask: { question: 'Please sign in to the shop.', options: ['Done'] },
  })

  async function pausedAtSignIn() {
    // An object, because frontUrl reads the address anew at each call. A test moves the browser by
    // assigning to url.
    const browser = { url: 'https://shop.test/login' }
    const beforeAsk = vi.fn()
    // The second plan is for the resumed ask. In the tests where nothing may resume, it would make
    // a wrong resume visible as a second request.
    const world = hostForTests([asksToSignIn, asksToSignIn], {
      frontUrl: async () => browser.url,
      hooks: [{ beforeAsk }],
    })
    void world.ask('first-ask')
    await pass(5000)
    return { ...world, browser, beforeAsk }
  }

  it('runs the ask once more when the browser has settled, and logs the address without its query', async () => {
    const log = vi.spyOn(console, 'log').mockImplementation(() => {})
    const { browser, events, requests, beforeAsk } = await pausedAtSignIn()
    // A code page on another host is one more stage of the sign-in. Five seconds there must not
    // start the ask again.
    browser.url = 'https://accounts.shop.test/code'
    await pass(5000)
    expect(requests).toHaveLength(1)
    browser.url = 'https://shop.test/home?token=secret'
    await pass(5000)
    // The resumed ask carries the first one's words behind a prefix and gets a new id of eight hex
    // digits. It is tied to the first ask through follows.
    expect(requests[1]).toMatchObject({
      ask: `${SIGN_IN_RESUME_PREFIX}tidy the notes`,
      askId: expect.stringMatching(/^[\da-f]{8}$/),
    })
    expect(beforeAsk).toHaveBeenLastCalledWith(expect.objectContaining({ follows: 'first-ask' }))
    const resumed = events.filter(({ ask_id }) => ask_id === requests[1]!.askId)
    expect(resumed.map(({ kind }) => kind)).toEqual(['resumed', 'say', 'reading', 'say', 'question', 'ended'])
    // The logged address ends at the path: '?token=secret' is cut, so that secrets in a query stay
    // out of the log.
    expect(log.mock.calls.join()).toContain('sign-in completed (shop.test/home);')
    log.mockRestore()
  })

  // After the pause no ask is running, so stopActive has nothing to stop in the base host. It must
  // still cancel the waiting resume.
  it.each([
    ['a stop', ({ host }: ReturnType<typeof hostForTests>) => host.stopActive()],
    ['three minutes', () => pass(180_000)],
  ])('is given up after %s', async (_name, happen) => {
    const world = await pausedAtSignIn()
    await happen(world)
    // Would complete the sign-in if the host were still watching.
    world.browser.url = 'https://shop.test/home'
    await pass(10_000)
    expect(world.requests).toHaveLength(1)
  })

  it('is not armed by an answer that only speaks of a sign-in', async () => {
    const browser = { url: 'https://shop.test/login' }
    // The words mention being signed out, but the interpretation does not say that a sign-in is
    // lacking. Only the latter may arm the resume, even though the browser then leaves a login
    // page.
    const { ask, requests } = hostForTests([answerPlan("You're signed out of the shop."), asksToSignIn], {
      frontUrl: async () => browser.url,
    })
    await Promise.all([ask('first-ask'), pass(5000)])
    browser.url = 'https://shop.test/home'
    await pass(10_000)
    expect(requests).toHaveLength(1)
  })
})
