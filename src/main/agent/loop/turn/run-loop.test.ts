/*
 * Runs whole asks against a scripted planner and checks how they end, what they say and what they
 * log. Each ask gets a list with one entry per planner call, either a finished plan or a function
 * that stands in for the planner. Steps carry the receipt, the duration or the output that their
 * tool is to return in `input`, so a test words a failure or an unseen change in the plan itself.
 * `finish()` gives the outcome, and the ask object keeps the requests, tool calls and log entries.
 * When a script runs out, the planner's next plan is an answer step with the id `reply`.
 */
import { describe, expect, it, vi } from 'vitest'
import { emptyInterpretation } from '../../../../shared/loop/plan/wire-plan.ts'
import { KEEP_GOING, LINES } from '../../../../shared/loop/wording/lines.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { Planner, PlannerError } from '../planner/records.ts'
import type { LoopTool } from '../tool-contract.ts'
import { after, answerPlan, fakeClockForTests, plan, startScriptedAsk, step } from './loop.testing.ts'
import { PLANNER_CALL_MAX_MS } from './planning/plan-once.ts'

// The tests below move time forward through `vi` and compare exact durations, such as 15 500 ms,
// so they depend on fake timers. It is called before any ask is started.
fakeClockForTests()

/**
 * Ignores the request and fails at once. The planner reports its failure as a value and doesn't
 * throw, so this goes through the same path as a real refusal of the service.
 */
const failing =
  (error: PlannerError): Planner =>
  async () => ({ ok: false, error, ms: 1 })
/**
 * Neither resolves nor heeds its signal, so only a time limit or a stop from outside can end the
 * call.
 */
const never: Planner = () => new Promise(() => {})
/**
 * An acting step whose id is also its text. `more` is spread last, so a test can turn the default
 * effect `change` into `send`, `money` or `read`.
 */
const act = (id: string, more: Parameters<typeof step>[2] = {}) =>
  step(id, 'computer', { text: id, effect: 'change', ...more })
/**
 * A `done_when` check that holds once the front shows the given text.
 */
const shows = (value: string) => [{ kind: 'text_visible', target: 'front', value }]
/**
 * The tests leave this out where a plan claims to be the last one, since `plan` without it counts
 * as `done`.
 */
const goOn = { next: 'continue' } as const

