import { readFile } from 'node:fs/promises'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import type { GitOptions } from '../../../desktop/toolchain/git/run-git.ts'
import { type DoctorGit, linesIn, namesIn } from '../doctor-git.ts'
import { keepIgnoredFiles } from '../ignored-files.ts'
import { ignoredInTheWay } from '../ignored-in-the-way.ts'
import type { RepoReport } from '../report.ts'
import {
  failed,
  identity,
  isRefName,
  isRepositoryAddress,
  obstacle,
  optionalSafetyPoint,
  type Repair,
  type RepairContext,
  type RepairOptions,
  refused,
} from './repair.ts'
import { takeBackPull } from './take-back-pull.ts'

const PULL_TIMEOUT_MS = 120_000
const PUSH_TIMEOUT_MS = 120_000

/** The remote that a repair is about: the asked one, that of the branch, "origin", or the only one. */
export function remoteOf({ remotes, upstream }: RepoReport, asked: unknown): string {
  if (isRefName(asked)) return asked
  const ofBranch = remotes.find(({ name }) => upstream.startsWith(`${name}/`))
  return (ofBranch ?? remotes.find(({ name }) => name === 'origin') ?? remotes[0])?.name ?? 'origin'
}

/** The branch that a repair is about: the asked one, or that of the user. */
export const branchOf = ({ branch }: RepoReport, asked: unknown): string =>
  isRefName(asked) ? asked : branch || 'main'

/** The remote of a push: the asked one, or that to which git itself would push, such as the user's fork. */
export async function pushRemoteOf(
  git: DoctorGit,
  report: RepoReport,
  { remote, branch }: RepairOptions,
): Promise<string> {
  if (isRefName(remote)) return remote
  const ref = `refs/heads/${branchOf(report, branch)}`
  const named = (await git.read(report.root, ['for-each-ref', '--format=%(push:remotename)', ref])).trim()
  // A setting can also hold an address or a path. "." is this repository, whose branch another one follows.
  return /^(?:\.$|-|$)/.test(named) ? remoteOf(report, remote) : named
}

export const addRemote: Repair = async (context) => {
  const { git, root, before, options } = context
  const { url } = options
  if (!isRepositoryAddress(url))
    return refused('That GitHub address does not look right. Paste the repo URL and I will connect it.')
  const remote = isRefName(options.remote) ? options.remote : 'origin'
  const backup = await optionalSafetyPoint(context)
  const set = (key: string, value: string) => git.run(root, ['config', `remote.${remote}.${key}`, value])
  try {
    await set('url', url)
    if (!before.remotes.some(({ name }) => name === remote))
      await set('fetch', `+refs/heads/*:refs/remotes/${remote}/*`)
    return {
      ok: true,
      message: `I connected this project to its GitHub repo (${remote}). You can push your work up whenever you are ready.`,
      backup,
    }
  } catch (error) {
    return failed(error, 'I could not connect that GitHub address. Please double check the repo URL.', backup)
  }
}

/** Resolves to the error, if there was one. */
async function connected(
  { git, root, connection, signal }: RepairContext,
  args: readonly string[],
  timeoutMs: number,
): Promise<unknown> {
  try {
    await git.run(root, args, { timeoutMs, signal, environment: await connection() })
    return undefined
  } catch (error) {
    return error
  }
}

/** For the calls that write the files of a pull, after its fetch. Without a signal, git is not ended halfway. */
async function joinOptions(context: RepairContext): Promise<GitOptions> {
  return {
    timeoutMs: PULL_TIMEOUT_MS,
    // A rebase makes new commits of the user's.
    settings: await identity(context),
    // A partial clone gets the content of the files only now. The fetch was refused if the repository names a program
    // for that.
    environment: { ...(await context.connection()), GIT_NO_LAZY_FETCH: '0' },
  }
}

