import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'

/** The bytes of one file. */
interface Merge {
  current: Buffer
  from: Buffer
  to: Buffer
}

/**
 * Returns the current file with the step between two other versions of it, or null when that step and the user have changed
 * the same lines. `folder` gets the three files.
 */
export async function mergedWith(git: RunGit, folder: string, merge: Merge): Promise<Buffer | null> {
  for (const [name, bytes] of Object.entries(merge)) await writeFile(join(folder, name), bytes)
  try {
    // Without "-p" the result goes into the first file, byte for byte.
    await git(folder, ['merge-file', '--quiet', 'current', 'from', 'to'])
  } catch (error) {
    if (error instanceof GitError) return null
    throw error
  }
  return readFile(join(folder, 'current'))
}