describe('planner turns', () => {
  it('feeds a read to the next turn and ends on its answer', async () => {
    const ask = startScriptedAsk([plan([step('read', 'look')], goOn), answerPlan('It says {{out:read}}.')])
    const outcome = await ask.finish()
    expect(outcome).toMatchObject({ status: 'done', done_basis: 'answer', turns: 2 })
    // The second request must carry the output of the first turn. This is how the planner learns
    // what a step has read.
    expect(ask.requests[1]!.log).toMatchObject([{ results: [{ id: 'read', out: 'read output' }] }])
    expect(outcome.lines).toEqual(['answer: It says read output.'])
    // The order matters here as much as the content: each plan is logged before its steps, and an
    // answer leaves its artifact before its step and its spoken line.
    expect(ask.entries.map(({ t }) => t)).toEqual([
      'plan',
      'step',
      'plan',
      'artifact',
      'step',
      'spoken',
      'end',
    ])
    expect(ask.logged('artifact')[0]!.id).toBe('a-abc123-1')
  })

  // The code in `why` is not always the planner's own: a `network` error turns into `offline`
  // because `isOffline` says so here, and a call that never settles turns into `timeout`.
  it.each([
    [failing('signed-out'), 'signed-out', LINES.signed_out],
    [failing('rate'), 'rate', LINES.rate],
    [failing('aborted'), 'aborted', LINES.planner_down],
    [failing('network'), 'offline', LINES.offline],
    [never, 'timeout', LINES.planner_down],
  ])('ends as failed with a closing line when the planner fails (%#)', async (planner, code, line) => {
    const outcome = await startScriptedAsk([planner], { isOffline: async () => true }).finish()
    expect(outcome).toMatchObject({
      status: 'failed',
      why: `planner_failed_${code}`,
      stopCause: 'model_error',
    })
    expect(outcome.spoken.at(-1)).toMatchObject({ kind: 'fail', text: line })
    // Holds for the hanging planner too. Without a limit on the call, that case would never
    // finish.
    expect(outcome.ms).toBeLessThanOrEqual(PLANNER_CALL_MAX_MS)
  })

  // The first step of `bad` would be valid on its own. That no tool was called shows that a plan
  // is refused as a whole, before any step runs. The malformed second plan counts as one of the
  // three refusals as well.
  it('returns a refusal to the planner without running the plan, and gives up after three in a row', async () => {
    const bad = plan([step('one', 'look'), step('two', 'teleport')])
    const ask = startScriptedAsk([bad, { steps: [null] } as never, bad])
    expect(await ask.finish()).toMatchObject({ status: 'failed', why: 'planner_failed_invalid', turns: 3 })
    expect(ask.calls).toEqual([])
    // The refused plan goes into the log for the next request with its reason and without results,
    // so the planner can correct it.
    expect(ask.requests[1]!.log).toMatchObject([{ results: [], error: 'unknown_tool:teleport' }])
    expect(ask.logged('plan_refused').map(({ turn }) => turn)).toEqual([0, 1, 2])
  })

  // An empty plan says that nothing is left to do. That can be true only after more than a read
  // has been done, so in these cases each empty plan is refused until the ask gives up. An
  // acknowledgement such as "All done!" doesn't change that.
  it.each([
    ['is empty', []],
    ['only acknowledges', [plan([], { ack: 'All done!' })]],
    ['follows nothing but a read', [plan([step('read', 'look')], goOn)]],
  ])('does not end as done on a plan without steps that %s', async (_name, first) => {
    const outcome = await startScriptedAsk([...first, plan([]), plan([]), plan([])]).finish()
    expect(outcome).toMatchObject({ status: 'failed', why: 'plans_refused' })
  })

  // `endingAfter` doesn't accept the `done` here, because the plan has only gathered and its
  // output is still unread. The planner gets a second turn and answers from it.
  it('gives the planner what a "done" plan has only read', async () => {
    const ask = startScriptedAsk([plan([step('read', 'look')]), answerPlan('It says {{out:read}}.')])
    expect((await ask.finish()).lines).toEqual(['answer: It says read output.'])
  })

  // The wordings differ on purpose: first person, passive, a clipped form, a list and a promise
  // for later. Each has to be recognized as a claim of work.
  it.each([
    'I added eggs to your list.',
    'Eggs added to your list.',
    'Got it, eggs added.',
    'Your reminder has been set for nine.',
    "I've added these to your list:\n- eggs\n- milk",
    "I'll let you know when the eggs are there.",
  ])('refuses "%s" when no step has done it', async (text) => {
    const interpretation = emptyInterpretation('do', 'result')
    const claims = answerPlan(text, { interpretation })
    // The same answer is offered twice. It is refused while nothing has been done and accepted
    // once `adds` is verified, so the refusal depends on the state of the ask and not on the words
    // alone.
    const ask = startScriptedAsk([claims, plan([act('adds')], goOn), claims])
    expect((await ask.finish()).states).toEqual({ adds: 'verified', reply: 'verified' })
    expect(ask.logged('plan_refused').map(({ reason }) => reason.split(':')[0])).toEqual(['nothing_done'])
  })

  // These resemble claims, but need no other step: the answer copies the text itself, denies a
  // change, tells how things stand, or contains the very text that it speaks of. A single turn
  // proves that none was refused.
  it.each([
    ['I copied the address.', { copy_text: 'a@b.test' }],
    ['No reminder was set, because the app is closed.', {}],
    ['I ran into a problem with the app.', {}],
    ['Dark mode is already turned on.', {}],
    ['**Corrected version:**\n\nWe are late.', {}],
    ["I've fixed it for you:\n\nWe are late.", {}],
    ['Corrected: "We are late."', {}],
    ['I made you a packing list for the cabin:\n\n- socks', {}],
  ])('accepts "%s" at once', async (text, input) => {
    const interpretation = emptyInterpretation('do', 'result')
    const ask = startScriptedAsk([plan([step('reply', 'answer', { text, input })], { interpretation })])
    expect((await ask.finish()).turns).toBe(1)
  })

  it.each([
    ['I told Mara about it.', 2],
    ['Told Mara you are running late.', 2],
    ['Chat is open and I told Mara about it.', 2],
    ['Sent mail is open.', 1],
    ['I opened the message I sent to Mara.', 1],
  ])('accepts "%s" in turn %i when something was only opened', async (text, turns) => {
    const interpretation = emptyInterpretation('do', 'result')
    const opens = step('opens', 'open', { target: 'Chat' })
    const answering = (text: string) => plan([opens, step('reply', 'answer', { text })], { interpretation })
    const ask = startScriptedAsk([answering(text), answering('I opened Chat.')])
    expect((await ask.finish()).turns).toBe(turns)
    // With two turns there is one refusal, and with one turn there is none.
    expect(ask.logged('plan_refused')).toHaveLength(turns - 1)
  })

  // The answer was composed in the same plan as the read, so it cannot know the result. It is
  // skipped, the ask gets another turn, and only the answer that quotes the read is shown.
  it.each([
    ['answer', 'It is warm.'],
    ['do', 'I told Mara.'],
  ] as const)(
    'in mode "%s", does not show "%s" when it was written before the reads of its plan',
    async (mode, text) => {
      const interpretation = emptyInterpretation(mode, 'answer')
      const guesses = step('guess', 'answer', { text })
      const ask = startScriptedAsk([
        plan([step('read', 'look'), guesses], { interpretation }),
        answerPlan('It says {{out:read}}.', { interpretation }),
      ])
      expect((await ask.finish()).lines).toEqual(['answer: It says read output.'])
      expect(ask.requests[1]!.log[0]!.results).toMatchObject([{ id: 'read' }, { state: 'skipped' }])
    },
  )

  // The two exceptions to the rule above. An answer that names an earlier read in `uses` already
  // rests on something that was seen, and on the last of two turns no later answer could replace
  // it.
  it.each([
    ['it rests on an earlier read', { uses: ['read'] }, {}],
    ['no turn is left', {}, { budget: { maxTurns: 2 } }],
  ])('shows an answer beside a read when %s', async (_name, fields, options) => {
    const answers = plan([step('again', 'look'), step('reply', 'answer', { text: 'It is warm.', ...fields })])
    const ask = startScriptedAsk([plan([step('read', 'look')], goOn), answers], options)
    expect(await ask.finish()).toMatchObject({ status: 'done', turns: 2, lines: ['answer: It is warm.'] })
  })

  // The last step gathers and the plan has no answer, although the user wants words. That is
  // enough for `endingAfter` to plan again after a plan that says `done`.
  it('gives the planner what was read in an app that it opened for a question', async () => {
    const interpretation = emptyInterpretation('answer', 'answer')
    const reads = plan([step('opens', 'open'), step('read', 'look')], { interpretation })
    const ask = startScriptedAsk([reads, answerPlan('It says {{out:read}}.', { interpretation })])
    expect((await ask.finish()).lines).toContain('answer: It says read output.')
  })

  it('asks nothing about a fact that is not saved, and accepts that nothing was forgotten', async () => {
    const confirm = vi.fn(async () => true)
    const memory_write: LoopTool = {
      gate: 'loop',
      // The precheck comes before the loop's own question. Its error means that there is nothing
      // to delete, so the user must not be asked to confirm a deletion.
      precheck: async () => ({ error: 'no_match', out: 'no saved fact matches that' }),
      run: async () => ({ ok: true }),
    }
    const forgets = step('forget', 'memory_write', {
      action: 'forget',
      effect: 'delete',
      say: 'Forgetting it',
    })
    // The answer admits that facts are missing. After the failed lookup this is taken at its word,
    // so the ask needs two turns and no plan is refused.
    const interpretation = { ...emptyInterpretation('do', 'answer'), lacks: 'facts' as const }
    const honest = answerPlan('I have nothing saved about that.', { interpretation })
    const ask = startScriptedAsk([plan([forgets]), honest], { tools: { memory_write }, confirm })
    expect(await ask.finish()).toMatchObject({
      turns: 2,
      lines: ['answer: I have nothing saved about that.'],
    })
    expect(ask.logged('plan_refused')).toEqual([])
    expect(confirm).not.toHaveBeenCalled()
  })

  it('accepts an honest account of a partial success at once', async () => {
    const files: LoopTool = {
      gate: 'none',
      // The missing file fails at once, while the other takes 50 ms. Side by side, the failure
      // would settle first, and the later success must still count in the account that follows.
      run: async ({ step }) =>
        step.id === 'lost' ? { ok: false, error: 'not_found' } : pause(50).then(() => ({ ok: true })),
    }
    const moves = plan(['moved', 'lost'].map((id) => step(id, 'files', { action: 'move', target: id })))
    const ask = startScriptedAsk([moves, answerPlan('I moved one. The other does not exist.')], {
      tools: { files },
    })
    expect((await ask.finish()).turns).toBe(2)
    expect(ask.logged('plan_refused')).toEqual([])
  })

  // Having looked and found nothing is a valid answer in the second turn. Saying that the messages
  // can't be read, right after a read, is refused once and accepted when the planner repeats it in
  // the third turn.
  it.each([
    ["I don't see a reply.", '', 2],
    ["I can't read your messages.", 'facts', 3],
  ])('accepts "%s", which lacks "%s", in turn %i', async (text, lacks, turns) => {
    const interpretation = { ...emptyInterpretation('answer', 'answer'), lacks }
    const answers = plan([step('reply', 'answer', { text, uses: ['read'] })], { interpretation })
    const reads = plan([step('read', 'look')], { interpretation, ...goOn })
    const ask = startScriptedAsk([reads, answers, answers], { request: { said: 'did Mara reply?' } })
    expect((await ask.finish()).turns).toBe(turns)
  })

  // The claim stands beside the change that it reports. When that change fails, the claim is
  // skipped as its dependent, so the user never hears that eggs were added.
  it('shows no claim of a change that fails beside it', async () => {
    const adds = act('adds', { input: { receipt: { ok: false, error: 'hands_failed' } } })
    const claim = step('claim', 'answer', { text: 'Added eggs to your list.' })
    const outcome = await startScriptedAsk([plan([adds, claim]), plan([])]).finish()
    expect(outcome.states).toEqual({ adds: 'failed:hands_failed', claim: 'skipped:dependency' })
  })

  // The change ran but was not seen, so the claim beside it is skipped. `didWork` takes a skipped
  // claim of this kind as nothing left undone, and therefore the ask ends as `done` both after an
  // empty plan and on its only turn. The spoken line then carries the doubt.
  it.each([
    ['the planner has nothing to add', [plan([])], {}],
    ['no turn is left', [], { budget: { maxTurns: 1 } }],
  ])('ends as done when a change could not be seen and %s', async (_name, then, options) => {
    const interpretation = emptyInterpretation('do', 'answer')
    const adds = act('adds', { say: 'Adding eggs', input: { receipt: { data: { unread: true } } } })
    const claim = step('claim', 'answer', { text: 'Added eggs.' })
    // Later plans get the same interpretation, because each plan brings its own and the ending
    // goes by that of the latest.
    const turns = [
      plan([adds, claim], { interpretation }),
      ...then.map((next) => ({ ...next, interpretation })),
    ]
    const { status, lines } = await startScriptedAsk(turns, options).finish()
    expect([status, ...lines]).toEqual(['done', "fail: Added eggs, though I couldn't check it."])
  })

  // The second plan is refused although it puts a look before the repeated press. A look alone
  // doesn't make the same attempt a new one. The third plan takes another route and is accepted.
  it('plans again after a "done" plan whose step failed, and refuses to repeat the attempt', async () => {
    const fails = act('press', { input: { receipt: { ok: false, error: 'hands_failed' } } })
    const ask = startScriptedAsk([plan([fails]), plan([step('see', 'look'), fails]), plan([act('other')])])
    expect(await ask.finish()).toMatchObject({
      status: 'done',
      states: { press: 'failed:hands_failed', other: 'verified' },
    })
    expect(ask.logged('plan_refused')[0]!.reason).toMatch(/^same_route:/)
  })

  // The empty plan has no results of its own. `endingAfter` therefore looks back to the last turn
  // that had some, finds the failed press there, and doesn't let the ask end as done.
  it('ends as failed when the planner says done right after a failed step', async () => {
    const fails = act('press', { input: { receipt: { ok: false, error: 'hands_failed' } } })
    const outcome = await startScriptedAsk([plan([fails]), plan([])]).finish()
    expect(outcome).toMatchObject({ status: 'failed', why: 'steps_failed' })
  })

  it("ends with the planner's question", async () => {
    const question = { question: 'Which note?', options: ['A', 'B'] }
    const outcome = await startScriptedAsk([plan([], { ask: question })]).finish()
    expect(outcome).toMatchObject({
      status: 'needs_user',
      why: 'plan_ask',
      lines: ['question: Which note?'],
      ...question,
    })
  })

  // The routine model's plan would act, so it is set aside before anything runs: only `full` has a
  // state. The second request names no model, which selects the default one, and the log keeps the
  // reason for the change.
  it("plans again with the full model when the routine model's plan acts", async () => {
    const ask = startScriptedAsk([plan([act('cheap')]), plan([act('full')])], { routineModel: 'small' })
    expect((await ask.finish()).states).toEqual({ full: 'verified' })
    expect(ask.requests.map(({ model }) => model)).toEqual(['small', undefined])
    expect(ask.logged('plan').map(({ escalated }) => escalated)).toEqual(['tool:computer', undefined])
  })

  // The fast starts are tried in order. One that returns undefined passes the ask on, and the
  // first that returns an ending settles it without a request to the planner.
  it('lets a fast start end the ask without the planner', async () => {
    const ask = startScriptedAsk([], {
      fastStarts: [async () => undefined, async () => ({ status: 'done' })],
    })
    expect((await ask.finish()).status).toBe('done')
    expect(ask.requests).toEqual([])
  })

  it('logs the addresses that the steps touched, without those of failed steps', async () => {
    const failed = step('lost', 'look', {
      target: 'https://lost.test',
      input: { receipt: { ok: false, error: 'bad_input' } },
    })
    const ask = startScriptedAsk([plan([act('post', { text: 'see https://a.test/x.' }), failed])])
    await ask.finish()
    // The address is taken from the step's text without the full stop that ends the sentence. The
    // address of the failed look is left out, because nothing was reached there.
    expect(ask.logged('artifact').at(-1)).toMatchObject({
      kind: 'url',
      title: 'Links: tidy the notes',
      text: 'https://a.test/x — computer; asked: tidy the notes',
    })
  })
})

