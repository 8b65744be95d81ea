/*
 * Answers a question about pull requests with a text to show and a line to speak. The repository
 * comes from the question or else from the project's folder; then a list or a status is read and
 * put into words by `listAnswer` or `statusAnswer`. Both take their reasons from `obstacles`, so a
 * row in a list and a full status name hindrances in the same way. A refusal is an answer of its
 * own, while null passes the question on.
 */
import { basename } from 'node:path'
import type { GhReadAsk, PullRequestAnswer } from '../../../shared/ipc/project-git.ts'
import { countOf, listWords } from '../../../shared/util/words.ts'
import type { GitRootResult } from '../git/repository-root.ts'
import type { PrSummary } from './pull-request.ts'
import type { createPullRequestReads, PrStatus } from './pull-request-reads.ts'

/**
 * Limits the rows of the text only; `numbers` still holds every pull request that was read.
 */
const LISTED_MAX = 10
/** Another way, such as a connected service, may still answer. */
const NO_TOOL = ['missing', 'unauthenticated']

/**
 * Repeated names are merged before the cut, so five different ones can appear.
 */
const withNames = (names: readonly string[]) => [...new Set(names)].slice(0, 5)

/** What keeps a pull request from being merged, as clauses. */
function obstacles(pr: PrSummary & { base?: string; mergeStateStatus?: string }): string[] {
  // Callers may pass a summary without `base` or `mergeStateStatus`, hence the general words for
  // the branch.
  const { isDraft, mergeable, reviewDecision, checks, base = 'its base branch', mergeStateStatus } = pr
  const named = (bucket: string) =>
    withNames(checks.filter((check) => check.bucket === bucket).map(({ workflow, name }) => name || workflow))
  const [failed, pending] = [named('fail'), named('pending')]
  const found = [
    isDraft && 'it is still a draft',
    mergeable === 'CONFLICTING' && `it has conflicts with ${base}`,
    failed.length > 0 && `${listWords(failed)} failed`,
    pending.length > 0 && `${listWords(pending)} ${pending.length > 1 ? 'are' : 'is'} still running`,
    reviewDecision === 'CHANGES_REQUESTED' && 'a reviewer asked for changes',
    reviewDecision === 'REVIEW_REQUIRED' && 'it still needs a review',
    mergeStateStatus === 'BEHIND' && `it is behind ${base}`,
  ].filter((clause) => clause !== false)
  // The general states below speak only when no concrete reason was found, as `BLOCKED` would add
  // nothing to "test failed".
  if (found.length > 0) return found
  if (mergeStateStatus === 'BLOCKED') return ['GitHub still blocks the merge']
  // GitHub works it out only once somebody asks. Lists lack the second field.
  return mergeable === 'UNKNOWN' && mergeStateStatus
    ? ['GitHub is still working out whether it can be merged']
    : []
}

function listAnswer(
  { author, state = 'open' }: GhReadAsk,
  repo: string,
  prs: readonly PrSummary[],
  isCut: boolean,
): PullRequestAnswer {
  const kind = state === 'all' ? 'pull request' : `${state} pull request`
  // A cut list is counted as "or more", because its length is then only a lower bound.
  const count = prs.length > 0 ? countOf(prs.length, `${isCut ? 'or more ' : ''}${kind}`) : `no ${kind}s`
  const head = author ? `You have ${count} in ${repo}` : `${repo} has ${count}`
  const rows = prs.slice(0, LISTED_MAX).map((pr) => {
    // When the question names an author, the rows leave the name out.
    const notes = [!author && pr.author, ...obstacles(pr)].filter(Boolean)
    return `- #${pr.number} ${pr.title}${notes.length > 0 ? ` (${notes.join('; ')})` : ''}`
  })
  // With 13 pull requests, 10 rows are followed by "and 3 more".
  const more = prs.length > LISTED_MAX ? [`- and ${prs.length - LISTED_MAX} more`] : []
  const [first] = prs
  return {
    ok: true,
    text: first ? [`${head}:`, '', ...rows, ...more].join('\n') : `${head}.`,
    say: first ? `${head}. The first is "${first.title}".` : `${head}.`,
    repo,
    numbers: prs.map(({ number }) => number),
  }
}

function statusAnswer(
  { ready }: GhReadAsk,
  repo: string,
  { pr, sharedFailures }: PrStatus,
): PullRequestAnswer {
  const { number, title, state, author } = pr
  const name = `#${number} "${title}"`
  const found = obstacles(pr)
  const others =
    sharedFailures.length > 0
      ? ` ${listWords(sharedFailures)} ${sharedFailures.length > 1 ? 'fail' : 'fails'} on other branches too.`
      : ''
  // Used only if the state is neither merged nor closed. A question about readiness gets its yes
  // or no first: a failed `test` and a required review give "Not yet. #7 "Add a cart": test
  // failed; it still needs a review."
  const open = ready
    ? found.length > 0
      ? `Not yet. ${name}: ${found.join('; ')}.${others}`
      : `Yes, ${name} is ready to merge.`
    : `${name} by ${author} is open${found.length > 0 ? `: ${found.join('; ')}` : ' and ready to merge'}.${others}`
  // A merged or closed pull request may still carry failed checks or conflicts, but they no longer
  // matter, so its state goes first.
  const text =
    state === 'MERGED'
      ? `${name} is merged already.`
      : state === 'CLOSED'
        ? `${name} was closed without being merged.`
        : open
  return { ok: true, text, say: text, repo, numbers: [number] }
}

interface AnswerDeps {
  reads: ReturnType<typeof createPullRequestReads>
  findRoot(project: string, openFolders: readonly string[]): Promise<GitRootResult>
  openFolders(): Promise<readonly string[]>
}

/** Answers questions about pull requests in the user's words. Null when something else may answer better. */
export function createPullRequestAnswers({ reads, findRoot, openFolders }: AnswerDeps) {
  const refusal = (line: string): PullRequestAnswer => ({ ok: false, text: line, say: line, numbers: [] })

  return async (ask: GhReadAsk): Promise<PullRequestAnswer | null> => {
    let { repo } = ask
    if (!repo) {
      const found = await findRoot(ask.project, await openFolders())
      // Missing access is something the user can change, so it is told. For other reasons the
      // question is passed on.
      if (!found.ok) return found.reason === 'folder-access' ? refusal(found.line) : null
      const name = basename(found.root)
      // `repo` is optional but not nullable, so null becomes undefined.
      repo = (await reads.repositoryOf(found.root)) ?? undefined
      if (!repo) return refusal(`${name} has no GitHub remote, so it has no pull requests to check.`)
    }
    if (ask.kind === 'pr-list') {
      const list = await reads.list(repo, ask.state, ask.author)
      if (list.ok) return listAnswer(ask, repo, list.prs, list.isCut)
      return NO_TOOL.includes(list.reason) ? null : refusal(list.line)
    }
    // Asked only here, because a list needs no number.
    if (!ask.number) return refusal('Which pull request number should I check?')
    const status = await reads.status(repo, ask.number)
    if (status.ok) return statusAnswer(ask, repo, status)
    return NO_TOOL.includes(status.reason) ? null : refusal(status.line)
  }
}
