import { cutCharsSafe } from '../../../../../shared/util/cut-text.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { entriesOf, READ_MAX_BYTES, readBytes, statOf } from '../disk.ts'
import { withDates } from '../file-date.ts'
import type { Place } from '../paths/access.ts'
import { officeToolGuidance } from '../paths/file-types.ts'
import { pdfText } from '../pdf-text.ts'
import { Refusal } from '../refusal.ts'
import { filesNamed } from '../search-names.ts'
import { decodeForReading, parseWindowsUrlShortcut } from '../text.ts'
import type { Workspace } from '../workspace.ts'

const READ_MAX_CHARS = 60_000
const LIST_MAX = 200
const PDF_MAX_BYTES = 50 * 1024 * 1024

/** The names in a folder without hidden and blocked entries, folders with a slash; null if it can't be listed. */
export async function shownNames({ home, blockedFolders }: Workspace, folder: string) {
  const entries = await entriesOf(folder)
  return (
    entries
      ?.filter(
        ({ name }) => !name.startsWith('.') && !blockedFolders.isBlockedPath(home.rules.join(folder, name)),
      )
      .map((entry) => entry.name + (entry.isDirectory() ? '/' : '')) ?? null
  )
}

async function listingOf(files: Workspace, { path, real }: Place, dated: boolean): Promise<string> {
  const { home } = files
  const names = await shownNames(files, real)
  if (!names) throw new Refusal('not_found', `${home.tilde(path)} is not a folder that can be listed`)
  if (names.length === 0) return `${home.tilde(path)} is empty`
  const more = names.length > LIST_MAX ? [`…and ${names.length - LIST_MAX} more`] : []
  const lines = [...names.slice(0, LIST_MAX), ...more]
  return (dated ? await withDates(lines, (name) => home.rules.join(real, name)) : lines).join('\n')
}

async function textOf({ home }: Workspace, { path, real }: Place, size: number): Promise<string> {
  const guidance = officeToolGuidance(home.rules.basename(path), 'read', home.isWindows)
  if (guidance) throw new Refusal('not_text', guidance)
  const isPdf = /\.pdf$/i.test(path)
  if (isPdf && size > PDF_MAX_BYTES) throw new Refusal('too_long', `${home.tilde(path)} is too large to read`)
  const bytes = await readBytes(real, isPdf ? PDF_MAX_BYTES : READ_MAX_BYTES)
  if (!bytes) throw new Refusal('not_found', `${home.tilde(path)} could not be read`)
  const text = isPdf ? await pdfText(new Uint8Array(bytes), READ_MAX_CHARS) : decodeForReading(bytes)
  if (text === null) throw new Refusal('not_text', `${home.tilde(path)} is not a text file`)
  if (!text) return `${home.tilde(path)} is empty`
  if (/\.url$/i.test(path)) return parseWindowsUrlShortcut(text) ?? 'the shortcut holds no web link'
  return text.length > READ_MAX_CHARS
    ? `${cutCharsSafe(text, READ_MAX_CHARS)}\n[cut here: the file has ${size} bytes]`
    : text
}

/** A name without a folder may be that of a file anywhere, such as the title of its window. */
async function placeToRead(files: Workspace, target: string): Promise<Place> {
  try {
    return await files.access.existing(target, 'read')
  } catch (error) {
    const isMissing = error instanceof Refusal && error.receipt.error === 'not_found'
    const found = isMissing && !/[\\/]/.test(target) ? await filesNamed(files, target) : []
    if (found.length === 0) throw error
    if (found.length === 1) return found[0]!
    const paths = found.map(({ path }) => files.home.tilde(path))
    throw new Refusal('ambiguous', `several files have this name:\n${paths.join('\n')}`)
  }
}

/** Returns the text of a file, or the entries of a folder. */
export async function read(files: Workspace, { ask_id, step }: ToolRunContext): Promise<ToolReceipt> {
  const place = await placeToRead(files, step.target ?? '')
  const stats = await statOf(place.real)
  const out = stats?.isFile()
    ? await textOf(files, place, stats.size)
    : await listingOf(files, place, step.input.dates === true)
  files.noteWorked(ask_id, place.path)
  return { ok: true, out, data: { path: place.path } }
}