// One step whose change is seen and one whose change is not have run before each of these asks
// stops. Whatever stops it, the closing line has to name both, and under different labels.
describe('an ask that stops half-way', () => {
  const adds = act('adds', { say: 'Adding eggs to the list' })
  const sends = act('sends', {
    say: 'Sending it to Mara',
    input: { receipt: { data: { unread: true } } },
  })
  const forget = step('forget', 'memory_write', { action: 'forget', effect: 'delete' })
  // The tool itself asked the user and was refused. The step counts as failed and not as declined,
  // so the planner gets another turn, and only its empty plan makes `endUndone` say the declining
  // line.
  const refused = act('closes', { input: { receipt: { ok: false, error: 'no', data: { declined: true } } } })
  const unknown = plan([step('x', 'teleport')])

  it.each([
    ['the planner fails', [failing('rate')], LINES.rate],
    ['no plan can run', [unknown, unknown, unknown], LINES.could_not_finish],
    ['the user says no', [plan([forget])], "Okay, I won't do that."],
    ["the user says no to a tool's own question", [plan([refused]), plan([])], "Okay, I won't do that."],
  ])('names the changes that were made when %s', async (_name, then, line) => {
    const ask = startScriptedAsk([plan([adds, sends], goOn), ...then], { confirm: async () => false })
    // A long line may be spoken in a shorter form than the one shown. An entry has `shown` only
    // then, so the spoken text stands in for it otherwise.
    const { text, shown = text } = (await ask.finish()).spoken.at(-1)!
    // "Adding eggs to the list" becomes "Added eggs to the list" because that step is verified.
    // The sending goes under "Done, but not checked", since its receipt says `unread`.
    expect(shown).toBe(`${line} Done so far: Added eggs to the list. Done, but not checked: Sent it to Mara.`)
  })
})

