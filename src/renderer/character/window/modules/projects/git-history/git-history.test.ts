/*
 * Checks the wording and the worth of single subjects, then runs the whole check on a Map as its
 * storage. The tests move the clock, switch the account and edit the list of commits through the
 * shared state object. The calls of the remember mock show which memories would be written.
 */
import { expect, it, vi } from 'vitest'
import { createGitHistoryCheck, type GitHistoryDeps } from './check.ts'
import { normaliseCommit, speakableSubject, worthRemembering } from './commits.ts'

/**
 * Months count from 0, so 2 is March. The hours are local, as is the date in the memory's text.
 */
const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()
/**
 * The time is given in seconds, which normaliseCommit turns back into milliseconds.
 */
const commit = (subject: string, ms = 0, insertions = 40, files = 1, otherAuthor?: string) => ({
  otherAuthor,
  sha: subject,
  subject,
  at: ms / 1000,
  insertions,
  files,
})

it.each([
  ['feat(cart): rounding fix (#12)', 'cart rounding fix'],
  ['fix(cart): Cart totals.', 'Cart totals'],
  ['Move "tea" -> shelf — again', 'Move tea to shelf, again'],
])('says %s as %s', (subject, said) => {
  expect(speakableSubject(subject)).toBe(said)
})

it.each([
  [commit('Add login page'), true],
  [commit('Add login page', 0, 0, 9), false],
  [commit('Add login page', 0, 3), false],
  [commit("Merge branch 'main' into cart"), false],
  [commit('chore: fix typo'), false],
  [commit('v1.2.0'), false],
  [commit('v1.2.0', 0, 40, 8), true],
])('judges %j worth remembering: %s', (raw, worth) => {
  expect(worthRemembering(normaliseCommit(raw)!)).toBe(worth)
})

function setUp() {
  const stored = new Map<string, string>()
  const state = {
    now: at(5, 16),
    account: 'ada',
    commits: [
      commit('Add gift cards', at(5, 15)),
      commit('Add login page', at(4, 11), 90),
      commit('Style the basket', at(4, 10), 20),
      commit('Round the totals', at(4, 9)),
      commit('Write the blog', at(2, 9), 40, 1, 'Mara'),
    ],
  }
  const remember = vi.fn<GitHistoryDeps['remember']>(async () => true)
  const check = createGitHistoryCheck({
    remember,
    storage: {
      getItem: (key) => stored.get(key) ?? null,
      setItem: (key, value) => void stored.set(key, value),
    },
    account: () => state.account,
    now: () => state.now,
    memoryEnabled: () => true,
    // Both entries are one folder once the space is trimmed, so it is checked once, under the name
    // "Shop".
    candidates: () => [{ path: '/code/shop ', name: 'Shop' }, { path: '/code/shop' }],
    refreshMirrors() {},
    // The same commits come back whatever sha is passed, so it is the stored time that keeps the
    // remembered ones out.
    getGitSince: async () => ({
      ok: true,
      commits: state.commits,
      changedFiles: ['src/a/yy.txt', 'src/a/x.txt', 'README.md'],
    }),
  })
  return { state, remember, check, texts: () => remember.mock.calls.map(([{ text }]) => text) }
}

it('remembers each stretch once it has ended, and not again after a rebase', async () => {
  const { state, remember, check, texts } = setUp()
  await check()
  // The gift cards are one hour old and have to wait. The three commits of March 4 lie an hour
  // apart and form one stretch, whose largest two, with a churn of 90 and 40, are named.
  expect(texts()).toEqual(['3 commits on March 4, including "Add login page" and "Round the totals".'])
  // Removes the commit by the other author. Now all the commits read are the user's own and one
  // stretch is left, so the memory can name a file.
  state.commits.pop()
  state.now = at(6, 9)
  await check()
  expect(remember).toHaveBeenLastCalledWith(
    expect.objectContaining({
      text: '1 commit on March 5: "Add gift cards".',
      entities: { project: 'Shop', file: 'a/x.txt' },
    }),
  )
  // The subject differs only in case and punctuation, so the fingerprint is the same. The later
  // time gets the commit past the stored time, and only the seen list stops it.
  state.commits = [commit('add gift cards!', at(6, 1))]
  await check()
  expect(texts()).toHaveLength(2)
})

it('tries again after a write that failed, and starts anew for another account', async () => {
  const { state, remember, check, texts } = setUp()
  remember.mockResolvedValueOnce(false)
  // The first run fails to write, the second writes, and the third finds nothing that is ready.
  // The other account has a record of its own and writes again, which makes three calls.
  for (const account of ['ada', 'ada', 'ada', 'bob']) {
    state.account = account
    await check()
  }
  expect(texts()).toHaveLength(3)
})
