/*
 * Makes the tool with which a worker creates, replaces, edits or extends a file. A run checks the
 * input, resolves the path for writing and refuses folders and unsuitable Office files before it
 * announces the change. It then works out the new bytes in memory and puts them in place with one
 * atomic write. Edits and additions start from the decoded current text and are encoded back the
 * same way, while whole content goes through newDocument. The digests of written workbooks last as
 * long as the tool and decide whether a workbook may be replaced later.
 */
import { createHash } from 'node:crypto'
import { mkdir, readFile, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { z } from 'zod'
import { isWorkbook, officeToolGuidance, TEXT_FILES_ONLY } from '../../../documents/file-types.ts'
import { type ExactText, encodeInto, exactText } from '../../../documents/text/encoding.ts'
import { withLineEndsOf } from '../../../documents/text/line-ends.ts'
import { newDocument } from '../../../documents/write-document.ts'
import { writeFileAtomic } from '../../../storage/atomic-files.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import type { ProjectPaths } from './project-paths.ts'

const FILE_MODE = 0o644
const FOLDER_MODE = 0o755

/**
 * Null counts as absent for each field. An empty `old` is refused because indexOf would find it at
 * position 0 of any text.
 */
const changeSchema = z.object({
  content: z.string().nullish(),
  edits: z.array(z.object({ old: z.string().min(1), new: z.string() })).nullish(),
  append: z.boolean().nullish(),
})
type Edit = NonNullable<z.infer<typeof changeSchema>['edits']>[number]

/**
 * A final line break closes a line and starts no new one: "a\nb\n" splits into three parts but
 * counts as 2 lines, and an empty text counts as 0.
 */
const lineCount = (text: string): string => {
  const count = text.split('\n').length - (text.endsWith('\n') || text === '' ? 1 : 0)
  return `${count} ${count === 1 ? 'line' : 'lines'}`
}

function applyEdits(text: string, edits: readonly Edit[], display: string): string {
  // Each edit works on the result of the one before, so a later edit can match text that an
  // earlier one put in. A throw at any edit discards them all, since the result is only in memory.
  return edits.reduce((before, edit, index) => {
    const which = edits.length > 1 ? `Edit ${index + 1}: the` : 'The'
    const old = withLineEndsOf(before, edit.old)
    const at = before.indexOf(old)
    if (at < 0)
      throw new Error(
        `${which} old text is not in ${display}, so nothing was written. Copy it exactly from the file, with its indentation.`,
      )
    // The second search starts one character further on, so overlapping matches count as well:
    // "aa" in "aaa" is found at 0 and again at 1, and is refused.
    if (before.includes(old, at + 1))
      throw new Error(
        `${which} old text occurs more than once in ${display}, so nothing was written. Include more of the lines around it.`,
      )
    // The cut uses the length of the adapted `old`, which can differ from that of edit.old.
    // Joining slices inserts the new text literally, whereas String.replace would interpret
    // sequences such as $&.
    return before.slice(0, at) + withLineEndsOf(before, edit.new) + before.slice(at + old.length)
  }, text)
}

async function currentText(path: string, display: string): Promise<ExactText> {
  const bytes = await readFile(path).catch((error) => {
    if (errorCode(error) !== 'ENOENT') throw error
    throw new Error(`There is no file ${display} to edit. Pass content to create it.`)
  })
  const text = exactText(bytes)
  if (!text) throw new Error(`${display} is no text that could be written back as it is.`)
  return text
}

/** The text in the encoding of the file that it changes. */
function encoded(text: string, before: ExactText, display: string): Buffer {
  const bytes = encodeInto(before, text)
  if (!bytes)
    throw new Error(`${display} was read as ${before.encoding}, into which the new text does not fit.`)
  return bytes
}

const digestOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

export function createWriteFile(paths: ProjectPaths): WorkerTool {
  /** By path, the digests of the workbooks that the worker has made. */
  const workbooks = new Map<string, string>()

  /** A workbook can only be written whole, so one of the user is not touched. Other Office files can't be written. */
  async function refuseOfficeFile(path: string, isChange: boolean): Promise<void> {
    const name = basename(path)
    const guidance = /\.pdf$/i.test(name) ? TEXT_FILES_ONLY : officeToolGuidance(name, 'write', false)
    if (!guidance) return
    const found = await readFile(path).catch(() => null)
    // The digest has to match the worker's last write, so a workbook that was changed by someone
    // else since then no longer counts as its own.
    const isOwn = !found || digestOf(found) === workbooks.get(path)
    if (isChange || !isOwn || !isWorkbook(name)) throw new Error(guidance)
  }

  return {
    isReadOnly: () => false,
    async run(input, call) {
      // Invalid input leaves data undefined, so both fields are missing and the check below
      // answers with the usage message.
      const { data } = changeSchema.safeParse(input)
      const { content, edits, append } = data ?? {}
      // Equal values mean that both or neither were given. An empty string counts as content, so
      // an empty file can be written, but an empty list of edits counts as none.
      if ((typeof content === 'string') === Boolean(edits?.length))
        throw new Error('write_file needs either content or edits: [{"old": "...", "new": "..."}].')
      const { absolute, display } = await paths.pathFor(input.path, { write: true })
      const stats = await stat(absolute).catch(() => null)
      if (stats && !stats.isFile()) throw new Error(`${display || '.'} is a folder, not a file.`)
      await refuseOfficeFile(absolute, Boolean(edits?.length || append))

      // Comes after the checks of input, path and file type, so a call that they refuse never gets
      // here, and before the text is read, so edits apply to what is on disk afterwards.
      await call.beforeChange()
      // Appending to a file that does not exist leaves this undefined, and the content is then
      // written as a new document.
      const before = edits?.length || (append && stats) ? await currentText(absolute, display) : undefined
      const changed =
        before && (edits?.length ? applyEdits(before.text, edits, display) : before.text + content!)
      // Edits can leave an empty text, so `changed` is compared with undefined and not tested for
      // truth.
      const file =
        before && changed !== undefined
          ? { bytes: encoded(changed, before, display) }
          : newDocument(absolute, content!)
      if (!file) throw new Error('A new .xlsx needs its rows in content, as CSV with a header row.')
      // The last point at which a stop prevents the write. The folders are made only after it.
      call.signal.throwIfAborted()
      await mkdir(dirname(absolute), { recursive: true, mode: FOLDER_MODE })
      // The mode keeps a script executable.
      await writeFileAtomic(absolute, file.bytes, {
        mkdir: false,
        mode: stats ? stats.mode & 0o777 : FILE_MODE,
      })
      // Recorded only once the write has succeeded, from the very bytes written, so that the next
      // call recognises the workbook.
      if (isWorkbook(absolute)) workbooks.set(absolute, digestOf(file.bytes))
      if (edits?.length)
        return `Changed ${display}: ${edits.length === 1 ? '1 edit' : `${edits.length} edits`}.`
      if (append && stats) return `Added ${lineCount(content!)} to ${display}.`
      const written = `${stats ? 'Replaced' : 'Created'} ${display} (${lineCount(content!)}).`
      return 'note' in file && file.note ? `${written}\n${file.note}` : written
    },
  }
}
