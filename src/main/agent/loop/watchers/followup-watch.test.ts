/*
 * Feeds starts, ends and expired cards of made-up asks to a follow-up watch and checks the signals
 * that it emits. `watching` collects the signals, and a fake clock lets the tests pass the time
 * window without waiting. The times in the asks are plain numbers apart from that clock, which
 * drives just the timer for unanswered questions.
 */
import { expect, it, vi } from 'vitest'
import type { LoopStatus } from '../../../../shared/loop/outcome.ts'
import type { WireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type { StepState } from '../../../../shared/loop/steps.ts'
import type { ActionLogEntry } from '../action-log/entries.ts'
import { fakeClockForTests, plan, step } from '../turn/loop.testing.ts'
import { createFollowupWatch, FOLLOWUP_WINDOW_MS, type FollowupSignal } from './followup-watch.ts'

fakeClockForTests()

/**
 * Builds the two log entries that an undo is recognised by: the plan with the step's arguments,
 * and the result that refers to it by the step's id.
 */
function entriesOfStep(planned: WireStep, state: StepState = 'verified'): ActionLogEntry[] {
  const common = { ask_id: '', at: 0, turn: 0 }
  const result = { id: planned.id, tool: planned.tool, state, ms: 1, checks: [] }
  return [
    { ...common, t: 'plan', ms: 1, plan: plan([planned]) },
    { ...common, t: 'step', effect: 'change', result },
  ]
}

function watching() {
  const signals: FollowupSignal[] = []
  const watch = createFollowupWatch({ emit: (signal) => signals.push(signal), home: '/Users/ada' })
  // Plays a whole ask that takes one second, so the gap to the next ask is counted from `at +
  // 1000`.
  function ask(
    ask_id: string,
    said: string,
    at: number,
    status: LoopStatus = 'done',
    entries: ActionLogEntry[] = [],
  ) {
    watch.started({ ask_id, said, at })
    watch.ended({ ask_id, said, at: at + 1000, status, entries })
  }
  return { watch, ask, signals, kinds: () => signals.map(({ ask_id, kind }) => `${ask_id}:${kind}`) }
}

// The late ask starts at 61001 and the first one ended at 1000, one millisecond more than the
// window allows.
it.each([
  ['the same words soon after', 'done', 'open my notes please', 3000, ['a:re_ask']],
  ['other words soon after', 'done', 'make it bigger', 3000, ['a:followup']],
  ['the same words much later', 'done', 'open my notes', 1001 + FOLLOWUP_WINDOW_MS, []],
  ['an answer to a question', 'needs_user', 'open my notes', 3000, []],
] as const)('signals %s correctly', (_name, status, said, at, expected) => {
  const { ask, kinds } = watching()
  ask('a', 'Open my notes', 0, status)
  ask('b', said, at)
  // Lets a timer that was left over fire, so the row with the answered question also proves that
  // no abandoned card is reported later.
  vi.advanceTimersByTime(FOLLOWUP_WINDOW_MS)
  expect(kinds()).toEqual(expected)
})

it('signals a replaced ask once, with the gap between the two starts', () => {
  const { watch, signals } = watching()
  watch.started({ ask_id: 'a', said: 'open notes', at: 100 })
  watch.started({ ask_id: 'b', said: 'open notes', at: 700 })
  // The replaced ask ends after its successor began, and with an open question. It was already
  // signalled, so this end must add nothing.
  watch.ended({ ask_id: 'a', said: 'open notes', at: 800, status: 'needs_user', entries: [] })
  vi.advanceTimersByTime(FOLLOWUP_WINDOW_MS)
  expect(signals).toEqual([{ ask_id: 'a', kind: 're_ask', gap_ms: 600, next_ask_id: 'b', similarity: 1 }])
})

// Without an expiry, the timer reports the question. With two, the first expiry does, the second
// is ignored, and the timer isn't started.
it.each([0, 2])('reports an unanswered question once when its card expired %i times', (expiries) => {
  const { watch, ask, kinds } = watching()
  for (let count = 0; count < expiries; count++) watch.cardExpired('a', 500)
  ask('a', 'delete it', 0, 'needs_user')
  vi.advanceTimersByTime(2 * FOLLOWUP_WINDOW_MS)
  expect(kinds()).toEqual(['a:abandoned_card'])
})

const files = (action: string, target: string, to?: string) =>
  step('s', 'files', { action, target, input: { to } })
const memory = (action: string, text: string) => step('s', 'memory_write', { action, text })

// Paths match across "~" and the full home folder, and regardless of case. Renaming or moving
// counts only if it leads back to the old place.
it.each([
  ['trashing the written file', files('write', '~/a.txt'), files('trash', '/Users/ada/A.txt'), true],
  ['trashing another file', files('write', '~/a.txt'), files('trash', '~/b.txt'), false],
  ['renaming back', files('rename', '~/x/a.txt', 'b.txt'), files('rename', '~/x/b.txt', 'a.txt'), true],
  ['renaming again', files('rename', '~/x/a.txt', 'b.txt'), files('rename', '~/x/b.txt', 'c.txt'), false],
  ['moving back', files('move', '~/x/a.txt', '~/y'), files('move', '~/y/a.txt', '~/x/'), true],
  ['forgetting the saved fact', memory('save', 'I like tea'), memory('forget', 'i like TEA'), true],
])('tells whether %s is an undo', (_name, first, second, expected) => {
  const { ask, kinds } = watching()
  ask('a', 'do it', 0, 'done', entriesOfStep(first))
  ask('b', 'take that back', 3000, 'done', entriesOfStep(second))
  // Looks for the undo alone, because the second ask also gives a `followup` signal when it
  // starts.
  expect(kinds().includes('a:undo')).toBe(expected)
})
