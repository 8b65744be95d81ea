import { lstat, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type DoctorGit, namesIn } from '../doctor-git.ts'
import type { Versions } from './merge-json.ts'
import { MARKER_SIZE, withoutLabels } from './segments.ts'

const MERGE_TIMEOUT_MS = 4000
/** So long, and so unusual a length, that no line of a file looks like a marker. */
const LONG_MARKER = 97
const SIDES = { base: 1, ours: 2, theirs: 3 } as const
/** Git's styles of conflicts, any of which the user may have chosen. */
const STYLES = [[], ['--diff3'], ['--zdiff3']]

export type Side = 'ours' | 'theirs'

/** The versions of a file in conflict that git's index holds, by git's names for the sides. */
export type UnmergedFile = Partial<Record<keyof typeof SIDES, { id: string; mode: string }>>

/** Every file in conflict, by its path. */
export async function unmergedFiles(git: DoctorGit, root: string): Promise<Map<string, UnmergedFile>> {
  const files = new Map<string, UnmergedFile>()
  for (const row of namesIn(await git.run(root, ['ls-files', '--unmerged', '-z']))) {
    const [, mode = '', id = '', stage, path = ''] = /^(\d+) ([\da-f]+) (\d)\t(.+)$/s.exec(row) ?? []
    const side = (Object.keys(SIDES) as (keyof typeof SIDES)[]).find((name) => String(SIDES[name]) === stage)
    if (side) files.set(path, { ...files.get(path), [side]: { id, mode } })
  }
  return files
}

/** One character for each byte, so that a file in any encoding is written back as it was. */
export const BYTES = 'latin1'

/** Undefined for a link, a folder and a missing file. */
async function bytesOf(path: string): Promise<string | undefined> {
  const stats = await lstat(path).catch(() => null)
  return stats?.isFile() ? readFile(path, BYTES) : undefined
}

/** Git LFS keeps it in place of a large file. In a conflict, it can also begin a side. */
const LFS_POINTER = /(?:^(?:<{7} .*\n)?|\n={7}\n)version https:\/\/git-lfs\.github\.com\/spec\//

const isText = (content: string | undefined): content is string =>
  content !== undefined && !content.includes('\0')

export type ConflictText =
  | {
      kind: 'text'
      text: string
      markerSize: number
      versions: Versions
      /** The text isn't what git writes by itself, usually because the user has edited it since. */
      isEdited?: boolean
    }
  /** A picture, a link, a pointer of Git LFS or the like, of which only a whole version can be taken. */
  | { kind: 'binary' }

/**
 * The conflict as a text with markers. It includes the common ancestor where the user has not edited what git wrote into
 * the file.
 */
export async function conflictText(git: DoctorGit, root: string, path: string): Promise<ConflictText> {
  const working = await bytesOf(join(root, path))
  if (!working || !isText(working) || LFS_POINTER.test(working)) return { kind: 'binary' }
  const folder = await mkdtemp(join(tmpdir(), 'jarn-merge-'))
  try {
    const versionOf = async (side: keyof typeof SIDES) => {
      const prefix = `${join(folder, side)}/`
      await git.read(root, ['checkout-index', `--stage=${SIDES[side]}`, `--prefix=${prefix}`, '--', path])
      return bytesOf(join(prefix, path))
    }
    const [ours, base = '', theirs] = [
      await versionOf('ours'),
      await versionOf('base'),
      await versionOf('theirs'),
    ]
    if (!isText(ours) || !isText(theirs) || !isText(base)) return { kind: 'binary' }

    const [result, other, ancestor] = ['result', 'other', 'ancestor'].map((name) => join(folder, name))
    await writeFile(ancestor!, base, BYTES)
    await writeFile(other!, theirs, BYTES)
    const versions = { base, ours, theirs }
    const merge = async (size: number, ...style: string[]): Promise<string | null> => {
      await writeFile(result!, ours, BYTES)
      const args = ['merge-file', '--quiet', `--marker-size=${size}`, ...style, result!, ancestor!, other!]
      const isClean = await git.run(root, args, { timeoutMs: MERGE_TIMEOUT_MS }).then(
        () => true,
        () => false,
      )
      const merged = await readFile(result!, BYTES)
      // Git also fails when it has written conflicts, but then the file has changed.
      return isClean || merged !== ours ? merged : null
    }
    for (const style of STYLES) {
      const view = await merge(MARKER_SIZE, ...style)
      if (view === null || withoutLabels(view) !== withoutLabels(working)) continue
      const whole = await merge(LONG_MARKER, '--diff3')
      if (whole !== null) return { kind: 'text', text: whole, markerSize: LONG_MARKER, versions }
    }
    return { kind: 'text', text: working, markerSize: MARKER_SIZE, versions, isEdited: true }
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}
