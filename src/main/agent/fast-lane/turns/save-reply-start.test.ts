/*
 * Checks when a reply about unsaved changes ends the ask and when it hands the rest to the
 * planner. Each row runs on two threads, with the original ask either first or second, because the
 * reply always follows the second entry and the earlier one must be found through it.
 */
import { expect, it } from 'vitest'
import type { ThreadEntry, ThreadStep } from '../../../../shared/loop/situation.ts'
import { answerPlan, fakeClockForTests, startScriptedAsk } from '../../loop/turn/loop.testing.ts'
import { saveReplyStart } from './save-reply-start.ts'

fakeClockForTests()

/**
 * Blocked by the app's question but not skipped, so on its own it leaves nothing over to do.
 */
const quit: ThreadStep = { tool: 'open', target: 'Notes', state: 'blocked' }
const entry = (ask_id: string, steps: ThreadStep[], more: Partial<ThreadEntry> = {}): ThreadEntry => ({
  ask_id,
  at: '',
  said: '',
  status: 'needs_user',
  steps,
  outputs: [],
  ...more,
})
const skipped: ThreadStep = { tool: 'open', target: 'Calculator', state: 'skipped' }
const ordered: ThreadStep = { tool: 'service', target: 'workspace', state: 'verified' }

// The number is how often the planner is called: 1 when a part was left undone, 0 when nothing was
// left or the user cancelled.
it.each<[string, ThreadStep[], number, Partial<ThreadEntry>?]>([
  ['Save', [quit], 0],
  ['Save', [quit], 1, { unfinished: true }],
  ['Save', [quit, skipped], 1],
  ["Don't save", [quit, skipped], 1],
  ['Save', [ordered, quit], 1],
  ['Cancel', [quit, skipped], 0],
])('after "%s" and the steps %j calls the planner %i times', async (said, steps, calls, more) => {
  const closing = { takeReply: () => [{ app: 'Notes', mode: 'quit' as const }] }
  for (const thread of [
    // Another app asked after the first one, so the ask itself is two replies back.
    [entry('first', steps, more), entry('second', [quit], { follows: 'first' })],
    // The ask began with a question back.
    [entry('first', []), entry('second', steps, { ...more, follows: 'first' })],
  ]) {
    const ask = startScriptedAsk([answerPlan('Opened it.')], {
      request: { said, follows: 'second' },
      situation: { thread },
      fastStarts: [saveReplyStart(closing)],
    })
    expect((await ask.finish()).status).toBe('done')
    expect(ask.requests).toHaveLength(calls)
  }
})
