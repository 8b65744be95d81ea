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

/** "2026-10-09 22:51:04 +0000" */
const dateText = (date: Date) => date.toISOString().replace(/T(.*)\.\d+Z$/, ' $1 +0000')

/** The end of a file's line when `-attr` names an attribute. Nothing here was ever opened, so that date is missing. */
async function attributeText(name: string, { facts }: IndexedFile): Promise<string> {
  const { added, modified } = await facts()
  const dates: Partial<Record<string, Date>> = {
    kMDItemDateAdded: added,
    kMDItemFSContentChangeDate: modified,
  }
  return `   ${name} = ${dates[name] ? dateText(dates[name]) : '(null)'}`
}

/** Searches the home folder by a query, by name, by words in the name or content, or by an app's bundle id. */
export async function mdfind(home: string, args: string[]): Promise<ToolRun> {
  const rest = [...args]
  const option = (name: string) => (rest[0] === name ? rest.splice(0, 2)[1] : undefined)
  const attribute = option('-attr')
  const folder = option('-onlyin') ?? home
  const byName = rest[0] === '-name'
  const query = rest[byName ? 1 : 0]
  if (!query)
    return {
      code: 1,
      stdout: '',
      stderr: 'Usage: mdfind [-attr attribute] [-onlyin directory] [-name] query\n',
    }
  const fits = testOf(query, byName)
  let stdout = ''
  // A search of the home folder leaves its Library out.
  const isLeftOut = (path: string) => folder === home && path.startsWith(join(home, 'Library/'))
  for (const file of await indexedFiles(folder))
    if (!isLeftOut(file.path) && (await fits(file)))
      stdout += `${file.path}${attribute ? await attributeText(attribute, file) : ''}\n`
  return { code: 0, stdout, stderr: '' }
}
