/*
 * Copies the files a task may read into its own folder and reports what it left behind. Each
 * source is resolved to its real path and checked, then goes through `take`, which applies the
 * limits to a single file. A folder source gives its visible files, one level deep, and a page
 * source also brings the assets it names. The running size, the used names and the `left` list are
 * shared by the inner functions for one call, so the sources are handled one after another.
 */
import { constants } from 'node:fs'
import { copyFile, lstat, mkdir, readdir, readFile, realpath, rm } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { TaskSource } from '../../../shared/tasks/task.ts'
import { isProtectedName } from '../../projects/files/protected-names.ts'
import { commonProjectRoots } from '../../projects/registry/common-roots.ts'
import { isInside } from '../is-inside.ts'
import { referencedPaths } from './referenced-paths.ts'

const FILE_BYTES = 25_000_000
const TASK_BYTES = 80_000_000
/**
 * The cut is made before the files are tried, so one that `take` refuses still uses up a place.
 */
const FOLDER_FILES = 40
const USER_FOLDERS = ['Desktop', 'Documents', 'Downloads', 'Movies', 'Music', 'Pictures', 'Public']
/** Folders of the system's own data in which the user keeps files. */
const CLOUD_FOLDERS = [
  'Library/Mobile Documents/com~apple~CloudDocs',
  'Library/CloudStorage',
  'OneDrive',
  'Dropbox',
]
const PAGE = /\.html?$/i
const ASSET = /\.(?:css|m?js|png|jpe?g|gif|svg|webp|avif|ico)$/i
/**
 * A subset of `ASSET`: once copied, these are read for further names. Images are not.
 */
const NAMES_ASSETS = /\.(?:css|m?js)$/i

/** A source as it lies in the task's folder. */
export interface TaskSourceCopy {
  name: string
  /** The user's file. */
  from: string
  /**
   * What the user had open in the file, passed on from the source.
   */
  section?: string
}

export interface CopySourcesDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  isBlockedPath(path: string): boolean
}

/**
 * Copies the sources into the folder. A web page brings the files that it shows. `left` lists the sources that could not
 * or must not be taken.
 */
