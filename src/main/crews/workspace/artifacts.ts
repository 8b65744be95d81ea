import { randomUUID } from 'node:crypto'
import { type Dirent, lstatSync, readdirSync } from 'node:fs'
import { cp, mkdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { attempt } from '../../../shared/util/attempt.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { artifactsFor, isPattern } from '../plan/artifact-names.ts'

const LIST_DEPTH = 6
const LIST_MAX = 500
/** Folders that the Mac shows as one file. Each is one artifact. */
const BUNDLE_RE = /\.(?:app|bundle|framework|pages|numbers|key|playground|rtfd|xcarchive|xcresult)$/i
/** A file that is still written, by a command or by Jarn itself. */
const TEMPORARY_RE = /\.tmp(?:-[\da-f]+)?$/i

const isArtifact = (entry: Pick<Dirent, 'isFile' | 'isDirectory'>, name: string): boolean =>
  entry.isFile() || (entry.isDirectory() && BUNDLE_RE.test(name))

/** Lists the complete files of an artifact folder by their paths in it. Links are left out. */
export function listArtifacts(root: string): string[] {
  const names: string[] = []
  function walk(folder: string, prefix: string, depth: number): void {
    const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? []
    for (const entry of entries.toSorted((a, b) => a.name.localeCompare(b.name))) {
      if (names.length >= LIST_MAX) return
      const { name } = entry
      if (TEMPORARY_RE.test(name)) continue
      if (isArtifact(entry, name)) names.push(`${prefix}${name}`)
      else if (entry.isDirectory() && depth < LIST_DEPTH)
        walk(join(folder, name), `${prefix}${name}/`, depth + 1)
    }
  }
  walk(root, '', 0)
  return names
}

/** Whether the folder has this file, or one for this pattern, under its final name. */
export function isInPlace(root: string, name: string): boolean {
  if (isPattern(name)) return artifactsFor(name, listArtifacts(root)).length > 0
  const parts = name.split('/')
  const isPlain = parts.every((part) => part && part !== '.' && part !== '..' && !part.includes('\\'))
  if (!isPlain || parts.length - 1 > LIST_DEPTH || TEMPORARY_RE.test(name)) return false
  return parts.every((part, index) => {
    const entry = attempt(() => lstatSync(join(root, ...parts.slice(0, index + 1))))
    if (!entry) return false
    return index === parts.length - 1 ? isArtifact(entry, part) : entry.isDirectory() && !BUNDLE_RE.test(part)
  })
}

/** Puts a file into a project's folder, in place of one that is there. False when a link leads out of the project. */
export async function copyInto(project: string, name: string, from: string): Promise<boolean> {
  const to = join(project, name)
  const fresh = `${to}.${randomUUID()}.tmp`
  const folders = name.split('/').slice(0, -1)
  const leadsOut = folders.some((_folder, at) => {
    const entry = attempt(() => lstatSync(join(project, ...folders.slice(0, at + 1))))
    return entry && !entry.isDirectory()
  })
  if (leadsOut) return false
  try {
    await mkdir(dirname(to), { recursive: true })
    // A copy that fails must not cost the project its own file.
    await cp(from, fresh, { recursive: true })
    // The file may be a link, which a copy would follow. For a folder that is no bundle, this throws.
    await rm(to, { recursive: BUNDLE_RE.test(name), force: true })
    await rename(fresh, to)
    return true
  } catch (error) {
    await rm(fresh, { recursive: true, force: true }).catch(() => {})
    console.warn(`[jarn-crew] ${name} could not be put into the project:`, messageOf(error))
    return false
  }
}
