import { readFile, realpath } from 'node:fs/promises'
import { join, relative, resolve, sep } from 'node:path'
import type { InstructionBundle } from '../../../shared/backend/protocol/worker-turn.ts'
import { cutWithNote } from '../../../shared/util/cut-text.ts'
import { errorCode } from '../../storage/disk-full.ts'
import { isInside } from '../is-inside.ts'

/** The files in which projects tell coding agents how to work. */
const NAMES = [
  'AGENTS.md',
  'CLAUDE.md',
  'GEMINI.md',
  '.cursorrules',
  join('.github', 'copilot-instructions.md'),
]
const FILE_MAX_CHARS = 40_000

/** The folder and those above it, from the root down. */
function foldersDownTo(root: string, folder: string): string[] {
  const steps = relative(root, folder).split(sep).filter(Boolean)
  return [root, ...steps.map((_step, at) => join(root, ...steps.slice(0, at + 1)))]
}

/**
 * Reads the instruction files that apply to the project and to the given folders in it. They come from the user's own
 * project, since the worker could change those in its copy. Throws for a file that leads out of the project.
 */
export async function loadProjectInstructions(
  { sourceRoot, sourcePath }: { sourceRoot: string; sourcePath: string },
  directories: readonly string[],
): Promise<InstructionBundle> {
  const wanted = [sourcePath, ...directories.map((each) => resolve(sourcePath, each))]
  const folders = new Set(
    wanted
      .filter((folder) => isInside(sourceRoot, folder))
      .flatMap((folder) => foldersDownTo(sourceRoot, folder)),
  )
  const root = await realpath(sourceRoot).catch(() => undefined)
  // The user has moved the project; the task goes on in its copy.
  if (root === undefined) return { files: [] }
  const files = new Map<string, { path: string; text: string }>()
  for (const folder of folders) {
    for (const name of NAMES) {
      const path = join(folder, name)
      const real = await realpath(path).catch((error) => {
        if (errorCode(error) === 'ENOENT' || errorCode(error) === 'ENOTDIR') return undefined
        throw error
      })
      // Projects often link one of these files to another.
      if (real === undefined || files.has(real)) continue
      const shown = relative(sourceRoot, path).split(sep).join('/')
      if (!isInside(root, real))
        throw new Error(`The project's instruction file ${shown} is a link that leads out of the project.`)
      const text = (await readFile(real, 'utf8')).trim()
      if (text) files.set(real, { path: shown, text: cutWithNote(text, FILE_MAX_CHARS) })
    }
  }
  return { files: [...files.values()] }
}
