import { cp, lstat, mkdir, readdir, readlink, realpath, rename, rm } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { isSafeFolder } from '../debugging/import-fixes/safe-path.ts'
import { type DoctorGit, linesIn, namesIn } from './doctor-git.ts'

const LITERAL = { environment: { GIT_LITERAL_PATHSPECS: '1' } }
const NAMES = ['--name-only', '--no-renames', '-z']
const COPIED = { force: true, preserveTimestamps: true, verbatimSymlinks: true }
const HASH_TIMEOUT_MS = 60_000

async function keptFolder(git: DoctorGit, root: string): Promise<string> {
  const folder = join((await git.run(root, ['rev-parse', '--absolute-git-dir'])).trimEnd(), 'jarn-kept')
  // A downloaded repository can have a link here that leads to another folder of the user.
  if ((await lstat(folder).catch(() => null))?.isSymbolicLink()) await rm(folder)
  return folder
}

export const isFile = (path: string): Promise<boolean> =>
  lstat(path).then(
    (stats) => !stats.isDirectory(),
    () => false,
  )

/**
 * Copies the ignored files that a rebase onto the upstream branch would replace or delete. Git takes ignored files for
 * expendable: a ".env" that was taken out of git, but not yet at the remote, would be gone.
 */
export async function keepIgnoredFiles(git: DoctorGit, root: string): Promise<void> {
  const folder = await keptFolder(git, root)
  const [tracked, incoming, replayed] = await Promise.all([
    git.run(root, ['ls-files', '-z']),
    git.run(root, ['diff', ...NAMES, 'HEAD', '@{upstream}', '--']),
    git.run(root, ['log', ...NAMES, '--format=', '@{upstream}..HEAD', '--']),
  ])
  const safe = new Set(namesIn(tracked))
  for (const path of new Set(namesIn(incoming + replayed)))
    if (!safe.has(path) && (await isFile(join(root, path))))
      // An earlier copy that could not leave the folder may be the only one.
      await cp(join(root, path), join(folder, path), { ...COPIED, force: false, errorOnExist: true })
}

async function filesIn(folder: string): Promise<string[]> {
  const rows = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  return rows
    .filter((row) => !row.isDirectory())
    .map((row) => relative(folder, join(row.parentPath, row.name)).replaceAll(sep, '/'))
}

export const keptFiles = async (git: DoctorGit, root: string): Promise<string[]> =>
  filesIn(await keptFolder(git, root))

/** Whether these are files with the same bytes, or links to the same place. */
async function isSame(git: DoctorGit, root: string, paths: readonly string[]): Promise<boolean> {
  const links = await Promise.all(paths.map((path) => readlink(path).catch(() => undefined)))
  if (links.some((link) => link !== undefined)) return new Set(links).size === 1
  const hash = ['hash-object', '--no-filters', '--', ...paths]
  return new Set(linesIn(await git.run(root, hash, { timeoutMs: HASH_TIMEOUT_MS }))).size === 1
}

/** The files that are as git has written them. */
async function filesFromGit(git: DoctorGit, root: string, paths: readonly string[]): Promise<Set<string>> {
  const tracked = namesIn(await git.run(root, ['ls-files', '-z', '--', ...paths], LITERAL))
  const edited = new Set(namesIn(await git.run(root, ['diff', ...NAMES, '--', ...paths], LITERAL)))
  return new Set(tracked.filter((path) => !edited.has(path)))
}

/**
 * Puts the kept files back. They replace no file, unless their pull has ended just now: then they replace what git has
 * written. When some can't go back, resolves to their paths and to the folder in which they are from then on.
 */
export async function putBackIgnoredFiles(
  git: DoctorGit,
  root: string,
  { hasJustPulled }: { hasJustPulled: boolean },
): Promise<{ folder: string; paths: string[] } | undefined> {
  const kept = await keptFolder(git, root)
  const paths = await filesIn(kept)
  if (paths.length === 0) return undefined
  const replaced = hasJustPulled ? await filesFromGit(git, root, paths) : new Set()
  const top = await realpath(root)

  async function putBack(path: string): Promise<boolean> {
    const [copy, target] = [join(kept, path), join(top, path)]
    if (!replaced.has(path) && (await isFile(target))) return isSame(git, root, [copy, target])
    if (!isSafeFolder(top, dirname(target))) return false
    await mkdir(dirname(target), { recursive: true })
    await cp(copy, target, COPIED)
    return true
  }

  const left: string[] = []
  for (const path of paths)
    if (await putBack(path).catch(() => false)) await rm(join(kept, path))
    else left.push(path)
  if (left.length === 0) {
    await rm(kept, { recursive: true, force: true })
    return undefined
  }
  // The next pull keeps its own files in the old place.
  const folder = `${kept}-${Date.now()}`
  await rename(kept, folder)
  return { folder, paths: left }
}
