/*
 * Reads pull requests by running `gh` and returns either the data or a refusal with a sentence for
 * the user. `repositoryOf` finds the repository that holds a project's pull requests, and `list`,
 * `status` and `review` take such a name. Each of these three refuses when its main read fails or
 * cannot be parsed. The only state kept between calls is the cache of fork parents.
 */
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { GhFailure } from '../../desktop/toolchain/github/run-gh.ts'
import { githubSlug } from '../../world/readers/projects/git-info.ts'
import { failedWorkflows, parseCheckRows, sharedFailuresOf } from './checks.ts'
import { ghArgs, isSafeRepo, type ListState, PR_LIST_LIMIT } from './gh-commands.ts'
import { type PrSummary, type PrView, parsePrList, parsePrView } from './pull-request.ts'
import type { ReadGitHub } from './read-github.ts'

/**
 * The reads of a status run side by side, so their limits do not add up. Only the later read of
 * the checks comes on top: 8 seconds and then 6.
 */
const READ_MS = 8000
const SHORT_MS = 6000
const DIFF_MS = 10_000
const FORK_MS = 5000
const FORK_CACHE_MS = 60 * 60_000
const FILES_MAX = 200
const MAX_DIFF_CHARS = 60_000
/**
 * The name of a remote may contain dots itself: `remote.my.fork.gh-resolved` gives `my.fork`.
 */
const CHOSEN_REMOTE = /^remote\.(.+)\.gh-resolved$/

export type PrAnswer<Found> =
  ({ ok: true; repo: string } & Found) | { ok: false; reason: string; line: string }

export interface PrStatus {
  pr: PrView
  files: string[]
  /** Failed workflows that fail on other branches too. */
  sharedFailures: string[]
  /** The user's own login; empty when it is unknown. */
  viewer: string
}

/**
 * Holds the failures whose sentence needs neither a repository nor a number; `refusal` words the
 * rest.
 */
const LINES: Partial<Record<GhFailure, string>> = {
  missing: 'I need the GitHub command-line tool (gh) for this, and it is not installed.',
  unauthenticated:
    'The GitHub command-line tool is not signed in. Run "gh auth login" once, then ask me again.',
  timeout: 'GitHub did not answer in time. Ask me again in a moment.',
}

function refusal(
  failure: GhFailure,
  repo: string,
  number?: number,
): { ok: false; reason: string; line: string } {
  const missing = number
    ? `${repo} has no pull request ${number}.`
    : `I couldn't find that pull request in ${repo}.`
  const line =
    LINES[failure] ??
    (failure === 'no-pr'
      ? missing
      : failure === 'not-found'
        ? `I couldn't open ${repo} on GitHub with your account.`
        : 'I could not read that from GitHub.')
  // The failure is passed on as `reason`, so that callers can tell a missing tool or login from a
  // problem with the pull request.
  return { ok: false, reason: failure, line }
}

interface ReadsDeps {
  runGh: ReadGitHub
  /** The settings of the repository's remotes, such as "remote.origin.url". */
  remoteSettings(root: string): Promise<ReadonlyMap<string, string>>
  now?(): number
}

