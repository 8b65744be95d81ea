import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import { resolveFile } from '../conflicts/resolve-file.ts'
import { BYTES, type Side, type UnmergedFile, unmergedFiles } from '../conflicts/unmerged-files.ts'
import { namesIn } from '../doctor-git.ts'
import type { RepoOperation } from '../report.ts'
import { type SafetyPoint, snapshotBefore } from '../safety-points.ts'
import { failed, identity, type Repair, type RepairContext, refused } from './repair.ts'

/** A rebase can stop once for each of the user's commits. */
const ROUNDS_MAX = 50
const KEPT = {
  ours: 'keeping your version of the lines that both changed',
  theirs: 'keeping the incoming version of the lines that both changed',
  union: 'keeping both versions',
}

/**
 * The side that is being brought in, by git's name for it. A rebase, and a stash that is put back, apply the user's work
 * on top of the other side's, which git then calls "ours".
 */
async function incomingSide(
  { git, root }: RepairContext,
  inProgress: RepoOperation | null,
  files: ReadonlyMap<string, UnmergedFile>,
): Promise<Side> {
  if (inProgress) return inProgress === 'rebase' ? 'ours' : 'theirs'
  const idOf = async (name: string) =>
    (await git.read(root, ['rev-parse', '--verify', '--quiet', name])).trim()
  if (!(await idOf('refs/stash'))) return 'theirs'
  // A file that the stash deleted has no version there either.
  for (const [path, { theirs }] of files)
    if ((await idOf(`refs/stash:${path}`)) === (theirs?.id ?? '')) return 'ours'
  return 'theirs'
}

/** Makes the merge commit, or continues what `continued` names. Resolves to whether it did. */
async function finish(context: RepairContext, continued: readonly RepoOperation[]): Promise<boolean> {
  const { git, root, before } = context
  const settings = await identity(context)
  const gitFolder = (await git.run(root, ['rev-parse', '--absolute-git-dir'])).trim()
  if (existsSync(join(gitFolder, 'MERGE_HEAD'))) {
    await git.run(root, ['commit', '--quiet', '--no-edit'], { settings })
    return true
  }
  const { inProgress } = before
  if (!inProgress || !continued.includes(inProgress)) return false
  return git.run(root, [inProgress, '--continue'], { settings }).then(
    () => true,
    () => false,
  )
}

interface Resolution {
  files: Set<string>
  /** The files of which one side's version was taken as a whole. */
  whole: Set<string>
  /** The files in which both sides set a value, so that they can't keep both. */
  left: Set<string>
  incoming: number
  committed: boolean
}

async function resolveAll(context: RepairContext, chosen: ReadonlyMap<string, UnmergedFile>) {
  const { git, root, options } = context
  const { strategy = 'union', commit = true } = options
  const done: Resolution = {
    files: new Set(),
    whole: new Set(),
    left: new Set(),
    incoming: 0,
    committed: false,
  }
  const { inProgress } = context.before
  let incoming = await incomingSide(context, inProgress, chosen)
  let files = chosen
  // The user may still want to change what a cherry-pick or a revert brings, unless that is all there is to do.
  const continued: RepoOperation[] = chosen.size > 0 ? ['rebase'] : ['rebase', 'cherry-pick', 'revert']
  for (let round = 0; round < ROUNDS_MAX; round++) {
    for (const file of files) {
      const resolved = await resolveFile(context, file, strategy, incoming)
      if (!resolved) continue
      if (resolved.isLeft) {
        done.left.add(file[0])
        continue
      }
      done.files.add(file[0])
      if (resolved.isWhole) done.whole.add(file[0])
      done.incoming += resolved.incoming
    }
    if (!commit || (await unmergedFiles(git, root)).size > 0) return done
    done.committed = await finish(context, continued)
    // The rebase may have stopped at the user's next commit.
    files = await unmergedFiles(git, root)
    if (options.files || files.size === 0) return done
    // After a merge, git puts back the unsaved edits, which can be in conflict too.
    if (inProgress === 'merge') incoming = await incomingSide(context, null, files)
  }
  return done
}

