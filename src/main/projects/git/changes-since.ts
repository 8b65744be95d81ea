/*
 * Reads the state of a repository and its commits since a given one, and keeps the answers for a
 * short while. `getGitSince` first settles whether the folder may be read, then serves a fresh
 * cached reading, joins one that is running or starts a new one. `readChanges` does the git work
 * in two rounds, the second only when there is a commit to look at. Failures of git become null or
 * empty values on the way, so callers get a result with `ok: false` instead of an exception.
 */
import { realpath } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { GitSince, SinceCommit } from '../../../shared/ipc/project-git.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import { validateProjectPath } from '../doctor/project-path.ts'
import { parseFileChanges } from './file-changes.ts'
import { type GitUser, isGitUser, parseGitUser, READ_GIT_USER } from './git-user.ts'

const READ_TIMEOUT_MS = 3000
const STATUS_TIMEOUT_MS = 6000
const LOG_TIMEOUT_MS = 8000
const ANSWER_WAIT_MS = 2500
const FRESH_MS = 15_000
const CACHED_MAX = 60
const COMMITS_MAX = 40
const FILES_MAX = 200
const SUBJECT_CHARS = 200
const PATH_CHARS = 400
const AUTHOR_CHARS = 80

/**
 * Lower case only, so the input must be lowered first. Names such as `HEAD` and anything that
 * starts with `-` fail it and never reach git.
 */
const COMMIT_ID = /^[\da-f]{4,64}$/
const [FIELD, RECORD] = ['\x1f', '\x1e']
/**
 * The record mark comes first in the format because git prints the file statistics after it; each
 * piece between two marks then holds one commit with its files. `-z` ends paths with NUL and
 * leaves them unquoted, so a name with quotes or spaces arrives as it is.
 */
const LOG = [
  'log',
  '-z',
  '--numstat',
  `--max-count=${COMMITS_MAX}`,
  '--format=%x1e%H%x1f%ct%x1f%s%x1f%an%x1f%ae',
]

/**
 * A function, so that each answer gets arrays of its own.
 */
const nothing = (): GitSince => ({
  ok: false,
  head: '',
  branch: '',
  dirtyFiles: 0,
  unknownBase: false,
  ahead: 0,
  commits: [],
  changedFiles: [],
})

/** Reads the output of `LOG`. */
function parseLog(output: string, user: GitUser): Pick<GitSince, 'commits' | 'changedFiles'> {
  // Holds a path once, however many commits touch it, in the order of the log.
  const changed = new Set<string>()
  const commits = output.split(RECORD).flatMap((record): SinceCommit | [] => {
    const [header = '', ...fields] = record.split('\0')
    const [sha, seconds, subject = '', name = '', email = ''] = header.split(FIELD)
    // The output begins with a record mark, so the first piece is empty and is dropped here.
    if (!sha) return []
    const files = parseFileChanges(fields)
    for (const { path } of files) changed.add(cutCharsSafe(path, PATH_CHARS))
    // Files without lines have null counts and add 0, yet still count in `files`.
    const sum = (key: 'additions' | 'deletions') => files.reduce((total, file) => total + (file[key] ?? 0), 0)
    return {
      sha,
      subject: oneLine(subject, SUBJECT_CHARS),
      at: Math.max(0, Number(seconds) * 1000 || 0),
      files: files.length,
      insertions: sum('additions'),
      deletions: sum('deletions'),
      ...(!isGitUser(user, { name, email }) && { otherAuthor: oneLine(name || email, AUTHOR_CHARS) }),
    }
  })
  return { commits, changedFiles: [...changed].slice(0, FILES_MAX) }
}

interface ChangesDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  runGit: RunGit
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted'>
  isBlockedPath(path: string): boolean
  now?(): number
  answerWaitMs?: number
}

