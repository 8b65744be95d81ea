import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { FilePatch } from '../patch/read-patch.ts'

const STEP = /^@@ -(\d+)(?:,(\d+))? \+\d+(?:,(\d+))? @@/gm

/** How the lines of a file have moved from one version to another. */
async function lineMoves(
  git: RunGit,
  folder: string,
  from: Buffer,
  to: Buffer,
): Promise<(line: number) => number> {
  await writeFile(join(folder, 'from'), from)
  await writeFile(join(folder, 'to'), to)
  const output = join(folder, 'steps')
  try {
    await git(folder, ['diff', '--no-index', '--text', '--unified=0', `--output=${output}`, 'from', 'to'])
  } catch (error) {
    // It fails when the files differ.
    if (!(error instanceof GitError)) throw error
  }
  const steps = [...(await readFile(output, 'latin1')).matchAll(STEP)].map(
    ([, start, removed = '1', added = '1']) => ({
      // A step that only adds lines names the line before them.
      last: Number(start) + Math.max(0, Number(removed) - 1),
      growth: Number(added) - Number(removed),
    }),
  )
  return (line) => steps.reduce((at, { last, growth }) => (last < line ? at + growth : at), line)
}

/** Returns the patch of a file with its hunks where the user's version has their lines now. */
export async function movedHunks(
  git: RunGit,
  folder: string,
  file: FilePatch,
  { found, mine }: { found: Buffer; mine: Buffer },
): Promise<FilePatch> {
  const moved = await lineMoves(git, folder, found, mine)
  const hunks = file.hunks.map((hunk) => {
    const start = moved(hunk.start)
    return { ...hunk, start, count: moved(hunk.start + hunk.count) - start }
  })
  return { ...file, hunks }
}
