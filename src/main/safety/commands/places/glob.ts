import { parse, sep } from 'node:path'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import type { Disk } from './disk.ts'
import { GLOB } from './place.ts'

const ENTRIES_MAX = 2000
const STARS_MAX = 4

/** Matches at least what the shell would: a bracket expression counts as any text. */
function componentPattern(glob: string): RegExp {
  const pieces = glob
    .split(/(\*+|\?|\[.*\])/s)
    .map((piece, index) => (index % 2 === 0 ? escapeRegExp(piece) : piece === '?' ? '.' : '.*'))
  const isSimple = pieces.filter((piece) => piece === '.*').length <= STARS_MAX
  return new RegExp(`^${glob.startsWith('.') ? '' : '(?!\\.)'}${isSimple ? pieces.join('') : '.*'}$`, 'is')
}

/** The paths that an absolute glob may expand to now; null when there are too many entries to look at. */
export function expandGlob(path: string, disk: Disk): string[] | null {
  const { root } = parse(path)
  let found = [root.slice(0, -1)]
  let seen = 0
  for (const part of path.slice(root.length).split(sep)) {
    const pattern = GLOB.test(part) && componentPattern(part)
    const next: string[] = []
    for (const folder of found) {
      const entries = pattern ? disk.entries(folder + sep) : [part]
      seen += entries.length
      if (seen > ENTRIES_MAX) return null
      for (const entry of entries) if (!pattern || pattern.test(entry)) next.push(folder + sep + entry)
    }
    found = next
  }
  return found
}
