import { join } from 'node:path'
import { parseJson, textOr } from '../../../../shared/util/json.ts'
import { entriesOf, newestFirst, readText } from '../files.ts'

const HEAD_BYTES = 16_384

export interface UsedFolder {
  path: string
  at: number
}

export const claudeProjectsRoot = (home: string): string => join(home, '.claude', 'projects')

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
