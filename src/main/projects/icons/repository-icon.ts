/*
 * Looks for an icon in a fixed list of places and returns the first file that the given function
 * can normalize. The folder counts before the name: public/logo.png wins over an
 * apple-touch-icon.png in the root, which is searched last. A file that cannot be normalized is
 * passed over.
 */
import { join } from 'node:path'
import type { ProjectIcon } from '../../../shared/ipc/project-knowledge.ts'
import { readInside } from '../files/read-inside.ts'
import { IMAGE_MAX_BYTES } from './normal-icon.ts'

const NAMES = ['apple-touch-icon.png', 'icon.png', 'favicon.png', 'logo.png', 'favicon.ico']
const FOLDERS = ['public', 'app', 'src/app', 'static', 'assets', 'src/assets', 'resources', 'build', '.']

/** The icon among a project's own files, where the usual frameworks keep it. */
export async function repositoryIcon(
  projectPath: string,
  normalize: (bytes: Buffer) => Promise<string | null>,
  signal: AbortSignal,
): Promise<ProjectIcon | null> {
  for (const location of FOLDERS.flatMap((folder) => NAMES.map((name) => join(folder, name)))) {
    if (signal.aborted) return null
    const bytes = await readInside(projectPath, join(projectPath, location), IMAGE_MAX_BYTES)
    const src = bytes && (await normalize(bytes))
    if (src) return { src, source: 'repository', location }
  }
  return null
}
