/*
 * Lists a folder with everything below it and gives each entry its content types by extension.
 * Sizes, dates and text are read from the disk only when a caller asks for them, so a long listing
 * costs no stat or read per file.
 */
import { readdir, readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'

/**
 * Up to and including this size, text() reads a file. A longer one counts as having no text.
 */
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
  facts(): Promise<{ size: number; modified: Date; added: Date }>
  text(): Promise<string>
}

/** Lists what the system's index knows below a folder. Like the real one, it leaves out hidden files and folders. */
export async function indexedFiles(folder: string): Promise<IndexedFile[]> {
  // A folder that is missing or can't be read gives an empty list and no error.
  const entries = await readdir(folder, { withFileTypes: true, recursive: true }).catch(() => [])
  return entries.flatMap((entry) => {
    const { name, parentPath } = entry
    const path = join(parentPath, name)
    // Tests only the part below `folder`: for the folder /a/.b, the file /a/.b/c is kept and
    // /a/.b/.c/d is left out.
    if (/\/\./.test(path.slice(folder.length))) return []
    return {
      path,
      name,
      types: entry.isDirectory()
        ? ['public.folder']
        : (TYPES[extname(name).toLowerCase()] ?? ['public.data']),
      async facts() {
        const { size, mtime, birthtime } = await stat(path)
        return { size, modified: mtime, added: birthtime }
      },
      async text() {
        const isShort = entry.isFile() && (await stat(path)).size <= CONTENT_MAX_BYTES
        // Folders, long files and files that can't be read all give an empty text, so a search can
        // go on.
        return isShort ? readFile(path, 'utf8').catch(() => '') : ''
      },
    }
  })
}
