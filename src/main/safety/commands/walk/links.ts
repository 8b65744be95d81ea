import { join } from 'node:path'
import type { Disk } from '../places/disk.ts'

const ENTRIES_MAX = 3000
/** Package managers fill it with links of their own. */
const DEPENDENCIES = /^(?:node_modules|\.git)$/

/**
 * Yields the links below the folders, as a repository may bring one: "docs -> ../../.ssh". Ends with null when there are too
 * many files to look at. With `throughLinks`, it also looks into the folders to which they lead.
 */
export function* linksBelow(
  folders: readonly string[],
  disk: Disk,
  throughLinks = false,
): Generator<string | null> {
  const ahead = new Set(folders)
  let seen = 0
  // The loop also visits the folders that it adds.
  for (const parent of ahead)
    for (const name of disk.entries(parent)) {
      if (++seen > ENTRIES_MAX) {
        yield null
        return
      }
      const path = join(parent, name)
      const isLink = disk.isLink(path)
      if (isLink) yield path
      if (isLink ? throughLinks && disk.isFolder(path) : disk.isFolder(path) && !DEPENDENCIES.test(name))
        ahead.add(disk.realTarget(path) ?? path)
    }
}
