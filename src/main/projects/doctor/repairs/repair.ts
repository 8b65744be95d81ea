import { messageOf } from '../../../../shared/util/message-of.ts'
import { GitError, RiskyRepositoryError } from '../../../desktop/toolchain/git/run-git.ts'
import type { WriteUserFile } from '../../../storage/user-files.ts'
import type { DoctorGit } from '../doctor-git.ts'
import type { RepoReport } from '../report.ts'
import { FALLBACK_IDENTITY, type SafetyPoint, snapshotBefore } from '../safety-points.ts'

export const REPAIRS = [
  'init',
  'add-remote',
  'set-upstream',
  'checkpoint',
  'pull-rebase',
  'resolve-conflict',
  'abort-in-progress',
  'fix-detached',
  'create-rescue-branch',
  'push',
  'untrack-secrets',
] as const
export type RepairName = (typeof REPAIRS)[number]

export const CONFLICT_STRATEGIES = ['ours', 'theirs', 'union', 'auto'] as const
/** "ours" keeps the user's version of the lines that both changed, and "auto" decides each conflict by itself. */
export type ConflictStrategy = (typeof CONFLICT_STRATEGIES)[number]

/** The values come from a model. Each repair checks those that it reads. */
export interface RepairOptions {
  url?: string
  remote?: string
  branch?: string
  /** Of a checkpoint's commit. */
  message?: string
  strategy?: ConflictStrategy
  /** The conflicted files to resolve; all of them by default. */
  files?: readonly string[]
  /** False leaves a merge or rebase unfinished after its conflicts are resolved. */
  commit?: boolean
  /** The commit to rescue. */
  sha?: string
  /** Of the rescue branch. */
  name?: string
  /** Overwrites the remote branch, unless it has commits that were never fetched. */
  force?: boolean
}

export interface RepairOutcome {
  ok: boolean
  /** Whole sentences for the user. */
  message: string
  /** Absent when nothing was tried. */
  backup?: SafetyPoint | null
  /** The repository after the repair, when the message was worded from it. */
  after?: RepoReport
  /** Git's own words. */
  error?: string
  /** What a checkpoint does not hold, as a sentence that `message` includes. */
  leftOut?: string
  details?: Record<string, unknown>
}

export interface RepairContext {
  git: DoctorGit
  root: string
  before: RepoReport
  options: RepairOptions
  /** Stops the repair between its steps, and while it waits for a remote. */
  signal?: AbortSignal
  writeFile: WriteUserFile
  diagnose(): Promise<RepoReport>
  /** The untruncated list of `before.trackedSecrets`. */
  trackedSecrets(): Promise<string[]>
  /** Lets git reach a remote as the user. */
  connection(): Promise<Record<string, string | undefined>>
}

export type Repair = (context: RepairContext) => Promise<RepairOutcome>

/** Nothing was tried. */
export const refused = (message: string): RepairOutcome => ({ ok: false, message })

const LOCK = /Unable to create '(.+\.lock)': File exists/
/** From the start of a line, because an error can also quote the title of a commit. */
const UNREACHABLE =
  /^(?:fatal: unable to access '[^'\n]*': (?:Could not resolve host: |Failed to connect to )|ssh: (?:Could not resolve hostname |connect to host ))(\S+?):?(?:\s|$)/m
/** A partial clone fetches the content of files while git already writes them, so more than the server is to be told of. */
const BROKE_OFF = /^fatal: could not fetch \w+ from promisor remote/m

/** Why git can do nothing here, whatever it is asked to do. */
export function obstacle(error: unknown): string | undefined {
  if (error instanceof RiskyRepositoryError) return error.message
  const text = messageOf(error)
  const [, lock] = LOCK.exec(text) ?? []
  if (lock)
    return `Another git is at work here, or one has crashed and left its lock behind. When no git runs, you can delete the file ${lock}, and then I can go on.`
  const [, host] = (!BROKE_OFF.test(text) && UNREACHABLE.exec(text)) || []
  return host
    ? `I could not reach ${host}. Your own work is as it was. Once your internet connection or VPN is back, I can try again.`
    : undefined
}

/** A failure that an error caused. */
export const failed = (
  error: unknown,
  message: string,
  backup: SafetyPoint | null = null,
): RepairOutcome => ({ ok: false, message: obstacle(error) ?? message, backup, error: messageOf(error) })

/**
 * Resolves to null when nothing could be saved. The repair goes on without. Rejects when the user has stopped the repair
 * meanwhile.
 */
export async function optionalSafetyPoint({ git, root, signal }: RepairContext): Promise<SafetyPoint | null> {
  const point = await snapshotBefore(git, root).catch((error) => {
    if (!(error instanceof GitError)) console.warn('[jarn-projects] no safety point was taken:', error)
    return null
  })
  signal?.throwIfAborted()
  return point
}

const REF = /^(?!-)(?!.*(?:\.\.|@\{|\/\/|\.lock$|[/.]$))[^\s~^:?*[\\\p{Cc}]{1,200}$/u
/** A name that git accepts for a branch or a remote, and does not take for an option. */
export const isRefName = (name: unknown): name is string => typeof name === 'string' && REF.test(name)

const ADDRESS = /^(?:(?:https?|ssh|git|file):\/\/[^\s-]\S*|[\w.][\w.-]*@[\w.][\w.-]*:[^\s-]\S*)$/
/** An address of a repository, which git does not take for an option or a program. */
export const isRepositoryAddress = (url: unknown): url is string =>
  typeof url === 'string' && url.length <= 2000 && ADDRESS.test(url)

/** The settings for a commit of the user's work: their own, when git knows them. */
export async function identity({ git, root }: RepairContext): Promise<Record<string, string>> {
  return (await git.read(root, ['config', 'user.email'])).trim() ? {} : FALLBACK_IDENTITY
}

/** For the names of new branches. */
export const timeStamp = (): string =>
  new Date().toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')
