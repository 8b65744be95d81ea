/*
 * Runs the real gh program against a small HTTP server on this machine and checks what the pull
 * request reads and the history answers make of its output. The server is handed to the tool as
 * its HTTP proxy, so requests meant for GitHub arrive there and get one canned pull request back.
 * The guarded runner built at the start serves all three parts of the test: the reads, the lookup
 * of a fork's parent, and a question about the last merge. The test needs gh on the PATH.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { runTool } from '../../../platform/run-tool.ts'
import { createRunGh } from '../../desktop/toolchain/github/run-gh.ts'
import { createMemoryEvidence } from '../history/history-answer.ts'
import { createPullRequestReads } from './pull-request-reads.ts'
import { createReadGitHub } from './read-github.ts'

const AT = '2026-06-01T10:00:00Z'
/**
 * The same object goes into every pull request reply, so it holds the fields of several queries at
 * once. Lists sit under nodes, as in GitHub's GraphQL answers, and the single check run ends in
 * FAILURE, which the test expects back as the bucket 'fail'.
 */
const PULL_REQUEST = {
  number: 7,
  title: 'Add a cart',
  state: 'OPEN',
  headRefName: 'cart',
  baseRefName: 'main',
  mergeable: 'MERGEABLE',
  createdAt: AT,
  updatedAt: AT,
  mergedAt: null,
  additions: 3,
  deletions: 1,
  changedFiles: 1,
  author: { id: 'u1', login: 'ada', name: 'Ada' },
  reviews: {
    nodes: [{ author: { login: 'bob' }, state: 'APPROVED', body: 'Fine', submittedAt: AT }],
    pageInfo: {},
  },
  comments: { nodes: [], pageInfo: {} },
  statusCheckRollup: {
    nodes: [
      {
        commit: {
          statusCheckRollup: {
            contexts: {
              nodes: [
                {
                  __typename: 'CheckRun',
                  name: 'test',
                  status: 'COMPLETED',
                  conclusion: 'FAILURE',
                  startedAt: AT,
                  completedAt: AT,
                  detailsUrl: '',
                  checkSuite: { workflowRun: { workflow: { name: 'CI' } } },
                },
              ],
              pageInfo: {},
            },
          },
        },
      },
    ],
  },
}
/**
 * Two failed runs of one workflow on the branches a and b, neither of them the pull request's own
 * branch cart, are what the status read is expected to report as the shared failure 'CI'.
 */
const run = (id: number, branch: string) => ({
  id,
  workflow_id: 1,
  name: 'CI',
  head_branch: branch,
  status: 'completed',
  conclusion: 'failure',
  created_at: AT,
})

/** Answers what the real `gh` asks of GitHub. */
async function playGitHub(): Promise<string> {
  const server = createServer((request, response) => {
    // The body is read and thrown away, as the reply depends on the path alone.
    request.resume()
    // For plain HTTP a client sends its proxy the full URL, so this parses without a base; a bare
    // path would throw.
    const path = new URL(request.url!).pathname
    const list = { nodes: [PULL_REQUEST], totalCount: 1, pageInfo: { hasNextPage: false } }
    const repository = {
      isFork: true,
      parent: { id: '1', name: 'shop', owner: { id: '2', login: 'larkspur' } },
      pullRequest: PULL_REQUEST,
      pullRequests: list,
      openPullRequests: list,
      recentMerged: { nodes: [{ ...PULL_REQUEST, mergedAt: AT }], pageInfo: { hasNextPage: false } },
    }
    // A path without an entry here gets an empty object, still with status 200.
    const replies: Record<string, object> = {
      // The tool searches when an author is given.
      '/graphql': { data: { repository, search: { ...list, issueCount: 1 } } },
      '/user': { login: 'ada' },
      '/repos/larkspur/shop/actions/runs': { total_count: 2, workflow_runs: [run(1, 'a'), run(2, 'b')] },
      '/repos/larkspur/shop/actions/workflows': {
        total_count: 1,
        workflows: [{ id: 1, name: 'CI', state: 'active' }],
      },
    }
    const isDiff = path.endsWith('/pulls/7')
    const text = isDiff
      ? 'diff --git a/cart.ts b/cart.ts\n+++ b/cart.ts\n'
      : JSON.stringify(replies[path] ?? {})
    response.writeHead(200, { 'content-type': isDiff ? 'text/plain' : 'application/json' }).end(text)
  })
  // Port 0 lets the system pick a free port, which address() can tell only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

it('reads pull requests with the real command-line tool', async () => {
  const runGh = createReadGitHub(
    createRunGh({
      os: { run: (tool, args, options) => runTool(tool, args, { ...options, timeoutMs: 60_000 }) },
      // Of all hosts, the tool reaches only this one without encryption.
      env: {
        GH_HOST: 'github.localhost',
        GH_TOKEN: 'key',
        GH_ENTERPRISE_TOKEN: 'key',
        HTTP_PROXY: await playGitHub(),
      },
      toolchain: {
        primeLoginPath: async () => {},
        // The bare name leaves the search for gh to the PATH passed below.
        resolveExecutable: (name) => name,
        // A temporary home keeps the tool away from the settings and sign-in of whoever runs the
        // test.
        backgroundEnvironment: () => ({ PATH: process.env.PATH, HOME: tempFolder() }),
      },
    }),
  )
  const reads = createPullRequestReads({
    runGh,
    remoteSettings: async () => new Map([['remote.upstream.url', 'https://github.com/ada/shop']]),
  })
  const repo = 'larkspur/shop'
  const checks = [{ name: 'test', bucket: 'fail' }]
  expect(await reads.list(repo, 'open', '@me')).toMatchObject({ prs: [{ number: 7, author: 'ada', checks }] })
  expect(await reads.status(repo, 7)).toMatchObject({
    pr: { state: 'OPEN', reviews: [{ author: 'bob', summary: 'Fine' }], checks },
    files: ['cart.ts'],
    sharedFailures: ['CI'],
    viewer: 'ada',
  })
  expect(await reads.review(repo, 7)).toMatchObject({ diff: expect.stringContaining('+++ b/cart.ts') })

  const forks = createPullRequestReads({
    runGh,
    // The origin is ada/shop, which the server reports as a fork of larkspur/shop, so the parent
    // is the expected repository.
    remoteSettings: async () => new Map([['remote.origin.url', 'https://github.com/ada/shop']]),
  })
  expect(await forks.repositoryOf('/shop')).toBe(repo)

  // The project is fixed, so this question goes straight to the GitHub query; the stubs for git,
  // tasks and folders play no part in it.
  const ask = createMemoryEvidence({
    runGh,
    runGit: async () => '',
    tasks: () => [],
    openFolders: async () => [],
    isReadable: async () => true,
    identify: async () => ({ project: { id: 's', name: 'shop', repo }, isNamed: true }),
  })
  expect(await ask('when was the last PR merged?')).toMatchObject({
    answer: expect.stringContaining('#7 was merged most recently'),
  })
})