// The three cases follow `unfinishedLine`. "Add eggs" is put into the past like a progress line. A
// session only hands its work over, so its words stay in the present and go under "Started". The
// unseen and the seen step have the same text, "Added eggs", so the unseen one is dropped and the
// change is told once.
it.each([
  [
    'an instruction in place of a progress line',
    [act('a', { say: 'Add eggs' })],
    ' Done so far: Added eggs.',
  ],
  [
    'work that may still be going on',
    [step('a', 'session', { effect: 'change', say: 'Running the tests' })],
    ' Started: Running the tests.',
  ],
  [
    'a change that was repeated until it was seen',
    [
      act('a', { say: 'Adding eggs', input: { receipt: { data: { unread: true } } } }),
      act('b', { say: 'Adding eggs' }),
    ],
    ' Done so far: Added eggs.',
  ],
])('reports %s when the ask stops half-way', async (_name, steps, report) => {
  const { text, shown = text } = (
    await startScriptedAsk([plan(steps, goOn), failing('rate')]).finish()
  ).spoken.at(-1)!
  expect(shown).toBe(LINES.rate + report)
})

describe('a message that was only opened', () => {
  // What the tool reports replaces the plan's words, because "Texted Ben" would claim a message
  // that is still waiting to be sent.
  const report = 'Opened a message for you to send'
  const opens = (data = {}) =>
    step('opens', 'open', {
      say: 'Texting Ben',
      input: { receipt: { data: { report, ...data } } },
    })
  const sends = act('sends', { effect: 'send', say: 'Texting Ben that you are late' })

  // Alone, the step is told only by its report. Beside another step it is announced first and
  // reported afterwards. If it was not seen, no report counts as verified, and the doubt goes into
  // a closing line. If a sending follows, that change is told and the opening no longer is.
  it.each([
    ['it is seen', [opens()], [report], [`step: ${report}`]],
    [
      'it was announced beside another step',
      [step('reads', 'look'), opens()],
      [report],
      ['step: Texting Ben', `step: ${report}`],
    ],
    [
      'it is not seen',
      [opens({ unread: true })],
      undefined,
      [`fail: ${report}, though I couldn't check it.`],
    ],
    [
      'Jarn sends it too',
      [opens(), { ...sends, after: ['opens'] }],
      ['Texted Ben that you are late'],
      ['step: Texting Ben'],
    ],
  ])('is not told as sent when %s', async (_name, steps, reports, lines) => {
    const turn = plan(steps, { interpretation: emptyInterpretation('do', 'result') })
    const outcome = await startScriptedAsk([turn]).finish()
    expect([outcome.reports, outcome.lines]).toEqual([reports, lines])
  })
})

// A plan stopped by `unread_text` has pressed nothing, so it may come again, but only twice. The
// third stop of the same plan records its signature, and from then on the plan is refused as a
// repetition. Stops are counted for each plan, which is why two different texts are used.
it('lets a plan that would have replaced an unread text come again, and the look before it, but not for ever', async () => {
  const rewrites = (id: string, text = 'Short') =>
    plan([
      step(id, 'computer', {
        effect: 'change',
        target: 'Notes',
        input: { do: [{ key: 'cmd+a' }, { type: text }] },
      }),
    ])
  const look = plan([step('reads', 'look', { target: 'front' })], { next: 'continue' })
  // The tool refuses every time, so no look ever helps and only the limit can end the repetition.
  const computer: LoopTool = { gate: 'none', run: async () => ({ ok: false, error: 'unread_text' }) }
  const turns = [
    ...['other', 'again'].map((id) => rewrites(id, 'Another note')),
    ...[look, rewrites('first'), look, rewrites('second'), rewrites('third'), rewrites('fourth')],
  ]
  // The eight scripted plans need a turn each, and the ninth is for the closing `reply`.
  const ask = startScriptedAsk(turns, { tools: { computer }, budget: { maxTurns: 9 } })
  await ask.finish()
  // `other` and `again` are two stops of one plan and leave the count of the other at zero.
  // `first`, `second` and `third` are its three stops, and `fourth` is refused and has no entry.
  // The second look runs under the id `reads_t4`, because `reads` is already taken.
  expect(ask.logged('step').map(({ result }) => result.id)).toEqual([
    'other',
    'again',
    'reads',
    'first',
    'reads_t4',
    'second',
    'third',
    'reply',
  ])
  expect(ask.logged('plan_refused')).toMatchObject([{ reason: 'repeated_plan' }])
})

describe('a mail that waits for the user to send it', () => {
  const report = 'Opened a mail for you to send'
  const service: LoopTool = {
    gate: 'none',
    // `unsent_in` names the app in which the mail waits. As long as no later step has sent it, the
    // report holds; after a sending there, the plan's own words are true and take its place.
    run: async () => ({ ok: true, data: { readback: 'confirmed', report, unsent_in: 'Mail' } }),
  }
  const drafts = step('drafts', 'service', {
    target: 'mail_create_draft',
    effect: 'change',
    say: 'Replying to Tomas',
  })
  const sends = (target: string) =>
    act('sends', { target, effect: 'send', say: 'Sending the text', after: ['drafts'] })

  // A target of `front` names no app, so the sending is taken to be that of the waiting mail. Chat
  // is another app. Safari is a browser, in which some mail programs run, but Mail is not one of
  // them, so in both cases the draft still counts as unsent.
  it.each([
    ['stays open', [drafts], [report]],
    ['is sent in Mail', [drafts, sends('Mail')], ['Replied to Tomas', 'Sent the text']],
    ['is sent in front', [drafts, sends('front')], ['Replied to Tomas', 'Sent the text']],
    ['stays open beside a message in Chat', [drafts, sends('Chat')], [report, 'Sent the text']],
    ['stays open beside a message on the web', [drafts, sends('Safari')], [report, 'Sent the text']],
  ])('is told as it is when it %s', async (_name, steps, reports) => {
    const turn = plan(steps, { interpretation: emptyInterpretation('do', 'result') })
    const outcome = await startScriptedAsk([turn], { tools: { service } }).finish()
    expect(outcome.reports).toEqual(reports)
    // Also expected where the mail is sent later. When the draft step ended, the mail was still
    // waiting, so the plan's "Replied to Tomas" would have been untrue at that moment.
    expect(outcome.lines[0]).toBe(`step: ${report}`)
  })
})

