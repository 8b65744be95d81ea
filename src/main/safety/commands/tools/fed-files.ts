import type { Call } from '../context.ts'
import { within } from '../places/disk.ts'
import { resolvePath } from '../places/place.ts'
import { holdsSettings } from '../places/targets.ts'
import { remoteSecret } from '../secret-paths.ts'
import type { SimpleCommand } from '../shell/parse.ts'
import { has, hasLetter, names, positional, programName } from '../shell/word.ts'
import { isInProject } from './table.ts'

/** Filters that pass on some of the names, and change none. */
const SELECTS = names('grep egrep head tail sort uniq cat')

/** The folders whose files a command lists; null when that is not known. */
function listedFolders({ words }: SimpleCommand): string[] | null {
  const [command, ...args] = words.map(({ value }) => value)
  const name = programName(command)
  const operands = positional(args)
  const orHere = (folders: string[]) => (folders.length > 0 ? folders : ['.'])
  if (name === 'find') {
    const end = args.findIndex((arg) => /^[-(!]/.test(arg) && !/^-[HLPEXxds]$/.test(arg))
    return orHere(positional(end < 0 ? args : args.slice(0, end)))
  }
  if (name === 'ls') return orHere(operands)
  if (name === 'fd' || name === 'fdfind') return orHere(operands.slice(1))
  if (
    /^(?:[ef]?grep|rg|ag)$/.test(name) &&
    (hasLetter(args, 'l') || has(args, '--files', '--files-with-matches'))
  )
    return orHere(operands.slice(1))
  return name === 'git' && (args[0] === 'ls-files' || has(args, '--name-only')) ? ['.'] : null
}

/** The listing that gives a command its arguments, under xargs or "find -exec"; null when it is another source. */
function listingOf({ commands, index }: Call): SimpleCommand | null {
  const own = commands[index]!
  if (programName(own.words[0]?.value) === 'find') return own
  let at = index
  while (at > 0 && commands[at]!.pipedFrom && commands[at - 1]!.pipesTo) {
    const before = commands[--at]!
    if (listedFolders(before)) return before
    if (!SELECTS.has(programName(before.words[0]?.value)) || before.redirects.length > 0) return null
  }
  return null
}

/** Whether the arguments that follow at run time are files which the program may read or, in a task's copy, change. */
export function mayTakeFed(call: Call, use: 'read' | 'edit' | 'write'): boolean {
  const { context, state } = call
  const listing = listingOf(call)
  const folders = listing && listedFolders(listing)
  if (!folders || state.cwdUnknown) return false
  const home = context.disk.realTarget(context.home) ?? context.home
  const isFine = (folder: string) => {
    const real = context.disk.realTarget(resolvePath(folder, call) ?? '')
    if (!real || within(real, home) || holdsSettings(real, context) || remoteSecret(`${real}/`)) return false
    return (
      use === 'read' || (isInProject(folder, call) && (use === 'edit' || context.workspace !== context.home))
    )
  }
  const namesKeys = listing.words.some(({ value }) => remoteSecret(value.replace(/[*?]+/g, 'x')))
  return !namesKeys && folders.every(isFine)
}
