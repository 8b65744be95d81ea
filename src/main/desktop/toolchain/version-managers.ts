/*
 * Lists the bin and shim folders where version managers and per-user installers put tools under a
 * home folder. For nvm it reads the default alias and picks one matching installed version; for
 * the rest it tries fixed paths. Folders that do not exist are dropped, and unreadable nvm data
 * yields no entry instead of an error.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'

const FNM_FOLDERS = ['.local/share/fnm', 'Library/Application Support/fnm', '.fnm']
const TOOL_FOLDERS = [
  '.volta/bin',
  '.asdf/shims',
  '.local/share/mise/shims',
  '.bun/bin',
  'Library/pnpm',
  '.local/share/pnpm',
  '.npm-global/bin',
  '.local/bin',
  '.cargo/bin',
  '.deno/bin',
]

function defaultAlias(nvm: string): string {
  try {
    return readFileSync(join(nvm, 'alias/default'), 'utf8').trim().replace(/^v/, '')
  } catch {
    return ''
  }
}

function nvmBin(nvm: string): string[] {
  try {
    const versions = join(nvm, 'versions/node')
    // Numeric comparison ranks v18.19.1 above v18.2.0 and v20 above v9.
    const newestFirst = readdirSync(versions)
      .filter((name) => /^v\d/.test(name))
      .sort((a, b) => b.localeCompare(a, 'en', { numeric: true }))
    const alias = defaultAlias(nvm)
    const wanted = newestFirst.find((name) => `${name}.`.startsWith(`v${alias}.`)) ?? newestFirst[0]
    return wanted ? [join(versions, wanted, 'bin')] : []
  } catch {
    return []
  }
}

/** The folders of version managers and per-user installers that exist, in search order. */
export function versionManagerDirectories(home: string, nvmDir = ''): string[] {
  // A relative nvmDir is ignored in favour of .nvm in the home folder.
  return [
    ...nvmBin(isAbsolute(nvmDir) ? nvmDir : join(home, '.nvm')),
    ...FNM_FOLDERS.map((folder) => join(home, folder, 'aliases/default/bin')),
    ...TOOL_FOLDERS.map((folder) => join(home, folder)),
  ].filter((folder) => existsSync(folder))
}
