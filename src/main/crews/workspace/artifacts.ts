import { type Dirent, lstatSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { attempt } from '../../../shared/util/attempt.ts'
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
