/*
 * Checks the history lines that sessionFromThread makes from a finished ask and a stopped one.
 */
import { expect, it } from 'vitest'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { sessionFromThread } from './goal.ts'

it('tells the hands how the earlier asks ended, and not what Jarn announced', () => {
  const entry = { ask_id: 'a', at: '', steps: [], outputs: [] }
  const thread: ThreadEntry[] = [
    { ...entry, said: 'sign me up', status: 'done', spoken: 'Signing you up', answer: 'They refused it.' },
    { ...entry, said: 'tell Tomas', status: 'stopped', spoken: 'Telling Tomas' },
  ]
  // The finished ask shows its answer and no Status; the stopped one has no answer, so its Status
  // stands instead.
  expect(sessionFromThread(thread)?.history).toEqual([
    'User: sign me up | Jarn: They refused it.',
    'User: tell Tomas | Status: stopped',
  ])
})
