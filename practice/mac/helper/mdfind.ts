import { readdir, readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ToolRun } from './system-tools.ts'

const CONTENT_MAX_BYTES = 1_000_000
const BUNDLE_QUERY = /^kMDItemCFBundleIdentifier == "(.+)"$/

async function contentOf(path: string): Promise<string> {
  const facts = await stat(path).catch(() => null)
  return facts?.isFile() && facts.size <= CONTENT_MAX_BYTES ? readFile(path, 'utf8').catch(() => '') : ''
}

/** Like the real index, this leaves out hidden files and folders. */
async function indexed(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const listed = entries
    .filter(({ name }) => !name.startsWith('.'))
    .map(async (entry) => {
      const path = join(folder, entry.name)
      return [path, ...(entry.isDirectory() ? await indexed(path) : [])]
    })
  return (await Promise.all(listed)).flat()
}

/** Searches the home folder by name, by words in the name or content, or by an app's bundle id. */
export async function mdfind(home: string, args: string[]): Promise<ToolRun> {
  const [folder = home, ...rest] = args[0] === '-onlyin' ? args.slice(1) : [home, ...args]
  const byName = rest[0] === '-name'
  const query = rest[byName ? 1 : 0]
  if (!query) return { code: 1, stdout: '', stderr: 'Usage: mdfind [-onlyin directory] [-name] query\n' }
  const bundle = BUNDLE_QUERY.exec(query)?.[1]
  const words = query.toLowerCase().split(/\s+/)

  async function matches(path: string): Promise<boolean> {
    if (bundle) return (await contentOf(join(path, 'Contents/Info.plist'))).includes(`>${bundle}<`)
    const text = `${basename(path)}\n${byName ? '' : await contentOf(path)}`.toLowerCase()
    return words.every((word) => text.includes(word))
  }

  let stdout = ''
  const isWithin = (path: string) => path.startsWith(join(folder, '/'))
  for (const path of (await indexed(home)).filter(isWithin)) if (await matches(path)) stdout += `${path}\n`
  return { code: 0, stdout, stderr: '' }
}
