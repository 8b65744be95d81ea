import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { defaultScopes } from '../../../connectors/files/search/scopes.ts'
import { EXTENSION } from '../../../documents/file-types.ts'
import { entriesOf } from './disk.ts'
import type { Place } from './paths/access.ts'
import { isInCloud, listsClouds } from './paths/cloud-folders.ts'
import type { Workspace } from './workspace.ts'

export const SEARCH_LIMITS = { found: 200, visited: 25_000, depth: 5, totalMs: 2500, folderMs: 1000 }
const SKIPPED_NAME = /^(?:\.|(?:Library|AppData|node_modules)$)/
/** Listing one of these makes macOS ask the user for a permission. */
const GUARDED_FOLDERS = ['Downloads', 'Music', 'Movies', 'Pictures', 'Public']

/** Few people type or say the accents of a name such as "Résumé.pdf". */
const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

export const wordsOf = (name: string): string[] => folded(name).match(/[\p{L}\p{N}]{2,}/gu) ?? []

function isInGuarded({ home, system }: Workspace, path: string): boolean {
  const parts = home.partsOf(path) ?? []
  return (
    system === 'darwin' &&
    (GUARDED_FOLDERS.includes(parts[0] ?? '') || isInCloud(parts) || listsClouds(parts))
  )
}

/** A search that began inside a guarded folder has the permission already. */
export const mayList = (files: Workspace, from: string, path: string) =>
  isInGuarded(files, from) || !isInGuarded(files, path)

async function walk(files: Workspace, words: string[], under: string): Promise<string[]> {
  const { home, blockedFolders } = files
  const deadline = performance.now() + SEARCH_LIMITS.totalMs
  const queue = [{ folder: under, depth: 0 }]
  const found: string[] = []
  let visited = 0
  for (const { folder, depth } of queue) {
    if (
      found.length >= SEARCH_LIMITS.found ||
      visited > SEARCH_LIMITS.visited ||
      performance.now() > deadline
    )
      break
    for (const entry of (await settledWithin(entriesOf(folder), SEARCH_LIMITS.folderMs, null)) ?? []) {
      visited++
      const path = home.rules.join(folder, entry.name)
      if (SKIPPED_NAME.test(entry.name) || blockedFolders.isBlockedPath(path)) continue
      const name = folded(entry.name)
      if (words.every((word) => name.includes(word))) found.push(path)
      if (
        words.length > 0 &&
        entry.isDirectory() &&
        depth < SEARCH_LIMITS.depth &&
        mayList(files, under, path)
      )
        queue.push({ folder: path, depth: depth + 1 })
    }
  }
  return found
}

/** Asks the system's index, which leaves ~/Library out of a search of the home folder. Only its cloud folders matter. */
async function searchIndex({ home, system, indexSearch }: Workspace, under: string, query: string[]) {
  const isWholeHome = home.partsOf(under)?.length === 0
  const scopes = isWholeHome && system === 'darwin' ? defaultScopes(home.folder) : [under]
  const [found = [], ...inClouds] = await Promise.all(
    scopes.map((scope) => indexSearch(['-onlyin', scope, ...query])),
  )
  const ofUser = inClouds.flat().filter((path) => isInCloud(home.partsOf(path) ?? []))
  return [...new Set([...found, ...ofUser])]
}

/**
 * Searches by name, and through the system's index when that finds nothing. The index also knows the guarded folders,
 * which a search of the whole home folder passes over.
 */
export async function searchNames(
  files: Workspace,
  query: string,
  words: string[],
  under: string,
): Promise<string[]> {
  const { home } = files
  const walked = await walk(files, words, under)
  const isWholeHome = home.partsOf(under)?.length === 0
  if (words.length === 0 || (walked.length > 0 && !isWholeHome)) return walked
  const indexed = searchIndex(files, under, ['-name', query])
  if (walked.length > 0) {
    const more = await settledWithin(indexed, SEARCH_LIMITS.folderMs, [])
    return [...walked, ...more.filter((path) => isInGuarded(files, path))]
  }
  const byName = await indexed
  // A leading dash would make the query an option.
  return byName.length > 0 ? byName : searchIndex(files, under, [query.replace(/^[\s-]+/, '')])
}

/** The files with this name, given with or without its extension, anywhere in the home folder. */
export async function filesNamed(files: Workspace, name: string): Promise<Place[]> {
  const wanted = folded(name.trim())
  const paths = await searchNames(files, name, wordsOf(name), files.home.folder)
  const called = paths.filter((path) => {
    const found = folded(files.home.rules.basename(path))
    return found === wanted || found.replace(EXTENSION, '') === wanted
  })
  // The index knows nothing of blocked and hidden folders.
  const places = await Promise.allSettled(called.map((path) => files.access.existing(path, 'read')))
  return places.flatMap((place) => (place.status === 'fulfilled' ? [place.value] : []))
}
