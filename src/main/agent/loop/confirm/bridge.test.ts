/*
 * Tests the bridge together with the real arbiter, and at the end the arbiter alone. A fake clock
 * drives the timeouts, and a fake `send` records every event and reports whether it was delivered.
 * Card ids come from a counter, so the first request is `c1` and the second `c2`, which lets the
 * tests compare the sent events as short strings.
 */
import { expect, it, vi } from 'vitest'
import { CONFIRM_TIMEOUT_MS, type ConfirmCard, type LoopEvent } from '../../../../shared/loop/events.ts'
import { CONFIRM_ITEMS_MAX } from '../../../../shared/loop/wording/confirm/items.ts'
import type { ConfirmRequest } from '../turn/deps.ts'
import { fakeClockForTests } from '../turn/loop.testing.ts'
import { type ArbiterEvent, INITIAL_ARBITER_STATE, reduceConfirmArbiter } from './arbiter.ts'
import { createLoopBridgeMain } from './bridge.ts'

fakeClockForTests()

function setUp(delivers = true) {
  const events: LoopEvent[] = []
  const expired: string[] = []
  let cardCount = 0
  const bridge = createLoopBridgeMain({
    // `push` returns the new length, which is above zero, so the event is recorded in both cases
    // and the result is just `delivers`.
    send: (event) => events.push(event) > 0 && delivers,
    uuid: () => `c${++cardCount}`,
    onConfirmExpired: (askId) => expired.push(askId),
  })
  const ask = (ask_id: string, more: Partial<ConfirmRequest> = {}) =>
    bridge.confirm({ ask_id, step: { id: 's', tool: 'files', effect: 'delete' }, preview: 'a file', ...more })
  const sent = () => events.map((event) => `${event.kind} ${(event as ConfirmCard).confirm_id}`)
  return { bridge, events, expired, ask, sent }
}

it('sends the second card only after the first, and counts its time from then', async () => {
  const { bridge, ask, sent, expired } = setUp()
  const answers = Promise.all([ask('A'), ask('A')])
  // One millisecond short of the timeout, `c1` is still open and `c2` has not been sent.
  await vi.advanceTimersByTimeAsync(CONFIRM_TIMEOUT_MS - 1)
  expect(sent()).toEqual(['confirm c1'])
  expect(bridge.onConfirmReply({ ask_id: 'A', confirm_id: 'c1', yes: true })).toBe(true)
  // Nearly two timeouts have now passed since both were asked. `c2` is still open only because its
  // timer began when `c1` was answered; one more millisecond closes it.
  await vi.advanceTimersByTimeAsync(CONFIRM_TIMEOUT_MS - 1)
  expect(sent()).toEqual(['confirm c1', 'confirm c2'])
  await vi.advanceTimersByTimeAsync(1)
  expect(await answers).toEqual([true, null])
  expect(sent().at(-1)).toBe('confirm_closed c2')
  expect(expired).toEqual(['A'])
})

it('shows the names of others on a card as they are read, not turned around', () => {
  const { ask, events } = setUp()
  // U+202E makes the text after it display backwards, so `gnp.command` would look like
  // `dnammoc.png`, a picture instead of a script.
  void ask('A', { question: 'Open "\u202egnp.command"?', items: ['\u2067a.txt'] })
  expect(events[0]).toMatchObject({ question: 'Open "gnp.command"?', items: ['a.txt'] })
})

it('takes a reply only for the card on screen, and only `true` as a yes', async () => {
  const { bridge, ask } = setUp()
  // Both cards are requested, but only the first promise is kept, as B's card stays unanswered.
  const [first] = [ask('A'), ask('B')]
  // In turn: no object at all, the right ids of a card that is still queued, and the id on screen
  // paired with the wrong ask.
  for (const reply of [
    null,
    { ask_id: 'B', confirm_id: 'c2', yes: true },
    { ask_id: 'B', confirm_id: 'c1', yes: true },
  ]) {
    expect(bridge.onConfirmReply(reply)).toBe(false)
  }
  // The ids match, so this does answer the card, but the string `'true'` counts as a no.
  bridge.onConfirmReply({ ask_id: 'A', confirm_id: 'c1', yes: 'true' })
  expect(await first).toBe(false)
})

// Withdrawing A closes `c1` and brings up `c2`. Withdrawing B sends nothing, because `c2` was
// still queued and the page never had it.
it.each([
  ['A', ['confirm c1', 'confirm_closed c1', 'confirm c2']],
  ['B', ['confirm c1']],
])("withdraws the cards of ask %s and leaves the other's", async (askId, events) => {
  const { bridge, ask, sent } = setUp()
  const answers: Record<string, unknown> = { A: ask('A'), B: ask('B') }
  bridge.withdraw(askId)
  expect(await answers[askId]).toBeNull()
  expect(sent()).toEqual(events)
})

it('settles a card as unanswered at once when it cannot be sent', async () => {
  // No clock is advanced here: the failed send itself expires the card.
  const { ask, expired } = setUp(false)
  expect(await ask('A')).toBeNull()
  expect(expired).toEqual(['A'])
})

it('counts all items of a deletion that lists only the first ones', () => {
  const { ask, events } = setUp()
  // `speak` is dropped because this request has no question.
  void ask('A', { items: Array.from({ length: 130 }, (_, n) => `~/file ${n}`), speak: true })
  expect(events[0]).toMatchObject({ items: { length: CONFIRM_ITEMS_MAX }, items_total: 130 })
  expect(events[0]).not.toHaveProperty('speak')
})

it('reports a guide as started only when the page received it', async () => {
  const request = { ask_id: 'A', action: 'walk', text: 'export' } as const
  const { signal } = new AbortController()
  expect((await setUp().bridge.runGuide(request, signal))?.out).toMatch(
    /^the walkthrough starts on the screen /,
  )
  expect(await setUp(false).bridge.runGuide(request, signal)).toBeNull()
  // An aborted signal gives null even though this bridge would deliver.
  expect(await setUp().bridge.runGuide(request, AbortSignal.abort())).toBeNull()
})

it('returns to a preempted card, and never shows a known card twice', () => {
  const enqueue = (confirmId: string, preempt = false): ArbiterEvent => ({
    type: 'enqueue',
    entry: { confirmId, askId: 'A', source: 'test', prompt: '', danger: 'send', createdAt: 0 },
    preempt,
  })
  // `c` displaces `a`, and the second `b` is ignored because it is already queued. When `c` times
  // out, `a` returns; the late `c` is ignored as settled, and the reset settles `a` and then `b`.
  const events: ArbiterEvent[] = [
    enqueue('a'),
    enqueue('b'),
    enqueue('c', true),
    enqueue('b', true),
    { type: 'timeout', confirmId: 'c' },
    enqueue('c', true),
    { type: 'reset' },
  ]
  let state = INITIAL_ARBITER_STATE
  const effects = events.flatMap((event) => {
    const next = reduceConfirmArbiter(state, event)
    state = next.state
    return next.effects.map((effect) =>
      effect.type === 'present' ? effect.entry.confirmId : `${effect.confirmId} ${effect.reason}`,
    )
  })
  expect(effects).toEqual(['a', 'c', 'c timeout', 'a', 'a reset', 'b reset'])
})