it('tells beside an answer that a mail was opened, and not that a page was', async () => {
  const opens = (data: object) =>
    step('opens', 'open', { say: 'Writing to Ben', input: { receipt: { data } } })
  const answer = step('reply', 'answer', { text: 'It is Monday.' })
  const besideOf = async (data: object) =>
    (await startScriptedAsk([plan([opens(data), answer])]).finish()).besideAnswer
  // Nothing was changed, so the opening counts, and it is told only because the tool has a report
  // of its own.
  expect(await besideOf({ report: 'Opened a mail for you to send' })).toEqual([
    'Opened a mail for you to send',
  ])
  // Nobody can tell which app has taken the link.
  expect(await besideOf({ report: 'Opened a mail for you to send', unread: true })).toEqual([
    "Opened a mail for you to send, though I couldn't check it",
  ])
  // Without a report from the tool there is just an opened page. The plan's words for it are not
  // repeated beside the answer.
  expect(await besideOf({})).toBeUndefined()
})

describe('an end whose last change nobody saw', () => {
  // An unseen press with its label. The label is all that can be told of it for certain, so the
  // line names the press and withholds what the plan says it achieved.
  const pressed = (label: string) => ({ receipt: { data: { unread: true, pressed: label } } })
  const books = act('books', { say: 'Booking the Harbour room', input: pressed('Book this room') })
  const seen = act('seen', { say: 'Adding eggs' })
  const typed = act('typed', { say: 'Sending it to Mara', input: { receipt: { data: { unread: true } } } })
  const pays = act('pays', { say: 'Paying for the room', effect: 'money', input: pressed('Pay € 190') })
  // The same words as `books` under another id, but seen. This makes the earlier, unseen attempt
  // count as done.
  const repeated = act('again', { say: 'Booking the Harbour room' })

  // Presses and other changes are worded differently. `typed` has no label, so the plan's words
  // are kept with the doubt added. A press without a plan line is still told by its label. In the
  // repeated case both texts are "Booked the Harbour room", the unseen one is dropped, and there
  // is nothing to say.
  it.each([
    ['a press', [books], "I pressed “Book this room”, and couldn't see what came of it."],
    [
      'two presses',
      [books, pays],
      "I pressed “Book this room” and “Pay € 190”, and couldn't see what came of it.",
    ],
    [
      'a press after a change that was seen',
      [seen, books],
      "Added eggs. I pressed “Book this room”, and couldn't see what came of it.",
    ],
    [
      'a press that the plan does not word',
      [act('next', { input: pressed('Next') })],
      "I pressed “Next”, and couldn't see what came of it.",
    ],
    ['typing', [typed], "Sent it to Mara, though I couldn't check it."],
    [
      'a change with a long name',
      [{ ...typed, say: 'Adding the enamel mug and the wool blanket to the basket' }],
      "Added the enamel mug and the wool blanket to the basket, though I couldn't check it.",
    ],
    ['a press that was repeated until it was seen', [books, repeated], undefined],
    ['nothing', [seen], undefined],
  ])('says what was done after %s', async (_name, steps, line) => {
    const turn = plan(steps, { interpretation: emptyInterpretation('do', 'result') })
    const { spoken } = await startScriptedAsk([turn]).finish()
    // Undefined when no such line was spoken, which is what the last two cases expect.
    expect(spoken.findLast(({ kind }) => kind === 'fail')?.text).toBe(line)
  })

  // With `ack_only` nothing is spoken at the end, but the doubt must not be lost. The outcome
  // carries the same sentence in `unseen`, so that the caller can show it.
  it('hands over what was done when the plan wants nothing said', async () => {
    const turn = plan([books], { interpretation: emptyInterpretation('do', 'ack_only') })
    const { spoken, unseen } = await startScriptedAsk([turn]).finish()
    expect(spoken.filter(({ kind }) => kind === 'fail')).toEqual([])
    expect(unseen).toBe("I pressed “Book this room”, and couldn't see what came of it.")
  })

  it('tells what a step pressed after a yes, before a no ended it', async () => {
    // Taken in order by `shift`: yes to the booking, no to the payment. Both questions come from a
    // single step.
    const answers = [true, false]
    const computer: LoopTool = {
      gate: 'self',
      async run({ confirm }) {
        const isBooked = await confirm!('Press "Book this room"?')
        // The step as a whole is not ok after the no, but its data still names the button that was
        // pressed after the yes.
        return {
          ok: (await confirm!('Press "Pay € 190"?')) === true,
          data: isBooked ? { pressed: 'Book this room' } : {},
        }
      },
    }
    const ask = startScriptedAsk([plan([pays])], {
      tools: { computer },
      confirm: async () => answers.shift()!,
    })
    const { text, shown = text } = (await ask.finish()).spoken.at(-1)!
    // The declined step has the effect `money` and a receipt, which selects the line about paying.
    // The press before the no is told beside it, since the refusal undoes nothing.
    expect(shown).toBe("Okay, I didn't pay. I pressed “Book this room”, and couldn't see what came of it.")
  })

  it('says after a no to the second message that the first one was sent', async () => {
    const computer: LoopTool = {
      gate: 'self',
      // The first message goes out without a question, and only the second one asks. The no
      // therefore belongs to `tomas` alone.
      run: async ({ step, confirm }) => ({
        ok: step.id === 'mara' || (await confirm!('Send this?')) === true,
      }),
    }
    const tells = (id: string, name: string) =>
      act(id, { effect: 'send', say: `Telling ${name} that the travel plan is there` })
    const ask = startScriptedAsk([plan([tells('mara', 'Mara'), tells('tomas', 'Tomas')])], {
      tools: { computer },
      confirm: async () => false,
    })
    expect((await ask.finish()).spoken.at(-1)!.text).toBe(
      "Okay, I didn't send it. Done so far: Told Mara that the travel plan is there.",
    )
  })

  it('claims no booking after a no to the payment', async () => {
    const computer: LoopTool = {
      gate: 'self',
      async run({ step, confirm }) {
        if (step.id === 'books') return { ok: true, data: { unread: true, pressed: 'Book this room' } }
        return { ok: (await confirm!('Press "Pay € 190"?')) === true }
      },
    }
    // Here the press and the refused payment are in different turns. The closing line gathers from
    // the whole ask and must still name the press, without the claim "Booked the Harbour room".
    const ask = startScriptedAsk([plan([books], goOn), plan([pays])], {
      tools: { computer },
      confirm: async () => false,
    })
    const { text, shown = text } = (await ask.finish()).spoken.at(-1)!
    expect(shown).toBe("Okay, I didn't pay. I pressed “Book this room”, and couldn't see what came of it.")
  })
})

