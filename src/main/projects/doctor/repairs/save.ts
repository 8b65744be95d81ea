import { existsSync } from 'node:fs'
import { lstat, realpath, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import { namesIn, stageAll } from '../doctor-git.ts'
import { DEFAULT_IGNORES, ensureSecretsIgnored, isSecretFile } from '../secret-files.ts'
import { failed, identity, optionalSafetyPoint, type Repair, type RepairContext, refused } from './repair.ts'

const MESSAGE_CHARS = 500
const NAMED_FILES = 3
const TIMEOUT_MS = 60_000
/** Without what Jarn itself sets for its calls. */
const OWN_SETTINGS = { environment: { GIT_CONFIG_COUNT: '0' } }

/** Whether the folder is the top of its own repository, and not only inside another one. */
export async function isRepositoryRoot({ path, root }: { path: string; root: string }): Promise<boolean> {
  return root !== '' && (await realpath(path)) === (await realpath(root))
}

/** Starts a repository in `before.path`, and gives it a ".gitignore" when it has none. */
export const init: Repair = async ({ git, before }) => {
  const { path } = before
  const ignores = join(path, '.gitignore')
  const isNew = !existsSync(ignores)
  const addIgnores = () => writeFile(ignores, DEFAULT_IGNORES, { flag: 'wx' })
  const added = isNew
    ? ' and added a safe .gitignore so your keys and node_modules do not get saved by accident'
    : ''
  try {
    if (await isRepositoryRoot(before)) {
      if (isNew) await addIgnores()
      const already = 'This folder is already tracked by git, so'
      return {
        ok: true,
        message: isNew
          ? `${already} I only${added.slice(' and'.length)}.`
          : `${already} there was nothing to set up.`,
        after: before,
      }
    }
    // Starting again would put the user's work onto another branch.
    if (await lstat(join(path, '.git')).catch(() => null))
      return refused(
        'This folder has a git history that git cannot read right now, so I left it as it is. Please try again in a moment.',
      )
    await git.run(path, ['init', '--quiet'])
    await git.run(path, ['symbolic-ref', 'HEAD', 'refs/heads/main'])
    if (isNew) await addIgnores()
    return {
      ok: true,
      message: `I started tracking this folder with git${added}. Your work is not saved yet, say the word and I will make your first save.`,
    }
  } catch (error) {
    return failed(error, 'I could not start git in this folder.')
  }
}

/** Takes files out of the index. They stay on the disk. */
const untrack = ({ git, root }: RepairContext, paths: readonly string[]) =>
  git.run(root, ['rm', '--cached', '--force', '--quiet', '--pathspec-from-file=-', '--pathspec-file-nul'], {
    input: paths.join('\0'),
    environment: { GIT_LITERAL_PATHSPECS: '1' },
  })

/** A folder with a repository of its own, in the output of `git diff --raw -z`. */
const ADDED_REPOSITORY = /:000000 160000 [^\0]*\0([^\0]+)\0/g

function leftOutLine(folders: readonly string[]): string {
  const own = folders.length === 1 ? 'has a git history of its own' : 'have git histories of their own'
  return folders.length > 0 ? `I left out ${listWords(folders)}, which ${own}.` : ''
}

/** A submodule that stands at another commit than the index names, in the output of `git diff --raw --no-abbrev -z`. */
const MOVED_SUBMODULE = /:160000 160000 ([\da-f]+) ([\da-f]+) M\0([^\0]+)\0/g

/**
 * Takes the submodules out of the index that the user has not moved on. After a pull or a change of branch, they still
 * stand at a commit that the project named earlier, and saving that would take back the update. Returns their paths.
 */
async function keepSubmodules({ git, root }: RepairContext, changes: string): Promise<string[]> {
  const kept: string[] = []
  for (const [, id = '', now = '', path = ''] of changes.matchAll(MOVED_SUBMODULE)) {
    // The safety points name every commit at which a submodule stood.
    const branches = ['--branches', '--remotes', '--tags', 'HEAD']
    const log = ['log', '-1', '--format=%H', `--find-object=${now}`, ...branches, '--', path]
    const isKnown = (await git.run(root, log, { environment: { GIT_LITERAL_PATHSPECS: '1' } })).trim() !== ''
    if (!isKnown) continue
    await git.run(root, ['update-index', '--cacheinfo', `160000,${id},${path}`])
    kept.push(path)
  }
  return kept
}

function submoduleLine(paths: readonly string[]): string {
  const [stand, them] = paths.length === 1 ? ['stands', 'it'] : ['stand', 'them']
  return paths.length > 0
    ? `I left out ${listWords(paths)}, which still ${stand} at an earlier version than this project uses. Update ${them} with git submodule update.`
    : ''
}

export function checkpointMessage(files: readonly string[]): string {
  const more = files.length > NAMED_FILES ? ', and more' : ''
  return `Checkpoint: ${countOf(files.length, 'file')} (${files.slice(0, NAMED_FILES).join(', ')}${more})`
}

/** Commits the whole working tree, without secret files. */
export const checkpoint: Repair = async (context) => {
  const { git, root, before, options } = context
  if (before.conflictFiles.length > 0 || before.inProgress)
    return refused(
      'There is a conflict or a half-finished merge here, so I should resolve that before saving. Ask me to fix the conflict first.',
    )
  const backup = await optionalSafetyPoint(context)
  const staged = async (...args: string[]) =>
    namesIn(await git.run(root, ['diff', '--cached', '--name-only', '--no-renames', '-z', ...args]))
  let index = ''
  try {
    index = (await git.run(root, ['write-tree'])).trim()
    const empty = await stageAll(git, root, { timeoutMs: TIMEOUT_MS })
    // A deleted file has nothing to take out.
    const secrets = (await staged('--diff-filter=d')).filter(isSecretFile)
    const added = await git.run(root, [
      'diff',
      '--cached',
      '--raw',
      '--no-abbrev',
      '--no-renames',
      '-z',
      index,
    ])
    // Git would save the id of their last commit, and none of their files.
    const repositories = [...added.matchAll(ADDED_REPOSITORY)].map(([, path = '']) => path)
    const unwanted = [...secrets, ...repositories]
    if (unwanted.length > 0) await untrack(context, unwanted)
    const submodules = await keepSubmodules(context, added)
    const leftOut = [leftOutLine([...repositories, ...empty]), submoduleLine(submodules)]
      .filter(Boolean)
      .join(' ')
    const files = await staged()
    if (files.length === 0)
      return {
        ok: false,
        message: `There was nothing new to save, ${leftOut ? 'the rest of your work' : 'your work'} is already saved.${leftOut && ` ${leftOut}`}`,
        backup,
      }
    const message = trimmedText(options.message, MESSAGE_CHARS) || checkpointMessage(files)
    const settings = await identity(context)
    await git.run(root, ['commit', '--quiet', '-m', message], { settings, timeoutMs: TIMEOUT_MS })
    const tip = settings['user.email']
      ? ' Tip: set your name and email in git so your saves show up as you.'
      : ''
    const signs = ['config', '--type=bool', '--get', 'commit.gpgSign']
    const isUnsigned = (await git.run(root, signs, OWN_SETTINGS).catch(() => '')).trim() === 'true'
    const unsigned = isUnsigned
      ? ' It has no signature, because yours could ask for a password while I save.'
      : ''
    return {
      ok: true,
      message: `Saved your work: ${message}.${leftOut && ` ${leftOut}`}${unsigned}${tip}`,
      backup,
      ...(leftOut && { leftOut }),
    }
  } catch (error) {
    // "-m" keeps the marks of the files that a sparse checkout leaves out.
    if (index) await git.read(root, ['read-tree', '-m', '-i', index])
    const safe = backup ? ' and your snapshot is safe' : ''
    return failed(error, `I could not save your work. Nothing was changed${safe}.`, backup)
  }
}

/** Stops tracking every secret file. The removal is staged, not committed. */
export const untrackSecrets: Repair = async (context) => {
  const secrets = await context.trackedSecrets()
  if (secrets.length === 0)
    return refused('No secret files are being tracked by git, so nothing needs to change.')
  const backup = await optionalSafetyPoint(context)
  try {
    await untrack(context, secrets)
    await ensureSecretsIgnored(context.root)
    const after = await context.diagnose()
    const [left] = after.trackedSecrets
    const done =
      secrets.length === 1
        ? 'I stopped git from tracking your secret file and added it to .gitignore so it stays private. The file itself is untouched on your disk. If it was ever pushed to GitHub, rotate that key to be safe.'
        : `I stopped git from tracking your ${secrets.length} secret files and added them to .gitignore so they stay private. The files themselves are untouched on your disk. If they were ever pushed to GitHub, rotate those keys to be safe.`
    const message = left ? `Git still tracks a secret file (${left}).` : done
    return { ok: !left, message, backup, after }
  } catch (error) {
    return failed(error, 'I could not update the secret file tracking.', backup)
  }
}
