import { appendFile, copyFile, mkdir, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { LIST_SETTINGS, TRUSTED_SCOPES } from '../../../desktop/toolchain/git/settings.ts'
import { keepFilesUnconverted } from '../unconverted.ts'

const LISTING_MAX_BYTES = 64_000_000
const COPIED_FILES = ['shallow', 'info/exclude', 'info/attributes']
/** They describe the user's repository itself, or how it converts files. Git lists what an include brings in by itself. */
const NOT_COPIED =
  /^(?:core\.(?:worktree|bare|repositoryformatversion|filemode|symlinks)|extensions\.(?!partialclone$).+|include(?:if\..+)?\.path)$/s

const quoted = (text: string): string =>
  `"${text.replace(/["\\]/g, String.raw`\$&`).replaceAll('\n', String.raw`\n`)}"`

/** One entry of git's settings file. An entry without a value counts as "true". */
function settingLines(key: string, value: string | undefined): string {
  const [section, name] = [key.slice(0, key.indexOf('.')), key.slice(key.lastIndexOf('.') + 1)]
  const subsection = key.slice(section.length + 1, -name.length - 1)
  return `[${section}${subsection && ` ${quoted(subsection)}`}]\n\t${name}${value === undefined ? '' : ` = ${quoted(value)}`}\n`
}

/** The repository's own settings, from the output of `LIST_SETTINGS`, as a settings file. */
const settingsFile = (listing: string): string =>
  [...listing.matchAll(/([^\0]*)\0([^\n\0]*)(?:\n([^\0]*))?\0/g)]
    .filter(([, scope = '', key = '']) => !TRUSTED_SCOPES.includes(scope) && !NOT_COPIED.test(key))
    .map(([, , key = '', value]) => settingLines(key, value))
    .join('')

const borrowFrom = (objects: string, copy: string): Promise<void> =>
  writeFile(join(copy, '.git/objects/info/alternates'), `${objects}\n`)

/** Lets the copy read the objects of the project's repository in its new place. */
export async function borrowObjects(git: RunGit, project: string, copy: string): Promise<void> {
  const objects = (await git(project, ['rev-parse', '--git-path', 'objects'])).trimEnd()
  await borrowFrom(resolve(project, objects), copy)
}

/**
 * Gives the copy a repository of its own with the project's branches, tags and settings, so that nothing a task does with
 * git reaches the user's. Their stash is left out: `git stash pop` would take it for the task's.
 */
export async function createOwnRepository(git: RunGit, project: string, copy: string): Promise<void> {
  const folder = join(copy, '.git')
  const asked = ['objects', ...COPIED_FILES].flatMap((name) => ['--git-path', name])
  const answer = await git(project, ['rev-parse', '--show-object-format', ...asked])
  const [format, objects = '', ...files] = answer.trimEnd().split('\n')
  await git(copy, ['init', '--quiet', '--template=', `--object-format=${format}`], {
    environment: { GIT_DEFAULT_REF_FORMAT: 'files' },
  })
  for (const name of ['info', 'objects/info']) await mkdir(join(folder, name), { recursive: true })
  await borrowFrom(resolve(project, objects), copy)
  // Most repositories lack some of them.
  for (const [index, name] of COPIED_FILES.entries())
    await copyFile(resolve(project, files[index]!), join(folder, name)).catch(() => {})
  await appendFile(join(folder, 'config'), settingsFile(await git(project, LIST_SETTINGS)))
  await keepFilesUnconverted(copy)

  const listing = await git(
    project,
    ['for-each-ref', '--format=%(objectname) %(refname) %(symref)', '--sort=refname'],
    { maxBytes: LISTING_MAX_BYTES },
  )
  const refs = listing
    .split('\n')
    .map((row) => row.split(' '))
    .filter(([, name]) => name && name !== 'refs/stash')
  await writeFile(
    join(folder, 'packed-refs'),
    refs.flatMap(([object, name, target]) => (target ? [] : [`${object} ${name}\n`])).join(''),
  )
  for (const [, name = '', target] of refs) if (target) await git(copy, ['symbolic-ref', name, target])
}
