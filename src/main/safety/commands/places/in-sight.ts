import { basename, dirname, join, relative } from 'node:path'
import type { Setting, Where } from '../context.ts'
import type { SimpleCommand } from '../shell/parse.ts'
import { within } from './disk.ts'
import { GLOB, resolvePath } from './place.ts'
import { holdsSettings, isUsersOwn } from './targets.ts'

/** Hidden folders, and bundles such as "Mail.app", which look like a file. */
const OUT_OF_SIGHT = /(?:^|\/)(?:\.|[^/]*\.[a-z]+(?:\/|$))/i
const KEEPS_FILES = /^(?:-[hvi]*n[hvi]*|--no-clobber)$/

/** Whether "mv" with these arguments replaces no file. */
export const keepsFiles = (args: readonly string[]): boolean =>
  args.some((arg) => KEEPS_FILES.test(arg)) && !args.some((arg) => /^-\w*f|^--f/.test(arg))

/** Whether a folder is one of the user's in which they find what is moved there. */
export function isInSight(path: string | null, context: Setting): boolean {
  const home = context.disk.realTarget(context.home) ?? context.home
  const real = path && context.disk.realTarget(path)
  return (
    !!real &&
    isUsersOwn(context) &&
    context.platform !== 'win32' &&
    within(home, real) &&
    // A shell of the user's can also stand in a folder of settings.
    !holdsSettings(real, { ...context, workspace: context.home }) &&
    !OUT_OF_SIGHT.test(relative(home, real))
  )
}

interface Move extends Where {
  args: readonly string[]
  sources: readonly string[]
  /** The files that the sources name now. */
  named: readonly string[]
  target: string
  /** The commands of the line, and which of them this is. */
  commands: readonly SimpleCommand[]
  index: number
}

/** Whether only a branch that has ended sets the folder of a source: without it, "$d/"* is the whole disk. */
function mayBeUnset({ sources, commands, index }: Pick<Move, 'sources' | 'commands' | 'index'>): boolean {
  const isFolderOfSource = ({ words: [word] }: SimpleCommand) => {
    const [, folder] = /^\w+=(.+?)\/?$/s.exec(word?.value ?? '') ?? []
    return !!folder && sources.some((source) => GLOB.test(source) && source.startsWith(`${folder}/`))
  }
  let depth = 0
  // Backwards, a branch begins at its end.
  for (const simple of commands.slice(0, index + 1).toReversed()) {
    if (depth > 0 && isFolderOfSource(simple)) return true
    for (const word of [...simple.keywords, simple.words[0]?.value]) {
      if (word === 'fi' || word === 'esac') depth++
      else if (word === 'if' || word === 'case') depth--
    }
  }
  return false
}

/** Whether "mv" only puts files of the user into another of their folders, and replaces none. */
export function onlyTidies({ args, sources, named, target, commands, index, ...where }: Move): boolean {
  const { context } = where
  const { disk } = context
  const pathOf = (word: string) => resolvePath(word, where) ?? ''
  const isFile = (word: string) => disk.exists(pathOf(word)) && !disk.isFolder(pathOf(word))
  const folderOf = (word: string) => (GLOB.test(word) || isFile(word) ? dirname(pathOf(word)) : pathOf(word))
  // A variable may stand for several folders, of which only the last one counts as the target.
  if (![...sources, target].every((word) => isInSight(folderOf(word), context))) return false
  if (sources.some((word) => /^\.|[{}]/.test(basename(word))) || isFile(target)) return false
  if (mayBeUnset({ sources, commands, index })) return false
  if (keepsFiles(args)) return true

  const makes = ({ words: [command, ...made] }: SimpleCommand) =>
    command?.value === 'mkdir' && made.some(({ value }) => value.replace(/\/$/, '') === target)
  // Without the folder, each file would replace the one before.
  const isFolder =
    target.endsWith('/') || disk.isFolder(pathOf(target)) || commands.slice(0, index).some(makes)
  // Two patterns may name the same file: here, "*.jpg" and "*.JPG" do.
  const files = [...new Set(named)]
  const names = files.map((path) => basename(path).toLowerCase())
  const folders = [target, ...sources.filter((word) => !GLOB.test(word) && !isFile(word))]
  // What earlier commands put where, also into a folder that does not exist yet.
  const arrived = new Map(
    disk.changed().flatMap(({ path, from }) => {
      const places = from ? [path, join(path, basename(from.path))] : [path]
      return places.map((place) => [place.toLowerCase(), from?.path] as const)
    }),
  )
  function isTaken(place: string, file: string): boolean {
    const at = place.toLowerCase()
    return disk.exists(place) || (arrived.has(at) && arrived.get(at) !== pathOf(file))
  }
  return (
    isFolder &&
    !GLOB.test(target) &&
    new Set(names).size === names.length &&
    !folders.some((folder) => files.some((file) => isTaken(join(pathOf(folder), basename(file)), file)))
  )
}
