import { join } from 'node:path'
import { sparseOption } from '../doctor-git.ts'
import type { ConflictStrategy, RepairContext } from '../repairs/repair.ts'
import { breaksYaml, isYaml } from './breaks-yaml.ts'
import { decideHunk, type HunkDecision } from './decide-hunk.ts'
import { mergeJson } from './merge-json.ts'
import { parseConflictSegments } from './segments.ts'
import { BYTES, conflictText, type Side, type UnmergedFile } from './unmerged-files.ts'

/** Git's mode of a submodule, for which the index holds only a commit. */
const SUBMODULE = '160000'

export interface ResolvedFile {
  /** How often the incoming side was taken because no rule decided. */
  incoming: number
  /** One side's version was taken as a whole, since the lines can't be merged. */
  isWhole?: boolean
  /** Both sides set a value of it, so it was left in conflict. */
  isLeft?: boolean
}

/**
 * Resolves the conflicts of one file and stages it. Returns null for a file whose markers are broken or ambiguous: only the
 * user knows what belongs there. `incoming` is the side that is being brought in, by git's name for it.
 */
export async function resolveFile(
  { git, root, writeFile }: Pick<RepairContext, 'git' | 'root' | 'writeFile'>,
  [path, versions]: readonly [string, UnmergedFile],
  strategy: ConflictStrategy,
  incoming: Side,
): Promise<ResolvedFile | null> {
  const own: Side = incoming === 'ours' ? 'theirs' : 'ours'
  const wanted = { ours: own, theirs: incoming, union: undefined, auto: undefined }[strategy]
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

  async function takeWhole(side: Side): Promise<ResolvedFile> {
    await take(side)
    return { incoming: wanted ? 0 : 1, isWhole: true }
  }

  if (!versions.ours || !versions.theirs) {
    if (wanted) return takeWhole(wanted)
    // The changed file wins over its deletion.
    await take(versions.ours ? 'ours' : 'theirs')
    return { incoming: 0 }
  }
  const conflict = await conflictText(git, root, path)
  if (conflict.kind === 'binary') return takeWhole(wanted ?? incoming)
  const segments = parseConflictSegments(conflict.text, conflict.markerSize)
  // Without markers, git may have written only one version, as ".gitattributes" can ask for.
  if (wanted && (!segments || segments.length === 1)) return takeWhole(wanted)
  if (!segments) return null
  let count = 0
  const lines = segments.flatMap((segment) => {
    if (Array.isArray(segment)) return segment
    if (wanted) return segment[wanted]
    const decision: HunkDecision =
      strategy === 'union'
        ? { lines: [...segment.ours, ...segment.theirs], took: 'both' }
        : decideHunk(segment, incoming)
    if (decision.took === 'incoming') count++
    return decision.lines
  })
  const end = segments.at(-1)
  const endsInConflict = Array.isArray(end) && !end.join('\n')
  let text = lines.join('\n')
  // Git ends a conflict with a line break, also where the file has none.
  if (wanted && endsInConflict && !conflict.versions[wanted].endsWith('\n')) text = text.replace(/\r?\n$/, '')
  // The other side may have moved a key, which is then there twice. JSON is YAML, too.
  if (wanted && /\.(?:ya?ml|json)$/i.test(path) && !isYaml(text) && isYaml(conflict.versions[wanted]))
    return takeWhole(wanted)
  const json =
    !wanted && !conflict.isEdited && /\.json$/i.test(path)
      ? mergeJson(conflict.versions, text, strategy === 'auto' ? incoming : undefined)
      : undefined
  if (json === null || (/\.ya?ml$/i.test(path) && breaksYaml(segments, text)))
    return { incoming: 0, isLeft: true }
  await writeFile(join(root, path), Buffer.from(json?.text ?? text, BYTES), 'replace')
  await stage()
  return { incoming: json?.incoming ?? count }
}