export async function copyTaskSources(
  { os, isBlockedPath }: CopySourcesDeps,
  sources: readonly TaskSource[],
  folder: string,
  /** The user named the folder of the files, which may then lie anywhere. */
  isChosen = false,
): Promise<{ copies: TaskSourceCopy[]; left: string[] }> {
  const { path: paths } = os
  await mkdir(folder, { recursive: true, mode: 0o700 })
  // Sources are compared by their real path, so the home folder must be resolved too. Otherwise a
  // link in its own path would make `isInside` and `roots.includes` miss.
  const home = await realpath(os.homeFolder)
  const inHome = [...USER_FOLDERS, ...CLOUD_FOLDERS].map((name) => paths.join(home, name))
  const roots = [...inHome, ...commonProjectRoots({ ...os, homeFolder: home })]
  const names = new Set<string>()
  const left: string[] = []
  let total = 0

  /** Other folders of the home folder hold settings, keys and the data of applications. */
  function isUsers(path: string): boolean {
    const parts = paths.relative(home, path).split(paths.sep)
    const [top = ''] = parts
    if (parts.some(isProtectedName)) return false
    // Inside such a folder only `inHome` counts, so iCloud files under `Library` pass but
    // `Library/Mail` does not. A path outside the home folder starts with `..` and is held to the
    // same short list.
    const isData = top.startsWith('.') || top === 'Library' || top === 'AppData'
    return (isData ? inHome : roots).some((root) => isInside(root, path))
  }

  /** Returns the name of the copy, or undefined when the file is not taken. */
  async function take(path: string): Promise<string | undefined> {
    const own = paths.basename(path)
    if (isProtectedName(own) || isBlockedPath(path)) return undefined
    // `lstat` does not follow links, so a link found in a folder is refused and cannot lead out of
    // it.
    const found = await lstat(path).catch(() => undefined)
    if (!found?.isFile() || found.size > FILE_BYTES || total + found.size > TASK_BYTES) return undefined
    let name = own
    // A second `notes.md` becomes `2-notes.md`, a third `3-notes.md`. Names are compared in lower
    // case because many disks treat `A.md` and `a.md` as one file. A name stays used even if its
    // copy fails.
    for (let number = 2; names.has(name.toLowerCase()); number++) name = `${number}-${own}`
    names.add(name.toLowerCase())
    const copy = paths.join(folder, name)
    try {
      // Shares the blocks with the original where the disk can do so, and makes an ordinary copy
      // elsewhere.
      await copyFile(path, copy, constants.COPYFILE_FICLONE)
    } catch (error) {
      await rm(copy, { force: true }).catch(() => {})
      // Nothing else would fit either.
      if ((error as NodeJS.ErrnoException).code === 'ENOSPC') throw error
      return undefined
    }
    // Added only after the copy, so two calls of `take` at the same time could together pass
    // `TASK_BYTES`.
    total += found.size
    return name
  }

  async function visibleIn(parent: string) {
    const entries = await readdir(parent, { withFileTypes: true }).catch(() => [])
    const visible = entries.filter(({ name }) => !name.startsWith('.') && !isProtectedName(name))
    const files = visible.filter((entry) => entry.isFile()).map(({ name }) => paths.join(parent, name))
    return { files, count: visible.length }
  }

  async function takeAssets(page: string): Promise<void> {
    const parent = paths.dirname(page)
    // Names are resolved against the page's folder. That also fits style sheets and scripts, since
    // only files directly beside the page are candidates.
    const named = async (path: string) =>
      referencedPaths(await readFile(path, 'utf8').catch(() => ''), parent)
    const wanted = await named(page)
    let open = (await visibleIn(parent)).files.filter((path) => path !== page && ASSET.test(path))
    // Each round takes the files named so far. With a page that names `style.css`, which names
    // `paper.jpg`, the first round takes the sheet, the second the image, and the third finds
    // nothing and ends. Taken or refused, a file leaves `open`, so the loop must end.
    for (;;) {
      const found = open.filter((path) => wanted.has(path))
      if (found.length === 0) return
      open = open.filter((path) => !wanted.has(path))
      for (const path of found) {
        const isTaken = (await take(path)) !== undefined
        if (isTaken && NAMES_ASSETS.test(path)) for (const each of await named(path)) wanted.add(each)
      }
    }
  }

  async function copy({ path, section, attached }: TaskSource): Promise<TaskSourceCopy[]> {
    const real = paths.isAbsolute(path) ? await realpath(path).catch(() => undefined) : undefined
    // A chosen or attached source skips only the test of where it lies. Blocked paths and
    // protected file names are refused all the same.
    if (!real || !(isChosen || attached || isUsers(real)) || isBlockedPath(real)) return []
    if ((await lstat(real)).isDirectory()) {
      if (real === home || roots.includes(real)) return []
      const copies: TaskSourceCopy[] = []
      const { files, count } = await visibleIn(real)
      for (const file of files.slice(0, FOLDER_FILES)) {
        const name = await take(file)
        if (name) copies.push({ name, from: file })
      }
      // With 45 files and one subfolder, 40 are copied and `rest` is 6. Hidden and protected
      // entries are not in `count`, so they go unmentioned.
      const rest = count - copies.length
      if (copies.length > 0 && rest > 0) left.push(`${rest} more of the files and folders in ${path}`)
      return copies
    }
    const name = await take(real)
    if (!name) return []
    if (PAGE.test(real)) await takeAssets(real)
    // Keeps the path as the user gave it, not the resolved one. The assets of a page are not
    // listed.
    return [{ name, from: path, ...(section && { section }) }]
  }

  const copies: TaskSourceCopy[] = []
  for (const source of sources) {
    const taken = await copy(source)
    copies.push(...taken)
    if (taken.length === 0) left.push(source.path)
  }
  return { copies, left }
}
