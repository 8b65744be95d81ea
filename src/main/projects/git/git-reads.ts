import { normalize } from 'node:path'
import { oneLine } from '../../../shared/util/one-line.ts'
import { GitError, RiskyRepositoryError, type RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { PROTECTED_NAMES } from '../files/protected-names.ts'
import { whyUnreadable } from './why-unreadable.ts'

const SHORT_TIMEOUT_MS = 1500
const TIMEOUT_MS = 4000
const OUTPUT_MAX_BYTES = 2 * 1024 * 1024
const WORKTREES_MAX = 50
/** Without what holds secrets, and the files that a package manager writes. */
const PATCH_PATHS = [...PROTECTED_NAMES, '*.lock', '*-lock.*', '*.min.*'].flatMap((name) => [
  `:(exclude,glob,icase)**/${name}`,
  `:(exclude,glob,icase)**/${name}/**`,
])
const NAME_CHARS = 200
const SUBJECT_CHARS = 120

const [FIELD, RECORD] = ['\x1f', '\x1e']
const REF_FIELDS =
  'refname refname:short objectname committerdate:unix subject upstream:short upstream:track HEAD authorname'.split(
    ' ',
  )
const REF_FORMAT = `${REF_FIELDS.map((name) => `%(${name})`).join('%1f')}%1e`
const LOG_FORMAT = '%H%x1f%ct%x1f%s%x1f%an%x1e'

export interface RefRow {
  /** "main" or "origin/main". */
  name: string
  isRemote: boolean
  sha: string
  /** When its last commit was made; 0 when git doesn't say. */
  at: number
  subject: string
  author: string
  /** Empty without one. */
  upstream: string
  ahead: number
  behind: number
  /** Its upstream was deleted. */
  gone: boolean
  current: boolean
}

export interface Commit {
  sha: string
  at: number
  subject: string
  author: string
}

export interface WorktreeRow {
  path: string
  /** Empty when it is on no branch. */
  branch: string
  detached: boolean
}

const recordsIn = (output: string): string[][] =>
  output.split(RECORD).flatMap((record) => {
    const fields = record.replace(/^\r?\n/, '').split(FIELD)
    return fields.length > 1 ? [fields] : []
  })

const msOf = (seconds: string): number => Number(seconds) * 1000 || 0

export const parseRefs = (output: string): RefRow[] =>
  recordsIn(output).flatMap((fields) => {
    const [ref = '', name = '', sha = '', seconds = '', subject = '', upstream = '', track = ''] = fields
    if (fields.length < REF_FIELDS.length || !ref || ref.endsWith('/HEAD')) return []
    return {
      name: name.slice(0, NAME_CHARS),
      isRemote: ref.startsWith('refs/remotes/'),
      sha,
      at: msOf(seconds),
      subject: oneLine(subject, SUBJECT_CHARS),
      author: fields[8]!,
      upstream: upstream.slice(0, NAME_CHARS),
      ahead: Number(/ahead (\d+)/.exec(track)?.[1] ?? 0),
      behind: Number(/behind (\d+)/.exec(track)?.[1] ?? 0),
      gone: /\bgone\b/.test(track),
      current: fields[7]!.trim() === '*',
    }
  })

export const parseWorktrees = (output: string): WorktreeRow[] =>
  output
    .split(/\r?\n\r?\n/)
    .flatMap((block) => {
      const path = /^worktree (.+)$/m.exec(block)?.[1]
      const branch = /^branch (?:refs\/heads\/)?(.+)$/m.exec(block)?.[1] ?? ''
      return path ? [{ path: normalize(path), branch, detached: /^detached$/m.test(block) }] : []
    })
    .slice(0, WORKTREES_MAX)

export type GitReads = ReturnType<typeof createGitReads>

/** The reads of a repository. They change nothing, and resolve to null when git fails. */
export function createGitReads(runGit: RunGit, homeFolder: string) {
  const options = {
    timeoutMs: TIMEOUT_MS,
    maxBytes: OUTPUT_MAX_BYTES,
    // A folder in the home folder never belongs to a repository above it.
    environment: { GIT_CEILING_DIRECTORIES: homeFolder },
  }
  const read = (root: string, args: readonly string[], timeoutMs = TIMEOUT_MS): Promise<string | null> =>
    runGit(root, args, { ...options, timeoutMs }).catch(() => null)
  const lineOf = (output: string | null) => output?.trim() || null
  const readLine = async (root: string, ...args: string[]): Promise<string | null> =>
    lineOf(await read(root, args, SHORT_TIMEOUT_MS))

  return {
    topFolder: async (folder: string) => {
      const top = await readLine(folder, 'rev-parse', '--show-toplevel')
      return top && normalize(top)
    },
    /** Why git can't open the folder's repository, for the user. Empty when there is none. */
    whyUnreadable: (folder: string): Promise<string> =>
      runGit(folder, ['rev-parse', '--show-toplevel'], { ...options, timeoutMs: SHORT_TIMEOUT_MS }).then(
        () => '',
        (error) => (error instanceof GitError ? whyUnreadable(error.message) : ''),
      ),
    /** The same for all worktrees of a repository. */
    commonFolder: (root: string) => readLine(root, 'rev-parse', '--path-format=absolute', '--git-common-dir'),
    currentBranch: async (root: string) =>
      lineOf(await read(root, ['symbolic-ref', '--quiet', '--short', 'HEAD'])),
    originAddress: (root: string) => readLine(root, 'config', '--get', 'remote.origin.url'),
    /** Such as "origin/main". */
    originDefault: (root: string) =>
      readLine(root, 'symbolic-ref', '--quiet', '--short', 'refs/remotes/origin/HEAD'),

    async branches(root: string, where: 'local' | 'remote' | 'all'): Promise<RefRow[] | null> {
      const places = { local: ['refs/heads'], remote: ['refs/remotes'], all: ['refs/heads', 'refs/remotes'] }
      const output = await read(root, ['for-each-ref', `--format=${REF_FORMAT}`, ...places[where]])
      return output === null ? null : parseRefs(output)
    },

    async mergedInto(root: string, base: string): Promise<string[]> {
      const args = [`--merged=${base}`, '--format=%(refname:short)', 'refs/heads', 'refs/remotes']
      return ((await read(root, ['for-each-ref', ...args])) ?? '').split('\n').map((name) => name.trim())
    },

    /** "skipped" when the repository names a program that git would run for it. */
    async changes(root: string): Promise<{ path: string }[] | 'skipped' | null> {
      const args = ['status', '--porcelain', '-z', '--no-renames', '--untracked-files=normal']
      try {
        const output = await runGit(root, args, options)
        return output.split('\0').flatMap((row) => (row ? [{ path: row.slice(3) }] : []))
      } catch (error) {
        return error instanceof RiskyRepositoryError ? 'skipped' : null
      }
    },

    /** The changed lines between two commits, or without `to` since the last commit. */
    async patch(root: string, from = 'HEAD', to?: string): Promise<string> {
      const range = to ? [from, to] : [from]
      return (await read(root, ['diff', '--unified=1', ...range, '--', ...PATCH_PATHS])) ?? ''
    },

    /** How many commits HEAD and its upstream have that the other lacks. */
    async aheadBehind(root: string): Promise<{ ahead: number; behind: number }> {
      const counts = await read(root, ['rev-list', '--left-right', '--count', 'HEAD...@{upstream}'])
      const [ahead = 0, behind = 0] = (counts ?? '').trim().split(/\s+/).map(Number)
      return { ahead, behind }
    },

    async worktrees(root: string): Promise<WorktreeRow[]> {
      const listing = await runGit(root, ['worktree', 'list', '--porcelain'], {
        ...options,
        withoutFilters: true,
      }).catch(() => '')
      return parseWorktrees(listing)
    },

    /** The id of a commit; null when there is none of this id. */
    commitOf: (root: string, id: string) =>
      readLine(root, 'rev-parse', '--verify', '--quiet', `${id}^{commit}`),

    /** The last commit of the current branch before a time; empty when there is none. */
    commitBefore: async (root: string, time: Date) =>
      (await readLine(root, 'rev-list', '-n', '1', `--before=${time.toISOString()}`, 'HEAD')) ?? '',

    /** The newest first. `ref` must be a safe name. */
    async log(root: string, count: number, ref?: string): Promise<Commit[] | null> {
      const range = ref ? [ref, '--'] : []
      const output = await read(root, ['log', '-n', String(count), `--format=${LOG_FORMAT}`, ...range])
      if (output === null) return null
      return recordsIn(output).map(([sha = '', seconds = '', subject = '', author = '']) => ({
        sha,
        at: msOf(seconds),
        subject,
        author,
      }))
    },
  }
}
