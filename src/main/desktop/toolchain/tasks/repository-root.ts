import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'

const LEVELS_MAX = 12
const MARKS = ['.git', 'pnpm-workspace.yaml', 'lerna.json']

/** The nearest folder, from this one upward, that is the top of a repository or a workspace. */
export function repositoryRoot(folder: string): string | undefined {
  for (let at = folder, level = 0; level < LEVELS_MAX; at = dirname(at), level++) {
    if (MARKS.some((name) => existsSync(join(at, name)))) return at
    if (at === dirname(at)) return undefined
  }
  return undefined
}