/** The files that the user has marked as resolved although conflict markers are left in them. */
async function filesWithMarkers({ git, root }: RepairContext): Promise<string[]> {
  const found: string[] = []
  const changed = ['diff', '--cached', '--name-only', '--no-renames', '--diff-filter=d', '-z']
  for (const path of namesIn(await git.run(root, changed))) {
    const text = await readFile(join(root, path), BYTES).catch(() => '')
    if (/^<{7} .*^={7}\r?$.*^>{7} /ms.test(text)) found.push(path)
  }
  return found
}

function leftMessage({ left }: Resolution): string {
  return left.size > 0
    ? `Both versions changed the same value in ${listWords([...left])}, so I can't keep both there. Say whether to keep yours or the one you pulled in.`
    : 'Ask me to finish those too.'
}

function doneMessage({ strategy = 'union' }: RepairContext['options'], done: Resolution): string {
  const files = countOf(done.files.size, 'file')
  const taken =
    strategy === 'ours'
      ? 'there I kept everything as you had it.'
      : 'I kept the version you pulled in. Yours is in the backup I took first.'
  const whole =
    done.whole.size > 0 ? ` ${listWords([...done.whole])} can't be merged line by line, so ${taken}` : ''
  if (strategy !== 'auto') {
    const finished = done.committed ? ' and finished the merge' : ''
    return `I cleaned up the conflict markers in ${files} (${KEPT[strategy]})${finished}.${whole}`
  }
  const finished = done.committed ? ' and finished the pull' : ''
  const kept =
    done.incoming > 0
      ? 'Where both versions changed the same lines, I kept the version you pulled in. Your own version is saved in the backup I took first, so I can bring it back if you want.'
      : 'I kept the changes from both sides.'
  return `I fixed the conflict in ${files}${finished}. ${kept}`
}

/** Cleans the conflicts out of the files, and finishes the merge or the rebase. */
export const resolveConflict: Repair = async (context) => {
  const { git, root, options } = context
  const all = await unmergedFiles(git, root)
  // A file without a conflict would lose its unsaved edits.
  const chosen = options.files ? new Map([...all].filter(([path]) => options.files!.includes(path))) : all
  const { inProgress } = context.before
  const canFinish = inProgress && all.size === 0 && !options.files && options.commit !== false
  if (chosen.size === 0 && !canFinish) return refused('I did not find any conflicted files to fix here.')
  const marked = chosen.size === 0 ? await filesWithMarkers(context) : []
  if (marked.length > 0)
    return refused(
      `${listWords(marked)} still ${marked.length === 1 ? 'has' : 'have'} conflict markers, although git was told that the conflict is resolved. Clean them up first, or ask me to back out of the ${inProgress}.`,
    )
  let backup: SafetyPoint | null
  try {
    backup = await snapshotBefore(git, root)
  } catch (error) {
    return failed(
      error,
      'I could not safely back up your files first, so I stopped and changed nothing. Your work is exactly as you left it. Please try again in a moment.',
    )
  }
  context.signal?.throwIfAborted()
  try {
    const done = await resolveAll(context, chosen)
    const after = await context.diagnose()
    const { length } = after.conflictFiles
    const unfinished = after.inProgress ? ` The ${after.inProgress} itself is not finished yet.` : ''
    if (chosen.size === 0 && length === 0)
      return {
        ok: !after.inProgress,
        message: after.inProgress
          ? `No conflict is left, but I could not finish the ${inProgress}.`
          : `No conflict was left, so I finished the ${inProgress}.`,
        backup,
        after,
      }
    const still = length === 1 ? '1 still has markers' : `${length} still have markers`
    return {
      ok: length === 0,
      message:
        length === 0
          ? doneMessage(options, done) + unfinished
          : `I resolved ${countOf(done.files.size, 'file')} but ${still}. ${leftMessage(done)}`,
      backup,
      after,
      details: { incomingHunks: done.incoming, committed: done.committed, files: [...done.files] },
    }
  } catch (error) {
    return failed(
      error,
      'I hit a snag resolving the conflict. Your original state is snapshotted and safe, nothing was lost.',
      backup,
    )
  }
}
