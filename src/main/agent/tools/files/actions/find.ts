import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { entriesOf, statOf } from '../disk.ts'
import { withDates } from '../file-date.ts'
import type { Place } from '../paths/access.ts'
import { Refusal } from '../refusal.ts'
import type { Workspace } from '../workspace.ts'
import { shownNames } from './read.ts'

const LIMITS = { found: 200, visited: 25_000, depth: 5, totalMs: 2500, folderMs: 1000 }
const SHOWN_IN_FOLDER = 20
/** With more matches than this, the entries of the folders among them would bury the rest. */
const OPENED_MAX = 9
const SKIPPED_NAME = /^(?:\.|(?:Library|AppData|node_modules)$)/
/** Listing one of these makes macOS ask the user for a permission. */
const GUARDED_FOLDERS = ['Downloads', 'Music', 'Movies', 'Pictures', 'Public']

/** Few people type or say the accents of a name such as "Résumé.pdf". */
const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

const isInGuarded = ({ home, system }: Workspace, path: string) =>
  system === 'darwin' && GUARDED_FOLDERS.includes(home.partsOf(path)?.[0] ?? '')

/** A search that began inside a guarded folder has the permission already. */
const mayList = (files: Workspace, from: string, path: string) =>
  isInGuarded(files, from) || !isInGuarded(files, path)

async function walk(files: Workspace, words: string[], under: string): Promise<string[]> {
  const { home, blockedFolders } = files
  const deadline = performance.now() + LIMITS.totalMs
  const queue = [{ folder: under, depth: 0 }]
  const found: string[] = []
  let visited = 0
  for (const { folder, depth } of queue) {
    if (found.length >= LIMITS.found || visited > LIMITS.visited || performance.now() > deadline) break
    for (const entry of (await settledWithin(entriesOf(folder), LIMITS.folderMs, null)) ?? []) {
      visited++
      const path = home.rules.join(folder, entry.name)
      if (SKIPPED_NAME.test(entry.name) || blockedFolders.isBlockedPath(path)) continue
      const name = folded(entry.name)
      if (words.every((word) => name.includes(word))) found.push(path)
      if (words.length > 0 && entry.isDirectory() && depth < LIMITS.depth && mayList(files, under, path))
        queue.push({ folder: path, depth: depth + 1 })
    }
  }
  return found
}

/**
 * Searches by name, and through the system's index when that finds nothing. The index also knows the guarded folders,
 * which a search of the whole home folder passes over.
 */
async function search(files: Workspace, query: string, words: string[], under: string): Promise<string[]> {
  const { home, indexSearch } = files
  const walked = await walk(files, words, under)
  const isWholeHome = home.partsOf(under)?.length === 0
  if (words.length === 0 || (walked.length > 0 && !isWholeHome)) return walked
  const indexed = indexSearch(['-onlyin', under, '-name', query])
  if (walked.length > 0) {
    const more = await settledWithin(indexed, LIMITS.folderMs, [])
    return [...walked, ...more.filter((path) => isInGuarded(files, path))]
  }
  const byName = await indexed
  // A leading dash would make the query an option.
  return byName.length > 0 ? byName : indexSearch(['-onlyin', under, query.replace(/^[\s-]+/, '')])
}

/** A folder ends with a slash. Its entries may follow, so that the planner need not list it first. */
async function linesOf(files: Workspace, { path, real }: Place, withEntries: boolean): Promise<string[]> {
  const shown = files.home.tilde(path)
  if (!(await statOf(real))?.isDirectory()) return [shown]
  const names = withEntries
    ? ((await settledWithin(shownNames(files, real), LIMITS.folderMs, null)) ?? [])
    : []
  const more =
    names.length > SHOWN_IN_FOLDER ? [`…and ${names.length - SHOWN_IN_FOLDER} more in ${shown}/`] : []
  return [`${shown}/`, ...names.slice(0, SHOWN_IN_FOLDER).map((name) => `${shown}/${name}`), ...more]
}

export async function find(files: Workspace, { step }: ToolRunContext): Promise<ToolReceipt> {
  const query = step.target?.trim() ?? ''
  const { real: under } = await files.access.existing(String(step.input.under || '~'), 'read')
  const words = folded(query).match(/[\p{L}\p{N}]{2,}/gu) ?? []
  if (words.length === 0 && files.home.partsOf(under)?.length === 0)
    throw new Refusal('no_path', 'files find needs words of the file name in target')
  const paths = await search(files, query, words, under)

  // The index knows nothing of blocked and hidden folders, and a link may lead into one.
  const places = await Promise.allSettled(
    paths.slice(0, LIMITS.found).map((path) => files.access.existing(path, 'read')),
  )
  const found = places.flatMap((place) => (place.status === 'fulfilled' ? [place.value] : []))
  const withEntries = found.length <= OPENED_MAX
  const shown = found.map((place) => linesOf(files, place, withEntries && mayList(files, under, place.path)))
  const lines = new Set((await Promise.all(shown)).flat())
  // A failure, so that no later step takes the message for a path.
  if (lines.size === 0)
    throw new Refusal('no_match', `no file matches "${query}" under ${files.home.tilde(under)}`)
  const { home } = files
  const absolute = (line: string) => home.rules.join(home.folder, line.replace(/^~/, ''))
  const out = step.input.dates === true ? await withDates([...lines], absolute) : [...lines]
  return { ok: true, out: out.join('\n') }
}