/** Tells what has changed in a folder since a commit. */
export function createChangesSince(deps: ChangesDeps) {
  const { os, runGit, guarded, isBlockedPath, now = Date.now, answerWaitMs = ANSWER_WAIT_MS } = deps
  const cached = new Map<string, { value: GitSince; at: number }>()
  // Readings that have not finished, by the same key as `cached`, so that simultaneous calls share
  // one run of git.
  const running = new Map<string, Promise<GitSince>>()

  /** Reads a folder anew. `base` is a commit's id; undefined for one that is malformed, and empty for none. */
  async function readChanges(folder: string, base: string | undefined): Promise<GitSince> {
    // A failed or timed-out command gives null, so it can't reject the `Promise.all` it is part
    // of. The ceiling keeps git from taking a repository at or above the home folder for that of a
    // folder inside it.
    const read = (args: readonly string[], timeoutMs = READ_TIMEOUT_MS): Promise<string | null> =>
      runGit(folder, args, { timeoutMs, environment: { GIT_CEILING_DIRECTORIES: os.homeFolder } }).catch(
        () => null,
      )
    const [isInside, head, branch, status, remotes, known] = await Promise.all([
      read(['rev-parse', '--is-inside-work-tree']),
      read(['rev-parse', '--short', 'HEAD']),
      read(['symbolic-ref', '--quiet', '--short', 'HEAD']),
      read(['status', '--porcelain'], STATUS_TIMEOUT_MS),
      read(['remote']),
      base ? read(['rev-parse', '--verify', '--quiet', `${base}^{commit}`]) : null,
    ])
    if (isInside?.trim() !== 'true') return { ...nothing(), unknownBase: base === undefined }
    // With a known base, only commits that HEAD has and the base lacks; otherwise the whole
    // history of HEAD.
    const range = known ? `${known.trim()}..HEAD` : 'HEAD'
    const result: GitSince = {
      ...nothing(),
      ok: true,
      head: head?.trim() ?? '',
      branch: branch?.trim() ?? '',
      dirtyFiles: status?.split('\n').filter(Boolean).length ?? 0,
      ...(status === null && { statusFailed: true }),
      ...(remotes?.trim() && { hasRemote: true }),
      unknownBase: base === undefined || (base !== '' && !known),
    }
    // A repository without commits has no HEAD to log, but its branch and dirty files are still
    // worth returning.
    if (!result.head) return result
    // `ahead` is counted separately because the log stops at `COMMITS_MAX`: 100 new commits give
    // `ahead` 100 and a list of 40.
    const [count, log, user] = await Promise.all([
      known ? read(['rev-list', '--count', range, '--']) : null,
      read([...LOG, range, '--'], LOG_TIMEOUT_MS),
      read(READ_GIT_USER),
    ])
    const gitUser = parseGitUser(user ?? '')
    return {
      ...result,
      ahead: Number(count) || 0,
      ...((gitUser.name || gitUser.email) && { knowsUser: true }),
      ...parseLog(log ?? '', gitUser),
    }
  }

  /** The real path of a folder that may be read. Only the user's home folder holds projects. */
  async function readableFolder(given: unknown): Promise<string | null> {
    const path = validateProjectPath(os, given)
    const guard = path && guarded.folderOf(path)
    // Checked before `realpath` touches the folder. The resolved path is checked again below,
    // since a link may lead to a blocked place.
    if (!path || isBlockedPath(path) || (guard && !(await guarded.isGranted(guard)))) return null
    const [folder, home] = await Promise.all([realpath(path), realpath(os.homeFolder)])
    // The separator matters: without it, a home of `/home/ann` would also admit `/home/anna`.
    const isInHome = folder === home || folder.startsWith(home + os.path.sep)
    return isInHome && !isBlockedPath(folder) ? folder : null
  }

  function read(key: string, folder: string, base: string | undefined): Promise<GitSince> {
    // `catch` stands before `then`, so a failed reading is also stored, as an empty one, and is
    // not retried until it is no longer fresh.
    const reading = readChanges(folder, base)
      .catch(nothing)
      .then((value) => {
        running.delete(key)
        setNewest(cached, key, { value, at: now() }, CACHED_MAX)
        return value
      })
    // Runs before the callbacks above can, since those wait for a later microtask; the entry is
    // thus set before it is deleted.
    running.set(key, reading)
    return reading
  }

  return {
    readChanges,

    /**
     * Answers quickly, if need be with an earlier reading, because pages call it for several projects while they draw.
     * Never rejects.
     */
    async getGitSince(given: unknown, commit?: unknown): Promise<GitSince> {
      const folder = await readableFolder(given).catch(() => null)
      if (!folder) return nothing()
      const id = String(commit ?? '')
        .trim()
        .toLowerCase()
      const base = id === '' || COMMIT_ID.test(id) ? id : undefined
      // Malformed ids share the mark `?`, which no real id can contain, and so stay apart from "no
      // commit given", which is empty.
      const key = `${folder}\0${base ?? '?'}`
      const known = cached.get(key)
      if (known && now() - known.at < FRESH_MS) return known.value
      // The reading goes on after the wait is over and fills the cache for a later call.
      return settledWithin(
        running.get(key) ?? read(key, folder, base),
        answerWaitMs,
        known?.value ?? nothing(),
      )
    },
  }
}