describe('a streamed first step', () => {
  const read = step('read', 'look', { target: 'front' })
  // Hands over the first step at once and the whole plan a second later, as a model does that is
  // still writing. A test can then make the final plan agree with that step or differ from it.
  const streams =
    (final: ReturnType<typeof plan>): Planner =>
    (request, signal) => {
      request.onFirstStep?.(read)
      return after(1000, final)(request, signal)
    }

  it('starts before the plan is complete and is not run again', async () => {
    const ask = startScriptedAsk([streams(plan([read]))])
    // Far less than the second that the final plan takes. Activity at this point can only come
    // from the early start.
    await vi.advanceTimersByTimeAsync(10)
    expect(ask.activity).toEqual(['+read', '-read'])
    expect((await ask.finish()).states).toMatchObject({ read: 'verified' })
    // `read` appears once, so its early run was adopted. The plan had only gathered, and the
    // `reply` comes from the turn after it.
    expect(ask.calls.map(({ step }) => step.id)).toEqual(['read', 'reply'])
  })

  it('is dropped, with its output, when the final plan differs', async () => {
    const ask = startScriptedAsk([streams(answerPlan('{{out:read}}'))])
    // The early read has succeeded, but dropping it also deletes its stored output. The answer
    // that quotes it must fail, because the accepted plan never contained that step.
    expect((await ask.finish()).states.reply).toBe('failed:missing_ref:read')
    // The dropped step is still logged, since its tool did run. `via` tells it apart from the
    // steps of a plan.
    expect(ask.logged('step')[0]).toMatchObject({ via: 'stream_dropped', result: { id: 'read' } })
  })
})

