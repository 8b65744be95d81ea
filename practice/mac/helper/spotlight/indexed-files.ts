import { readdir, readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'

const CONTENT_MAX_BYTES = 1_000_000

/** The content types of a file: its own first, and then those that it belongs to. */
const TYPES: Record<string, string[]> = {
  '.pdf': ['com.adobe.pdf'],
  '.txt': ['public.plain-text', 'public.text'],
  '.md': ['net.daringfireball.markdown', 'public.plain-text', 'public.text'],
  '.csv': ['public.comma-separated-values-text', 'public.text'],
  '.docx': ['org.openxmlformats.wordprocessingml.document'],
  '.xlsx': ['org.openxmlformats.spreadsheetml.sheet', 'public.spreadsheet'],
  '.pptx': ['org.openxmlformats.presentationml.presentation', 'public.presentation'],
  '.png': ['public.png', 'public.image'],
  '.jpg': ['public.jpeg', 'public.image'],
  '.ts': ['public.source-code', 'public.plain-text', 'public.text'],
  '.zip': ['public.zip-archive', 'public.archive'],
}

export interface IndexedFile {
  path: string
  name: string
  types: string[]
  size: number
  modified: Date
  added: Date
  text(): Promise<string>
}

async function factsOf(path: string, name: string): Promise<IndexedFile | undefined> {
  const facts = await stat(path).catch(() => null)
  if (!facts) return undefined
  return {
    ...{ path, name, size: facts.size, modified: facts.mtime, added: facts.birthtime },
    types: facts.isDirectory() ? ['public.folder'] : (TYPES[extname(name).toLowerCase()] ?? ['public.data']),
    text: async () =>
      facts.isFile() && facts.size <= CONTENT_MAX_BYTES ? readFile(path, 'utf8').catch(() => '') : '',
  }
}

/** Lists what the system's index knows below a folder. Like the real one, it leaves out hidden files and folders. */
export async function indexedFiles(folder: string): Promise<IndexedFile[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const listed = entries
    .filter(({ name }) => !name.startsWith('.'))
    .map(async (entry) => {
      const path = join(folder, entry.name)
      const [own, inner] = await Promise.all([
        factsOf(path, entry.name),
        entry.isDirectory() ? indexedFiles(path) : [],
      ])
      return own ? [own, ...inner] : inner
    })
  return (await Promise.all(listed)).flat()
}
