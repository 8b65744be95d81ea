import { cp, lstat, mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { type DoctorGit, namesIn } from './doctor-git.ts'

const LITERAL = { environment: { GIT_LITERAL_PATHSPECS: '1' } }
const NAMES = ['--name-only', '--no-renames', '-z']
const COPIED = { force: true, preserveTimestamps: true, verbatimSymlinks: true }

const keptFolder = async (git: DoctorGit, root: string): Promise<string> =>
  (await git.run(root, ['rev-parse', '--path-format=absolute', '--git-path', 'jarn-kept'])).trimEnd()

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
      await cp(join(root, path), join(folder, path), COPIED)
}

async function filesIn(folder: string): Promise<string[]> {
  const rows = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  return rows
    .filter((row) => !row.isDirectory())
    .map((row) => relative(folder, join(row.parentPath, row.name)).replaceAll(sep, '/'))
}

export const keptFiles = async (git: DoctorGit, root: string): Promise<string[]> =>
  filesIn(await keptFolder(git, root))

/** Puts the kept files back after the rebase, except those that the user has written since. */
export async function putBackIgnoredFiles(git: DoctorGit, root: string): Promise<void> {
  const folder = await keptFolder(git, root)
  const paths = await filesIn(folder)
  if (paths.length === 0) return
  const tracked = new Set(namesIn(await git.run(root, ['ls-files', '-z', '--', ...paths], LITERAL)))
  const edited = new Set(namesIn(await git.run(root, ['diff', ...NAMES, '--', ...paths], LITERAL)))
  for (const path of paths) {
    const target = join(root, path)
    const isFromGit = tracked.has(path) && !edited.has(path)
    if (!isFromGit && (await isFile(target))) continue
    await mkdir(dirname(target), { recursive: true })
    await cp(join(folder, path), target, COPIED)
  }
  await rm(folder, { recursive: true, force: true })
}
