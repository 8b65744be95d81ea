import { realpath, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { wordSet } from '../../../shared/util/words.ts'
import { pathProblem } from './page-request.ts'

/** Folders that start a program when they are opened. */
const EXECUTABLE_BUNDLES = wordSet(
  '.app .prefpane .workflow .action .pkg .mpkg .plugin .bundle .saver .qlgenerator',
)
/** Files that open in a viewer or an editor. Any other could be a program or a script. */
const DOCUMENTS = wordSet(`
  .pdf .txt .md .rtf .csv .tsv .log .doc .docx .odt .pages .xls .xlsx .ods .numbers .ppt .pptx .odp .key .png .jpg .jpeg .gif
  .webp .heic .svg .bmp .tif .tiff .mp3 .m4a .wav .aac .flac .mp4 .mov .m4v .mkv .avi .webm .json .xml .yml .yaml .epub .ics .vcf .zip`)
export const isDocument = (path: string): boolean => DOCUMENTS.has(extname(path).toLowerCase())

/** As a compiler writes a place: "main.ts:12:5". */
const LINE_AND_COLUMN = /:\d+(?::\d+)?$/

export interface ResultOpener {
  isBlocked(path: string): boolean
  /** Rejects when no application opens it. */
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
}
export type OpenedResult = { ok: true; revealed?: true } | { ok: false; error: string }

const refused = (error: string): OpenedResult => ({ ok: false, error })

/** Opens a document or a folder of a task's result. What could run is only shown in its folder. */
export async function openResultArtifact(path: unknown, host: ResultOpener): Promise<OpenedResult> {
  const problem = pathProblem(path, host.isBlocked)
  if (problem) return refused(problem)
  const given = path as string
  async function reveal(real: string): Promise<OpenedResult> {
    await host.showInFolder(real)
    return { ok: true, revealed: true }
  }

  try {
    const real = await realpath(given).catch(() => realpath(given.replace(LINE_AND_COLUMN, '')))
    const blocked = pathProblem(real, host.isBlocked)
    if (blocked) return refused(blocked)
    const facts = await stat(real)
    if (!facts.isFile() && !facts.isDirectory()) return refused('This item is not a regular file or folder.')
    if (facts.isDirectory() ? EXECUTABLE_BUNDLES.has(extname(real).toLowerCase()) : !isDocument(real))
      return await reveal(real)
    try {
      await host.openPath(real)
      return { ok: true }
    } catch {
      return refused(
        facts.isDirectory() ? 'The folder could not be opened.' : 'No application could open this file.',
      )
    }
  } catch {
    return refused('This artifact is missing or is no longer accessible.')
  }
}
