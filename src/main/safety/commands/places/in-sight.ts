import { basename, dirname, join, relative } from 'node:path'
import type { Setting, Where } from '../context.ts'
import type { SimpleCommand } from '../shell/parse.ts'
import { within } from './disk.ts'
import { GLOB, resolvePath } from './place.ts'
import { holdsSettings } from './targets.ts'

/** Hidden folders, and bundles such as "Mail.app", which look like a file. */
const OUT_OF_SIGHT = /(?:^|\/)(?:\.|[^/]*\.[a-z]+(?:\/|$))/i
const KEEPS_FILES = /^(?:-[hvi]*n[hvi]*|--no-clobber)$/

/** Whether a folder is one of the user's in which they find what is moved there. */
export function isInSight(path: string | null, context: Setting): boolean {
  const home = context.disk.realTarget(context.home) ?? context.home
  const real = path && context.disk.realTarget(path)
  return (
    !!real &&
    context.workspace === context.home &&
    context.platform !== 'win32' &&
    within(home, real) &&
    !holdsSettings(real, context) &&
    !OUT_OF_SIGHT.test(relative(home, real))
  )
}

interface Move extends Where {
  args: readonly string[]
  sources: readonly string[]
  /** The files that the sources name now. */
  named: readonly string[]
  target: string
  /** The commands that the line runs before. */
  earlier: readonly SimpleCommand[]
}

/** Whether "mv" only puts files of the user into another of their folders, and replaces none. */
export function onlyTidies({ args, sources, named, target, earlier, ...where }: Move): boolean {
  const { context } = where
  const { disk } = context
  const pathOf = (word: string) => resolvePath(word, where) ?? ''
  const isFile = (word: string) => disk.exists(pathOf(word)) && !disk.isFolder(pathOf(word))
  const folderOf = (word: string) => (GLOB.test(word) || isFile(word) ? dirname(pathOf(word)) : pathOf(word))
  // A variable may stand for several folders, of which only the last one counts as the target.
  if (![...sources, target].every((word) => isInSight(folderOf(word), context))) return false
  if (sources.some((word) => /^\.|[{}]/.test(basename(word))) || isFile(target)) return false
  if (args.some((arg) => KEEPS_FILES.test(arg)) && !args.some((arg) => /^-\w*f|^--f/.test(arg))) return true

  const makes = ({ words: [command, ...made] }: SimpleCommand) =>
    command?.value === 'mkdir' && made.some(({ value }) => value.replace(/\/$/, '') === target)
  // Without the folder, each file would replace the one before.
  const isFolder = target.endsWith('/') || disk.isFolder(pathOf(target)) || earlier.some(makes)
  const names = named.map((path) => basename(path).toLowerCase())
  const folders = [target, ...sources.filter((word) => !GLOB.test(word) && !isFile(word))]
  return (
    isFolder &&
    !GLOB.test(target) &&
    new Set(names).size === names.length &&
    !folders.some((folder) => named.some((path) => disk.exists(join(pathOf(folder), basename(path)))))
  )
}
