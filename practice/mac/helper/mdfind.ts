import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type IndexedFile, indexedFiles } from './spotlight/indexed-files.ts'
import { spotlightTest, type Test } from './spotlight/query.ts'
import type { ToolRun } from './system-tools.ts'

const BUNDLE_QUERY = /^kMDItemCFBundleIdentifier == "(.+)"$/

function testOf(query: string, byName: boolean): Test {
  const bundle = BUNDLE_QUERY.exec(query)?.[1]
  if (bundle) {
    return async ({ path }) =>
      (await readFile(join(path, 'Contents/Info.plist'), 'utf8').catch(() => '')).includes(`>${bundle}<`)
  }
  if (query.includes('kMDItem')) return spotlightTest(query)
  const words = query.toLowerCase().split(/\s+/)
  return async ({ name, text }: IndexedFile) => {
    const searched = `${name}\n${byName ? '' : await text()}`.toLowerCase()
    return words.every((word) => searched.includes(word))
  }
}

/** Searches the home folder by a query, by name, by words in the name or content, or by an app's bundle id. */
export async function mdfind(home: string, args: string[]): Promise<ToolRun> {
  const [folder = home, ...rest] = args[0] === '-onlyin' ? args.slice(1) : [home, ...args]
  const byName = rest[0] === '-name'
  const query = rest[byName ? 1 : 0]
  if (!query) return { code: 1, stdout: '', stderr: 'Usage: mdfind [-onlyin directory] [-name] query\n' }
  const fits = testOf(query, byName)
  let stdout = ''
  // A search of the home folder leaves its Library out.
  const isLeftOut = (path: string) => folder === home && path.startsWith(join(home, 'Library/'))
  for (const file of await indexedFiles(folder))
    if (!isLeftOut(file.path) && (await fits(file))) stdout += `${file.path}\n`
  return { code: 0, stdout, stderr: '' }
}
