/*
 * Follows a question about pull requests from the run of `gh` up to the sentence of the answer.
 * The first tests put a shell script in the place of `gh` or call the argument check, the parsers
 * and the review summary directly. The later ones set a fake `runGh` beneath the real reads and
 * answers, so that the parsing and wording in between are tested together. Nothing here asks
 * GitHub itself.
 */
import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { runTool } from '../../../platform/run-tool.ts'
import type { GhReadAsk } from '../../../shared/ipc/project-git.ts'
import { writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { createRunGh, type GhResult } from '../../desktop/toolchain/github/run-gh.ts'
import { parseChecks, sharedFailuresOf } from './checks.ts'
import { ghArgs, isAllowedGhRead } from './gh-commands.ts'
import { createPullRequestAnswers } from './pull-request-answer.ts'
import { createPullRequestReads } from './pull-request-reads.ts'
import { plainSummary } from './reviews.ts'

// The exit code alone does not decide. `gh` ends with 4 when it needs a login, and `gh pr checks`
// ends with 8 while checks are pending, so 8 with output is a result and 8 without any is a
// failure.
it.each([
  ['echo "$GH_TOKEN"; echo "$API_KEY" >&2', { out: 'key\n' }],
  ['echo "HTTP 401: Bad credentials" >&2; exit 1', { out: '', failure: 'unauthenticated' }],
  ['exit 4', { out: '', failure: 'unauthenticated' }],
  ['echo "GraphQL: Could not resolve to a PullRequest" >&2; exit 1', { out: '', failure: 'no-pr' }],
  ['echo "[]"; exit 8', { out: '[]\n' }],
  ['exit 8', { out: '', failure: 'failed' }],
])('reads the end of a run of "%s"', async (script, result) => {
  const bin = tempFolder()
  writeFiles(bin, { gh: `#!/bin/sh\n${script}\n` })
  // Without the execute bit the system would refuse to start the script.
  chmodSync(join(bin, 'gh'), 0o755)
  const run = createRunGh({
    os: { run: runTool },
    env: { GH_TOKEN: 'key', API_KEY: 'other' },
    toolchain: {
      primeLoginPath: async () => {},
      // Leads the name of the tool to the script in the temporary folder, so an installed `gh`
      // plays no part.
      resolveExecutable: (name) => join(bin, name),
      backgroundEnvironment: () => ({ PATH: process.env.PATH }),
    },
  })
  // The scripts ignore these arguments. The long time limit keeps a slow machine from turning a
  // row into a timeout.
  expect(await run(ghArgs.prChecks('ada/shop', 7), { timeoutMs: 60_000 })).toMatchObject(result)
})

// The refused rows each break one rule: an option in the place of a login, a line break after the
// repository, an option added at the end, a command that changes something, another use of `api
// user`, and no arguments.
it.each([
  [ghArgs.viewer(), true],
  [ghArgs.runs('ada/shop'), true],
  [ghArgs.parent('ada/shop'), true],
  [ghArgs.prList('ada/shop', 'open', '@me'), true],
  [ghArgs.prDiff('ada/shop', 7), true],
  [ghArgs.prList('ada/shop', 'open', '--web'), false],
  [ghArgs.prView('ada/shop\n', 7), false],
  [[...ghArgs.prView('ada/shop', 7), '--web'], false],
  [['pr', 'merge', '7', '--repo', 'ada/shop'], false],
  [['api', 'user', '--method', 'DELETE'], false],
  [[], false],
])('tells whether gh %j may run: %j', (args, isAllowed) => {
  expect(isAllowedGhRead(args)).toBe(isAllowed)
})

// `test` failed in minute 1 and passed in minute 2, so only the pass remains. `CANCELLED` and
// `EXPECTED` are in neither table and show the two fallbacks, `fail` for a completed run and
// `pending` for a status. The last row has no name and is dropped.
it('keeps the latest result of each check', () => {
  const run = { __typename: 'CheckRun', workflowName: 'CI', status: 'COMPLETED' }
  const at = (minute: number) => ({ completedAt: `2026-01-01T00:0${minute}:00Z` })
  expect(
    parseChecks([
      { ...run, name: 'test', conclusion: 'FAILURE', ...at(1) },
      { ...run, name: 'lint', conclusion: 'CANCELLED', ...at(1) },
      { ...run, name: 'test', conclusion: 'SUCCESS', ...at(2) },
      { ...run, name: 'build', status: 'IN_PROGRESS' },
      { ...run, name: 'docs', conclusion: 'STALE' },
      { context: 'deploy', state: 'EXPECTED' },
      { ...run, conclusion: 'SUCCESS' },
    ]).map(({ name, bucket }) => [name, bucket]),
  ).toEqual([
    ['test', 'pass'],
    ['lint', 'fail'],
    ['build', 'pending'],
    ['docs', 'skipping'],
    ['deploy', 'pending'],
  ])
})

it('blames a workflow that fails on other branches too', () => {
  const run = (headBranch: string, conclusion: string, day: number, workflowName = 'CI') => ({
    workflowName,
    headBranch,
    conclusion,
    status: 'completed',
    createdAt: `2026-01-0${day}T00:00:00Z`,
  })
  // For `CI`, the latest runs on `a` and `c` failed while `b` recovered on day 2, which makes two
  // branches and is enough. For `Lint`, the run on `mine` is the user's own and does not count,
  // which leaves only `a`.
  const runs = [
    ...[run('a', 'failure', 3), run('b', 'failure', 1), run('b', 'success', 2), run('c', 'failure', 1)],
    ...[run('mine', 'failure', 1, 'Lint'), run('a', 'failure', 1, 'Lint')],
  ]
  expect(sharedFailuresOf(['CI', 'Lint'], 'mine', JSON.stringify(runs))).toEqual(['CI'])
})

// The second row loses its heading and bold marks, the address of the link, the code block and the
// folded details; only the words of the text stay.
it.each([
  ['Confidence Score: 4/5 Looks fine', 'Confidence 4/5. Looks fine'],
  [
    '## Summary\n**See** [the docs](https://a.b)\n```js\ncode()\n```<details>more</details>',
    'Summary See the docs',
  ],
])('writes the review %j in plain words', (body, summary) => {
  expect(plainSummary(body)).toBe(summary)
})

it('reads the pull requests of a fork in the repository that it comes from', async () => {
  const pr = { number: 7, title: 'Add a cart', author: { login: 'ada' }, headRefName: 'cart', state: 'open' }
  const parent = { isFork: true, parent: { name: 'shop', owner: { login: 'larkspur' } } }
  // Keyed by the first two arguments. A command without an entry here ends as a timeout.
  const replies: Record<string, GhResult> = {
    'repo view': { out: JSON.stringify(parent) },
    'pr list': { out: JSON.stringify([pr, { title: 'no number' }]) },
    'pr view': { out: JSON.stringify({ ...pr, reviews: [{ author: { login: 'bob' }, state: 'APPROVED' }] }) },
    'pr checks': { out: '[{"name":"test","bucket":"cancel"}]' },
  }
  // Looks into `replies` on each call, so the entry changed near the end of the test takes effect
  // for the next read.
  const runGh = vi.fn(
    async (args: readonly string[]): Promise<GhResult> =>
      replies[args.slice(0, 2).join(' ')] ?? { out: '', failure: 'timeout' },
  )
  const reads = createPullRequestReads({
    runGh,
    // Three kinds of project: `/shop` has only an origin, `/chosen` has the remote itself set as
    // its base, and `/other` names a different repository.
    remoteSettings: async (root) =>
      new Map([
        ['remote.origin.url', 'git@github.com:ada/shop.git'],
        ...(root === '/chosen' ? ([['remote.origin.gh-resolved', 'base']] as const) : []),
        ...(root === '/other' ? ([['remote.origin.gh-resolved', 'bob/shop']] as const) : []),
      ]),
  })
  expect([await reads.repositoryOf('/shop'), await reads.repositoryOf('/shop')]).toEqual(
    Array(2).fill('larkspur/shop'),
  )
  // Two lookups, one run: the parent of `ada/shop` is remembered after the first.
  expect(runGh).toHaveBeenCalledTimes(1)
  // A stored choice wins over the parent, so `/chosen` stays with `ada/shop` although that is a
  // fork.
  expect([await reads.repositoryOf('/chosen'), await reads.repositoryOf('/other')]).toEqual([
    'ada/shop',
    'bob/shop',
  ])
  expect(await reads.list('larkspur/shop')).toMatchObject({ ok: true, prs: [{ number: 7 }], isCut: false })
  // The view brings no checks, so they come from `pr checks`, where `cancel` counts as `fail`. `pr
  // diff` has no reply and fails, which leaves `files` empty but does not spoil the status.
  expect(await reads.status('larkspur/shop', 7)).toMatchObject({
    pr: { checks: [{ name: 'test', bucket: 'fail' }], reviews: [{ author: 'bob', state: 'APPROVED' }] },
    files: [],
  })
  replies['pr view'] = { out: '', failure: 'no-pr' }
  expect(await reads.review('larkspur/shop', 8)).toMatchObject({
    line: 'larkspur/shop has no pull request 8.',
  })
})

/**
 * Has no checks and no review decision, so `obstacles` finds nothing until a row adds something.
 */
const BASE = {
  number: 7,
  title: 'Add a cart',
  author: { login: 'kim' },
  state: 'OPEN',
  mergeable: 'MERGEABLE',
}
const check = (name: string, conclusion: string) => ({ name, status: 'COMPLETED', conclusion })

// Each row holds changes to the question, changes to `BASE`, and the pattern of the answer. The
// `UNKNOWN` row must set `mergeStateStatus` as well, since without it `obstacles` says nothing
// about the merge.
it.each<[Partial<GhReadAsk>, object, RegExp]>([
  [{ ready: true }, { mergeStateStatus: 'CLEAN' }, /^Yes, #7 "Add a cart" is ready to merge\.$/],
  [
    { ready: true },
    {
      statusCheckRollup: [check('test', 'FAILURE'), check('lint', 'SUCCESS')],
      reviewDecision: 'REVIEW_REQUIRED',
    },
    /^Not yet\. #7 "Add a cart": test failed; it still needs a review\.$/,
  ],
  [{ ready: true }, { mergeable: 'UNKNOWN', mergeStateStatus: 'UNKNOWN' }, /^Not yet\. .* still working out/],
  [{}, { state: 'MERGED' }, /is merged already/],
  [{}, { isDraft: true }, /by kim is open: it is still a draft/],
  [{ kind: 'pr-list' }, {}, /^ada\/shop has 1 open pull request:\n\n- #7 Add a cart \(kim\)$/],
  [{ kind: 'pr-list', author: '@me' }, {}, /^You have 1 open pull request in ada\/shop:/],
])('answers the question %j about a pull request', async (ask, pr, text) => {
  const row = { ...BASE, ...pr }
  // The second argument picks the reply: an array for `list`, one object for `view`, and an empty
  // array for the checks, files, runs and login.
  const runGh = vi.fn(async ([, action]: readonly string[]) => ({
    out: JSON.stringify(action === 'list' ? [row] : action === 'view' ? row : []),
  }))
  const answer = createPullRequestAnswers({
    reads: createPullRequestReads({ runGh, remoteSettings: async () => new Map() }),
    findRoot: async () => ({ ok: false, reason: 'not-found', line: '' }),
    openFolders: async () => [],
  })
  const given: GhReadAsk = {
    kind: 'pr-status',
    project: '',
    repo: 'ada/shop',
    number: 7,
    ready: false,
    ...ask,
  }
  expect(await answer(given)).toMatchObject({ ok: true, numbers: [7], text: expect.stringMatching(text) })
  // Without a repository the project is looked up, and `not-found` is a case that is left to
  // others.
  expect(await answer({ ...given, repo: undefined })).toBeNull()
})

it('leaves the question to others when the tool is not signed in', async () => {
  const runGh = async () => ({ out: '', failure: 'unauthenticated' as const })
  const answer = createPullRequestAnswers({
    reads: createPullRequestReads({ runGh, remoteSettings: async () => new Map() }),
    findRoot: async () => ({ ok: true, root: '/code/shop', via: 'named', asked: 'shop' }),
    openFolders: async () => [],
  })
  const ask = { kind: 'pr-list', project: 'shop', ready: false } as const
  // The list fails as `unauthenticated`, which gives null and not a refusal.
  expect(await answer({ ...ask, repo: 'ada/shop' })).toBeNull()
  // With no remotes in the settings, the refusal comes before `gh` is asked, so the missing login
  // does not matter.
  expect((await answer(ask))?.text).toBe('shop has no GitHub remote, so it has no pull requests to check.')
})
