/*
 * Creates a file, adds to one or replaces it whole, and lends digests, folder making and receipts
 * to neighbouring actions. Under a lock on the real path, the disk and the mode pick the branch: a
 * missing file goes to create, which turns append away, and mode create on an existing file is
 * refused. The shared map of digests, keyed by real path, tells whether a file still holds just
 * what the tool wrote, which eases the rules for replacing it. A check made beforehand leaves a
 * stamp that the replacement compares.
 */
import { createHash } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { Situation } from '../../../../../shared/loop/situation.ts'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { isWorkbook, officeToolGuidance } from '../../../../documents/file-types.ts'
import {
  decoderOf,
  type ExactText,
  encodeInto,
  encodingOf,
  exactText,
} from '../../../../documents/text/encoding.ts'
import { withLineEndsOf } from '../../../../documents/text/line-ends.ts'
import { type NewDocument, newDocument, replacementOf } from '../../../../documents/write-document.ts'
import type { WriteMode } from '../../../../storage/user-files.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { completedAsk } from '../../../situation/completed-ask.ts'
import { READ_MAX_BYTES, readBytes, statOf } from '../disk.ts'
import type { Place } from '../paths/access.ts'
import { unaskedRootFile } from '../paths/root-folders.ts'
import { Refusal, throwIfCancelled, throwIfUnordered } from '../refusal.ts'
import { keepsEveryLine } from '../text.ts'
import type { Workspace } from '../workspace.ts'
import { throwIfEditUnordered } from './ordered-edit.ts'

export const digestOf = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')

/**
 * The list must run from the outermost folder inwards, because mkdir is not recursive here. A
 * failure counts only if no folder is there afterwards, so one that exists already, or that
 * another process made meanwhile, is accepted.
 */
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
  // The file is on disk by now, so a failure to save the artifact only leaves it out of the
  // receipt and does not fail the step.
  const artifact = await saveArtifact({ kind: 'file', title, ref: path }).catch(() => undefined)
  return { ok: true, out: `${verb} ${title}`, data: { path }, ...(artifact && { artifact }) }
}

const lineOf = ({ text = '' }: LoopStep): string => (text.endsWith('\n') ? text : `${text}\n`)

function newContent(path: string, text: string): NewDocument {
  const content = newDocument(path, text)
  if (!content) throw new Refusal('no_text', 'a new .xlsx needs its rows in text, as CSV with a header row')
  return content
}

/** Whether the file holds nothing but what the tool wrote. The user may have edited it since. */
async function isOwnFile({ written }: Workspace, path: string, size: number): Promise<boolean> {
  // Without a recorded digest, or when the bytes can't be read, the answer is false and the file
  // is treated as the user's.
  const digest = written.get(path)
  const bytes = digest && (await readBytes(path, size))
  return bytes ? digest === digestOf(bytes) : false
}

/** A workbook can only be written whole, so one of the user is not touched. */
async function refuseWorkbookChange(files: Workspace, { path, real }: Place, mode: WriteMode): Promise<void> {
  const stats = isWorkbook(path) ? await statOf(real) : null
  // A workbook that does not exist yet may be made, but not by appending. An existing one passes
  // only if it is the tool's own and is not appended to; in mode create it then meets the refusal
  // 'exists' in write.
  if (!isWorkbook(path) || (!stats && mode !== 'append')) return
  if (mode !== 'append' && stats && (await isOwnFile(files, real, stats.size))) return
  const { rules, isWindows } = files.home
  throw new Refusal('not_text', officeToolGuidance(rules.basename(path), 'edit', isWindows)!)
}

const modeOf = ({ input }: LoopStep): WriteMode =>
  input.mode === 'replace' || input.mode === 'append' ? input.mode : 'create'

/** Tells whether a file has changed since. Of a large one, only the start and the size count. */
async function stampOf(path: string): Promise<string> {
  // A missing file stamps as "null undefined", so one that appears between the check and the
  // replacement is noticed too.
  const [bytes, stats] = await Promise.all([readBytes(path, READ_MAX_BYTES), statOf(path)])
  return `${bytes && digestOf(bytes)} ${stats?.size}`
}

export const changedMeanwhile = () =>
  new Refusal(
    'file_changed',
    'the file changed while it was being edited, so nothing was written: read it again and redo the edit',
  )

/** Refuses what can't be written anyway, before the user is asked about it. */
export async function checkWrite(files: Workspace, askId: string, step: LoopStep): Promise<void> {
  const place = await files.access.destination(step.target ?? '', 'write', 'make-parents')
  await refuseWorkbookChange(files, place, modeOf(step))
  // Kept by ask and step until replace takes it, so a change made between this check and the write
  // is caught.
  if (modeOf(step) === 'replace') files.noteChecked(askId, step.id, await stampOf(place.real))
}

const wordsOfAsk = (situation: Situation): string =>
  [completedAsk(situation)?.said, situation.ask.said, situation.ask.reading].join(' ')

async function create(
  files: Workspace,
  context: ToolRunContext,
  place: Place,
  mode: WriteMode,
): Promise<NewDocument> {
  const { path, real, make } = place
  // A path the tool wrote before skips this check. Otherwise the first folder to be made is judged
  // in place of the file, and the words of the completed ask count along with those of the current
  // one.
  const objection =
    !files.written.has(real) &&
    unaskedRootFile(
      make[0] ?? path,
      files.home,
      wordsOfAsk(context.situation),
      files.workedIn(context.ask_id),
      await context.orders?.('create'),
    )
  if (objection) throw new Refusal('not_asked', make[0] ? objection.replace('a file', 'a folder') : objection)
  if (mode === 'append')
    throw new Refusal(
      'not_found',
      `${files.home.tilde(path)} does not exist, so nothing was added. If the user means a document that is open, edit it in its window (computer) or find its real path (files find); never guess a path`,
    )
  const text = lineOf(context.step)
  const content = newContent(path, text)
  await throwIfUnordered(context, { does: 'create', at: files.home.placeOf(path), text })
  throwIfCancelled(context.signal)
  await makeFolders(files, make)
  await writeOrRefuse(files, real, content.bytes, 'create')
  files.written.set(real, digestOf(content.bytes))
  return content
}

