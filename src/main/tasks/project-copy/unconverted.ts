import { appendFile, lstat, mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** It stands above every other attribute of a repository, also above those in its ".gitattributes". */
const ATTRIBUTES = '* -text -eol -filter -ident -working-tree-encoding'
const SETTINGS = '[core]\n\tautocrlf = false\n\tsparseCheckout = false\n'

/** Lets git read and write the files of a repository in a copy byte for byte. */
export async function keepFilesUnconverted(folder: string): Promise<void> {
  const own = join(folder, '.git')
  // A further worktree has the settings of the repository that it belongs to.
  if (!(await lstat(own)).isDirectory()) return
  const attributes = join(own, 'info/attributes')
  if ((await readFile(attributes, 'utf8').catch(() => '')).includes(ATTRIBUTES)) return
  await mkdir(join(own, 'info'), { recursive: true })
  await appendFile(join(own, 'config'), SETTINGS)
  await appendFile(attributes, `\n${ATTRIBUTES}\n`)
}
