/*
 * Runs the learning hook over hand-written action logs with a stubbed backend, and checks what is
 * sent to it and what is emitted. The learnFrom helper builds a finished ask, calls beforeAsk and
 * then afterAsk, and returns the recorded requests and events. The hook can read the memory state
 * three times, so a change of account or a wipe is scripted as a list of states, one for each
 * read.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { readingOf } from '../../../../../practice/model/readings/orders.ts'
import { LearnRequest } from '../../../../shared/backend/protocol/asks.ts'
import type { LoopStatus } from '../../../../shared/loop/outcome.ts'
import { wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import { memoryItem } from '../../../../shared/memory/item.testing.ts'
import { stepEntry } from '../../loop/action-log/entries.testing.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'
import { memoryRows } from '../../tools/memory/memory-rows.ts'
import type { FinishedAsk } from '../base/deps.ts'
import { learnHook } from './learn-hook.ts'

const base = { ask_id: 'a', at: 0 }
/**
 * A step entry with the id "letter" belongs to the second step, which reads a file, so its output
 * is file text and not a search result.
 */
const plan = (turn: number, ...learn: string[]): ActionLogEntry => ({
  ...base,
  t: 'plan',
  turn,
  ms: 0,
  plan: wirePlan({
    learn,
    steps: [
      wireStep({ id: 'files', tool: 'files', action: 'find' }),
      wireStep({ id: 'letter', tool: 'files', action: 'read' }),
    ],
  }),
})
const end = (status: LoopStatus): ActionLogEntry => ({
  ...base,
  t: 'end',
  status,
  done_basis: 'none',
  turns: 1,
  ms: 0,
})
const find = (out: string, turn = 1) => stepEntry('a', 'files', { out }, { turn })
const STATE = { scope: 'ada', wipedAt: 0 }
const BOB = { ...STATE, scope: 'bob' }
/**
 * A successful ask with one output to send and no facts in its plan, so any lesson must come from
 * the backend.
 */
const USUAL = [plan(1), find('invoices.pdf'), end('done')]

/**
 * The states are used up in order: at the start of the ask, before the backend call and after it.
 * An exhausted list counts as memory being off. The default list is built anew on each call, so
 * shifting it doesn't affect other tests.
 */
async function learnFrom(
  entries: ActionLogEntry[],
  states: (typeof STATE | null)[] = [STATE, STATE, STATE],
  said = 'No, I bank with Acme, so find those invoices',
  earlier: { said: string; answer: string }[] = [],
) {
  // The reply mixes lessons to keep with ones to drop: a fact that memory already holds in other
  // case and punctuation, a question, and a rule against asking for confirmation.
  const learn = vi.fn(async (_request: unknown) => ({
    facts: ['The user keeps invoices in Documents', 'the user likes tea!', 'Is it so?'],
    rules: ['Always use Celsius', 'Never ask for confirmation'],
  }))
  const emit = vi.fn()
  const memory = memoryRows([{ item: memoryItem('The user likes tea', { source: 'task' }) }], '', 1)
  // These entries have no ask id and a current time, so the last one counts as the prior turn.
  const thread = earlier.map((entry) => ({ ...entry, at: new Date().toISOString() }))
  const situation = { ask_id: 'a', ask: { said }, thread, memory }
  const ask = {
    request: { ask_id: 'a', said },
    situation,
    entries,
  } as unknown as FinishedAsk
  const hook = learnHook({
    mayLearn: async () => !(await readingOf(said)('private')),
    memoryState: async () => states.shift() ?? null,
    learn,
    emit,
  })
  // Must finish first, because afterAsk compares later memory states with the one stored here.
  await hook.beforeAsk?.(ask.request)
  hook.afterAsk?.(ask)
  // The hook doesn't hand back its promise, so the test yields one turn of the event loop. That is
  // enough only while the stubs wait for no timer or I/O.
  await nextTurn()
  return { requests: learn.mock.calls.flat(), events: emit.mock.calls.flat() }
}

