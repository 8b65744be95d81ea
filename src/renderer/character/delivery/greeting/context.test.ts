/*
 * Checks how the greeting context words a past session's age, and what is left when parts of it
 * are unusable.
 */
import { expect, it } from 'vitest'
import type { WorkSession } from '../../../shared/work-sessions/session.ts'
import { greetingContext } from './context.ts'

function contextAfter(minutes: number, title: string, memoryForAsk = () => '') {
  const updatedAt = Date.now() - minutes * 60_000
  const session: Partial<WorkSession> = { title, updatedAt, turns: [], summary: '', turnCount: 0 }
  return greetingContext('Be brief.', { listSessions: () => [session as WorkSession], memoryForAsk })
}

// The last two rows lie on either side of the 36 hour limit: 30 hours stay hours, while 40 hours
// become 40 / 24, rounded to 2 days.
it.each([
  [0, /"Taxes" \(last active a moment ago\)\..*\nThey were here just a little while ago/],
  [45, /"Taxes" \(last active about 45 minutes ago\)/],
  [30 * 60, /"Taxes"\. .*\nThey have been away about 30 hours\.$/],
  [40 * 60, /away about 2 days\.$/],
])('describes a session from %i minutes ago', (minutes, description) => {
  expect(contextAfter(minutes, 'Taxes')).toMatch(description)
})

// The throw comes after the absence line was yielded, so that line must survive.
it('leaves out a title that says nothing, and keeps its lines when memory fails', () => {
  const context = contextAfter(300, 'New Session', () => {
    throw new Error('unreadable')
  })
  expect(context).toBe('Be brief.\nThey have been away about 5 hours.')
})
