/*
 * Runs scripted asks against a planner whose plans arrive after set delays, and checks which lines
 * are spoken, in what order and sometimes at what time. The first table tests the word patterns
 * alone; the other cases run a whole ask, so acknowledgements, working lines, step reports and
 * early answers compete for the same `say`. Most expectations compare the full list of lines, so
 * an extra or repeated line fails them as surely as a missing one.
 */
import { expect, it, vi } from 'vitest'
import { emptyInterpretation, type WirePlan } from '../../../../../shared/loop/plan/wire-plan.ts'
import { pause } from '../../../../../shared/util/pause.ts'
import { answerTool } from '../../../tools/answer/answer-tool.ts'
import type { Planner } from '../../planner/records.ts'
import { after, answerPlan, fakeClockForTests, plan, startScriptedAsk, step } from '../loop.testing.ts'
import { expectsReply } from './ask-kinds.ts'
import { EARLY_ACK_FIRST_MS } from './early-ack.ts'
import { WORKING_LINES_MAX } from './working-lines.ts'

fakeClockForTests()

/**
 * Gives the two wordings different texts, so an expected line shows which speaker produced it.
 */
const phrase = (group: string) => (group === 'action' ? 'On it.' : 'Still on it.')
/**
 * A change on the screen that lasts `ms`. With `say` left empty it has no words of its own, which
 * leaves room for the fixed phrases.
 */
const act = (id: string, ms: number, say = '') =>
  step(id, 'computer', { text: id, effect: 'change', say, input: { ms } })

// The rows sit on the borders of the patterns. "could you tell me the time?" is exempt from the
// polite requests and counts through its question mark, while "Can you open Notes?" is a request
// despite its mark. "do" and "don't" open a question only before a pronoun, so "do the dishes
// list" and "don't send it yet" are orders.
it.each([
  ['What is the capital of Peru', true],
  ['hey Jarn, how do I export this?', true],
  ['good morning', true],
  ['weather in Oslo', true],
  ['could you tell me the time?', true],
  ['whats on my calendar', true],
  ['can I delete this', true],
  ["isn't it Monday", true],
  ['thank you so much!', true],
  ['Can you open Notes?', false],
  ["don't send it yet", false],
  ['do the dishes list', false],
  ['send it to Ada', false],
])('%j expects a reply: %s', (said, expected) => {
  expect(expectsReply(said)).toBe(expected)
})

it('acknowledges an action once, while the planner is slow', async () => {
  const began = Date.now()
  const { spoken } = await startScriptedAsk([after(5000, plan([act('a', 2000)], { ack: 'Tidying up.' }))], {
    phrase,
  }).finish()
  // The timer first fires at 400 ms, finds a wait until 1500 ms and starts again for the remaining
  // 1100. The plan's "Tidying up." comes after 5000 ms and is refused, because an ask gets one
  // line of kind `ack`.
  expect(spoken).toEqual([{ at: began + EARLY_ACK_FIRST_MS, kind: 'ack', text: 'On it.' }])
})

it('says nothing before the answer to a question, however long it takes', async () => {
  // The read lasts far beyond the 8 seconds after which a working line is first considered, so the
  // silence of the working lines is tested along with that of the early acknowledgement.
  const reads = plan([step('read', 'look', { input: { ms: 40_000 } })], { next: 'continue' })
  const ask = startScriptedAsk([after(5000, reads), answerPlan('Lima.')], {
    phrase,
    request: { said: 'What is it?' },
  })
  expect((await ask.finish()).lines).toEqual(['answer: Lima.'])
})

it.each([
  ['a change as done', act('a', 20, 'Adding eggs'), 'step: Added eggs'],
  ['nothing of a read that is over', { ...act('a', 20, 'Reading the list'), effect: 'read' }, undefined],
])('reports %s when the step ends', async (_name, given, line) => {
  // A step of 20 ms is over before the early acknowledgement's 400 ms, so the first line can only
  // concern the step. For the read, `undefined` means that nothing was spoken at all.
  expect((await startScriptedAsk([plan([given])]).finish()).lines[0]).toBe(line)
})

it('does not report a change that the acknowledgement has named', async () => {
  // The step outlasts the 350 ms delay of the plan's acknowledgement, so that line comes first.
  // The report at the end then restates it and is refused, although the wording differs slightly.
  const adds = plan([act('a', 1000, 'Adding eggs to the list')], { ack: 'Adding eggs to your list' })
  expect((await startScriptedAsk([adds]).finish()).lines).toEqual(['ack: Adding eggs to your list'])
})

it("holds the plan's acknowledgement while a card is open, and drops the early one", async () => {
  // The step must run longer than 350 ms after the yes, because the released acknowledgement waits
  // its full delay again. The early one met the open card at 400 ms and set no new timer.
  const forget = step('a', 'memory_write', { action: 'forget', effect: 'delete', input: { ms: 1000 } })
  const ask = startScriptedAsk([plan([forget], { ack: 'Forgetting it.' })], {
    confirm: () => pause(30_000).then(() => true),
    phrase,
  })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ask.logged('spoken')).toEqual([])
  expect((await ask.finish()).lines).toEqual(['ack: Forgetting it.'])
})

it('says the working phrase once when a long step has nothing else to say', async () => {
  // The timer keeps firing during the 100 seconds, but the fixed phrase is refused once a working
  // line has been said.
  expect((await startScriptedAsk([plan([act('a', 100_000)])], { phrase }).finish()).lines).toEqual([
    'ack: On it.',
    'step: Still on it.',
  ])
})

