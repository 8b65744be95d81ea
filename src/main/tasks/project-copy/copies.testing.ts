/*
 * Helpers for tests of project copies: one builds the copies with a chosen home folder, blocked
 * folders and git runner, while tools still run for real; the other turns a folder into a plain
 * record that tests can compare.
 */
import { lstatSync, readdirSync, readFileSync, readlinkSync } from 'node:fs'
import { join, relative } from 'node:path'
import { runTool } from '../../../platform/run-tool.ts'
import { createFetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import { runGitOf } from '../../desktop/toolchain/git/git.testing.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { createProjectCopies } from './project-copies.ts'

interface CopiesSetting {
  blocked?: readonly string[]
  runGit?: RunGit
  now?(): number
  beforeLsof?(): void
}

export function copiesFor(
  home: string,
  { blocked = [], runGit = runGitOf(home), now, beforeLsof }: CopiesSetting = {},
) {
  return createProjectCopies({
    os: {
      name: 'linux',
      homeFolder: home,
      async run(program, ...rest) {
        if (program.endsWith('lsof')) beforeLsof?.()
        return runTool(program, ...rest)
      },
    },
    runGit,
    now,
    fetchOrigin: createFetchOrigin(runGit, {}),
    // The added slashes make a folder block itself and what lies below it, but no neighbour:
    // "/p/a" blocks "/p/a/x", not "/p/ab".
    isBlockedPath: (path) => blocked.some((folder) => `${path}/`.startsWith(`${folder}/`)),
    blockedWithin: (root) =>
      blocked.filter((folder) => folder.startsWith(`${root}/`)).map((folder) => relative(root, folder)),
  })
}

/** Every file below a folder, byte for byte. A link is shown with its target. */
export function filesBelow(root: string): Record<string, string> {
  const paths = (readdirSync(root, { recursive: true }) as string[]).filter(
    (path) =>
      !/(?:^|\/)(?:\.git|node_modules)(?:\/|$)/.test(path) && !lstatSync(join(root, path)).isDirectory(),
  )
  return Object.fromEntries(
    paths.sort().map((path) => {
      // Latin-1 maps each byte to one character, so files that are no valid UTF-8 still differ in
      // the record when their bytes differ.
      const file = join(root, path)
      return [
        path,
        lstatSync(file).isSymbolicLink() ? `-> ${readlinkSync(file)}` : readFileSync(file, 'latin1'),
      ]
    }),
  )
}
