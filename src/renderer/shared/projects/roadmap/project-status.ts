/*
 * Turns a backend roadmap and an optional git reading into one flat status with short texts and a
 * verdict on how fresh the roadmap is. buildProjectStatus fills in missing fields, works out the
 * age and leaves the verdict to the classifier. It can run without a reading, which still gives
 * the name, aliases and time. The aliases it collects are what matchRoadmapProject compares with a
 * name.
 */
import { splitSentences } from '../../../../shared/speech/sentences.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { numberOr, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { ProfileProject } from '../../memory/profile/project-lines.ts'
import { lastPart, slug } from '../names.ts'

const DAY_MS = 86_400_000
const UNVERIFIED_DRIFT_DAYS = 14
const DIRTY_DRIFT_FILES = 10
const FRESH_MAX_AGE_DAYS = 30
const DRIFT_MAX_COMMITS = 20
const DRIFT_MAX_AGE_DAYS = 45
const PHASES_MAX = 6

/** The fields of the backend's assessment of a project that the pages read. */
export interface ProjectRoadmap {
  repo?: { full_name?: string; project_path?: string; commit_sha?: string }
  generated_at?: string
  stage?: string
  project_summary?: string
  stack?: { framework?: string; hosting?: string }
  live_url?: string | null
  live_url_ok?: boolean
  phases?: { title?: string; status?: string }[]
}

/** The state of a folder, compared with the commit that its roadmap was made at. */
export interface GitSince {
  ok: boolean
  ahead: number
  dirtyFiles: number
  unknownBase: boolean
}

export interface ProjectStatus extends ProfileProject, Omit<GitSince, 'ok'> {
  key: string
  /** In the form of `slug`, and the live host. */
  aliases: string[]
  projectPath: string
  partial: string[]
  generatedAt: number
  gitOk: boolean
}

/** Only a git reading can show that a roadmap is fresh. A negative age is an unknown one. */
function classifyRoadmapFreshness(git: GitSince | undefined, ageDays: number): ProjectStatus['freshness'] {
  // An unknown age fails this for every limit, so it cannot count as recent.
  const within = (days: number) => ageDays >= 0 && ageDays <= days
  if (!git) return within(UNVERIFIED_DRIFT_DAYS) ? 'drifted' : 'stale'
  if (git.unknownBase) return 'stale'
  // With no new commits the result is not "stale", whatever the age: 9 changed files at 30 days is
  // "fresh", while 10 files or 31 days is "drifted".
  if (git.ahead === 0)
    return git.dirtyFiles < DIRTY_DRIFT_FILES && within(FRESH_MAX_AGE_DAYS) ? 'fresh' : 'drifted'
  // Both limits must hold: 20 commits at 45 days is "drifted", but 21 commits or 46 days is
  // "stale".
  return git.ahead <= DRIFT_MAX_COMMITS && within(DRIFT_MAX_AGE_DAYS) ? 'drifted' : 'stale'
}

const tidy = (text: unknown, max: number) => ellipsize(oneLine(textOr(text, '')), max)
/**
 * Drops fractions and raises negative numbers to 0.
 */
const count = (value: unknown) => Math.max(0, Math.trunc(numberOr(value, 0)))

/** A project without a hosted repository has its name behind "local:" or "idea:". */
export const shortRepoName = (fullName: string): string =>
  /^(?:local|idea):(.*)$/.exec(fullName)?.[1] ?? lastPart(fullName)

export function buildProjectStatus(
  roadmap: ProjectRoadmap,
  reading?: GitSince,
  now = Date.now(),
): ProjectStatus {
  const fullName = roadmap.repo?.full_name?.trim() ?? ''
  const projectPath = roadmap.repo?.project_path?.trim() ?? ''
  const shortName = shortRepoName(fullName) || lastPart(projectPath)
  // The host counts only if the backend marked the address as working. An address that cannot be
  // parsed gives an empty string instead of an error.
  const liveHost = (roadmap.live_url_ok === true && URL.parse(roadmap.live_url ?? '')?.host) || ''
  // A missing or unreadable date becomes 0, which the next line turns into the age -1.
  const generatedAt = Date.parse(roadmap.generated_at ?? '') || 0
  // Whole days, so 36 hours is 1. A date in the future counts as 0 days, because a negative age
  // would mean an unknown one.
  const ageDays = generatedAt ? Math.max(0, Math.floor((now - generatedAt) / DAY_MS)) : -1
  // A failed reading is treated like a missing one, so its counts are not used.
  const git = reading?.ok ? reading : undefined
  // Phases with another status or an empty title fall out before the limit of six is applied.
  const titles = (status: string) =>
    (roadmap.phases ?? [])
      .flatMap((phase) => (phase.status === status && tidy(phase.title, 22)) || [])
      .slice(0, PHASES_MAX)
  const names = [shortName, fullName, projectPath, lastPart(projectPath)]
  return {
    key: fullName || shortName,
    name: shortName || fullName,
    aliases: [...new Set([...names.map(slug), liveHost])].filter(Boolean),
    projectPath,
    stage: roadmap.stage || 'building',
    summary: tidy(splitSentences(roadmap.project_summary ?? '')[0], 80),
    framework: tidy(roadmap.stack?.framework, 34),
    hosting: tidy(roadmap.stack?.hosting, 22),
    liveHost,
    done: titles('done'),
    partial: titles('partial'),
    missing: titles('missing'),
    freshness: classifyRoadmapFreshness(git, ageDays),
    ahead: count(git?.ahead),
    unknownBase: git?.unknownBase === true,
    dirtyFiles: count(git?.dirtyFiles),
    ageDays,
    generatedAt,
    gitOk: git !== undefined,
  }
}

/**
 * Both sides are slugged because the live host is stored among the aliases as it is. The first
 * match wins, so the order of the list matters.
 */
export const matchRoadmapProject = (projects: readonly ProjectStatus[], name: string): ProjectStatus | null =>
  projects.find(({ aliases }) => aliases.some((alias) => slug(alias) === slug(name))) ?? null
