/*
 * Answers a question about a project's past by sorting it into a kind and reading the matching
 * record: saved tasks for audits, local git for commits, and a GraphQL query for pull requests or
 * the review bot. The project is identified first, yet a question about the user's own work that
 * names no project goes to an overview of several folders. When the project stays unclear, the
 * user is asked for it. The readers return partial answers, which one helper completes with the
 * kind, the time and empty defaults.
 */
import pMap, { pMapSkip } from 'p-map'
import { userLinesOf } from '../../../shared/asks/ask-turns.ts'
import { classifyMemoryEvidenceAsk, type MemoryEvidenceResult } from '../../../shared/memory/evidence.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { ReadGitHub } from '../github/read-github.ts'
import { type HistoryTask, localAudit } from './audits.ts'
import { localGitHistory, readWorkOverview } from './commits.ts'
import { type Identified, namedPlaces } from './identify-project.ts'
import { PULL_REQUEST_QUERY, summarizePullRequests } from './pull-requests.ts'
import { type Answer, githubUrl, type HistoryProject } from './result.ts'
import { GREPTILE_QUERY, summarizeGreptile } from './review-bot.ts'

/**
 * Bounds the text that the patterns below have to search.
 */
const ASK_MAX = 1000
const GH_TIMEOUT_MS = 8000
/** A GraphQL request that begins with "mutation" would change something. */
const isQuery = ([, , , text]: readonly string[]): boolean => text?.startsWith('query=query(') === true
const OWN_WORK = phrase`
  (?:\b(?:i|we)(?:'ve)? (?:\w+ ){0,3}(?:committed|commit)|\bwhat (?:\w+ )?(?:i|we)(?:'ve)? (?:\w+ ){0,3}(?:work(?:ed|ing)? on|ship(?:ped)?)|
  \b(?:my|our) (?:\w+ ){0,2}commits?|\b(?:my|our|recent|past) work (?:history|timeline))\b`
/** "Change" and "release" alone may be about anything. */
const ABOUT_CODE =
  /\b(?:git (?:history|timeline|log)|commits?(?! to\b)|repo(?:sitory|sitories)?|codebase|branch)\b/i

/**
 * The user asks about their work, not about one project. "What did we ship to customers?" and "What was I working on in
 * Word?" are about something else.
 */
const isAboutOwnWork = (ask: string): boolean =>
  OWN_WORK.test(ask) &&
  !/\b(?:to|with)\b/i.test(ask) &&
  namedPlaces(ask.replace(/\bwork(?:ed|ing)? on\b/gi, '')).length === 0

/**
 * The lookaheads keep the user's own questions out: "by me" and "did we" don't match, while "by
 * Mara" and "did Mara" do.
 */
const OTHERS_WORK = phrase`
  \bwho\b|\bdid (?!(?:i|we)\b)|\b(?:has|have|had) (?!(?:i|we|been)\b)(?:\w+ ){1,3}(?:changed|committed|released|shipped|worked on)\b|
  \b(?:has|have|had|is|are|was|were) (?!(?:i|we)\b)(?:\w+ ){1,3}working on\b|\bby (?!(?:me|us)\b)`
