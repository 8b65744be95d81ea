/*
 * Resolves a goal to one test file in two stages. A path written in the goal that exists under the
 * root wins without a walk of the tree. Otherwise the tree is walked once, and the named paths, or
 * else the words beside "test" or "tests", are compared with what was found. A candidate that fits
 * several files is dropped rather than guessed at.
 */
import { readdir, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'

const DEPTH_MAX = 6
const ENTRIES_MAX = 5000
const SKIPPED = new Set(
  'node_modules bower_components vendor dist build out coverage target Pods DerivedData __pycache__ venv'.split(
    ' ',
  ),
)
const ENDING = /\.(?:test|spec)\.[cm]?[jt]sx?$/
const NAMED = /(?:\.\/)?((?:[\w@.()[\]-]+\/)*[\w@.()[\]-]+\.(?:test|spec)\.[cm]?[jt]sx?)(?![\w/])/g
/**
 * The lookahead leaves "unit tests" unread, so "checkout unit tests" yields both `checkout` and
 * `unit`; `LEFT_OUT` then drops `unit`.
 */
const BEFORE = /\b([\w-]{3,40}) (?=(?:unit )?tests?\b)/g
const AFTER = /\btests? (?:for|of) (?:the )?([\w-]{3,40})/g
const LEFT_OUT = new Set('the one single focused this that unit failing single-file a run and my'.split(' '))

async function testFilesIn(root: string): Promise<string[]> {
  const found: string[] = []
  let left = ENTRIES_MAX
  async function walk(folder: string, depth: number): Promise<void> {
    const entries = await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])
    for (const entry of entries) {
      // The budget is shared by all levels of the walk; once it is spent, each returns and the
      // files found so far still count.
      if (left-- <= 0) return
      const path = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isFile() && ENDING.test(entry.name)) found.push(path)
      const isOpen = entry.isDirectory() && !entry.name.startsWith('.') && !SKIPPED.has(entry.name)
      if (isOpen && depth < DEPTH_MAX) await walk(path, depth + 1)
    }
  }
  await walk('', 0)
  return found
}

const only = (files: readonly string[]): string | undefined => (files.length === 1 ? files[0] : undefined)

/** The one test file that a goal names or means, from the project root. */
export async function testFileFromGoal(goal: string, root: string): Promise<string | undefined> {
  const named = [...goal.matchAll(NAMED)].map(([, path]) => path!)
  for (const path of named) {
    const found = await stat(join(root, path)).catch(() => null)
    if (found?.isFile()) return path
  }
  const text = goal.toLowerCase()
  const words = [...text.matchAll(BEFORE), ...text.matchAll(AFTER)]
    .map(([, word]) => word!)
    .filter((word) => !LEFT_OUT.has(word))
  if (named.length === 0 && words.length === 0) return undefined

  const files = await testFilesIn(root)
  // A goal that names a file ends here, even with no match; its words are not tried.
  if (named.length > 0)
    return only(
      files.filter((file) => named.some((path) => file.endsWith(path) || basename(file) === basename(path))),
    )
  // `user-card` and `userCard.spec.tsx` both come down to `usercard`.
  const bare = (name: string) => name.replace(/[-_]/g, '')
  const nameOf = (file: string) => basename(file).replace(ENDING, '').toLowerCase()
  return words
    .map((word) => only(files.filter((file) => bare(nameOf(file)) === bare(word))))
    .find((file) => file !== undefined)
}
