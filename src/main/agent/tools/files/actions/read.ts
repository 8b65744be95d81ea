/*
 * Turns a target into a folder listing, the text of a file, or pictures handed to showPicture. The
 * target is resolved first, with a search by name as the fallback, and whatever is not a regular
 * file goes to the listing, which refuses what can't be listed. A file is parsed from the wanted
 * part on, and its pages are drawn if the parser reports only pictures. Work is noted after the
 * reading succeeded, so a refused read is not noted.
 */
import { open } from 'node:fs/promises'
import { officeToolGuidance } from '../../../../documents/file-types.ts'
import { type DrawnPages, drawPages } from '../../../../documents/pdf/draw-pages.ts'
import {
  type DocumentContent,
  FAULT_LINES,
  readDocument,
  type TextPart,
} from '../../../../documents/read-document.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { entriesOf, statOf } from '../disk.ts'
import { withDates } from '../file-date.ts'
import type { Place } from '../paths/access.ts'
import { Refusal } from '../refusal.ts'
import { filesNamed } from '../search-names.ts'
import { parseWindowsUrlShortcut } from '../text.ts'
import type { Workspace } from '../workspace.ts'

const READ_MAX_CHARS = 1_000_000
const LIST_MAX = 200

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
  // With 250 names, 200 are listed and a last line says that 50 more exist.
  const more = names.length > LIST_MAX ? [`…and ${names.length - LIST_MAX} more`] : []
  const lines = [...names.slice(0, LIST_MAX), ...more]
  return (dated ? await withDates(lines, (name) => home.rules.join(real, name)) : lines).join('\n')
}

type Readable = Exclude<DocumentContent, { kind: 'none' }> | ({ kind: 'scan' } & DrawnPages)

/** Reads a text whole, for the steps that take it. The loop shortens what the planner sees of it. */
async function contentOf({ home }: Workspace, { path, real }: Place, first: number): Promise<Readable> {
  const file = await open(real).catch(() => {
    throw new Refusal('not_found', `${home.tilde(path)} could not be read`)
  })
  try {
    const content = await readDocument(file, { first, enough: READ_MAX_CHARS })
    if (content.kind !== 'none') return content
    // Only the fault 'pictures' leads to drawing, which takes the whole file into memory. If
    // drawPages gives nothing, the refusal below follows.
    const scan = content.fault === 'pictures' ? await drawPages(await file.readFile(), first) : null
    if (scan) return { kind: 'scan', ...scan }
    // Banks export text under the names of Office files, so only the content tells.
    const isLocked = content.fault === 'locked'
    const guidance = isLocked ? null : officeToolGuidance(home.rules.basename(path), 'read', home.isWindows)
    const why = `${home.tilde(path)}: ${FAULT_LINES[content.fault]}`
    const isTooMuch = content.fault === 'out of memory'
    // Guidance normally replaces the plain reason. After running out of memory both are given, and
    // a locked file gets the reason alone, because its guidance was set to null.
    throw new Refusal('not_text', isTooMuch && guidance ? `${why}. ${guidance}` : (guidance ?? why))
  } finally {
    // Runs on refusals too, so the handle is not leaked.
    await file.close()
  }
}

function shownText({ home }: Workspace, { path }: Place, { text, first, unit }: TextPart): string {
  // Empty text has two meanings: when asked for part 5 on, the file ends before that part; from
  // part 1 on, it holds nothing.
  if (!text)
    return first > 1 ? `${home.tilde(path)} ends before ${unit} ${first}` : `${home.tilde(path)} is empty`
  return /\.url$/i.test(path) ? (parseWindowsUrlShortcut(text) ?? 'the shortcut holds no web link') : text
}

/** A name without a folder may be that of a file anywhere, such as the title of its window. */
async function placeToRead(files: Workspace, target: string): Promise<Place> {
  try {
    // The await keeps a rejection inside this try. A bare return would pass it to the caller and
    // skip the search by name.
    return await files.access.existing(target, 'read')
  } catch (error) {
    const isMissing = error instanceof Refusal && error.receipt.error === 'not_found'
    // A target with a slash or backslash already says where the file is, so it is not searched for
    // elsewhere. Errors other than not_found are thrown on as they came.
    const found = isMissing && !/[\\/]/.test(target) ? await filesNamed(files, target) : []
    if (found.length === 0) throw error
    if (found.length === 1) return found[0]!
    const paths = found.map(({ path }) => files.home.tilde(path))
    throw new Refusal('ambiguous', `several files have this name:\n${paths.join('\n')}`)
  }
}

/** Returns the text of a file or the entries of a folder, or shows a picture or the pages of a scan. */
export async function read(files: Workspace, { ask_id, step }: ToolRunContext): Promise<ToolReceipt> {
  const place = await placeToRead(files, step.target ?? '')
  const { path } = place
  const isFile = (await statOf(place.real))?.isFile()
  if (!isFile) {
    const out = await listingOf(files, place, step.input.dates === true)
    files.noteWorked(ask_id, path)
    return { ok: true, out, data: { path } }
  }
  // What is no number gives NaN and becomes 1; 0 and negative numbers also end as 1, and 2.7
  // becomes 2.
  const from = Math.max(1, Math.floor(Number(step.input.from)) || 1)
  const content = await contentOf(files, place, from)
  files.noteWorked(ask_id, path)
  if (content.kind === 'picture') {
    const id = files.showPicture(ask_id, content)
    return { ok: true, out: `${files.home.tilde(path)} is the picture ${id}`, data: { path } }
  }
  if (content.kind === 'scan') {
    const { pictures, pageCount } = content
    const pages = pictures.map(
      (picture, at) =>
        `[page ${from + at} of ${pageCount}]\nis the picture ${files.showPicture(ask_id, picture)}`,
    )
    // From page 3 with 4 pictures, next is 7: it is passed on for a file of 10 pages and left out
    // for one of 6.
    const next = from + pictures.length
    const part = { unit: 'page' as const, first: from, ...(next <= pageCount && { next }) }
    return { ok: true, out: pages.join('\n'), data: { path, part } }
  }
  const { unit, first, next, comments } = content
  const part = { unit, first, next, comments }
  return { ok: true, out: shownText(files, place, content), data: { path, part } }
}