const doesNotFit = (shown: string, encoding: string) =>
  new Refusal('not_text', `${shown} was read as ${encoding}, into which the text does not fit`)

/** Adds lines in the encoding and with the line ends of the file. */
async function append(files: Workspace, context: ToolRunContext, { path, real }: Place, size: number) {
  const shown = files.home.tilde(path)
  const start = (await readBytes(real, READ_MAX_BYTES)) ?? Buffer.alloc(0)
  // The sample holds at most the first 1048576 bytes. isCut says that the file goes on after it,
  // so it may end in the middle of a character.
  const encoding = encodingOf(start, { isCut: size > start.length })
  if (!encoding) throw new Refusal('not_text', `${shown} is no text, so adding to it would damage it`)
  // Two bytes hold a line break even where a character takes two. With 10 bytes reading starts at
  // 8, with 1 byte at 0. An empty file has no end, so no line break is put before the text.
  const end = size > 0 ? await readBytes(real, 2, Math.max(0, size - 2)) : null
  const text = lineOf(context.step)
  const lines = end && !/[\r\n]$/.test(decoderOf(encoding).write(end)) ? `\n${text}` : text
  const before = decoderOf(encoding).write(start)
  const added = encodeInto({ text: before, encoding }, withLineEndsOf(before, lines))
  if (!added) throw doesNotFit(shown, encoding)
  // Must be asked before the write, which changes the bytes. Above the limit start is not the
  // whole file, so the digest of start and added would not be that of the file.
  const isOwn = size <= READ_MAX_BYTES && (await isOwnFile(files, real, size))
  await throwIfEditUnordered(files, context, { path, real }, text)
  throwIfCancelled(context.signal)
  await writeOrRefuse(files, real, added, 'append')
  if (isOwn) files.written.set(real, digestOf(Buffer.concat([start, added])))
}

async function replace(
  files: Workspace,
  context: ToolRunContext,
  { path, real }: Place,
  size: number,
): Promise<NewDocument> {
  const text = lineOf(context.step)
  const { ask_id: askId, step } = context
  // The user may have been asked about the file as it was then.
  const stamp = files.takeChecked(askId, step.id) ?? (await stampOf(real))
  // A file above the limit has no before, so its lines count as not kept, and unless it is the
  // tool's own, effect delete is needed.
  const bytes = size <= READ_MAX_BYTES ? await readBytes(real, READ_MAX_BYTES) : null
  const before = bytes && exactText(bytes)
  const replacing = (old: ExactText): NewDocument => {
    const after = replacementOf(old, text)
    if (!after) throw doesNotFit(files.home.tilde(path), old.encoding)
    return { bytes: after }
  }
  const isOwn = await isOwnFile(files, real, size)
  const keepsLines = before !== null && keepsEveryLine(before.text, text)
  if (!isOwn && !keepsLines && context.step.effect !== 'delete')
    throw new Refusal(
      'needs_confirm',
      `replacing ${files.home.tilde(path)} loses what is in it and Jarn did not write it: keep every line already there, or plan it again with effect delete so the user can approve`,
    )
  const content = before && !isWorkbook(path) ? replacing(before) : newContent(path, text)
  // "And the third column, please" names no file. A table that Jarn made holds nothing of the user's own.
  if (!isOwn || !isWorkbook(path)) await throwIfEditUnordered(files, context, { path, real }, text)
  // Compared after the order check, which takes time in which the file may change.
  if ((await stampOf(real)) !== stamp) throw changedMeanwhile()
  throwIfCancelled(context.signal)
  await writeOrRefuse(files, real, content.bytes, 'replace')
  // If the user's lines were kept, the file stays the user's: after a replacement that only adds
  // "c" to "a" and "b", a later one that drops "a" still needs effect delete.
  if (isOwn || !keepsLines) files.written.set(real, digestOf(content.bytes))
  return content
}

export async function write(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { step } = context
  const mode = modeOf(step)
  const place = await files.access.destination(step.target ?? '', 'write', 'make-parents')
  const shown = files.home.tilde(place.path)
  const written = await files.withLock(place.real, async () => {
    // Looked up inside the lock, so that a step that waited for another sees the file as that one
    // left it.
    const stats = await statOf(place.real)
    if (stats && !stats.isFile()) throw new Refusal('is_folder', `${shown} is a folder`)
    await refuseWorkbookChange(files, place, mode)
    if (!stats) return create(files, context, place, mode)
    if (mode === 'append') return append(files, context, place, stats.size)
    if (mode === 'replace') return replace(files, context, place, stats.size)
    throw new Refusal(
      'exists',
      `${shown} already exists: use files action "edit" with input {"old":"...","new":"..."} for in-place changes (no confirm), or input {"mode":"append"} to add`,
    )
  })
  files.noteWorked(context.ask_id, place.path)
  const receipt = await fileReceipt(files, context, mode === 'append' ? 'added to' : 'wrote', place.path)
  // append returns nothing, so only created or replaced content can carry a note.
  return written?.note ? { ...receipt, out: `${receipt.out}\n${written.note}` } : receipt
}
