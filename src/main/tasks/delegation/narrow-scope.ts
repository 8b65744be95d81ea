import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { wordsOf } from '../../../shared/ranking/words.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { CopyBudget, REPOSITORY_FILES_MAX } from '../project-copy/create/copy-budget.ts'
import { folderFiles } from '../project-copy/create/folder-files.ts'

type IsBlocked = (path: string) => boolean

const DEPTH_MAX = 5
const LEFT_OUT = new Set(['.git', 'node_modules'])

const entriesOf = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => [])

/** Returns undefined outside a repository. */
async function gitFileCount(runGit: RunGit, folder: string): Promise<number | undefined> {
  const args = ['ls-files', '-z', '--cached', '--others', '--exclude-standard', '--', '.']
  const names = await runGit(folder, args).catch(() => undefined)
  return names === undefined ? undefined : names.split('\0').length - 1
}

/** Whether a task's private copy has room for the folder. */
async function fitsCopy(runGit: RunGit, folder: string, isBlockedPath: IsBlocked): Promise<boolean> {
  const known = await gitFileCount(runGit, folder)
  if (known !== undefined) return known <= REPOSITORY_FILES_MAX
  const budget = new CopyBudget()
  return folderFiles(folder, isBlockedPath, budget).then(
    () => true,
    // The copy says better why a folder can't be read.
    () => !budget.isFull,
  )
}

/** The subfolder that the words name best: by the share and number of its name's words that they hold. */
export function bestChild(names: readonly string[], said: string): string | undefined {
  const words = wordsOf(said)
  /** Written with a capital inside a sentence, as names are. */
  const capitals = new Set(
    [...said.matchAll(/(?<=[^.!?\s]\s|\()\p{Lu}[\p{L}\p{N}]*/gu)].flatMap(([word]) => wordsOf(word)),
  )
  const rated = names.flatMap((name) => {
    const parts = wordsOf(name)
    const hits = parts.filter((part) => words.includes(part))
    if (hits.length === 0) return []
    const weight = hits.reduce(
      (sum, part) => sum + words.filter((word) => word === part).length + (capitals.has(part) ? 1000 : 0),
      0,
    )
    return [{ name, score: hits.length / parts.length + hits.length, weight }]
  })
  return rated.sort((a, b) => b.score - a.score || b.weight - a.weight || a.name.length - b.name.length)[0]
    ?.name
}

/** The folder, or the part of it that the words mean when it is too large to copy. Undefined when they name no part. */
export async function narrowScope(
  runGit: RunGit,
  folder: string,
  said: string,
  isBlockedPath: IsBlocked,
): Promise<string | undefined> {
  let scope = folder
  for (let depth = 0; depth < DEPTH_MAX; depth++) {
    if (await fitsCopy(runGit, scope, isBlockedPath)) return scope
    const folders = (await entriesOf(scope)).filter(
      (entry) => entry.isDirectory() && !entry.name.startsWith('.') && !LEFT_OUT.has(entry.name),
    )
    const child = bestChild(
      folders.map(({ name }) => name),
      said,
    )
    if (!child) return undefined
    scope = join(scope, child)
  }
  return undefined
}
