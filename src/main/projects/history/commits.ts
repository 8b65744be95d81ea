/*
 * Reads local commits through git and words them as answers, either for one project or across the
 * folders that the user works in. Both ways end in the same log reader, which turns lines of
 * output into evidence items and rejects when git fails. The single project catches this and
 * answers that its history is unavailable, while the overview lets its reads settle side by side
 * and reports what it got. The words of the question decide whether the log is narrowed to the
 * user's own commits.
 */
import { basename } from 'node:path'
import { oneLine } from '../../../shared/util/one-line.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { githubSlug } from '../../world/readers/projects/git-info.ts'
import { authoredBy, parseGitUser, READ_GIT_USER } from '../git/git-user.ts'
import { type Day, requestedDay } from './requested-day.ts'
import { type Answer, dateLabel, type EvidenceItem, githubUrl, type HistoryProject } from './result.ts'

const LOG_TIMEOUT_MS = 2000
const READ_TIMEOUT_MS = 1500
const COMMITS_MAX = 30
const FOLDERS_MAX = 6
const PROJECTS_MAX = 3
const COMMITS_EACH = 6
const LABEL_MAX = 180
/** "What have I committed?" and "show my last commits", but not "what changed in my shop?" */
const ABOUT_OWN_COMMITS = /\bi\b|\bmy (?:\w+ ){0,2}(?:commits?|work|changes|history|timeline)\b/i

/** The options with which `git log` lists only the user's commits. Empty when git doesn't know the user. */
const byUser = (runGit: RunGit, folder: string): Promise<string[]> =>
  runGit(folder, READ_GIT_USER, { timeoutMs: READ_TIMEOUT_MS }).then(
    (output) => authoredBy(parseGitUser(output)),
    () => [],
  )

/** The latest commits of the current branch, or those of a day. Rejects when git fails. */
async function readCommits(
  runGit: RunGit,
  project: HistoryProject & { path: string },
  observedAt: number,
  { count = COMMITS_MAX, day = null as Day | null, isOwn = false } = {},
): Promise<EvidenceItem[]> {
  // The author options come from a separate git call. When it fails they are empty, and the log
  // then covers all authors.
  const authors = isOwn ? await byUser(runGit, project.path) : []
  const range = day ? [`--since=${day.start.toISOString()}`, `--until=${day.end.toISOString()}`] : []
  // NUL separates the hash, the committer time and the subject, since a subject may hold any
  // visible separator. The count limits what git prints, before the day check below removes
  // anything.
  const args = ['log', `-${count}`, '--format=%H%x00%ct%x00%s', ...authors, ...range, '--']
  const output = await runGit(project.path, args, { timeoutMs: LOG_TIMEOUT_MS })
  return output.split('\n').flatMap((line): EvidenceItem[] => {
    // The empty piece after the last line break yields an empty revision and is dropped below.
    const [revision = '', seconds, subject = ''] = line.split('\0')
    // Git gives seconds, while dates here use milliseconds: 1700000000 becomes 1700000000000.
    const eventAt = Number(seconds) * 1000
    // The start of the day is included and its end is not, so a commit at the very instant of the
    // end is left out even if git lists it.
    const isOfDay = !day || (eventAt >= day.start.getTime() && eventAt < day.end.getTime())
    if (!revision || !subject || !isOfDay) return []
    return [
      {
        id: `git:${project.id}:${revision}`,
        kind: 'commit',
        project: project.name,
        label: oneLine(subject, LABEL_MAX),
        detail: `Commit ${revision} in ${project.name}, ${dateLabel(eventAt)}.`,
        source: 'git',
        observedAt,
        eventAt,
        revision,
        ...(project.repo && { url: githubUrl(project.repo, `/commit/${revision}`) }),
      },
    ]
  })
}

