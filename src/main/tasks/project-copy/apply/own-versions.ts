import { lstat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { readVersion, type Version, type Versions } from './kept-versions.ts'

export interface OwnVersions {
  versions: Versions
  /** The paths with a link or file in place of one of their folders, and these. What they lead to must stay as it is. */
  blocked: ReadonlyMap<string, readonly string[]>
}

/** The links and files that stand where the path needs a folder. */
async function inTheWay(root: string, path: string): Promise<string[]> {
  const found: string[] = []
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
    const facts = await lstat(join(root, folder)).catch(() => null)
    if (facts && !facts.isDirectory()) found.push(folder)
  }
  return found
}

/** Reads the files below a folder. Those behind a link are not its own. */
export async function ownVersions(root: string, paths: readonly string[]): Promise<OwnVersions> {
  const versions = new Map<string, Version>()
  const blocked = new Map<string, string[]>()
  for (const path of paths) {
    const blocking = await inTheWay(root, path)
    versions.set(path, blocking.length > 0 ? null : await readVersion(join(root, path)))
    // The change may itself make a folder of a file.
    if (blocking.some((name) => !paths.includes(name))) blocked.set(path, blocking)
  }
  return { versions, blocked }
}
