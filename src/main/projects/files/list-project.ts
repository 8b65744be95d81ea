/*
 * Walks a project folder level by level and returns one page of its paths as text. Options from a
 * model are checked and brought into range first. The walk then takes folders from a queue, and an
 * entry that is not hidden may add a row, raise the total and put its own folder in the queue.
 * Nothing is kept between calls, so a later page repeats the walk from the start.
 */
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { clamp } from '../../../shared/util/clamp.ts'
import { globMatcher } from './glob.ts'

const ENTRIES_MAX = 50_000
const GLOB_MAX = 200

export interface ListOptions {
  /** How many levels of folders are listed. */
  depth: number
  glob?: string
  offset: number
  limit: number
}

const LIMITS = { depth: [1, 6, 1], offset: [0, 1_000_000, 0], limit: [1, 1000, 300] } as const

/** Reads the options from what a model sent. */
export function listOptions(input: Readonly<Record<string, unknown>>): ListOptions {
  const number = (field: keyof typeof LIMITS): number => {
    const [least, most, usual] = LIMITS[field]
    // Missing and null both take the usual value; "2.9" becomes 2, and a depth of 99 becomes 6.
    const given = input[field] ?? usual
    const value = typeof given === 'number' || typeof given === 'string' ? Number(given) : Number.NaN
    if (!Number.isFinite(value)) throw new Error('depth, offset and limit must be numbers.')
    return clamp(Math.floor(value), least, most)
  }
  const { glob } = input
  if (glob !== undefined && (typeof glob !== 'string' || glob.length > GLOB_MAX || /[\0\r\n]/.test(glob)))
    throw new Error('glob must be one short pattern such as *.ts or src/**/*.test.ts.')
  return {
    depth: number('depth'),
    offset: number('offset'),
    limit: number('limit'),
    ...(glob && { glob }),
  }
}

/** The entries of a folder, level by level. `isHidden` gets the path relative to the folder. */
export async function listProject(
  folder: string,
  isHidden: (path: string) => boolean,
  { depth, glob, offset, limit }: ListOptions = listOptions({}),
): Promise<string> {
  const isWanted = glob ? globMatcher(glob) : undefined
  const rows: string[] = []
  let total = 0
  let scanned = 0
  let isStopped = false
  const queue = [{ path: '', level: 1 }]

  function take(entry: Dirent, path: string, level: number): void {
    const isFolder = entry.isDirectory()
    // Queued before the pattern is tested, so that matches inside a folder are found although
    // folders never match themselves.
    if (isFolder && level < depth) queue.push({ path, level: level + 1 })
    if (isWanted && (isFolder || !isWanted(path))) return
    if (total >= offset && rows.length < limit) rows.push(isFolder ? `${path}/` : path)
    total++
  }

  for (let at = 0; at < queue.length && !isStopped; at++) {
    const { path: parent, level } = queue[at]!
    const entries = await readdir(join(folder, parent), { withFileTypes: true }).catch(() => [])
    // The system promises no order, and pages only join up if each call sorts alike.
    for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
      const path = parent ? `${parent}/${entry.name}` : entry.name
      // Skipping links keeps the walk from going in circles. A hidden folder is never queued, so
      // its contents stay out too.
      if (entry.isSymbolicLink() || isHidden(path)) continue
      if (++scanned > ENTRIES_MAX) {
        isStopped = true
        break
      }
      take(entry, path, level)
    }
  }

  const text = rows.join('\n') || (glob ? `No entries match ${glob}.` : '(empty folder)')
  const end = offset + rows.length
  if (total <= rows.length && offset === 0 && !isStopped) return text
  const shown = rows.length > 0 ? `${offset + 1} to ${end}` : 'none'
  // With offset 300, limit 300 and 700 entries, rows 301 to 600 are shown, and 600 is also the
  // next offset because offsets count from 0.
  const more = rows.length > 0 && total > end ? `; next page with offset ${end}` : ''
  return `${text}\n[Showing ${shown} of ${total}${isStopped ? '+' : ''}${more}.]`
}