/** Answers from the commits of one project. */
export async function localGitHistory(
  runGit: RunGit,
  project: HistoryProject,
  ask: string,
  now: number,
): Promise<Answer> {
  const { name, path } = project
  if (!path)
    return {
      status: 'unavailable',
      answer: 'I need the local repository folder to read its commit history.',
      limitations: ['No local checkout was identified.'],
    }
  const day = requestedDay(ask, now)
  try {
    const isOwn = ABOUT_OWN_COMMITS.test(ask)
    const evidence = await readCommits(runGit, { ...project, path }, now, { day, isOwn })
    const count = evidence.length
    // A full 30 may hide older commits, so they are called recent; 29 are simply counted.
    const recent = count === COMMITS_MAX ? 'recent ' : ''
    const commits = count === 0 ? 'no commits' : countOf(count, `${recent}commit`)
    return {
      answer: `I found ${commits} in ${name} ${day?.isSince ? 'since' : 'on'} ${day ? 'the requested date' : 'its current branch'}.`,
      evidence,
      limitations: [
        `Read-only local current-branch history, capped at ${COMMITS_MAX} commits. Commit timestamps describe repository history, not proof of deployment or release publication.`,
      ],
    }
  } catch {
    return {
      status: 'unavailable',
      answer: `I could not read the local Git history for ${name}. The folder may be unavailable, have no commits, or not be a Git repository.`,
      limitations: ['No commit history was obtained.'],
    }
  }
}

/** Answers what the user has worked on, from the latest commits of the projects in these folders. "We" includes colleagues. */
export async function readWorkOverview(
  runGit: RunGit,
  folders: readonly string[],
  ask: string,
  now: number,
): Promise<Answer> {
  // Duplicates go before the cut, so a folder listed twice takes one of the six places.
  const candidates = [...new Set(folders)].slice(0, FOLDERS_MAX)
  if (candidates.length === 0)
    return {
      status: 'unavailable',
      answer:
        'I don’t have a project folder to read yet. Open a repository or name its folder to show its recent work.',
    }
  const read = async (folder: string, ...args: string[]) =>
    (await runGit(folder, args, { timeoutMs: READ_TIMEOUT_MS })).trim()
  // Settling instead of failing together lets the readable folders answer when another is no
  // repository.
  const tops = await Promise.allSettled(
    candidates.map((folder) => read(folder, 'rev-parse', '--show-toplevel')),
  )
  // Two folders inside one repository have the same top and are read once. A Set keeps the order
  // of insertion, so the repositories of the earlier folders are the ones that survive the cut to
  // three.
  const roots = new Set(tops.flatMap((top) => (top.status === 'fulfilled' ? top.value : [])))
  const histories = await Promise.allSettled(
    [...roots].slice(0, PROJECTS_MAX).map(async (path) => {
      // A failed lookup of the origin doesn't stop the read. Without a slug, the id is made from
      // the path and the commits carry no link.
      const remote = await read(path, 'remote', 'get-url', 'origin').catch(() => '')
      const repo = githubSlug(remote)
      const id = repo ? `github:${repo.toLowerCase()}` : `folder:${path}`
      const project = { id, name: basename(path), path, ...(repo && { repo }) }
      return readCommits(runGit, project, now, { count: COMMITS_EACH, isOwn: ABOUT_OWN_COMMITS.test(ask) })
    }),
  )
  const found = histories.flatMap((history) => (history.status === 'fulfilled' ? [history.value] : []))
  const evidence = found.flat().sort((a, b) => b.eventAt! - a.eventAt!)
  // A folder that is no repository makes the answer partial; a missing origin doesn't, as its
  // error is caught above.
  const isPartial = [...tops, ...histories].some(({ status }) => status === 'rejected')
  // Repositories without matching commits are not counted: histories of 6, 0 and 2 commits read as
  // 8 recent commits across 2 projects.
  const count = found.filter(({ length }) => length > 0).length
  // Reached both when the reads failed and when they succeeded without finding a commit.
  if (evidence.length === 0)
    return {
      status: 'unavailable',
      answer: 'I couldn’t read recent commits from the known project folders.',
    }
  const unread = isPartial ? ' Some project folders couldn’t be read.' : ''
  return {
    answer: `I found ${countOf(evidence.length, 'recent commit')} across ${countOf(count, 'project')}.${unread}`,
    evidence,
    limitations: [
      'Recent local history from up to three detected projects, six commits per project. This describes committed work, not all work or deployments.',
      ...(isPartial ? ['Some candidate folders or repository histories were unavailable.'] : []),
    ],
  }
}