describe('the end', () => {
  it('reports every verified change, also one whose line was not spoken', async () => {
    const turns = [
      plan(
        [
          step('opens', 'open', { say: 'Opening w1' }),
          act('makes', { say: 'Making the Holiday folder', input: { ms: 5000 } }),
          act('reads', { say: 'Reading the plan', effect: 'read' }),
        ],
        { ack: 'Making the folder', next: 'continue' },
      ),
      plan([
        act('moves', { say: 'Moving the plan out of w1' }),
        act('sorts'),
        step('hands_over', 'session', { say: 'Fixing the login page', effect: 'change' }),
      ]),
    ]
    // Gives `w1` an app, so that a line that mentions the window id is reported with the name
    // Notes.
    const windows = [{ id: 'w1', app: 'Notes', title: '', on_screen: true }]
    const outcome = await startScriptedAsk(turns, { situation: { windows } }).finish()
    // The plan's acknowledgement has already said nearly the same, so the step's line is left
    // unspoken. The report below must contain the change all the same.
    expect(outcome.lines).not.toContain('step: Making the Holiday folder')
    // Opening is left out because something was changed, and so is the act that only reads.
    // `sorts` has no line and therefore no text. The session has only handed its work over, so its
    // words stay as they were.
    expect(outcome.reports).toEqual([
      'Made the Holiday folder',
      'Moved the plan out of Notes',
      'Fixing the login page',
    ])
  })

  // Only a command that was read to its end can be put into the past. Code 0 gives the past form,
  // and code 1 adds the failure to the progress words. With `null`, while it is running, or while
  // it is serving, the end is unknown, so the words stay in the present.
  it.each([
    [{ task_state: 'read', exit_code: 0 }, 'Switched the shop to the branch search'],
    [{ task_state: 'read', exit_code: 1 }, 'Switching the shop to the branch search failed (exit code 1)'],
    [{ task_state: 'read', exit_code: null }, 'Switching the shop to the branch search'],
    [{ task_state: 'read', is_running: true }, 'Switching the shop to the branch search'],
    [{ task_state: 'serving' }, 'Switching the shop to the branch search'],
  ])('after a command in a terminal that returned %j, reports "%s"', async (data, report) => {
    const session: LoopTool = { gate: 'none', run: async () => ({ ok: true, data }) }
    const turn = plan([
      step('switch', 'session', { effect: 'change', say: 'Switching the shop to the branch search' }),
    ])
    const outcome = await startScriptedAsk([turn], { tools: { session } }).finish()
    expect(outcome.reports).toEqual([report])
  })

  // Without an exit code only the output tells how the command ended, and the later answer has
  // read it. "Pulling the changes" beside an answer that the remote could not be reached would
  // mislead, so the report is dropped and none remains.
  it('leaves it to a later answer to tell how a command without an exit code ended', async () => {
    const session: LoopTool = {
      gate: 'none',
      run: async () => ({ ok: true, data: { task_state: 'read', exit_code: null } }),
    }
    const pull = { effect: 'change', action: 'send', text: 'git pull', say: 'Pulling the changes' } as const
    const turns = [
      plan([step('pull', 'session', pull)]),
      plan([step('tells', 'answer', { text: 'The remote could not be reached.' })]),
    ]
    const outcome = await startScriptedAsk(turns, { tools: { session } }).finish()
    expect([outcome.turns, outcome.reports]).toEqual([2, undefined])
  })

  // "Reminding you" and "Waking you" come true only at the set time, so they must not be put into
  // the past. "Setting a reminder" has happened when the step ends, and becomes "Set a reminder".
  it.each([
    ['Reminding you of the tickets on Saturday', 'Reminding you of the tickets on Saturday'],
    ['Waking you at seven', 'Waking you at seven'],
    ['Setting a reminder for Saturday', 'Set a reminder for Saturday'],
  ])('reports a reminder that was announced as "%s" as "%s"', async (say, report) => {
    const service: LoopTool = {
      gate: 'none',
      run: async () => ({ ok: true, data: { readback: 'confirmed' } }),
    }
    const reminds = step('reminds', 'service', { target: 'reminder_set', effect: 'change', say })
    const outcome = await startScriptedAsk([plan([reminds])], { tools: { service } }).finish()
    expect(outcome.reports).toEqual([report])
  })

  // Handing over a task begins work even if that work only reads, so it is reported despite the
  // effect `read`. `status` and `changes` only look at work. None of the steps has a line of its
  // own, hence the fixed sentence.
  it.each([
    ['task', 'change', ['It runs in the background now']],
    ['task', 'read', ['It runs in the background now']],
    ['status', 'read', undefined],
    ['changes', 'read', undefined],
  ] as const)(
    'after the background work "%s" with the effect "%s" reports %j',
    async (action, effect, reports) => {
      const delegate: LoopTool = {
        gate: 'none',
        run: async () => ({ ok: true, data: { task_state: 'started' } }),
      }
      const turn = plan([step('begins', 'delegate', { text: 'Add up the tickets', action, effect })])
      const outcome = await startScriptedAsk([turn], { tools: { delegate } }).finish()
      expect(outcome.reports).toEqual(reports)
    },
  )

  // The second answer replaces the first and knows of the folder, so only the change in its own
  // plan is news to the user. The full reports still contain both changes.
  it('tells apart what changed beside the answer, and not before it', async () => {
    const turns = [
      plan([act('makes', { say: 'Making the folder' }), step('first', 'answer', { text: 'Soon.' })], {
        next: 'continue',
      }),
      plan([act('moves', { say: 'Moving the plan' }), step('last', 'answer', { text: 'It is Monday.' })]),
    ]
    const outcome = await startScriptedAsk(turns).finish()
    expect(outcome.reports).toEqual(['Made the folder', 'Moved the plan'])
    expect(outcome.besideAnswer).toEqual(['Moved the plan'])

    // The change comes in a plan after the answer and without one of its own. The answer could not
    // mention it, so it counts as beside the answer too.
    const after = [
      plan([step('first', 'answer', { text: 'It is Monday.' })], { next: 'continue' }),
      plan([act('moves', { say: 'Moving the plan' })]),
    ]
    expect((await startScriptedAsk(after).finish()).besideAnswer).toEqual(['Moved the plan'])
  })

  // Reports are made from verified steps only. An open that nobody saw is therefore left out and
  // not told with a doubt.
  it.each([
    ['verified', ['Opened Notes']],
    ['unverified', undefined],
  ])('reports an open that is %s as %j', async (state, reports) => {
    const opens = step('opens', 'open', {
      say: 'Opening Notes',
      input: { receipt: { data: { unread: state === 'unverified' } } },
    })
    const outcome = await startScriptedAsk([plan([opens])]).finish()
    expect(outcome.reports).toEqual(reports)
  })

  // The doubt is spoken only when the plan wants its result told and has no answer step. An answer
  // in the plan or a wish for a mere acknowledgement leaves the list of lines empty.
  it.each([
    ['result', [], ["fail: Added eggs to the list, though I couldn't check it."]],
    ['result', [step('reply', 'answer', { text: 'It should be there now.' })], []],
    ['ack_only', [], []],
  ] as const)(
    'says which change could not be seen when it speaks "%s" with %j',
    async (speak, more, lines) => {
      const adds = act('adds', {
        say: 'Adding eggs to the list',
        input: { receipt: { data: { unread: true } } },
      })
      const turn = plan([adds, ...more], { interpretation: emptyInterpretation('do', speak) })
      expect((await startScriptedAsk([turn]).finish()).lines).toEqual(lines)
    },
  )

  it('reads an unverified step again before it reports the basis', async () => {
    // The text appears a given time after the probe is made, and reads as null before that. The
    // clock is faked, so the delay is exact.
    const readableAt = (ms: number) => {
      const began = Date.now()
      return { text: async () => (Date.now() - began >= ms ? 'Saved' : null) }
    }
    // A function, so that each of the two asks gets a script of its own.
    const turns = () => [
      plan([act('save', { done_when: shows('Saved') })], goOn),
      after(5000, answerPlan('Saved it.')),
    ]
    // The text is there after 6 seconds, too late for the first check but in time for another
    // reading after the answer, which takes 5 seconds to arrive. At 60 seconds every reading comes
    // too early, and the basis stays unverified.
    expect((await startScriptedAsk(turns(), { probe: readableAt(6000) }).finish()).done_basis).toBe(
      'verified',
    )
    expect((await startScriptedAsk(turns(), { probe: readableAt(60_000) }).finish()).done_basis).toBe(
      'unverified',
    )
  })

  // A later look can prove an act whose own check had failed. In the second case the wanted words
  // do occur in the output, but only in a remark that they are missing, and that must not count as
  // proof.
  it.each([
    ['Basket: 1', 'verified'],
    ['Basket: 0\n("Basket: 1" is not in this text)', 'failed'],
  ])('counts an act whose check had failed by what a later look shows: %j', async (out, state) => {
    const turns = [
      plan([act('adds', { done_when: shows('Basket: 1') })], goOn),
      plan([step('reads', 'look', { input: { receipt: { out } } })], goOn),
      answerPlan('It is in your basket.'),
    ]
    // The probe shows "Shop" at every reading, so the check can't succeed by itself. Only the
    // output of `reads` can decide the state of `adds`.
    const { states } = await startScriptedAsk(turns, { probe: { text: async () => 'Shop' } }).finish()
    expect(states.adds).toBe(state)
  })

  // The planner never answers, so the stop itself must end the call. The 100 ms show that no time
  // limit was waited for, and nothing is spoken.
  it("ends at once and silently with the host's cause when stopped during the planner call", async () => {
    const ask = startScriptedAsk([never])
    await vi.advanceTimersByTimeAsync(100)
    ask.stop()
    expect(await ask.finish()).toMatchObject({
      status: 'stopped',
      stopCause: 'user_new_ask',
      spoken: [],
      ms: 100,
    })
  })

  // While a question from an earlier ask is open, a follow-up that only reads leaves that question
  // standing. One that presses something is more than a clarification, so the mark is missing.
  it.each([
    [plan([step('read', 'look')]), true],
    [plan([step('tells', 'delegate', { action: 'status', effect: 'read' })]), true],
    [plan([act('press')]), undefined],
  ])(
    'marks a follow-up to a card as clarifying only if it changed nothing (%#)',
    async (turn, clarifying) => {
      const pending_confirm = {
        askId: 'earlier',
        step: 's',
        preview: '',
        question: '',
        effect: 'send',
      } as const
      const delegate: LoopTool = { gate: 'none', run: async () => ({ ok: true, out: 'one runs' }) }
      const ask = startScriptedAsk([turn], { request: { pending_confirm }, tools: { delegate } })
      expect((await ask.finish()).clarifying).toBe(clarifying)
    },
  )
})

