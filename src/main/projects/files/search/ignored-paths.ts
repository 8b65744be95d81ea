import { join } from 'node:path'
import { readRegularFileSync } from '../../../desktop/toolchain/read-regular-file.ts'
import { type PathTest, searchGlobMatcher } from '../glob.ts'

/** What the ".gitignore" at the top of the project leaves out, such as build results. Those of its folders are not read. */
export function ignoredPaths(root: string): PathTest {
  const rules = (readRegularFileSync(join(root, '.gitignore')) ?? '')
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
    .map((line) => ({
      isKept: line.startsWith('!'),
      matches: searchGlobMatcher(line.replace(/^!/, '').replace(/\/(?:\*\*?)?$/, '')),
    }))
  return (path) => rules.findLast(({ matches }) => matches(path))?.isKept === false
}
