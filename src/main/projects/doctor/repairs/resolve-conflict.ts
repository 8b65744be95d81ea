import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import { resolveFile } from '../conflicts/resolve-file.ts'
import { type Side, type UnmergedFile, unmergedFiles } from '../conflicts/unmerged-files.ts'
import { type SafetyPoint, takeSafetyPoint } from '../safety-points.ts'
import { failed, identity, type Repair, type RepairContext, refused } from './repair.ts'

/** A rebase can stop once for each of the user's commits. */
const ROUNDS_MAX = 50
const KEPT = {
  ours: 'keeping your version',
  theirs: 'keeping the incoming version',
  union: 'keeping both versions',
}

/**
 * The side that is being brought in, by git's name for it. A rebase, and a stash that is put back, apply the user's work
 * on top of the other side's, which git then calls "ours".
 */
async function incomingSide(
  { git, root, before }: RepairContext,
  files: ReadonlyMap<string, UnmergedFile>,
): Promise<Side> {
  if (before.inProgress) return before.inProgress === 'rebase' ? 'ours' : 'theirs'
  for (const [path, { theirs }] of files) {
    const stashed =
      theirs && (await git.read(root, ['rev-parse', '--verify', '--quiet', `refs/stash:${path}`]))
    if (stashed && stashed.trim() === theirs.id) return 'ours'
  }
  return 'theirs'
}

/** Makes the merge commit or continues the rebase. Resolves to whether it did. */
async function finish(context: RepairContext): Promise<boolean> {
  const { git, root, before } = context
  const settings = await identity(context)
  const gitFolder = (await git.run(root, ['rev-parse', '--absolute-git-dir'])).trim()
  if (existsSync(join(gitFolder, 'MERGE_HEAD'))) {
    await git.run(root, ['commit', '--quiet', '--no-edit'], { settings })
    return true
  }
  if (before.inProgress !== 'rebase') return false
  return git.run(root, ['rebase', '--continue'], { settings }).then(
    () => true,
    () => false,
  )
}

interface Resolution {
  files: Set<string>
  /** The files that are no text. */
  binary: Set<string>
  incoming: number
  committed: boolean
}

async function resolveAll(context: RepairContext, chosen: ReadonlyMap<string, UnmergedFile>) {
  const { git, root, options } = context
  const { strategy = 'union', commit = true } = options
  const done: Resolution = { files: new Set(), binary: new Set(), incoming: 0, committed: false }
  const incoming = await incomingSide(context, chosen)
  let files = chosen
  for (let round = 0; round < ROUNDS_MAX && files.size > 0; round++) {
    for (const file of files) {
      const resolved = await resolveFile(git, root, file, strategy, incoming)
      if (!resolved) continue
      done.files.add(file[0])
      if (resolved.isBinary) done.binary.add(file[0])
      done.incoming += resolved.incoming
    }
    if (!commit || (await unmergedFiles(git, root)).size > 0) return done
    done.committed = await finish(context)
    // The rebase may have stopped at the user's next commit.
    files = options.files ? new Map() : await unmergedFiles(git, root)
  }
  return done
}

function doneMessage({ strategy = 'union' }: RepairContext['options'], done: Resolution): string {
  const files = countOf(done.files.size, 'file')
  const whole =
    done.binary.size > 0
      ? ` ${listWords([...done.binary])} can't be merged line by line, so I kept the version you pulled in. Yours is in the backup I took first.`
      : ''
  if (strategy !== 'auto') {
    const finished = done.committed ? ' and finished the merge' : ''
    return `I cleaned up the conflict markers in ${files} (${KEPT[strategy]})${finished}.${whole} Your site should run again now.`
  }
  const finished = done.committed ? ' and finished the pull' : ''
  const kept =
    done.incoming > 0
      ? 'Where both versions changed the same lines, I kept the version you pulled in. Your own version is saved in the backup I took first, so I can bring it back if you want.'
      : 'I kept the changes from both sides.'
  return `I fixed the conflict in ${files}${finished}. ${kept} Your site should run again now.`
}

/** Cleans the conflicts out of the files, and finishes the merge or the rebase. */
export const resolveConflict: Repair = async (context) => {
  const { git, root, options } = context
  const all = await unmergedFiles(git, root)
  // A file without a conflict would lose its unsaved edits.
  const chosen = options.files ? new Map([...all].filter(([path]) => options.files!.includes(path))) : all
  if (chosen.size === 0) return refused('I did not find any conflicted files to fix here.')
  let backup: SafetyPoint | null
  try {
    backup = await takeSafetyPoint(git, root)
  } catch (error) {
    return failed(
      error,
      'I could not safely back up your files first, so I stopped and changed nothing. Your work is exactly as you left it. Please try again in a moment.',
    )
  }
  try {
    const done = await resolveAll(context, chosen)
    const after = await context.diagnose()
    const { length } = after.conflictFiles
    const still = length === 1 ? '1 still has markers' : `${length} still have markers`
    return {
      ok: length === 0,
      message:
        length === 0
          ? doneMessage(options, done)
          : `I resolved ${countOf(done.files.size, 'file')} but ${still}. Ask me to finish those too.`,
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
