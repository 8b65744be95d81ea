/*
 * Builds the argument lists for reading from GitHub and decides whether a given list is one of
 * them. `isAllowedGhRead` picks the variable parts out of the arguments, checks them, builds the
 * possible reads from them with `ghArgs` and looks for an exact match. As both uses share the
 * builders, a changed builder also changes what is allowed.
 */
import { isDeepStrictEqual } from 'node:util'

/** "owner/name" */
const REPOSITORY = /^[a-z\d][a-z\d-]{0,38}\/(?!\.{1,2}$)[\w.-]{1,100}$/i
const LOGIN = /^(?:@me|[a-z\d][a-z\d-]{0,38}(?:\[bot\])?)$/i
const PR_NUMBER_MAX = 9_999_999
/**
 * `createPullRequestReads` also compares with this number to tell whether a list was cut.
 */
export const PR_LIST_LIMIT = 20
export const LIST_STATES = ['open', 'closed', 'merged', 'all'] as const
export type ListState = (typeof LIST_STATES)[number]

export const isSafeRepo = (name: unknown): name is string => typeof name === 'string' && REPOSITORY.test(name)
export const isSafeLogin = (name: unknown): name is string => typeof name === 'string' && LOGIN.test(name)
export const isSafePrNumber = (number: unknown): number is number =>
  Number.isSafeInteger(number) && (number as number) > 0 && (number as number) <= PR_NUMBER_MAX

const PR_LIST_FIELDS =
  'number,title,url,author,isDraft,headRefName,updatedAt,reviewDecision,mergeable,isCrossRepository,statusCheckRollup'
const VIEW_FIELDS = `${PR_LIST_FIELDS},state,mergeStateStatus,baseRefName,additions,deletions,changedFiles,reviews,comments`

/** All reads of pull requests that Jarn makes with GitHub's command-line tool. None changes anything. */
export const ghArgs = {
  viewer: () => ['api', 'user', '--jq', '.login'],
  prList: (repo: string, state: ListState, author = '') => [
    ...[
      'pr',
      'list',
      '--repo',
      repo,
      '--state',
      state,
      '--limit',
      String(PR_LIST_LIMIT),
      '--json',
      PR_LIST_FIELDS,
    ],
    ...(author ? ['--author', author] : []),
  ],
  prView: (repo: string, number: number) => [
    'pr',
    'view',
    String(number),
    '--repo',
    repo,
    '--json',
    VIEW_FIELDS,
  ],
  prChecks: (repo: string, number: number) => [
    ...['pr', 'checks', String(number), '--repo', repo],
    ...['--json', 'name,bucket,startedAt,completedAt,workflow,link'],
  ],
  prFiles: (repo: string, number: number) => ['pr', 'diff', String(number), '--repo', repo, '--name-only'],
  prDiff: (repo: string, number: number) => [
    'pr',
    'diff',
    String(number),
    '--repo',
    repo,
    '--color',
    'never',
  ],
  runs: (repo: string) => [
    ...['run', 'list', '--repo', repo, '--limit', '30'],
    ...['--json', 'workflowName,headBranch,status,conclusion,createdAt'],
  ],
  parent: (repo: string) => ['repo', 'view', repo, '--json', 'isFork,parent'],
}

/** Whether the arguments are exactly one of the reads above, with safe names in it. */
export function isAllowedGhRead(args: readonly string[]): boolean {
  // An absent option has the index -1, so this gives `args[0]`. That alone cannot lead to a match,
  // because the rebuilt list must equal `args` as a whole.
  const after = (option: string) => args[args.indexOf(option) + 1]
  // `repo view` takes the repository by position, the others behind `--repo`. Where the third
  // argument is no number, this gives NaN, which `isSafePrNumber` rejects.
  const [repo, number] = [args[0] === 'repo' ? args[2] : after('--repo'), Number(args[2])]
  const [state, author] = [after('--state'), args.includes('--author') ? after('--author') : '']
  const reads = [ghArgs.viewer()]
  if (isSafeRepo(repo)) {
    reads.push(ghArgs.runs(repo), ghArgs.parent(repo))
    if (LIST_STATES.includes(state as ListState) && (author === '' || isSafeLogin(author)))
      reads.push(ghArgs.prList(repo, state as ListState, author))
    if (isSafePrNumber(number)) {
      const { prView, prChecks, prFiles, prDiff } = ghArgs
      reads.push(...[prView, prChecks, prFiles, prDiff].map((build) => build(repo, number)))
    }
  }
  // Order, length and spelling must agree. An added `--web` fails, and so does the number `07`,
  // which is rebuilt as `7`.
  return reads.some((read) => isDeepStrictEqual(read, args))
}
