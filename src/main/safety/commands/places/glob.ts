import { parse, sep } from 'node:path'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import type { Disk } from './disk.ts'
import { GLOB } from './place.ts'

const ENTRIES_MAX = 2000
const ENTRIES_BELOW_MAX = 20_000
const FOLDERS_MAX = 2000
const STARS_MAX = 4

/** Matches at least what the shell would: a bracket expression counts as any text. */
function componentPattern(glob: string, withHidden: boolean): RegExp {
  const pieces = glob
    .split(/(\*+|\?|\[.*\])/s)
    .map((piece, index) => (index % 2 === 0 ? escapeRegExp(piece) : piece === '?' ? '.' : '.*'))
  const isSimple = pieces.filter((piece) => piece === '.*').length <= STARS_MAX
  return new RegExp(
    `^${withHidden || glob.startsWith('.') ? '' : '(?!\\.)'}${isSimple ? pieces.join('') : '.*'}$`,
    'is',
  )
}

/** Their files are made again, or belong to git. */
const NOT_SEARCHED = /^(?:node_modules|\.?venv|\.git)$/

/** The folder and those below it, links left out; null when there are too many. */
function foldersBelow(folder: string, disk: Disk): string[] | null {
  const found = [folder]
  // The loop also visits the folders that it adds.
  for (const each of found) {
    if (found.length > FOLDERS_MAX) return null
    const below = disk.folders(each + sep).filter((name) => !NOT_SEARCHED.test(name))
    found.push(...below.map((name) => each + sep + name))
  }
  return found
}

/**
 * The paths that an absolute glob may expand to now; null when there are too many entries to look at. "**" stands for any
 * folders, hidden ones included.
 */
export function expandGlob(path: string, disk: Disk): string[] | null {
  const { root } = parse(path)
  let found = [root.slice(0, -1)]
  let seen = 0
  let entriesMax = ENTRIES_MAX
  for (const part of path.slice(root.length).split(sep)) {
    if (part === '**') {
      const below = found.map((folder) => foldersBelow(folder, disk))
      if (below.includes(null)) return null
      found = below.flatMap((each) => each ?? [])
      entriesMax = ENTRIES_BELOW_MAX
      continue
    }
    const pattern = GLOB.test(part) && componentPattern(part, entriesMax > ENTRIES_MAX)
    const next: string[] = []
    for (const folder of found) {
      const entries = pattern ? disk.entries(folder + sep) : [part]
      seen += entries.length
      if (seen > entriesMax) return null
      for (const entry of entries) if (!pattern || pattern.test(entry)) next.push(folder + sep + entry)
    }
    found = next
  }
  return found
}
