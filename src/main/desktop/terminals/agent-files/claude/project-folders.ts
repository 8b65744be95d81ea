import { join } from 'node:path'
import { parseJson, textOr } from '../../../../../shared/util/json.ts'
import { entriesOf, isDir, newestFirst, readText } from '../../../../storage/read-files.ts'

const HEAD_BYTES = 16_384

export interface UsedFolder {
  path: string
  at: number
}

/** Where Claude Code keeps its settings, its transcripts and the files of its running processes. */
export const claudeHome = (home: string): string => process.env.CLAUDE_CONFIG_DIR || join(home, '.claude')

export const claudeProjectsRoot = (home: string): string => join(claudeHome(home), 'projects')

/** The folder with the transcripts of the sessions that began in a project. A long path ends in a hash, and isn't found. */
export const transcriptFolder = (home: string, projectPath: string): string =>
  join(claudeProjectsRoot(home), projectPath.replace(/[^a-z\d]/gi, '-'))

/** The project whose transcripts a folder has. Its name has "-" for "/", so only the disk tells which "-" is which. */
export async function decodeProjectDir(name: string): Promise<string> {
  let [prefix, pending] = ['', '']
  for (const piece of name.split('-').filter(Boolean)) {
    pending = pending ? `${pending}-${piece}` : piece
    if (await isDir(`${prefix}/${pending}`)) [prefix, pending] = [`${prefix}/${pending}`, '']
  }
  return pending ? `${prefix}/${pending}` : prefix
}

/** The string values of a key in a transcript. The text may begin or end in the middle of a record. */
export const transcriptValues = (text: string, key: string): string[] =>
  [...text.matchAll(new RegExp(String.raw`"${key}":\s*("(?:[^"\\\n]|\\.)*")`, 'g'))].flatMap(
    ([, quoted]) => textOr(parseJson(quoted!), '') || [],
  )

/** The working folders of the most recent Claude Code sessions. */
export async function claudeProjectFolders(home: string, limit = 60): Promise<UsedFolder[]> {
  const root = claudeProjectsRoot(home)
  const projects = (await entriesOf(root)).filter((entry) => entry.isDirectory())
  const recent = await newestFirst(projects.map(({ name }) => join(root, name)))
  const folders: UsedFolder[] = []
  for (const project of recent.slice(0, limit)) {
    const transcripts = (await entriesOf(project.path)).filter(({ name }) => name.endsWith('.jsonl'))
    const [newest] = await newestFirst(transcripts.map(({ name }) => join(project.path, name)))
    if (!newest) continue
    const [path] = transcriptValues((await readText(newest.path, HEAD_BYTES)) ?? '', 'cwd')
    if (path) folders.push({ path, at: newest.at })
  }
  return folders
}
