/*
 * Checks how a thread of asks is split into conversations, which things stay in focus, and what an
 * application restart does to earlier asks. One fixture of four asks at minutes 0, 20, 60 and 62
 * serves the first three tests; times are minutes from the epoch, so no real clock is involved.
 */
import { expect, test } from 'vitest'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { conversationStart, focusOf, withoutStaleIds } from './focus.ts'

const MINUTE = 60_000
const iso = (minute: number) => new Date(minute * MINUTE).toISOString()
const askAt = (minute: number, given: Partial<ThreadEntry>): ThreadEntry => ({
  ask_id: `m${minute}`,
  at: iso(minute),
  said: '',
  status: 'done',
  steps: [],
  outputs: [],
  ...given,
})
const lookAt = (target: string, state = 'verified') => ({ tool: 'look', target, state })

const thread = [
  askAt(0, { focus: [{ id: 'w1' }], steps: [lookAt('w1'), lookAt('Notes')] }),
  askAt(20, { focus: [{ id: 'w2' }] }),
  askAt(60, {
    focus: [
      { id: 't1', phrase: 'the docs' },
      { id: 't2', phrase: 'the blog' },
    ],
    steps: [lookAt('t2'), lookAt('t9', 'failed')],
    outputs: [{ id: 'a-1', kind: 'text', title: 'Summary', chars: 1 }],
  }),
  askAt(62, { steps: [lookAt('t1')] }),
]

// The 40 minutes between the asks at 20 and 60 exceed the ten-minute gap, hence 2. A launch at 61
// cuts off the ask at 60, hence 3. At minute 120 even the last ask is 58 minutes old, hence 4, the
// thread's length.
test.each([
  ['', undefined, 2],
  [iso(61), undefined, 3],
  ['', 120 * MINUTE, 4],
])('since %j and at the time %s the conversation starts at %i', (since, now, start) => {
  expect(conversationStart(thread, since, now)).toBe(start)
})

// A repeated mention moves an id to the newest place but keeps its first `order`. Here t1 loses
// its phrase because a later ask mentions it without one, while t2 keeps its phrase within the
// same ask. The failed look at t9 is no mention.
test('focus lists the mentions of this run, newest first, in the order of their first mention', () => {
  expect(focusOf(thread, iso(10), 63 * MINUTE)).toEqual([
    { id: 't1', ask_id: 'm62', recency: 1, latest: true, order: 1 },
    { id: 'a-1', ask_id: 'm60', about: 'Summary', recency: 2, order: 3 },
    { id: 't2', ask_id: 'm60', phrase: 'the blog', recency: 3, order: 2 },
    { id: 'w2', ask_id: 'm20', recency: 4, earlier: true },
  ])
})

test('asks from before the launch lose their handle ids', () => {
  expect(withoutStaleIds(thread, iso(10))).toEqual([
    askAt(0, { steps: [{ tool: 'look', state: 'verified' }, lookAt('Notes')] }),
    ...thread.slice(1),
  ])
})

test('an ask that was running when the application quit counts as stopped, and its steps as unverified', () => {
  const steps = ['running', 'awaiting_confirm'].map((state) => ({ tool: 'computer', state, sent: 'Hi' }))
  const running = [askAt(0, { status: 'running', steps }), askAt(20, { status: 'running', steps })]
  const seen = withoutStaleIds(running, iso(10))
  expect(seen.map(({ status }) => status)).toEqual(['stopped', 'running'])
  expect(seen.map((entry) => entry.steps)).toEqual([
    [
      { tool: 'computer', state: 'unverified', sent: 'Hi' },
      { tool: 'computer', state: 'cancelled' },
    ],
    steps,
  ])
})
