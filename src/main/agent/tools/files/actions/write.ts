import { createHash } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import type { Situation } from '../../../../../shared/loop/situation.ts'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import type { WriteMode } from '../../../../storage/user-files.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { READ_MAX_BYTES, readBytes, statOf } from '../disk.ts'
import type { Place } from '../paths/access.ts'
import { isWorkbook, officeToolGuidance } from '../paths/file-types.ts'
import { unaskedRootFile } from '../paths/root-folders.ts'
import { Refusal, throwIfCancelled } from '../refusal.ts'
import { canAppend, exactText, keepsEveryLine, withLineEndsOf } from '../text.ts'
import type { Workspace } from '../workspace.ts'
import { xlsxFromText } from '../xlsx/workbook.ts'

export const digestOf = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')

export async function makeFolders({ home }: Workspace, folders: readonly string[]): Promise<void> {
  for (const folder of folders) {
    await mkdir(folder).catch(async () => {
      if (!(await statOf(folder))?.isDirectory())
        throw new Refusal('mkdir_failed', `could not make the folder ${home.tilde(folder)}`)
    })
  }
}

export const writeOrRefuse = (
  { writeFile }: Workspace,
  path: string,
  content: string | Uint8Array,
  mode: WriteMode,
) =>
  writeFile(path, content, mode).catch((error) => {
    throw new Refusal('write_failed', messageOf(error))
  })

/** The receipt of a step that produced a file. */
export async function fileReceipt(
  { home }: Workspace,
  { saveArtifact }: ToolRunContext,
  verb: string,
  path: string,
): Promise<ToolReceipt> {
  const title = home.tilde(path)
  const artifact = await saveArtifact({ kind: 'file', title, ref: path }).catch(() => undefined)
  return { ok: true, out: `${verb} ${title}`, data: { path }, ...(artifact && { artifact }) }
}

function contentOf({ home }: Workspace, path: string, text: string, changesFile: boolean): string | Buffer {
  if (!isWorkbook(path)) return text.endsWith('\n') ? text : `${text}\n`
  if (changesFile)
    throw new Refusal('not_text', officeToolGuidance(home.rules.basename(path), 'edit', home.isWindows)!)
  const workbook = xlsxFromText(text)
  if (!workbook) throw new Refusal('no_text', 'a new .xlsx needs its rows in text, as CSV with a header row')
  return workbook
}

/** A reply to a question completes the ask that led to it. */
function wordsOfAsk({ ask, thread = [] }: Situation): string {
  const completed = thread.find(({ ask_id, status }) => ask_id === ask.follows && status === 'needs_user')
  return [completed?.said, ask.said, ask.reading].join(' ')
}

async function create(
  files: Workspace,
  context: ToolRunContext,
  place: Place,
  mode: WriteMode,
  content: string | Buffer,
) {
  const { path, real, make } = place
  const objection =
    !files.written.has(real) &&
    unaskedRootFile(
      make[0] ?? path,
      files.home,
      wordsOfAsk(context.situation),
      files.workedIn(context.ask_id),
    )
  if (objection) throw new Refusal('not_asked', make[0] ? objection.replace('a file', 'a folder') : objection)
  if (mode === 'append')
    throw new Refusal(
      'not_found',
      `${files.home.tilde(path)} does not exist, so nothing was added. If the user means a document that is open, edit it in its window (computer) or find its real path (files find); never guess a path`,
    )
  throwIfCancelled(context.signal)
  await makeFolders(files, make)
  await writeOrRefuse(files, real, content, 'create')
  files.written.set(real, digestOf(content))
}

async function change(
  files: Workspace,
  context: ToolRunContext,
  place: Place,
  mode: WriteMode,
  text: string,
  size: number,
) {
  const { path, real } = place
  const shown = files.home.tilde(path)
  if (mode === 'create')
    throw new Refusal(
      'exists',
      `${shown} already exists: use files action "edit" with input {"old":"...","new":"..."} for in-place changes (no confirm), or input {"mode":"append"} to add`,
    )
  const start = await readBytes(real, READ_MAX_BYTES)
  const before = size <= READ_MAX_BYTES ? exactText(start) : null
  // By digest, because the user may have edited the file since the tool wrote it.
  const isOwn = before !== null && files.written.get(real) === digestOf(before)

  if (mode === 'append') {
    if (start && !canAppend(start, text))
      throw new Refusal('not_text', `${shown} is not UTF-8 text, so adding to it would damage it`)
    const last = size > 0 ? await readBytes(real, 1, size - 1) : null
    const lines = last && last.toString() !== '\n' ? `\n${text}` : text
    const added = withLineEndsOf(start?.toString() ?? '', lines)
    throwIfCancelled(context.signal)
    await writeOrRefuse(files, real, added, mode)
    if (isOwn) files.written.set(real, digestOf(before + added))
    return
  }
  const keepsLines = before !== null && keepsEveryLine(before, text)
  if (!isOwn && !keepsLines && context.step.effect !== 'delete')
    throw new Refusal(
      'needs_confirm',
      `replacing ${shown} loses what is in it and Jarn did not write it: keep every line already there, or plan it again with effect delete so the user can approve`,
    )
  // The planner never sees the byte-order mark, without which Excel misreads the umlauts of a CSV file.
  const mark = before?.startsWith('\ufeff') && !text.startsWith('\ufeff') ? '\ufeff' : ''
  const after = mark + withLineEndsOf(before ?? '', text)
  throwIfCancelled(context.signal)
  await writeOrRefuse(files, real, after, mode)
  if (isOwn || !keepsLines) files.written.set(real, digestOf(after))
}

export async function write(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { target = '', text = '', input } = context.step
  const mode = input.mode === 'replace' || input.mode === 'append' ? input.mode : 'create'
  const place = await files.access.destination(target, 'write', 'make-parents')
  await files.withLock(place.real, async () => {
    const stats = await statOf(place.real)
    if (stats && !stats.isFile())
      throw new Refusal('is_folder', `${files.home.tilde(place.path)} is a folder`)
    const content = contentOf(files, place.path, text, !!stats || mode === 'append')
    if (stats) await change(files, context, place, mode, content.toString(), stats.size)
    else await create(files, context, place, mode, content)
  })
  files.noteWorked(context.ask_id, place.path)
  return fileReceipt(files, context, mode === 'append' ? 'added to' : 'wrote', place.path)
}