describe('the budget', () => {
  // An ask starts with 10 seconds and may gain 10 at a time, but never passes 25. The second
  // extension can therefore add only 5.
  const budget = { maxMs: 10_000, extendMs: 10_000, ceilingMs: 25_000 }

  // Nineteen pieces at one a second need 19 seconds, more than the 10 allowed at first. Each piece
  // shows that the model is still writing, so one extension to 20 seconds is granted and is
  // enough.
  it('does not run out while a long plan is arriving', async () => {
    const writes: Planner = async ({ onPiece }) => {
      for (let pieces = 0; pieces < 19; pieces++) {
        await pause(1000)
        onPiece!()
      }
      return { ok: true, plan: answerPlan('An essay.'), ms: 1 }
    }
    const ask = startScriptedAsk([writes], { budget })
    expect(await ask.finish()).toMatchObject({ status: 'done' })
    expect(ask.logged('budget_extend')).toMatchObject([{ max_ms: 20_000, why: 'plan_text' }])
  })

  // One step of 60 seconds reports nothing on its way. Without progress there is no extension, so
  // the ask ends at exactly 10 seconds and offers to go on.
  it('asks whether to keep going when the time runs out without progress', async () => {
    const outcome = await startScriptedAsk([plan([act('slow', { input: { ms: 60_000 } })])], {
      budget,
    }).finish()
    expect(outcome).toMatchObject({
      status: 'budget',
      stopCause: 'wall_cap',
      options: [KEEP_GOING],
      ms: 10_000,
    })
    expect(outcome.lines.at(-1)).toBe(`question: ${LINES.out_of_time}`)
  })

  // Ten steps of 4 seconds would take 40 seconds one after another. The limit rises from 10 to 20
  // seconds and then to 25 instead of 30, where the ask ends although its steps still succeed.
  it('grows up to its ceiling while steps are verified', async () => {
    const steps = Array.from({ length: 10 }, (_, n) => act(`act${n}`, { input: { ms: 4000 } }))
    const ask = startScriptedAsk([plan(steps)], { budget })
    expect(await ask.finish()).toMatchObject({ status: 'budget', ms: 25_000 })
    expect(ask.logged('budget_extend').map(({ max_ms }) => max_ms)).toEqual([20_000, 25_000])
  })

  // Fifteen beats a second apart outlast the first 10 seconds. A new key each time counts as
  // progress and earns more time. The same key doesn't, even though each beat says that it has
  // progressed, so a tool that clicks in circles can't extend the ask.
  it.each([
    ['new acts', (n: number) => `click ${n}`, 'done'],
    ['the same act again and again', () => 'click 1', 'budget'],
  ])('judges one long step by what it reports: %s', async (_name, keyOf, status) => {
    const computer: LoopTool = {
      gate: 'self',
      async run({ beat, signal }) {
        for (let n = 0; n < 15; n++) {
          // Resolves to false when the signal aborts the wait. The tool then ends by itself, and
          // the ask need not give it up.
          if (!(await sleepAbortable(1000, signal))) return { ok: false, error: 'cancelled' }
          beat!({ key: keyOf(n), progressed: true })
        }
        return { ok: true }
      },
    }
    const ask = startScriptedAsk([plan([act('long')])], { budget, tools: { computer } })
    expect((await ask.finish()).status).toBe(status)
  })

  // Nine plans that all go on need at least nine turns. By default the progress raises the limit
  // to 12. A caller's own limit of 8 is kept, so the ninth plan is never reached.
  it.each([
    [{}, 'done', ['turns:12:progress']],
    [{ maxTurns: 8 }, 'budget', []],
  ])('grants more turns unless the caller fixed them: %j', async (given, status, extensions) => {
    const ask = startScriptedAsk(
      Array.from({ length: 9 }, (_, n) => plan([act(`act${n}`)], goOn)),
      { budget: given },
    )
    expect((await ask.finish()).status).toBe(status)
    expect(ask.logged('budget_extend').map(({ why }) => why)).toEqual(extensions)
  })

  // An unseen read changes nothing in the world, so it doesn't weaken the basis. An unseen change
  // does, also when all later work was verified.
  it.each([
    ['read', 'verified'],
    ['change', 'unverified'],
  ] as const)('reports verified work after an unseen %s as %s', async (effect, done_basis) => {
    const first = act('first', { effect, input: { unseen: true } })
    const ask = startScriptedAsk([plan([first], goOn), plan([act('save')])], {
      tools: {
        computer: {
          gate: 'self',
          run: async ({ step }) => ({ ok: true, data: { unread: step.input.unseen === true } }),
        },
      },
    })
    expect(await ask.finish()).toMatchObject({ status: 'done', done_basis })
  })

  // The step uses 9 of the 10 seconds, and the front never shows "Saved", so the time runs out
  // during the check. The work itself was done, so the ask ends as done with a spoken doubt and
  // doesn't ask whether to keep going.
  it('ends as done but unverified when only the checks were left', async () => {
    const save = act('save', { input: { ms: 9000 }, done_when: shows('Saved') })
    const outcome = await startScriptedAsk([plan([save])], {
      budget,
      probe: { text: async () => 'Saving' },
    }).finish()
    expect(outcome).toMatchObject({ status: 'done', done_basis: 'unverified' })
    expect(outcome.lines.at(-1)).toBe(`fail: ${LINES.unverified}`)
  })

  // The tool's promise never settles, and an abort can't reach it. The loop waits a while past the
  // limit of 10 seconds and gives the tool up at 15.5 seconds. A stop by the user in that time
  // decides the ending instead.
  it.each([
    ['runs out', false, { status: 'budget', question: LINES.out_of_time, ms: 15_500 }],
    ['is stopped by the user', true, { status: 'stopped', stopCause: 'user_new_ask' }],
  ])('gives up a tool that ignores its signal when the ask %s', async (_name, stops, expected) => {
    const tools = { computer: { gate: 'self', run: () => new Promise<never>(() => {}) } } as const
    const ask = startScriptedAsk([plan([act('hangs')])], { budget, tools })
    // Past the 10 seconds of the budget but before the tool is given up, so in the second case the
    // stop comes when time has already run out.
    await vi.advanceTimersByTimeAsync(12_000)
    if (stops) ask.stop()
    const outcome = await ask.finish()
    expect(outcome).toMatchObject(expected)
    // The question is part of the first outcome, but in neither case is it spoken.
    expect(outcome.spoken.filter(({ kind }) => kind === 'question')).toEqual([])
  })
})
