/*
 * Checks which scope a reply gets: the asker's while its request is remembered, and 'nobody'
 * afterwards.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { createSessionReplyScope } from './reply-scope.ts'

it("stamps a dictation with its asker's scope until it ends, whatever scope the relay claims", () => {
  const scopes = createSessionReplyScope(randomUUID)
  const captureId = scopes.dictateAsked('notes')
  // The second 'partial' comes after 'final', which removed the entry.
  const stamped = ['start', 'partial', 'final', 'partial'].map(
    (phase) => scopes.dictationRelayed({ captureId, phase, scope: 'forged' }).scope,
  )
  expect(stamped).toEqual(['notes', 'notes', 'notes', 'nobody'])
})

it('forgets the oldest of too many requests, and a suggestion after its one reply', () => {
  const scopes = createSessionReplyScope(randomUUID)
  // With room for 32, the ids at 68 to 99 are left, so the first is unknown and the last works
  // once.
  const ids = Array.from({ length: 100 }, () => scopes.suggestAsked('session'))
  const stamped = [ids[0], ids[99], ids[99]].map((requestId) => scopes.suggestReplied({ requestId }).scope)
  expect(stamped).toEqual(['nobody', 'session', 'nobody'])
})
