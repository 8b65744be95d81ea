/*
 * Runs one pause and resume round trip against a fake helper and checks which ids it is told to
 * resume.
 */
import { expect, test } from 'vitest'
import { createWindowsPlayers } from './windows-players.ts'

/**
 * The blank id is dropped on reading. "Kept" matches "kept" despite its case, and 5400 ms is 0.4 s
 * from 5000, within the 2 s that judgeResume tolerates.
 */
const paused = ['Kept', 'Moved', 'Playing', 'Gone', ' '].map((id) => ({ id, posMs: 5000 }))
const sessions = [
  { id: 'kept', status: 'paused', posMs: 5400 },
  { id: 'Moved', status: 'paused', posMs: 60_000 },
  { id: 'Playing', status: 'playing', posMs: 5000 },
]

test.each([
  ['only the sessions that the user has not touched', JSON.stringify({ ok: true, sessions }), ['Kept']],
  ['every held session when the state cannot be read', null, ['Kept', 'Moved', 'Playing', 'Gone']],
])('resumes %s', async (_name, state, expected) => {
  const resumed: string[] = []
  const players = createWindowsPlayers(
    async (_command, action, ...ids) => {
      // The pause and state calls pass no ids, so only the resume call adds any.
      resumed.push(...ids)
      return action === 'smtc-pause' ? JSON.stringify({ ok: true, paused }) : state
    },
    () => {},
  )
  await players.resume(await players.pausePlaying())
  expect(resumed).toEqual(expected)
})