export const setUpstream: Repair = async (context) => {
  const { git, root, before, options } = context
  const remote = remoteOf(before, options.remote)
  const target = `${remote}/${branchOf(before, options.branch)}`
  const backup = await optionalSafetyPoint(context)
  // Git links only to a branch that was fetched before. Offline, it may have been.
  const fetch = ['fetch', '--quiet', '--no-recurse-submodules', remote]
  await connected(context, fetch, PULL_TIMEOUT_MS)
  context.signal?.throwIfAborted()
  try {
    await git.run(root, ['branch', `--set-upstream-to=${target}`])
    return {
      ok: true,
      message: `I linked your branch to ${target}, so a plain push now knows where to go.`,
      backup,
    }
  } catch (error) {
    return failed(
      error,
      `I could not link to ${target}. That branch may not exist on GitHub yet, in which case pushing with "publish this branch" creates it.`,
      backup,
    )
  }
}

function pullRefusal({
  hasRemote,
  upstream,
  detachedHead,
  conflictFiles,
  inProgress,
}: RepoReport): string | undefined {
  if (conflictFiles.length > 0 || inProgress)
    return 'There is a conflict or a half-finished merge here, so pulling now could lose what you have resolved so far. Ask me to resolve the conflict or back out of the merge first, then I will pull.'
  if (!hasRemote) return 'This project is not connected to GitHub yet, so there is nothing to pull.'
  if (detachedHead)
    return 'You are in a detached state, so there is no branch that I could pull into. I can move your work onto a branch first.'
  return upstream ? undefined : 'This branch is not linked to GitHub yet. Link it first and then I can pull.'
}

interface Joined {
  error?: unknown
  /**
   * Set when the error came from the rebase or merge, which may have changed files. It names the commit of the edits that
   * a merge took off the disk, and is empty without one.
   */
  mergeAutostash?: string
  /** Why nothing was joined, in the user's words. */
  refusal?: string
}

/** Whether the last fetch has brought branches, but not the one that the user's follows. */
async function isUpstreamGone(git: DoctorGit, root: string): Promise<boolean> {
  const args = ['rev-parse', '--path-format=absolute', '--git-path', 'FETCH_HEAD']
  const file = (await git.read(root, args)).trimEnd()
  const fetched = linesIn(await readFile(file, 'utf8').catch(() => ''))
  return fetched.length > 0 && fetched.every((line) => line.includes('\tnot-for-merge\t'))
}

const goneRefusal = (upstream: string) =>
  `GitHub no longer has ${upstream}, the branch that yours follows, so there is nothing to pull. That happens when its pull request is merged. Your own branch is as it was.`

const NAMED_FILES = 3
export const named = (paths: readonly string[]) =>
  paths.length > NAMED_FILES ? [...paths.slice(0, NAMED_FILES), 'others'] : [...paths]

function ignoredRefusal(paths: readonly string[]): string {
  const names = named(paths).map((path) => (path.endsWith('/') ? `the folder ${path.slice(0, -1)}` : path))
  const them = paths.length === 1 ? 'it' : 'them'
  return `The pull needs the place of ${listWords(names)}, which git ignores and would delete. I left everything as it is. Move ${them} elsewhere, then I can pull.`
}

/**
 * The same as `git pull --rebase`, but it spares the user's ignored files. A rebase would leave out the user's merge
 * commits, with what was written into them, so those are merged with the remote's.
 */
async function fetchAndJoin(context: RepairContext): Promise<Joined> {
  const { git, root, before, signal } = context
  const fetch = ['fetch', '--quiet', '--no-recurse-submodules']
  const error = await connected(context, fetch, PULL_TIMEOUT_MS)
  if (error !== undefined) return { error }
  if (await isUpstreamGone(git, root)) return { refusal: goneRefusal(before.upstream) }
  let merges: string
  try {
    const ignored = await ignoredInTheWay(git, root)
    if (ignored.length > 0) return { refusal: ignoredRefusal(ignored) }
    merges = await git.run(root, ['rev-list', '--merges', '--max-count=1', '@{upstream}..HEAD'])
    await keepIgnoredFiles(git, root)
  } catch (readError) {
    return { error: readError }
  }
  if (signal?.aborted) return { error: signal.reason }
  // The user's settings can forbid a merge that they haven't asked for, or one without a named branch.
  const join = merges ? ['merge', '--no-edit', '--ff', '@{upstream}'] : ['rebase']
  const autostash = () => git.read(root, ['rev-parse', '--verify', '--quiet', 'MERGE_AUTOSTASH'])
  const earlier = await autostash()
  try {
    await git.run(root, [...join, '--quiet', '--autostash'], await joinOptions(context))
    return {}
  } catch (joinError) {
    const latest = await autostash()
    return { error: joinError, mergeAutostash: latest === earlier ? '' : latest }
  }
}

