/*
 * Checks how the last answer is gathered from the updates of the island and handed out as a card,
 * if it is recent enough and within limits on its size.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createLastAnswer } from './answer-card.ts'

const section = { text: 'part', visual: { kind: 'records', title: '', items: [], more: 0 } as never }

test('keeps an answer that the island clears, and starts over with the next', () => {
  const last = createLastAnswer()
  expect(last.cardSince(0)).toBeUndefined()
  last.noteIsland({ answer: 'Four.', answerTitle: 'Sum', nextAction: { label: 'More', ask: 'and five?' } })
  last.noteIsland({ answer: '', answerTitle: '' })
  expect(last.cardSince(0)).toMatchObject({
    title: 'Sum',
    text: 'Four.',
    next: { label: 'More', ask: 'and five?' },
  })
  // The answer is older than the time asked for, so it does not count.
  expect(last.cardSince(Date.now() + 1000)).toBeUndefined()
  last.noteIsland({ answer: 'Five.' })
  // The title and the next action of the earlier answer must not carry over.
  expect(last.cardSince(0)).toEqual({ text: 'Five.' })
})

test('does not take an earlier answer for that of an ask that shows only chips', () => {
  vi.useFakeTimers({ now: 1000 })
  onTestFinished(() => void vi.useRealTimers())
  const last = createLastAnswer()
  last.noteIsland({ answer: 'Done.', answerTitle: 'Weather' })
  vi.setSystemTime(2000)
  last.noteIsland({ contextChips: [{ id: 'm', text: 'likes tea', kind: 'memory' } as never] })
  expect(last.cardSince(2000)).toBeUndefined()
  // The same words count as a new answer when they are noted again, and the old title is gone.
  last.noteIsland({ answer: 'Done.' })
  expect(last.cardSince(2000)).toMatchObject({ title: undefined, text: 'Done.' })
})

// The entry's title alone has 250_000 characters. With a short text it is enough to drop the
// timeline and the visual. A text of 300_000 is cut to 50_000, and the sections go too.
test.each([
  ['the timeline and the pictures', 300, { text: 'x'.repeat(300), sections: [{ text: 'part' }] }],
  ['all but the start of the text', 300_000, { text: 'x'.repeat(50_000) }],
])('leaves out %s of an answer that is too long', (_what, length, card) => {
  const last = createLastAnswer()
  const entry = { id: 'a', kind: 'memory' as const, title: 'y'.repeat(250_000) }
  last.noteIsland({
    answer: 'x'.repeat(length),
    answerSections: [section],
    answerTimeline: [entry as never],
  })
  expect(last.cardSince(0)).toEqual(card)
})
