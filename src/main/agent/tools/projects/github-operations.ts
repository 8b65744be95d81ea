/*
 * Answers the two actions about pull requests with text for the model: one lists them or describes
 * a single one, the other gives a review with its patch. Both are built by the helper read, which
 * settles on a repository, either from the project's folder or from the name that was asked for,
 * and then calls the same answer function. Input is checked before it is passed to pullRequests.
 * Text that comes from GitHub is wrapped by outsideText, and a failed read becomes a receipt with
 * its reason and line.
 */
import { isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { PrCheck } from '../../../projects/github/checks.ts'
import { isSafeLogin, isSafePrNumber, isSafeRepo, LIST_STATES } from '../../../projects/github/gh-commands.ts'
import type { PrSummary, PrView } from '../../../projects/github/pull-request.ts'
import type { PrStatus } from '../../../projects/github/pull-request-reads.ts'
import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { ProjectOperations, ProjectStep } from './operation.ts'
import { outsideText } from './outside-text.ts'

const REVIEWS_MAX = 8
const FILES_MAX = 30

/**
 * Names the failed and the pending checks and leaves the others out. A failed test of the workflow
 * CI gives "failed: CI / test"; a check with an empty workflow shows its name alone.
 */
function checksLine(checks: readonly PrCheck[]): string {
  const named = (bucket: PrCheck['bucket']) =>
    checks
      .filter((check) => check.bucket === bucket)
      .map(({ workflow, name }) => [workflow, name].filter(Boolean).join(' / '))
  const [failed, pending] = [named('fail'), named('pending')]
  // Must come before the last return, which would otherwise claim that all of zero checks passed.
  if (checks.length === 0) return 'no checks'
  const parts = [
    failed.length > 0 && `failed: ${failed.join(', ')}`,
    pending.length > 0 && `still running: ${pending.join(', ')}`,
  ].filter(Boolean)
  return parts.length > 0 ? parts.join('; ') : `all ${countOf(checks.length, 'check')} passed`
}

/**
 * A pull request that is no draft, or has an empty review decision, loses that part through the
 * filter. A full line reads "#7 Add a cart (ada; draft; review required; failed: CI / test)".
 */
const summaryLine = ({ number, title, author, isDraft, reviewDecision, checks }: PrSummary): string =>
  `#${number} ${title} (${[author, isDraft && 'draft', reviewDecision.toLowerCase().replaceAll('_', ' '), checksLine(checks)].filter(Boolean).join('; ')})`

const reviewLines = ({ reviews }: PrView): string[] =>
  reviews
    .slice(0, REVIEWS_MAX)
    .map(({ author, state, summary }) => `${author}, ${state.toLowerCase()}: ${summary}`)

/**
 * Optional lines are false when they don't apply, and the filter drops them. The viewer must be
 * non-empty before it is compared, so that an unknown viewer never matches an empty author. The
 * file count comes from the pull request, so it stays right when the names are cut to FILES_MAX.
 */
function describeStatus({ pr, files, sharedFailures, viewer }: PrStatus): string {
  const { state, base, branch, mergeable, mergeStateStatus, additions, deletions, changedFiles } = pr
  return [
    summaryLine(pr),
    `${state.toLowerCase()}, from ${branch} into ${base}; ${mergeable.toLowerCase()}, ${mergeStateStatus.toLowerCase()}`,
    sharedFailures.length > 0 && `These fail on other branches too: ${sharedFailures.join(', ')}`,
    `${countOf(changedFiles, 'file')}, +${additions} -${deletions}: ${files.slice(0, FILES_MAX).join(', ') || 'their names could not be read'}`,
    viewer !== '' && viewer === pr.author && 'It is by the user.',
    ...reviewLines(pr),
  ]
    .filter(Boolean)
    .join('\n')
}

/** Reads the pull requests of a project on GitHub. */
export function githubOperations({
  pullRequests,
}: Pick<ProjectKnowledge, 'pullRequests'>): ProjectOperations {
  // Gives an operation both of its entries, so that a project with a folder and one known by its
  // repository name alone get the same answer.
  const read = (answer: (repo: string, step: ProjectStep['step']) => Promise<ToolReceipt>) => ({
    async run({ folder, step }: ProjectStep): Promise<ToolReceipt> {
      const repo = await pullRequests.repositoryOf(folder)
      return repo
        ? answer(repo, step)
        : { ok: false, error: 'not_found', out: `${folder} has no GitHub remote, so it has no pull requests` }
    },
    // Null tells the projects tool that this name is no repository either, and it then reports the
    // folder's own reason.
    runHosted: async ({ step }: ToolRunContext, asked: string) =>
      isSafeRepo(asked) ? answer(asked, step) : null,
  })

  return {
    pull_requests: read(async (repo, step) => {
      const { state, author, number } = step.input
      // A usable number turns the action into a description of that one pull request; state and
      // author are then ignored.
      if (isSafePrNumber(number)) {
        const status = await pullRequests.status(repo, number)
        return status.ok
          ? { ok: true, out: outsideText('github', describeStatus(status)) }
          : { ok: false, error: status.reason, out: status.line }
      }
      const by = textOr(author, '')
      if (by && !isSafeLogin(by))
        return { ok: false, error: 'bad_input', out: `${by} is no GitHub user name` }
      // A state outside LIST_STATES falls back to open instead of failing.
      const list = await pullRequests.list(repo, isOneOf(LIST_STATES, state) ? state : 'open', by)
      if (!list.ok) return { ok: false, error: list.reason, out: list.line }
      // A cut list makes the count a lower bound: 30 entries read "30 pull requests or more".
      const { prs, isCut } = list
      return {
        ok: true,
        out: `${countOf(prs.length, 'pull request')}${isCut ? ' or more' : ''} in ${repo}${prs.length > 0 ? `\n${outsideText('github', prs.map(summaryLine).join('\n'))}` : ''}`,
      }
    }),
    pull_request_review: read(async (repo, step) => {
      const { number } = step.input
      if (!isSafePrNumber(number))
        return { ok: false, error: 'bad_input', out: 'input.number must be the number of a pull request' }
      const review = await pullRequests.review(repo, number)
      if (!review.ok) return { ok: false, error: review.reason, out: review.line }
      const { pr, diff } = review
      return {
        ok: true,
        out: outsideText(
          'github',
          [summaryLine(pr), ...reviewLines(pr), diff || 'The patch could not be read.'].join('\n'),
        ),
      }
    }),
  }
}