const IN_THE_WAY = /untracked working tree files would be overwritten by \w+:\n((?:\t.+\n?)+)/

/** The user's new files that git would not overwrite. */
function overwrittenFiles(error: unknown): string[] {
  const [, lines = ''] = IN_THE_WAY.exec(messageOf(error)) ?? []
  return named(linesIn(lines).map((line) => line.trim()))
}

/** Puts the user's commits and edits on top of the remote's. */
export const pullRebase: Repair = async (context) => {
  const refusal = pullRefusal(context.before)
  if (refusal) return refused(refusal)
  const backup = await optionalSafetyPoint(context)
  const { error, mergeAutostash, refusal: unjoined } = await fetchAndJoin(context)
  let after = await context.diagnose()
  if (unjoined) return { ok: false, message: unjoined, backup, after }
  const { length } = after.conflictFiles
  // Git reports success when only the user's uncommitted edits are in conflict.
  if (length > 0)
    return {
      ok: false,
      message: `I pulled the latest from GitHub and it overlaps with your changes in ${countOf(length, 'file')}. Nothing is lost. Ask me to resolve the conflict and I will merge them safely.`,
      backup,
      after,
    }
  if (error === undefined)
    return {
      ok: true,
      message:
        'I pulled the latest changes from GitHub and put your own edits back on top. You are up to date.',
      backup,
      after,
    }
  if (context.signal?.aborted && mergeAutostash === undefined)
    return { ...failed(error, 'I stopped the pull before it changed any of your files.', backup), after }
  const inTheWay = overwrittenFiles(error)
  const isRefused = inTheWay.length > 0 || obstacle(error) !== undefined
  const isBroken = mergeAutostash !== undefined && (after.inProgress || mergeAutostash || !isRefused)
  if (isBroken) {
    const { stagedCount, dirtyCount } = context.before
    const hadEdits = stagedCount + dirtyCount > 0
    const broken = { error, operation: after.inProgress, mergeAutostash, hadEdits, backup }
    try {
      await takeBackPull(context.git, context.root, broken, await joinOptions(context))
    } catch (undoError) {
      console.warn('[jarn-projects] a pull was not taken back:', undoError)
      const safe = backup ? ' Your work is snapshotted and safe.' : ''
      const message = `The pull broke off, and I could not put all of your files back.${safe}`
      return { ...failed(error, message, backup), after: await context.diagnose() }
    }
    after = await context.diagnose()
  }
  if (inTheWay.length > 0) {
    const isOne = inTheWay.length === 1
    const message = `The pull brings ${listWords(inTheWay)}, and you have ${isOne ? 'a new file' : 'new files'} of ${isOne ? 'this name' : 'these names'} that git doesn't keep yet. I left yours alone. Save your work or rename ${isOne ? 'it' : 'them'}, then I can pull.`
    return { ...failed(error, message, backup), after }
  }
  if (isBroken) {
    // Without a safety point, new files of the remote were left where they are.
    const end = backup ? 'Your files are as they were.' : 'Your own edits are back in your files.'
    const message = `Git could not finish the pull, so I took it back. ${end}`
    return { ...failed(error, message, backup), after }
  }
  const { upstream } = context.before
  // The fetch has removed what git knew of it, as the user's settings can ask for.
  if (after.branch && !after.upstream) return { ...failed(error, goneRefusal(upstream), backup), after }
  const safe = backup ? 'Your work is snapshotted and safe.' : 'Nothing local was changed.'
  const message = `The pull did not finish cleanly. ${safe} This is often a sign in problem with GitHub, I can walk you through it.`
  return { ...failed(error, message, backup), after }
}

