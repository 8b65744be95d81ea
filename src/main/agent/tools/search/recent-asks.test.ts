/*
 * Checks the text that tells a planner how earlier asks went: the empty case, the exact lines for
 * a finished and a failed ask, and the cut at the maximum length. All cases pass a fixed time and
 * build on one shared record, so the expected strings stay constant.
 */
import { expect, it } from 'vitest'
import type { AskRecord } from '../../loop/history/ask-record.ts'
import { recentAsksText } from './recent-asks.ts'

const NOW = 1_000_000_000_000
/**
 * given is spread last, so its state replaces the default verified.
 */
const stepOf = (target: string, given: { state?: 'failed'; error?: string; out?: string } = {}) => ({
  turn: 1,
  effect: 'read' as const,
  target,
  result: { id: target, tool: 'open', state: 'verified' as const, ms: 1, checks: [], ...given },
})
const spokenOf = (kind: 'ack' | 'answer', text: string) => ({ at: 0, kind, text })

/**
 * It started 7,200,000 ms before NOW, which reads as "2 hours ago", and its 1249 ms are shown as
 * 1.2s.
 */
const record: AskRecord = {
  ask_id: 'a',
  said: 'Open Notes',
  via: 'typed',
  started_at: NOW - 7_200_000,
  outcome: { status: 'done', done_basis: 'verified', turns: 1, ms: 1249 },
  turns: [{ turn: 1, steps: [], model: 'fast', lane: 'instant', reading: 'open an app', why: 'one step' }],
  steps: [stepOf('Notes', { out: 'opened' })],
  spoken: [spokenOf('ack', 'On it.'), spokenOf('answer', 'Notes is open.')],
  openSteps: [],
  inputs: [],
  artifacts: [],
}

it('says that nothing is on record', () => {
  expect(recentAsksText([], NOW)).toBe('No earlier asks are on record on this Mac.')
})

it('tells how each ask went, and why', () => {
  // Seven steps in one turn are one more than the six that are listed, so the last becomes "1 more
  // step(s)".
  const failed = {
    ...record,
    outcome: { ...record.outcome, status: 'failed' as const },
    steps: [
      stepOf('Mail', { state: 'failed', error: 'not_found', out: 'no such app' }),
      ...Array.from({ length: 6 }, (_, n) => stepOf(`App ${n}`)),
    ],
    refusals: ['bad_mode'],
  }
  // The output "opened" and the ack "On it." are absent here: a verified step hides its output,
  // and acks are not quoted.
  expect(recentAsksText([record, failed], NOW).split('\n')).toEqual([
    'The last 2 ask(s) before this one, newest first. This is the whole record: explain only from it.',
    '1. "Open Notes" (2 hours ago, typed) ended done/verified, 1 turn(s), 1.2s',
    '   turn 1, model fast, instant planner: reading: open an app | why: one step',
    '     - open Notes: verified',
    '   Jarn said: Notes is open.',
    '2. "Open Notes" (2 hours ago, typed) ended failed, 1 turn(s), 1.2s',
    '   turn 1, model fast, instant planner: reading: open an app | why: one step',
    '     - open Mail: failed (error: not_found) -> no such app',
    ...[0, 1, 2, 3, 4].map((n) => `     - open App ${n}: verified`),
    '     - …1 more step(s)',
    '   Jarn said: Notes is open.',
    '   refused plans: bad_mode',
  ])
})

it('cuts a record that is too long', () => {
  // recentAsksText sets no limit on the number of records, so 200 of them reach the cut.
  const text = recentAsksText(Array(200).fill(record), NOW)
  expect(text).toHaveLength(8000)
  expect(text.endsWith('…')).toBe(true)
})
