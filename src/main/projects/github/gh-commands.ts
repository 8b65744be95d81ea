/** "owner/name" */
const REPOSITORY = /^[a-z\d][a-z\d-]{0,38}\/(?!\.{1,2}$)[\w.-]{1,100}$/i
const LOGIN = /^(?:@me|[a-z\d][a-z\d-]{0,38}(?:\[bot\])?)$/i
const PR_NUMBER_MAX = 9_999_999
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

/**
 * All reads that Jarn makes with GitHub's command-line tool. None changes anything. What a user or a model named must
 * have passed the checks above.
 */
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
