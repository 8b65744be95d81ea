import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { statOf } from '../disk.ts'
import { withDates } from '../file-date.ts'
import type { Place } from '../paths/access.ts'
import { Refusal } from '../refusal.ts'
import { mayList, SEARCH_LIMITS, searchNames, wordsOf } from '../search-names.ts'
import type { Workspace } from '../workspace.ts'
import { shownNames } from './read.ts'

const SHOWN_IN_FOLDER = 20
/** With more matches than this, the entries of the folders among them would bury the rest. */
const OPENED_MAX = 9

/** A folder ends with a slash. Its entries may follow, so that the planner need not list it first. */
async function linesOf(files: Workspace, { path, real }: Place, withEntries: boolean): Promise<string[]> {
  const shown = files.home.tilde(path)
  if (!(await statOf(real))?.isDirectory()) return [shown]
  const names = withEntries
    ? ((await settledWithin(shownNames(files, real), SEARCH_LIMITS.folderMs, null)) ?? [])
    : []
  const more =
    names.length > SHOWN_IN_FOLDER ? [`…and ${names.length - SHOWN_IN_FOLDER} more in ${shown}/`] : []
  return [`${shown}/`, ...names.slice(0, SHOWN_IN_FOLDER).map((name) => `${shown}/${name}`), ...more]
}

export async function find(files: Workspace, { step }: ToolRunContext): Promise<ToolReceipt> {
  const query = step.target?.trim() ?? ''
  const { real: under } = await files.access.existing(String(step.input.under || '~'), 'read')
  const words = wordsOf(query)
  if (words.length === 0 && files.home.partsOf(under)?.length === 0)
    throw new Refusal('no_path', 'files find needs words of the file name in target')
  const paths = await searchNames(files, query, words, under)

  // The index knows nothing of blocked and hidden folders, and a link may lead into one.
  const places = await Promise.allSettled(
    paths.slice(0, SEARCH_LIMITS.found).map((path) => files.access.existing(path, 'read')),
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
