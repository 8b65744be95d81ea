import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { OperatingSystem, ToolOptions } from '../../../../platform/operating-system.ts'
import { workerGitEnvironment } from '../child-environment.ts'
import type { Toolchain } from '../toolchain.ts'
import { CONNECTION_KEY, FILTER_KEY, LIST_SETTINGS, ownSettings, RISKY_KEY } from './settings.ts'

const TIMEOUT_MS = 15_000
const OUTPUT_MAX_BYTES = 8_000_000

/** What a repository's settings could otherwise make git start, or change in its output. */
const FIXED_SETTINGS = {
  'core.fsmonitor': 'false',
  'core.hooksPath': '/dev/null',
  'core.quotePath': 'false',
  'color.ui': 'false',
  'log.showSignature': 'false',
  'diff.submodule': 'short',
  'status.submoduleSummary': 'false',
  'submodule.recurse': 'false',
  'fetch.recurseSubmodules': 'false',
  // Git would leave a process behind that tidies the repository.
  'gc.auto': '0',
  'maintenance.auto': 'false',
  // A patch must not depend on how the user likes to see theirs.
  'diff.noprefix': 'false',
  'diff.mnemonicPrefix': 'false',
  'diff.relative': 'false',
  'diff.context': '3',
  'diff.interHunkContext': '0',
  'diff.suppressBlankEmpty': 'false',
  'apply.whitespace': 'nowarn',
  'apply.ignoreWhitespace': 'no',
  'core.safecrlf': 'false',
}
const FIXED_ENVIRONMENT = {
  // Callers look for words in git's messages.
  LANGUAGE: 'en',
  GIT_OPTIONAL_LOCKS: '0',
  GIT_NO_LAZY_FETCH: '1',
  // Every other protocol is a program that an address names.
  GIT_ALLOW_PROTOCOL: 'file:git:http:https:ssh',
}

const PLAIN_DIFF = ['--no-ext-diff', '--no-textconv']
/** Git would otherwise run in each submodule, under settings that nobody has checked. */
const NOT_INTO_SUBMODULES = '--ignore-submodules=dirty'
const FIXED_OPTIONS: Record<string, readonly string[]> = {
  diff: [...PLAIN_DIFF, NOT_INTO_SUBMODULES],
  log: PLAIN_DIFF,
  push: ['--recurse-submodules=no'],
  show: PLAIN_DIFF,
  status: [NOT_INTO_SUBMODULES],
}

const READS_OBJECTS =
  'branch cat-file commit-tree config for-each-ref hash-object init log ls-tree merge-base merge-file rev-list rev-parse show symbolic-ref update-ref var version'
// "write-tree" saves the index, for which git reads the files that changed just before it.
const READS_FILES =
  'add apply check-ignore checkout checkout-index commit diff ls-files read-tree reset restore rm status switch update-index worktree write-tree'
/** The settings by which each command could still start a program. For any other command, all of them count. */
const STARTERS = new Map<string, readonly RegExp[]>([
  ...READS_OBJECTS.split(' ').map((name) => [name, []] as const),
  ...READS_FILES.split(' ').map((name) => [name, [FILTER_KEY]] as const),
  ...['fetch', 'clone', 'push', 'remote'].map((name) => [name, [CONNECTION_KEY]] as const),
  ...['merge', 'rebase', 'cherry-pick', 'revert', 'stash'].map((name) => [name, [RISKY_KEY]] as const),
  ['pull', [RISKY_KEY, CONNECTION_KEY]],
])
const ALL_STARTERS = [RISKY_KEY, CONNECTION_KEY, /^alias\./]
/** These run `git status` in each inner repository, under its own settings. */
const INTO_SUBMODULES = new Set(['add', 'merge', 'rebase', 'cherry-pick', 'revert', 'pull', 'stash'])
const INDEX_MAX_BYTES = 256 * 1024 * 1024
const INNER_REPOSITORY = /^160000 [^\t]*\t(.+)$/s
const STARTING_OPTION = /^--(?:show-signature|textconv|ext-diff|filters)$|%G/

export interface GitOptions
  extends Pick<ToolOptions, 'timeoutMs' | 'isSilenceLimited' | 'maxBytes' | 'input' | 'signal'> {
  /** Laid over the clean environment. */
  environment?: Record<string, string | undefined>
  /** Laid over the user's and the repository's settings. */
  settings?: Record<string, string>
  /** Reads and writes files as they are where the repository names a program that converts them. */
  withoutFilters?: boolean
}

