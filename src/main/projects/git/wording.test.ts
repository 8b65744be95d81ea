/*
 * Pins the rules for branch names and the wording about commits: which names pass as safe, which
 * look like an agent's branch, how an age is phrased, and what is shown or spoken of the latest
 * commit. Many rows sit on either side of a limit, so a shifted limit fails a single, telling row.
 */
import { expect, it } from 'vitest'
import { isAgentBranch, isSafeRefName } from './branch-names.ts'
import { agoPhrase, latestCommitAnswer } from './latest-commit-lines.ts'

it.each([
  ['feature/login-2', true],
  ['v1.2', true],
  ['a'.repeat(200), true],
  ['a'.repeat(201), false],
  ['-f', false],
  ['a..b', false],
  ['a//b', false],
  ['a/', false],
  ['a.', false],
  ['a.lock', false],
  ['a b', false],
  ['a\nb', false],
])('takes %j for a safe name of a branch: %s', (name, isSafe) => {
  expect(isSafeRefName(name)).toBe(isSafe)
})

// The near misses matter most: `release-2024101` ends in seven hex characters, but all are digits;
// `fix-abc12` ends in only five; `reagent-store` merely contains "agent".
it.each([
  ['claude/fix-login', true],
  ['Codex/x', true],
  ['origin/codex/x', true],
  ['worktree-agent-1', true],
  ['feature-1a2b3c4', true],
  ['deadbeef', true],
  ['main', false],
  ['release-2024101', false],
  ['fix-abc12', false],
  ['reagent-store', false],
])('takes %s for the branch of an agent: %s', (name, isAgent) => {
  expect(isAgentBranch(name)).toBe(isAgent)
})

const [MINUTE, HOUR, DAY] = [60, 3600, 86_400]
// Ages round to the nearest unit: 3569 seconds are 59.48 minutes and stay minutes, while 3570 are
// 59.5 and become an hour.
it.each([
  [89, 'just now'],
  [90, '2 minutes ago'],
  [3569, '59 minutes ago'],
  [3570, '1 hour ago'],
  [23 * HOUR + 29 * MINUTE, '23 hours ago'],
  [23 * HOUR + 30 * MINUTE, 'yesterday'],
  [36 * HOUR, '2 days ago'],
  [13 * DAY, '13 days ago'],
  [59 * DAY, '8 weeks ago'],
  [60 * DAY, '2 months ago'],
])('calls %i seconds "%s"', (seconds, phrase) => {
  const now = Date.UTC(2026, 0, 1)
  expect(agoPhrase(now - seconds * 1000, now)).toBe(phrase)
})

it('shows the id of the latest commit, and speaks neither ids nor the type of the change', () => {
  const now = Date.UTC(2026, 0, 1)
  const answer = latestCommitAnswer(
    {
      sha: '1a2b3c4d5e',
      at: now - 3 * HOUR * 1000,
      subject: 'fix(shop): revert 9f8e7d6, as asked',
      author: 'Ada',
      branch: 'main',
      freshness: 'stale',
      checkout: { branch: '', sha: '2b', at: now - DAY * 1000 },
    },
    now,
  )
  // `stale` brings the sentence on the last fetch, and the empty checkout branch the one on the
  // detached HEAD.
  const more =
    ' That is as of the last fetch from origin; I could not reach it just now. This checkout is on a detached HEAD, last commit yesterday.'
  expect(answer).toEqual({
    text: `The latest commit is 1a2b3c4d5e on main, 3 hours ago: "fix(shop): revert 9f8e7d6, as asked".${more}`,
    say: `The latest commit is on main, 3 hours ago: "revert a commit, as asked".${more}`,
  })
})
