import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type DoctorGit, linesIn, stageAll } from './doctor-git.ts'

const TIMEOUT_MS = 60_000
const PREFIX = 'refs/jarn-backup/'
const MESSAGE = 'jarn safety snapshot before repair'
const REFLOG_MAX = 30
const OBJECT_ID = /^(?:[\da-f]{40}|[\da-f]{64})$/

/** Signs what Jarn commits for itself, and the user's work when git does not know the user. */
export const FALLBACK_IDENTITY = { 'user.name': 'Jarn', 'user.email': 'jarn@localhost' }

export const isObjectId = (text: string): boolean => OBJECT_ID.test(text)

/** A commit of the whole working tree, kept outside the branches. */
export interface SafetyPoint {
  ref: string
  sha: string
  /** The commit that HEAD named; empty when it named none. */
  headSha: string
  at: number
}

export interface RecoveryPoints {
  ok: boolean
  /** The newest first. */
  backups: { sha: string; ref: string }[]
  reflog: { sha: string; subject: string }[]
  stashes: string[]
}

function idIn(output: string, made: string): string {
  const id = output.trim()
  if (!isObjectId(id)) throw new Error(`Git made no ${made}.`)
  return id
}

/**
 * Saves the working tree as it is, without touching the user's index, branches or files. Resolves to null when there is
 * nothing to save.
 */
export async function snapshotBefore(git: DoctorGit, root: string): Promise<SafetyPoint | null> {
  const at = Date.now()
  const head = (await git.read(root, ['rev-parse', '--verify', '--quiet', 'HEAD^{commit}'])).trim()
  const folder = await mkdtemp(join(tmpdir(), 'jarn-snap-'))
  const options = {
    timeoutMs: TIMEOUT_MS,
    environment: { GIT_INDEX_FILE: join(folder, 'index') },
    settings: FALLBACK_IDENTITY,
  }
  const run = (...args: string[]) => git.run(root, args, options)
  try {
    if (head) await run('read-tree', head)
    await stageAll(git, root, options)
    if (!head && !(await run('ls-files'))) return null
    const tree = idIn(await run('write-tree'), 'tree')
    const parents = head ? ['-p', head] : []
    const sha = idIn(await run('commit-tree', tree, '-m', MESSAGE, ...parents), 'commit')
    const ref = PREFIX + at
    await run('update-ref', '-m', MESSAGE, ref, sha)
    return { ref, sha, headSha: head, at }
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

/** From what the user's work can be brought back. */
export async function listRecoveryPoints(git: DoctorGit, root: string): Promise<RecoveryPoints> {
  const read = async (...args: string[]) => linesIn(await git.read(root, args))
  const split = (line: string) => {
    const [first = '', ...rest] = line.split(' ')
    return [first, rest.join(' ')] as const
  }
  const [backups, reflog, stashes] = await Promise.all([
    read('for-each-ref', '--sort=-refname', '--format=%(objectname) %(refname)', PREFIX),
    read('log', '-g', '-n', String(REFLOG_MAX), '--format=%h %gs'),
    read('log', '-g', '--format=%gd: %gs', 'refs/stash', '--'),
  ])
  return {
    ok: true,
    backups: backups.map(split).map(([sha, ref]) => ({ sha, ref })),
    reflog: reflog.map(split).map(([sha, subject]) => ({ sha, subject })),
    stashes,
  }
}
