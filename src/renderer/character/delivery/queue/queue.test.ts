/*
 * Checks in which order the queue files cards, speaks and retires beats, and how late lines are
 * worded. Each queue test parks beats through one helper and then runs openings at a chosen time,
 * with the line free or not. Every run returns its own event list, so the expected arrays show
 * both what happened and in what order.
 */
import { expect, it, vi } from 'vitest'
import type { DeliveryBeat, NewBeat } from './beat.ts'
import { earlierLead } from './late-lines.ts'
import { type DeliveryIo, runDeliveryOpening } from './opening.ts'
import {
  DELIVERY_QUEUE_MAX,
  HELD_QUESTION_MAX_MS,
  OutcomeDeliveryQueue,
  type QuestionState,
  REPLY_WINDOW_MS,
} from './outcome-queue.ts'

/** Parks the beats one millisecond apart. A run returns what happened, and a card holds every beat with an operation. */
function queueOf(...beats: NewBeat[]) {
  const queue = new OutcomeDeliveryQueue()
  // The index is the time, so beats differ in age and the queue's oldest-first choice is
  // predictable.
  for (const [at, beat] of beats.entries()) queue.park(beat, at)
  function run(now: number, lineFree: boolean, io: Partial<DeliveryIo> = {}) {
    const events: string[] = []
    runDeliveryOpening(queue, now, lineFree, {
      card(proposed) {
        events.push(`card ${proposed.map(({ text }) => text)}`)
        return proposed.filter(({ operationId }) => operationId).map(({ id }) => id)
      },
      // push returns the new length, so this records the line and also reports that it was taken.
      speak: ({ text }) => events.push(`speak ${text}`) > 0,
      live: () => 'unknown',
      resolved: ({ text }, reason) => events.push(`${reason} ${text}`),
      ...io,
    })
    return events
  }
  return { queue, run, texts: () => queue.list().map(({ text }) => text) }
}

const outcome = (text: string, more?: Partial<DeliveryBeat>): NewBeat => ({ kind: 'outcome', text, ...more })

it('files the waiting beats as cards first, then speaks one for each run, a waiting session first', () => {
  const { run } = queueOf(outcome('a'), { kind: 'reply', text: 'b' }, { kind: 'awaiting_input', text: 'c' })
  // The session is the head and is about to be spoken, and replies get no card, so only "a" is
  // filed.
  expect(run(10, true)).toEqual(['card a', 'speak c'])
  expect(run(10, false)).toEqual([])
  expect([run(10, true), run(10, true), run(10, true)]).toEqual([['speak a'], ['speak b'], []])
})

it('keeps a beat that the line refused or failed on, and files its card before the next try', () => {
  const { run } = queueOf(outcome('a'))
  const speak = vi.fn(() => {
    throw new Error('closed')
  })
  // The throw counts as a refusal. A head is normally spoken without a card, but a refused one is
  // filed before it is spoken again.
  expect(run(10, true, { speak })).toEqual([])
  expect(run(10, true)).toEqual(['card a', 'speak a'])
})

it('updates a beat of the same task in place, and drops its captions once its outcome is said', () => {
  const caption = { kind: 'caption', text: 'working', key: 'k' } as const
  const { queue, run, texts } = queueOf(outcome('old', { key: 'k' }), caption, outcome('new', { key: 'k' }))
  expect(queue.list()).toMatchObject([{ text: 'new', at: 0 }, { text: 'working' }])
  run(10, true)
  // Saying the outcome marked "k" as finished, so a caption for it that arrives afterwards is not
  // queued either.
  queue.park(caption, 20)
  expect(texts()).toEqual([])
})

// The expired question with an operation gets its card first, because expiry waits until a card
// was tried. An expired beat is never chosen as the head, so it is not spoken in between.
it.each<[string, NewBeat, number, QuestionState, string[]]>([
  ['an old reply', { kind: 'reply', text: 'a' }, REPLY_WINDOW_MS + 1, 'unknown', ['stale-reply a']],
  ['an old caption', { kind: 'caption', text: 'a' }, HELD_QUESTION_MAX_MS + 1, 'unknown', ['expired a']],
  [
    'an old question that can have a card',
    { kind: 'awaiting_input', text: 'a', operationId: 'delegated:s' },
    HELD_QUESTION_MAX_MS + 1,
    'waiting',
    ['card a', 'expired a'],
  ],
  ['an answered question', outcome('a', { asks: true }), 10, 'resolved', ['answered a']],
  ['the question of a closed session', { kind: 'awaiting_input', text: 'a' }, 10, 'gone', ['gone a']],
])('never speaks %s', (_, beat, now, state, events) => {
  expect(queueOf(beat).run(now, true, { live: () => state })).toEqual(events)
})

it('keeps only outcomes when the user moves on', () => {
  const { queue, texts } = queueOf(
    { kind: 'reply', text: 'a' },
    { kind: 'caption', text: 'b' },
    outcome('c', { asks: true }),
    outcome('d'),
  )
  // "c" goes too, since an outcome that asks something is news only for a while.
  queue.dropReplies()
  expect(texts()).toEqual(['d'])
})

it('drops only beats that a card holds when it is full', () => {
  const uncarded = Array.from({ length: DELIVERY_QUEUE_MAX - 1 }, (_, at) => outcome(`${at}`))
  const { queue, run, texts } = queueOf(...uncarded, outcome('carded', { operationId: 'background:1' }))
  run(100, false)
  queue.park(outcome('x'), 100)
  queue.park(outcome('y'), 100)
  // "x" makes 25 beats and pushes out the carded one. "y" makes 25 again, but no card holds any of
  // the rest, so the queue stays one above its bound of 24.
  expect(texts()).toEqual([...uncarded.map(({ text }) => text), 'x', 'y'])
})

it.each([
  ['I fixed it.', 'Earlier, I fixed it.'],
  ['It works.', 'Earlier, it works.'],
  ['Finished: The report is ready.', 'Earlier, the report is ready.'],
  ['Done for site: The build passed.', 'Earlier, for site: the build passed.'],
  ['While you were out, it rained.', 'While you were out, it rained.'],
  ['PDF saved.', 'Earlier, PDF saved.'],
])('says "%s" late as "%s"', (line, late) => {
  expect(earlierLead(line)).toBe(late)
})
