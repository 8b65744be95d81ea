/*
 * Merges sessions and repository readings into work threads, the most recent first. Sessions are
 * grouped by a key, repositories that have commits but no session are added, and each group is
 * then summed up into one thread. The newest session and the newest commit decide how recent a
 * thread is, so both lists must arrive newest first.
 */
import { basename } from 'node:path'
import type { PlanDoc } from './documents.ts'
import type { RepoReading } from './repos.ts'
import { safePrompt } from './safe-prompt.ts'
import type { ClaudeSession } from './sessions.ts'
import type { SessionEnd } from './transcript.ts'

/**
 * A thread last touched exactly three days ago still counts as active.
 */
const ACTIVE_WITHIN_MS = 3 * 86_400_000
const OTHER_NAMES_MAX = 3

export interface PlacedSession extends ClaudeSession {
  /** The top folder of its repository. */
  root?: string
  /** Its folder holds several repositories, so the folder does not tell what the work is. */
  workspace?: boolean
}

export interface WorkThread {
  name: string
  also: string[]
  repo?: string
  folder?: string
  status: 'active' | 'paused'
  last: number
  sessions: number
  commits: number
  sampleCommit?: string
  plan?: Pick<PlanDoc, 'path' | 'open' | 'done' | 'nextOpen'>
  leftOff?: string
  ended?: SessionEnd
}

/**
 * `sessions` may be empty, but only when there is a reading to supply the name and the commits.
 */
function threadOf(
  sessions: readonly PlacedSession[],
  reading: RepoReading | undefined,
  now: number,
): WorkThread {
  const [latest] = sessions
  const { commits = [], plans = [] } = reading ?? {}
  const titles = sessions.filter(({ titleStale }) => !titleStale).map(({ title }) => title)
  // The first usable title becomes the name and the other distinct ones follow in `also`. If
  // `safePrompt` keeps them as they are, "A", "A", "B" give the name "A" and `also` "B". With no
  // usable text, the base name of the repository or folder is used.
  const [name = basename(reading?.name ?? latest?.folder ?? ''), ...also] = new Set(
    [...titles, reading?.about].flatMap((each) => safePrompt(each ?? '') ?? []),
  )
  // Git's commits replace those noted in the sessions rather than adding to them, so none is
  // counted twice.
  const subjects = reading
    ? commits.map(({ subject }) => subject)
    : sessions.flatMap((each) => each.commitsMade)
  const last = Math.max(latest?.at ?? 0, commits[0]?.at ?? 0)
  return {
    name,
    also: also.slice(0, OTHER_NAMES_MAX),
    repo: reading?.name,
    folder: latest?.folder,
    status: now - last <= ACTIVE_WITHIN_MS ? 'active' : 'paused',
    last,
    sessions: sessions.length,
    commits: subjects.length,
    sampleCommit: subjects.map((subject) => safePrompt(subject)).find(Boolean),
    plan: plans.find(({ open }) => open > 0) ?? plans[0],
    leftOff: safePrompt(latest?.lastPrompt ?? ''),
    ended: latest?.ended,
  }
}

/**
 * One thread for each repository, for each other folder, and for each title in a workspace; the most recent
 * first. The sessions must be in that order too.
 */
export function buildThreads(
  sessions: readonly PlacedSession[],
  readings: readonly RepoReading[],
  now: number,
): WorkThread[] {
  // A path cannot contain a NUL character, so a key made of folder and title never equals a plain
  // folder. Titles "A" and "B" in one workspace give two threads.
  const groups = Map.groupBy(
    sessions,
    ({ root, folder, workspace, title }) => root ?? (folder && !workspace ? folder : `${folder}\0${title}`),
  )
  for (const { root, commits } of readings) if (commits.length > 0 && !groups.has(root)) groups.set(root, [])
  return [...groups]
    .map(([key, own]) =>
      threadOf(
        own,
        readings.find(({ root }) => root === key),
        now,
      ),
    )
    .sort((a, b) => b.last - a.last)
}
