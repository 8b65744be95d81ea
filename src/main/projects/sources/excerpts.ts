import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import { cutWithNote } from '../../../shared/util/cut-text.ts'
import { readText } from '../../storage/read-files.ts'
import type { PathRules } from '../signals/project-folder.ts'
import { filesIn } from '../signals/repository-signals.ts'
import { stripImportLines } from './import-lines.ts'
import { pickKeyFiles } from './key-files.ts'

const FILE_BYTES = 64_000
const EXCERPT_CHARS = 1500

export interface SourceExcerpt {
  /** Relative to the project. */
  path: string
  text: string
}

/** The beginnings of the files that show best how a project works, without imports and keys. */
export async function readExcerpts(os: PathRules, folder: string): Promise<SourceExcerpt[]> {
  const paths = pickKeyFiles(await filesIn(os, folder))
  const texts = await Promise.all(paths.map((path) => readText(os.path.join(folder, path), FILE_BYTES)))
  return paths.flatMap((path, at) => {
    const text = cutWithNote(redactSecretShapes(stripImportLines(texts[at] ?? '')).trim(), EXCERPT_CHARS)
    return text ? { path, text } : []
  })
}
