import { join } from 'node:path'
import { sparseOption } from '../doctor-git.ts'
import type { ConflictStrategy, RepairContext } from '../repairs/repair.ts'
import { breaksYaml } from './breaks-yaml.ts'
import { decideHunk, type HunkDecision } from './decide-hunk.ts'
import { mergeJson } from './merge-json.ts'
import { parseConflictSegments } from './segments.ts'
import { BYTES, conflictText, type Side, type UnmergedFile } from './unmerged-files.ts'

/** Git's mode of a submodule, for which the index holds only a commit. */
const SUBMODULE = '160000'

export interface ResolvedFile {
  /** How often the incoming side was taken because no rule decided. */
  incoming: number
  /** Taken as a whole, since it is no text. */
  isBinary?: boolean
  /** Both sides set a value of it, so it was left in conflict. */
  isLeft?: boolean
}

/**
 * Resolves the conflicts of one file and stages it. Returns null for a file whose markers the user has broken: only the
 * user knows what belongs there. `incoming` is the side that is being brought in, by git's name for it.
 */
export async function resolveFile(
  { git, root, writeFile }: Pick<RepairContext, 'git' | 'root' | 'writeFile'>,
  [path, versions]: readonly [string, UnmergedFile],
  strategy: ConflictStrategy,
  incoming: Side,
): Promise<ResolvedFile | null> {
  const own: Side = incoming === 'ours' ? 'theirs' : 'ours'
  const literal = { environment: { GIT_LITERAL_PATHSPECS: '1' } }
  const stage = async () => git.run(root, ['add', ...(await sparseOption(git, root)), '--', path], literal)

  async function take(side: Side): Promise<void> {
    const version = versions[side]
    // A side that deleted the file has no version of it.
    if (version?.mode === SUBMODULE)
      await git.run(root, ['update-index', '--cacheinfo', `${SUBMODULE},${version.id},${path}`])
    else if (version) {
      await git.run(root, ['checkout', '--quiet', `--${side}`, '--', path], literal)
      await stage()
    } else await git.run(root, ['rm', '--quiet', '--force', '--', path], literal)
  }

  if (strategy === 'ours' || strategy === 'theirs') {
    await take(strategy === 'ours' ? own : incoming)
    return { incoming: 0 }
  }
  if (!versions.ours || !versions.theirs) {
    // The changed file wins over its deletion.
    await take(versions.ours ? 'ours' : 'theirs')
    return { incoming: 0 }
  }
  const conflict = await conflictText(git, root, path)
  if (conflict.kind === 'binary') {
    await take(incoming)
    return { incoming: 1, isBinary: true }
  }
  const segments = parseConflictSegments(conflict.text, conflict.markerSize)
  if (!segments) return null
  let count = 0
  const lines = segments.flatMap((segment) => {
    if (Array.isArray(segment)) return segment
    const decision: HunkDecision =
      strategy === 'union'
        ? { lines: [...segment.ours, ...segment.theirs], took: 'both' }
        : decideHunk(segment, incoming)
    if (decision.took === 'incoming') count++
    return decision.lines
  })
  const text = lines.join('\n')
  const json =
    conflict.versions && /\.json$/i.test(path)
      ? mergeJson(conflict.versions, text, strategy === 'auto' ? incoming : undefined)
      : undefined
  if (json === null || (/\.ya?ml$/i.test(path) && breaksYaml(segments, text)))
    return { incoming: 0, isLeft: true }
  await writeFile(join(root, path), Buffer.from(json?.text ?? text, BYTES), 'replace')
  await stage()
  return { incoming: json?.incoming ?? count }
}