/** Whether the new commits hold files that Git LFS uploads by a hook, which Jarn does not run. */
async function needsLfs({ git, root, before: { upstream } }: RepairContext): Promise<boolean> {
  if (!(await git.read(root, ['config', 'filter.lfs.clean'])).trim()) return false
  const large = namesIn(await git.read(root, ['ls-files', '-z', ':(attr:filter=lfs)']))
  if (large.length === 0 || !upstream) return large.length > 0
  const range = `${upstream}...HEAD`
  const changed = namesIn(await git.read(root, ['diff', '--name-only', '--no-renames', '-z', range, '--']))
  return large.some((path) => changed.includes(path))
}

/** Why a push to a remote's branch failed, in the user's words. */
function pushFailure(
  error: unknown,
  { behind, upstream }: RepoReport,
  { remote, branch }: { remote: string; branch: string },
  backup: unknown,
): string {
  const text = messageOf(error)
  const isRejected = /\[rejected\]|fetch first|non-fast-forward/.test(text)
  // A pull brings the commits of the followed branch only.
  const isFollowed = !upstream || upstream === `${remote}/${branch}`
  if (isFollowed && (behind > 0 || isRejected))
    return 'GitHub has newer changes than you do, so a plain push was refused (that guard is protecting your teammates work). Pull first and I will push after.'
  if (isRejected)
    return `The branch ${branch} at ${remote} has commits that yours lacks, so a plain push was refused. That also happens after a pull, which moves commits that you have pushed before. If nobody else works there, I can overwrite it with yours.`
  const reason = /\[remote rejected\]/.test(text)
    ? 'GitHub refused the push by a rule of its own.'
    : 'The push did not go through. This is usually a sign in issue with GitHub.'
  return `${reason} Your work is ${backup ? 'saved locally and snapshotted' : 'saved locally'}, nothing was lost.`
}

export const push: Repair = async (context) => {
  const { before, options } = context
  if (!before.hasRemote)
    return refused('This project is not connected to GitHub yet. Connect a repo first and then I can push.')
  if (before.detachedHead && before.inProgress)
    return refused(
      `A ${before.inProgress} is half finished here. We have to finish it or back out of it before I can push.`,
    )
  if (before.detachedHead)
    return refused(
      'You are in a detached state, so your work is on no branch that I could push. I can move it onto a branch first.',
    )
  if (before.unborn)
    return refused(
      'Nothing has been saved here yet, so there is nothing to push. I can make your first save.',
    )
  if (await needsLfs(context))
    return refused(
      'Your new commits hold large files that Git LFS keeps, and I cannot upload those. Push this project with git itself, and they go along.',
    )
  const target = {
    remote: await pushRemoteOf(context.git, before, options),
    branch: branchOf(before, options.branch),
  }
  const backup = await optionalSafetyPoint(context)
  const args = [
    'push',
    '--quiet',
    ...(before.upstream ? [] : ['-u']),
    ...(options.force ? ['--force-with-lease'] : []),
    target.remote,
    // A name alone could also mean a tag or a safety point, or force the push.
    `refs/heads/${target.branch}`,
  ]
  const error = await connected(context, args, PUSH_TIMEOUT_MS)
  const after = await context.diagnose()
  if (error === undefined) {
    const hasUnsaved = after.stagedCount + after.dirtyCount + after.untrackedCount > 0
    const rest = hasUnsaved ? ' The changes that you have not saved yet are not part of it.' : ''
    return {
      ok: true,
      message: `I pushed your work up to GitHub. It is backed up online now.${rest}`,
      backup,
      after,
    }
  }
  const message = context.signal?.aborted
    ? 'I stopped the push before it had finished.'
    : pushFailure(error, after, target, backup)
  return { ...failed(error, message, backup), after }
}