/** "Mara's last commits", but also "shop's". */
const OWNED =
  /\b(?!(?:it|that|what|when|where)['’]s\b)\w+['’]s (?:\w+ ){0,3}(?:commits?|changes|history|releases?)\b/i

/** The records name no author, and a colleague's latest commits may not have been pulled yet. */
const isAboutOthersWork = (ask: string, isNamed: boolean): boolean =>
  OTHERS_WORK.test(ask) || (OWNED.test(ask) && (!isNamed || namedPlaces(ask).length > 0))

export interface HistoryDeps {
  runGit: RunGit
  runGh: ReadGitHub
  /** The saved background tasks. */
  tasks(): readonly HistoryTask[]
  /** The folders that the user works in, the most recent first. */
  openFolders(): Promise<readonly string[]>
  isReadable(folder: string): Promise<boolean>
  /** The project that an ask names, or the only one that the user works in. */
  identify(ask: string, isAboutCode: boolean): Promise<Identified | 'ambiguous' | null>
  now?(): number
}

/** Answers questions about a project's past from its records, with what they can't establish. Never rejects for them. */
export function createMemoryEvidence(deps: HistoryDeps) {
  const { runGit, runGh, tasks, openFolders, isReadable, identify, now = Date.now } = deps

  /** Those of the background tasks come last. */
  async function workFolders(): Promise<string[]> {
    // The list is copied because sort works in place. The times are compared as text, which
    // follows the clock as long as they share one ISO format.
    const latest = [...tasks()].sort((a, b) => b.updatedAt.localeCompare(a.updatedAt))
    const folders = [...(await openFolders()), ...latest.flatMap(({ projectPath }) => projectPath || [])]
    // The Set keeps the first place of a repeated folder, and pMap returns its results in input
    // order, so the most recent folders stay in front although four checks run at once. Unreadable
    // folders are skipped.
    return pMap(new Set(folders), async (folder) => ((await isReadable(folder)) ? folder : pMapSkip), {
      concurrency: 4,
    })
  }

  async function fromGitHub(kind: 'pull-request' | 'greptile', project: HistoryProject): Promise<Answer> {
    const { name, repo } = project
    if (!repo)
      return {
        status: 'unavailable',
        answer: `I identified ${name}, but could not determine its GitHub repository from the local origin remote. Give me its GitHub owner/repository to check.`,
        limitations: ['GitHub was not queried.'],
      }
    // "larkspur/shop" gives the owner larkspur and the name shop, which the query takes as
    // separate variables.
    const [owner, repositoryName] = repo.split('/')
    const query = kind === 'pull-request' ? PULL_REQUEST_QUERY : GREPTILE_QUERY
    // The query must stay the first field. The arguments become api, graphql, -f, query=..., and
    // isQuery looks at the fourth one; with another field in front the read would be refused.
    const fields = { query, owner, name: repositoryName }
    const args = Object.entries(fields).flatMap(([field, value]) => ['-f', `${field}=${value}`])
    const startedAt = now()
    const { failure, out } = await runGh(['api', 'graphql', ...args], GH_TIMEOUT_MS, isQuery)
    try {
      const reply = asObject(parseJson(out))
      // A GraphQL reply can carry errors beside its data, and then the data is not used. Throwing
      // leads these cases to the same catch that handles a summary that throws.
      if (failure || !reply || reply.errors) throw new Error(failure ?? 'bad-response')
      return (kind === 'pull-request' ? summarizePullRequests : summarizeGreptile)(reply.data, project, now())
    } catch {
      // Without a failure from the tool, the cause is the reply itself or the summary made of it.
      const cause = failure ?? 'bad-response'
      console.log(
        `[jarn-memory-evidence] gh ${kind} query failed: cause=${cause} after ${now() - startedAt}ms (limit ${GH_TIMEOUT_MS}ms)`,
      )
      if (kind === 'greptile')
        return {
          status: 'unavailable',
          answer: `I could not verify Greptile activity for ${repo}. GitHub CLI access may be unavailable, unauthenticated, offline, or timed out. I did not check the screen or change anything.`,
          limitations: ['No live GitHub evidence was obtained; no current-status claim can be made.'],
        }
      const why = cause === 'timeout' ? 'did not answer in time' : 'was not available'
      // Unlike the answer about the review bot, this one carries a page that can be opened
      // instead.
      return {
        status: 'unavailable',
        fallbackUrl: githubUrl(repo, '/pulls'),
        answer: `GitHub CLI ${why}, so I'll check the pull requests page for ${repo} in your browser.`,
        limitations: ['No GitHub CLI evidence was obtained; the answer comes from the pull requests page.'],
      }
    }
  }

  return async (sent: string): Promise<MemoryEvidenceResult> => {
    const ask = oneLine(userLinesOf(sent), ASK_MAX)
    const kind = classifyMemoryEvidenceAsk(ask)
    // Taken once, so that the day asked for, the evidence and the result share one moment.
    const observedAt = now()
    // The spread of the answer comes last, so its own status, evidence and limitations replace the
    // defaults; an answer that sets no status is ok.
    const resultOf = (answer: Answer, project?: HistoryProject): MemoryEvidenceResult => ({
      status: 'ok',
      kind: kind ?? 'audit',
      observedAt,
      evidence: [],
      limitations: [],
      ...(project && { project }),
      ...answer,
    })
    if (!kind)
      return resultOf({
        status: 'unavailable',
        answer: 'That is not a supported repository-history question.',
      })
    // A commit question may be about something other than code, so it passes true only when its
    // words mention a repository, commits or the like. The other kinds pass true in any case.
    const found = await identify(ask, kind !== 'git-history' || ABOUT_CODE.test(ask))
    // typeof null is 'object' too, hence the optional access: null gives undefined, and
    // 'ambiguous' gives false.
    const isNamed = typeof found === 'object' && found?.isNamed
    if (kind === 'git-history' && !isNamed && isAboutOwnWork(ask))
      return resultOf(await readWorkOverview(runGit, await workFolders(), ask, observedAt))
    const unclear = (status: 'ambiguous' | 'unavailable') =>
      resultOf({
        status,
        answer:
          'Which project folder or GitHub owner/repository should I check? I could not identify a single matching repository.',
      })
    if (!found) return unclear('unavailable')
    // An audit that no record names may be that of a tax office.
    if (found === 'ambiguous') return unclear(kind === 'audit' ? 'unavailable' : 'ambiguous')
    const { project } = found
    if (kind === 'audit') {
      const audit = localAudit(tasks(), project, observedAt)
      // For a project that was only inferred, finding no audit leads to the question of which one
      // was meant. For a named project the same result is reported as it is.
      return isNamed || audit.evidence ? resultOf(audit, project) : unclear('unavailable')
    }
    // Checked before git is read, so that the latest commits are not presented as the work of a
    // person asked about.
    if (kind === 'git-history' && isAboutOthersWork(ask, isNamed === true)) return unclear('unavailable')
    if (kind === 'git-history')
      return resultOf(await localGitHistory(runGit, project, ask, observedAt), project)
    return resultOf(await fromGitHub(kind, project), project)
  }
}
