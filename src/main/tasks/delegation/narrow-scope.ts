import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'

/** More files than this take too long to copy for a task. */
const FILES_MAX = 50_000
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

/** Counts files and folders. The count ends soon after it has passed the limit. */
async function filesBelow(folder: string, count = 0): Promise<number> {
  let total = count
  for (const entry of await entriesOf(folder)) {
    if (total > FILES_MAX) break
    if (entry.isSymbolicLink() || LEFT_OUT.has(entry.name)) continue
    total = entry.isDirectory() ? await filesBelow(join(folder, entry.name), total + 1) : total + 1
  }
  return total
}

const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)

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
export async function narrowScope(runGit: RunGit, folder: string, said: string): Promise<string | undefined> {
  let scope = folder
  for (let depth = 0; depth < DEPTH_MAX; depth++) {
    const count = (await gitFileCount(runGit, scope)) ?? (await filesBelow(scope))
    if (count <= FILES_MAX) return scope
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