/** Reads pull requests of the user's projects on GitHub. */
export function createPullRequestReads({ runGh, remoteSettings, now = Date.now }: ReadsDeps) {
  // An empty parent is stored too, so a repository that is no fork is not looked up again within
  // the hour.
  const parents = new Map<string, { at: number; parent: string }>()

  /** The repository that a fork comes from; empty for any other. */
  async function parentOf(repo: string): Promise<string> {
    // GitHub ignores case in these names, so `Ada/Shop` and `ada/shop` share one entry.
    const key = repo.toLowerCase()
    const known = parents.get(key)
    if (known && now() - known.at < FORK_CACHE_MS) return known.parent
    const { out, failure } = await runGh(ghArgs.parent(repo), FORK_MS)
    // A failure is not stored: the next call tries again, and until then `repositoryOf` uses the
    // fork itself.
    if (failure) return ''
    const { isFork, parent: of } = asObject(parseJson(out)) ?? {}
    const { name, owner } = asObject(of) ?? {}
    // If the reply lacks the owner or the name, one side of the slash stays empty and `isSafeRepo`
    // rejects the result.
    const slug = `${trimmedText(asObject(owner)?.login)}/${trimmedText(name)}`
    const parent = isFork === true && isSafeRepo(slug) ? slug : ''
    parents.set(key, { at: now(), parent })
    return parent
  }

  const unreadable = (repo: string) => refusal('failed', repo)

  return {
    /** "owner/name" of the repository that holds the project's pull requests: a fork's are in its parent. */
    async repositoryOf(root: string): Promise<string | null> {
      const settings = await remoteSettings(root)
      const at = (remote: string) => githubSlug(settings.get(`remote.${remote}.url`))
      // "gh repo set-default" stores the user's choice: another repository, or "base" for the remote itself.
      for (const [key, value] of settings) {
        const remote = CHOSEN_REMOTE.exec(key)?.[1]
        // `base` has no slash and so is no repository name, which leads to the address of the
        // remote it was set on.
        const chosen = remote && (isSafeRepo(value) ? value : at(remote))
        if (chosen) return chosen
      }
      // By custom, `upstream` is the repository that a fork was made from. Taking it first spares
      // a question to GitHub.
      const upstream = at('upstream')
      if (upstream) return upstream
      const origin = at('origin')
      return origin ? (await parentOf(origin)) || origin : null
    },

    /** `isCut` says that there may be more. */
    async list(
      repo: string,
      state: ListState = 'open',
      author?: string,
    ): Promise<PrAnswer<{ prs: PrSummary[]; isCut: boolean }>> {
      const { out, failure } = await runGh(ghArgs.prList(repo, state, author), READ_MS)
      if (failure) return refusal(failure, repo)
      const prs = parsePrList(out)
      // An empty list is still an array and therefore a valid answer; only a reply that cannot be
      // parsed is refused. Exactly 20 rows count as cut.
      return prs ? { ok: true, repo, prs, isCut: prs.length >= PR_LIST_LIMIT } : unreadable(repo)
    },

    async status(repo: string, number: number): Promise<PrAnswer<PrStatus>> {
      // Only the view can turn the answer into a refusal. The `failure` of the other three is not
      // looked at, so one that ends without output just leaves its part empty.
      const [view, files, runs, viewer] = await Promise.all([
        runGh(ghArgs.prView(repo, number), READ_MS),
        runGh(ghArgs.prFiles(repo, number), READ_MS),
        runGh(ghArgs.runs(repo), READ_MS),
        runGh(ghArgs.viewer(), SHORT_MS),
      ])
      if (view.failure) return refusal(view.failure, repo, number)
      const seen = parsePrView(view.out)
      if (!seen) return unreadable(repo)
      // This read waits for the view, since it is needed only when the view lists no checks. If it
      // fails without output, the pull request is shown without checks.
      const checks =
        seen.checks.length > 0
          ? seen.checks
          : parseCheckRows((await runGh(ghArgs.prChecks(repo, number), SHORT_MS)).out)
      return {
        ok: true,
        repo,
        pr: { ...seen, checks },
        files: files.out
          .split('\n')
          .flatMap((name) => name.trim() || [])
          .slice(0, FILES_MAX),
        sharedFailures: sharedFailuresOf(failedWorkflows(checks), seen.branch, runs.out),
        viewer: viewer.out.trim(),
      }
    },

    /** What reviewers said, and the patch; empty when that can't be read. */
    async review(repo: string, number: number): Promise<PrAnswer<{ pr: PrView; diff: string }>> {
      // The patch gets more time than the view, and its failure does not refuse the answer.
      const [view, diff] = await Promise.all([
        runGh(ghArgs.prView(repo, number), READ_MS),
        runGh(ghArgs.prDiff(repo, number), DIFF_MS),
      ])
      if (view.failure) return refusal(view.failure, repo, number)
      const pr = parsePrView(view.out)
      // The cut goes by characters, so a long patch can end in the middle of a line.
      return pr ? { ok: true, repo, pr, diff: diff.out.slice(0, MAX_DIFF_CHARS) } : unreadable(repo)
    },
  }
}