it('stops the working lines at their limit', async () => {
  // Five different texts, so that the limit and not the check for restated lines is what stops
  // them. They run as reads because a finished change would add `step` lines of its own to the
  // count.
  const steps = ['Sorting.', 'Renaming.', 'Merging.', 'Filing.', 'Checking.'].map((say, n) =>
    act(`a${n}`, 20_000, say),
  )
  const { spoken } = await startScriptedAsk([
    plan(
      steps.map((each) => ({ ...each, effect: 'read' })),
      { ack: 'Okay.', next: 'continue' },
    ),
  ]).finish()
  expect(spoken.filter(({ kind }) => kind === 'step')).toHaveLength(WORKING_LINES_MAX)
})

it('announces an open as it starts and reports a change as it finishes, each once and with names for ids', async () => {
  const steps = [
    step('opens', 'open', { say: 'Opening w1.' }),
    { ...act('first', 50, 'Typed the title.'), after: ['opens'] },
    { ...act('second', 50, 'Saved the note.'), after: ['first'] },
  ]
  const windows = [{ id: 'w1', app: 'Notes', title: '', on_screen: true }]
  const began = Date.now()
  const { spoken } = await startScriptedAsk([plan(steps)], { situation: { windows } }).finish()
  // Times are compared in units of 50 ms, the length of one change: the open is announced in unit
  // 0, and the two chained changes are reported as they end, in units 1 and 2.
  expect(spoken.map(({ text, at }) => [text, Math.floor((at - began) / 50)])).toEqual([
    ['Opening Notes.', 0],
    ['Typed the title.', 1],
    ['Saved the note.', 2],
  ])
})

it.each([
  ['answer', '', ['step: It is Lima.', 'answer: It lies on the coast.']],
  ['answer', '{"copy":true}', ['answer: It is Lima. It lies on the coast.']],
  // Begun only with the whole plan, because a drawing may follow, which speaks for itself.
  ['explain', '', ['answer: It is Lima. It lies on the coast.']],
] as const)(
  'speaks a streamed answer in mode %s with input %j without repeating itself',
  async (mode, input, lines) => {
    const final = plan(
      [{ ...step('reply', 'answer', { text: 'It is Lima. It lies on the coast.' }), input }],
      {
        interpretation: emptyInterpretation(mode, 'answer'),
      },
    )
    const streams: Planner = (request, signal) => {
      const text = JSON.stringify(final)
      // Sends each growing prefix of the plan, so the answer is seen half-written many times. Its
      // first sentence may be spoken only once a second one has begun or the text is closed, and
      // only once in the turn.
      for (let length = 1; length < text.length; length++) request.onText?.(text.slice(0, length))
      return after(3000, final)(request, signal)
    }
    expect((await startScriptedAsk([streams, streams], { phrase }).finish()).lines).toEqual(lines)
  },
)

it('speaks a streamed UTC time as it is shown, so only once', async () => {
  const final = answerPlan('It starts at 2026-01-02T10:00:00Z. It is short.', {
    interpretation: emptyInterpretation('answer', 'answer'),
  })
  // The early sentence is cut from the final answer only if that answer starts with exactly the
  // same text. A time written differently in the two would make the sentence be spoken twice.
  const streams: Planner = (request, signal) => {
    request.onText?.(JSON.stringify(final))
    return after(10, final)(request, signal)
  }
  const { lines } = await startScriptedAsk([streams], {
    situation: { tz: 'UTC', now: '2026-01-02' },
    tools: {
      answer: answerTool({ show() {}, mayOpen: async () => true, mayOffer: async () => true }),
    },
  }).finish()
  expect(lines).toEqual(['step: It starts at 10:00 AM UTC.', 'answer: It is short.'])
})

/**
 * Delivers the whole plan as streamed text 10 ms before returning it, which leaves a moment in
 * which an answer could be spoken too soon.
 */
const streaming =
  (reply: WirePlan): Planner =>
  (request, signal) => {
    request.onText?.(JSON.stringify(reply))
    return after(10, reply)(request, signal)
  }

it.each([
  ["I couldn't find the invoice. It may have another name.", 'facts'],
  ['I added eggs to your list. Anything else?', ''],
])('speaks nothing of %j before the plan is accepted', async (text, lacks) => {
  const interpretation = emptyInterpretation('do', 'answer')
  // The first row is held back by its `lacks`. The second leaves that empty, so its silence does
  // not depend on that check.
  const refused = streaming(answerPlan(text, { interpretation: { ...interpretation, lacks } }))
  const ask = startScriptedAsk([refused, answerPlan('Which list?', { interpretation })])
  expect((await ask.finish()).lines).toEqual(['answer: Which list?'])
})

it('speaks no claim of a change that the same plan has yet to make', async () => {
  const interpretation = emptyInterpretation('do', 'answer')
  const fails = step('adds', 'computer', {
    effect: 'change',
    input: { receipt: { ok: false, error: 'hands_failed' } },
  })
  // The claim stands before the change that fails, so speaking it from the stream would announce
  // something that never happened.
  const claims = plan([step('claim', 'answer', { text: 'I added eggs. Anything else?' }), fails], {
    interpretation,
  })
  const ask = startScriptedAsk([plan([act('opens', 5)], { next: 'continue' }), streaming(claims), plan([])])
  // Only the absence of the claim matters here; the other lines are left open.
  expect((await ask.finish()).lines.join()).not.toContain('I added eggs')
})

it('speaks the opening of an answer to a question early, also when it tells what happened', async () => {
  // Mode `answer` makes the difference from the cases in mode `do` above: a sentence about the
  // past is then the reply itself, not a claim about this ask's work.
  const interpretation = emptyInterpretation('answer', 'answer')
  const reply = answerPlan('The meeting was moved to Friday. Mara asked for it.', { interpretation })
  expect((await startScriptedAsk([streaming(reply)]).finish()).lines).toEqual([
    'step: The meeting was moved to Friday.',
    'answer: Mara asked for it.',
  ])
})
