import { lstat, mkdir, readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { copyFiles } from './copy-files.ts'

const LISTING_MAX_BYTES = 64_000_000
/** Attributes that make git write other bytes than it has stored, or compare other ones. */
const CONVERTS = /\b(?:text|eol|crlf|filter|ident|working-tree-encoding)\b/
const CONVERTING_SETTINGS =
  /^core\.(?:autocrlf\n(?!false$|no$|off$|0$)|(?:filemode|symlinks)\n(?:false|no|off|0)$|sparsecheckout\n(?:true|yes|on|1)$|attributesfile\n)/s
/** Git doesn't look at the files that the user has marked so: "h" for assumed unchanged, "S" for skipped. */
const UNWATCHED = /(?:^|\0)[a-zS] /

interface WorkTreeDeps {
  git: RunGit
  homeFolder: string
  isBlockedPath(path: string): boolean
}

/** Whether the unchanged files on the disk hold exactly what git has stored, so that a checkout brings the same. */
async function isStoredAsIs({ git, homeFolder }: WorkTreeDeps, root: string): Promise<boolean> {
  const options = { maxBytes: LISTING_MAX_BYTES }
  const [settings, rows, names, info] = await Promise.all([
    git(root, ['config', '--list', '--null'], options),
    git(root, ['ls-files', '-v', '-z'], options),
    git(root, ['ls-files', '-z', '--', ':(glob)**/.gitattributes'], options),
    git(root, ['rev-parse', '--git-path', 'info/attributes']),
  ])
  if (settings.split('\0').some((setting) => CONVERTING_SETTINGS.test(setting)) || UNWATCHED.test(rows))
    return false
  const ofUser = join(homeFolder, '.config/git/attributes')
  for (const name of [...names.split('\0').filter(Boolean), info.trimEnd(), ofUser])
    if (CONVERTS.test(await readFile(resolve(root, name), 'utf8').catch(() => ''))) return false
  return true
}

/** Fills the copy with the files that git knows in the project, as they lie there on the disk. */
export async function copyKnownFiles(
  deps: WorkTreeDeps,
  root: string,
  copy: string,
  head: string,
): Promise<void> {
  const { git, isBlockedPath } = deps
  if (await isStoredAsIs(deps, root)) {
    await git(copy, ['checkout', '--quiet', '--force', '--detach', head], {
      // Zero stands for one on each core.
      settings: { 'checkout.workers': '0' },
    })
    return
  }
  await git(copy, ['update-ref', '--no-deref', 'HEAD', head])
  // The index tells which files belong to the project although it ignores their names.
  await git(copy, ['read-tree', head])
  const names = (await git(root, ['ls-files', '-z'], { maxBytes: LISTING_MAX_BYTES })).split('\0')
  const files: string[] = []
  for (const name of new Set(names.filter(Boolean))) {
    if (isBlockedPath(join(root, name))) continue
    const facts = await lstat(join(root, name)).catch(() => null)
    if (facts?.isDirectory()) await mkdir(join(copy, name), { recursive: true })
    else if (facts) files.push(name)
  }
  await copyFiles(root, copy, files)
}
