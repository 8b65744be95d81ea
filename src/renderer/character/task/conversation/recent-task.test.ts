/*
 * Pins that a recorded address loses its scheme, invite token and query before it reaches the line
 * for the voice service.
 */
import { expect, it } from 'vitest'
import { recentTaskOf, recentTaskVoiceLine } from './recent-task.ts'

it('tells the voice service where a task ended without the token of an invite link', () => {
  const url = 'https://a.example/invite/Zx81kLp0?from=mail'
  const record = recentTaskOf({ runId: 1, ask: 'join the team', outcome: 'Joined.', ok: true, at: 0, url })
  expect(recentTaskVoiceLine(record, 0)).toContain('it ended on a.example/invite/[redacted]. ')
})
