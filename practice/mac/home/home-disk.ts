/*
 * Gives the practice apps their file operations, bounded to one home folder. Each path is resolved
 * through its links and compared with the home before the disk is touched. Failures with a known
 * system code are reworded into the short messages that a person would see. The given home must
 * itself be a real path, because resolved paths are compared with it as text.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Entry, ServedDisk } from '../apps/disk.ts'

const WORDING: Record<string, string> = {
  ENOENT: 'No such file or directory',
  ENOTDIR: 'Not a directory',
  EISDIR: 'Is a directory',
  EEXIST: 'File exists',
  EINVAL: 'Invalid argument',
  EACCES: 'Permission denied',
}

/**
 * Wraps synchronous operations only: a promise that fails later would not reach the catch. Errors
 * without a known code, such as those thrown below, pass through unchanged.
 */
function worded<Args extends unknown[], Result>(operation: (...args: Args) => Result) {
  return (...args: Args): Result => {
    try {
      return operation(...args)
    } catch (cause) {
      const wording = WORDING[(cause as NodeJS.ErrnoException).code ?? '']
      throw wording ? new Error(wording, { cause }) : cause
    }
  }
}

/**
 * A path that does not exist yet has no real path, so its nearest existing parent is resolved and
 * the remaining names are added. This is what lets new files be checked.
 */
const realPathOf = (path: string): string =>
  existsSync(path) ? realpathSync(path) : join(realPathOf(dirname(path)), basename(path))

/** The operations on the home folder. No path or link leads out of it, to the machine's own files. */
export function createHomeDisk(home: string): ServedDisk {
  // The added slash lets the home itself pass but not a neighbour whose name merely begins the
  // same.
  const isInside = (path: string) => `${realPathOf(resolve(path))}/`.startsWith(`${home}/`)

  function inside(path: string): string {
    if (!isInside(path)) throw new Error('Operation not permitted')
    return resolve(path)
  }

  function removable(path: string): string {
    // The home and its trash can be neither removed nor moved away.
    if ([home, join(home, '.Trash')].includes(resolve(path))) throw new Error('Operation not permitted')
    return inside(path)
  }

  function find(path: string): Entry | null {
    // Null, not an error, lets the list drop entries whose links lead outside.
    if (!existsSync(path) || !isInside(path)) return null
    const stats = statSync(path)
    return {
      name: basename(path),
      kind: stats.isDirectory() ? 'folder' : 'file',
      size: stats.size,
      changedAt: stats.mtimeMs,
    }
  }

  return {
    home: () => home,
    find,
    list: worded((path) => readdirSync(inside(path)).flatMap((name) => find(join(path, name)) ?? [])),
    read: worded((path) => readFileSync(inside(path), 'utf8')),
    async readPdf(path) {
      // The file is closed when the function ends, also after an error.
      await using file = await open(inside(path))
      // Imported late, because the screen's start waits for this module.
      const { FAULT_LINES, readDocument } = await import('../../../src/main/documents/read-document.ts')
      // No amount of text is enough, so reading does not stop early.
      const content = await readDocument(file, { enough: Number.POSITIVE_INFINITY })
      if (content.kind === 'text') return content.text.replace(/^\[page \d+ of \d+\]\n/gm, '')
      return `${basename(path)}: ${content.kind === 'none' ? FAULT_LINES[content.fault] : 'it is a picture'}`
    },
    write: worded((path, text) => writeFileSync(inside(path), text)),
    makeFolder: worded((path) => mkdirSync(inside(path))),
    copy: worded((from, to) => copyFileSync(inside(from), inside(to))),
    move: worded((from, to) => {
      // Renaming would silently replace an existing file, so this is checked first.
      if (existsSync(inside(to))) throw new Error('File exists')
      renameSync(removable(from), inside(to))
    }),
    remove: worded((path) => rmSync(removable(path), { recursive: true })),
  }
}