/** Runs git without a shell, and resolves to its output. Rejects with a `GitError` when git ran and failed. */
export type RunGit = (cwd: string, args: readonly string[], options?: GitOptions) => Promise<string>

/** Its message is what git printed. */
export class GitError extends Error {
  override readonly name: string = 'GitError'
}

/** Git was not started, because a setting of the repository would have started another program. */
export class RiskyRepositoryError extends GitError {
  override readonly name = 'RiskyRepositoryError'

  readonly setting: string

  constructor(setting: string) {
    super(`This repository's settings would make git start another program (${setting}), so git was not run.`)
    this.setting = setting
  }
}

/** The settings that turn the named filters off, for `workerGitEnvironment`. */
const filtersOff = (keys: readonly string[]): Record<string, string> =>
  Object.fromEntries(
    keys.flatMap((key) => {
      const filter = key.slice(0, key.lastIndexOf('.'))
      return [
        ...['clean', 'smudge', 'process'].map((step) => [`${filter}.${step}`, '']),
        [`${filter}.required`, 'false'],
      ]
    }),
  )

interface GitDeps {
  os: Pick<OperatingSystem, 'run'>
  toolchain: Pick<Toolchain, 'backgroundEnvironment' | 'primeLoginPath' | 'resolveExecutable'>
}

/** The one way in which Jarn's own code runs git. No program that a repository names is started. */
export function createRunGit({ os, toolchain }: GitDeps): RunGit {
  async function start(
    cwd: string,
    args: readonly string[],
    settings: Record<string, string>,
    {
      timeoutMs = TIMEOUT_MS,
      isSilenceLimited,
      maxBytes = OUTPUT_MAX_BYTES,
      environment,
      input,
      signal,
    }: GitOptions,
  ): Promise<string> {
    const result = await os
      .run(toolchain.resolveExecutable('git'), ['--no-pager', ...args], {
        cwd,
        timeoutMs,
        isSilenceLimited,
        maxBytes,
        input,
        signal,
        cleanEnvironment: true,
        environment: {
          ...toolchain.backgroundEnvironment(),
          ...workerGitEnvironment({ ...FIXED_SETTINGS, ...settings }),
          ...FIXED_ENVIRONMENT,
          ...environment,
        },
      })
      .catch((error) => {
        throw error.code === 'ETIMEDOUT'
          ? new Error(`git ${args[0]} took longer than ${timeoutMs / 1000} seconds.`)
          : error
      })
    if (result.code === 0) return result.stdout
    // Progress is written over itself.
    const said = result.stderr.replace(/^.*\r(?!\n)/gm, '').trim()
    throw new GitError(said || `git ${args[0]} failed (${result.signal ?? result.code}).`)
  }

  const settingsOf = async (cwd: string, keys: readonly RegExp[]) =>
    ownSettings(await start(cwd, LIST_SETTINGS, {}, {}), keys)

  /** The filters that the repositories inside this one name, at any depth. */
  async function innerFilters(cwd: string, options: GitOptions): Promise<string[]> {
    const index = await start(cwd, ['ls-files', '--stage', '-z', '--', ':/'], {}, options)
    const filters: string[] = []
    for (const row of index.split('\0')) {
      const path = INNER_REPOSITORY.exec(row)?.[1]
      if (!path || !existsSync(join(cwd, path, '.git'))) continue
      const folder = join(cwd, path)
      const inner = await innerFilters(folder, { maxBytes: INDEX_MAX_BYTES })
      filters.push(...(await settingsOf(folder, [FILTER_KEY])), ...inner)
    }
    return filters
  }

  return async (cwd, args, options = {}) => {
    await toolchain.primeLoginPath()
    const [command = '', ...rest] = args
    const isPlain = !rest.some((arg) => STARTING_OPTION.test(arg))
    const starters = (isPlain && STARTERS.get(command)) || ALL_STARTERS
    const found = starters.length > 0 ? await settingsOf(cwd, starters) : []
    if (INTO_SUBMODULES.has(command)) {
      const { environment } = options
      found.push(...(await innerFilters(cwd, { environment, maxBytes: INDEX_MAX_BYTES })))
    }
    const filters = options.withoutFilters ? found.filter((key) => FILTER_KEY.test(key)) : []
    const risky = found.find((key) => !filters.includes(key))
    if (risky) throw new RiskyRepositoryError(risky)
    const settings = { ...options.settings, ...filtersOff(filters) }
    return start(cwd, [command, ...(FIXED_OPTIONS[command] ?? []), ...rest], settings, options)
  }
}
