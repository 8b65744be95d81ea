import { isUtf8 } from 'node:buffer'
import { mkdir, readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { z } from 'zod'
import { writeFileAtomic } from '../../../storage/atomic-files.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import type { ProjectPaths } from './project-paths.ts'

const FILE_MODE = 0o644
const FOLDER_MODE = 0o755

const changeSchema = z.object({
  content: z.string().nullish(),
  edits: z.array(z.object({ old: z.string().min(1), new: z.string() })).nullish(),
  append: z.boolean().nullish(),
})
type Edit = NonNullable<z.infer<typeof changeSchema>['edits']>[number]

const lineCount = (text: string): string => {
  const count = text.split('\n').length - (text.endsWith('\n') || text === '' ? 1 : 0)
  return `${count} ${count === 1 ? 'line' : 'lines'}`
}

/** A model writes "\n" also where the file has "\r\n". */
const withLineEndsOf = (file: string, text: string): string =>
  file.includes('\r\n') && !/(?<!\r)\n/.test(file) ? text.replace(/\r?\n/g, '\r\n') : text

function applyEdits(text: string, edits: readonly Edit[], display: string): string {
  return edits.reduce((before, edit, index) => {
    const which = edits.length > 1 ? `Edit ${index + 1}: the` : 'The'
    const old = withLineEndsOf(before, edit.old)
    const at = before.indexOf(old)
    if (at < 0)
      throw new Error(
        `${which} old text is not in ${display}, so nothing was written. Copy it exactly from the file, with its indentation.`,
      )
    if (before.includes(old, at + 1))
      throw new Error(
        `${which} old text occurs more than once in ${display}, so nothing was written. Include more of the lines around it.`,
      )
    return before.slice(0, at) + withLineEndsOf(before, edit.new) + before.slice(at + old.length)
  }, text)
}

async function currentText(path: string, display: string): Promise<string> {
  const bytes = await readFile(path).catch((error) => {
    if (errorCode(error) !== 'ENOENT') throw error
    throw new Error(`There is no file ${display} to edit. Pass content to create it.`)
  })
  if (!isUtf8(bytes) || bytes.includes(0))
    throw new Error(`${display} is not UTF-8 text, so an edit would damage it.`)
  return bytes.toString('utf8')
}

export function createWriteFile(paths: ProjectPaths): WorkerTool {
  return {
    isReadOnly: () => false,
    async run(input, call) {
      const { data } = changeSchema.safeParse(input)
      const { content, edits, append } = data ?? {}
      if ((typeof content === 'string') === Boolean(edits?.length))
        throw new Error('write_file needs either content or edits: [{"old": "...", "new": "..."}].')
      const { absolute, display } = await paths.pathFor(input.path, { write: true })
      const stats = await stat(absolute).catch(() => null)
      if (stats && !stats.isFile()) throw new Error(`${display || '.'} is a folder, not a file.`)

      await call.beforeChange()
      const before = edits?.length || (append && stats) ? await currentText(absolute, display) : ''
      const text = edits?.length ? applyEdits(before, edits, display) : before + content!
      call.signal.throwIfAborted()
      await mkdir(dirname(absolute), { recursive: true, mode: FOLDER_MODE })
      // The mode keeps a script executable.
      await writeFileAtomic(absolute, text, { mkdir: false, mode: stats ? stats.mode & 0o777 : FILE_MODE })
      if (edits?.length)
        return `Changed ${display}: ${edits.length === 1 ? '1 edit' : `${edits.length} edits`}.`
      if (append && stats) return `Added ${lineCount(content!)} to ${display}.`
      return `${stats ? 'Replaced' : 'Created'} ${display} (${lineCount(text)}).`
    },
  }
}