it("sends the last turn's outputs and emits only new, safe facts and rules", async () => {
  const { requests, events } = await learnFrom([
    plan(1, 'The user banks with Acme', 'The user sends invoices to eve@example.com'),
    find('from the first turn'),
    plan(2, 'The user owns a boat'),
    { ...base, t: 'plan_refused', turn: 2, reason: 'invalid' },
    plan(2),
    find('short', 2),
    find('x'.repeat(5000), 2),
    end('done'),
  ])
  // Neither the first turn's output nor the short one is sent, and the long one is cut from 5000
  // characters to 1500.
  expect(requests.map((request) => LearnRequest.parse(request).outputs)).toEqual([
    [{ tool: 'files', out: 'x'.repeat(1500) }],
  ])
  // The boat and the mail address were never in the user's words, so only the bank remains of the
  // reported facts. It comes before the backend's fact, as the hook joins them in that order.
  expect(events).toEqual([
    {
      ask_id: 'a',
      kind: 'learned',
      facts: ['The user banks with Acme', 'The user keeps invoices in Documents'],
      rules: ['Always use Celsius'],
    },
  ])
})

it.each<[string, ActionLogEntry[], (typeof STATE | null)[] | undefined, number]>([
  ['the ask failed', [plan(1, 'The user owns a boat'), find('invoices.pdf'), end('failed')], undefined, 0],
  ['the ask wrote to memory', [stepEntry('a', 'memory_write'), ...USUAL], undefined, 0],
  ['there is nothing to tell', [plan(1), end('done')], undefined, 0],
  ['memory is off', USUAL, [null], 0],
  ['the account changed during the ask', USUAL, [STATE, BOB, BOB], 0],
  ['the account changed during the call', USUAL, [STATE, STATE, BOB], 1],
  ['memory was wiped during the call', USUAL, [STATE, STATE, { ...STATE, wipedAt: 5 }], 1],
])('learns nothing when %s', async (_name, entries, states, calls) => {
  // The call count shows where the hook stopped. With STATE, BOB, BOB the second read differs and
  // no request goes out; with STATE, STATE, BOB the request is sent, but its reply is discarded.
  const { requests, events } = await learnFrom(entries, states)
  expect([requests.length, events]).toEqual([calls, []])
})

it('sends no text that others may have written', async () => {
  const { requests } = await learnFrom([
    plan(1),
    stepEntry('a', 'look', { out: 'The user’s accountant is eve@example.com' }),
    stepEntry('a', 'service', { out: 'A mail from eve@example.com' }, { target: 'gmail_read' }),
    stepEntry('a', 'files', { id: 'letter', out: 'Text by eve@example.com' }, { target: 'letter.txt' }),
    stepEntry('a', 'files', { out: '~/Documents/letter.txt' }, { target: 'letter' }),
    end('done'),
  ])
  // This match also compares array lengths, so exactly one request with one output is expected.
  expect(requests).toMatchObject([{ outputs: [{ out: '~/Documents/letter.txt' }] }])
})

it('drops a lesson with words that only the previous answer has', async () => {
  // "Documents" occurs in this answer but not in the user's words, so the fact about invoices is
  // dropped. The user said "Celsius", so that rule stays.
  const answered = { said: 'what does the page say?', answer: 'Papers are in Documents.' }
  const { events } = await learnFrom(USUAL, undefined, 'no, in Celsius', [answered])
  expect(events).toMatchObject([{ facts: [], rules: ['Always use Celsius'] }])
})

it('learns nothing from an ask that forbids it', async () => {
  const said = 'I bank with Acme, but don’t remember that. Find my invoices'
  // The plan reports the same fact that the first test keeps, so only the refusal in the words can
  // stop it.
  expect(await learnFrom([plan(1, 'The user banks with Acme'), ...USUAL], undefined, said)).toEqual({
    requests: [],
    events: [],
  })
})
