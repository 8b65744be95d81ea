import { basename, join, relative } from 'node:path'
import { holdsWords } from '../../../../shared/ranking/words.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import type { FolderReader } from '../../../desktop/folder-reader.ts'

const MAX_LINE_CHARS = 200
const NOTE = /\.md$/i

export interface FoundNote {
  /** Inside the vault. */
  path: string
  title: string
  /** The first line with one of the words. */
  line?: string
}

/** Lists the notes below a folder. Folders that begin with a dot hold settings and deleted notes. */
async function* notesIn(reader: Pick<FolderReader, 'entries'>, folder: string): AsyncGenerator<string> {
  for (const entry of await reader.entries(folder)) {
    const path = join(folder, entry.name)
    if (entry.isDirectory() && !entry.name.startsWith('.')) yield* notesIn(reader, path)
    else if (entry.isFile() && NOTE.test(entry.name)) yield path
  }
}

/** Finds the notes whose name or text has all the words, those with them in the name first. */
export async function findNotes(
  reader: Pick<FolderReader, 'entries' | 'text'>,
  vault: string,
  words: readonly string[],
  signal?: AbortSignal,
): Promise<FoundNote[]> {
  const named: FoundNote[] = []
  const others: FoundNote[] = []
  for await (const path of notesIn(reader, vault)) {
    signal?.throwIfAborted()
    const title = basename(path).replace(NOTE, '')
    const note = { path: relative(vault, path), title }
    if (holdsWords(title, words)) {
      named.push(note)
      continue
    }
    const text = await reader.text(path)
    if (text === null || !holdsWords(`${title}\n${text}`, words)) continue
    const line = text.split('\n').find((each) => words.some((word) => normText(each).includes(word)))
    others.push({ ...note, ...(line && { line: ellipsize(line.trim(), MAX_LINE_CHARS) }) })
  }
  return [...named, ...others]
}
