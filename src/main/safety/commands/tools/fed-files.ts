import type { Call, Rule } from '../context.ts'
import { within } from '../places/disk.ts'
import { resolvePath } from '../places/place.ts'
import { holdsSettings } from '../places/targets.ts'
import { remoteSecret } from '../secret-paths.ts'
import { parse, type SimpleCommand } from '../shell/parse.ts'
import { has, hasLetter, hasLong, names, positional, programName, type ShellWord } from '../shell/word.ts'
import { isInProject } from './table.ts'

/** Filters that pass on some of the names, and change none. A file among their arguments could add others. */
const SELECTS = names('grep egrep head tail sort uniq cat')
const selects = ({ words, redirects }: SimpleCommand) => {
  const [command, ...args] = words.map(({ value }) => value)
  const name = programName(command)
  const given = positional(args).filter((arg) => !/^(?:\d+$|\+)/.test(arg))
  return SELECTS.has(name) && redirects.length === 0 && given.length <= (name.endsWith('grep') ? 1 : 0)
}

const HIDES_MESSAGES = /^--(?:format|pretty)=(?:format:)?$/

/** Whether a listing prints other text than the names, which could be made up to name any file. */
const printsText = (name: string, args: readonly string[]) =>
  args.includes('-printf') ||
  hasLong(
    args.filter((arg) => !HIDES_MESSAGES.test(arg)),
    '--format',
    '--pretty',
    '--line-prefix',
    '--label',
    '--time-style',
  ) ||
  (name === 'ls' && hasLetter(args, 'D')) ||
  (name === 'git' &&
    /^(?:log|show|whatchanged)$/.test(args[0]!) &&
    !args.some((arg) => HIDES_MESSAGES.test(arg)))

/** The folders whose files a command lists; null when that is not known. */
function listedFolders({ words }: SimpleCommand): string[] | null {
  const [command, ...args] = words.map(({ value }) => value)
  const name = programName(command)
  const operands = positional(args)
  const orHere = (folders: string[]) => (folders.length > 0 ? folders : ['.'])
  if (printsText(name, args)) return null
  if (name === 'find') {
    const end = args.findIndex((arg) => /^[-(!]/.test(arg) && !/^-[HLPEXxds]$/.test(arg))
    return orHere(positional(end < 0 ? args : args.slice(0, end)))
  }
  if (name === 'ls') return orHere(operands)
  if (name === 'seq' && args.every((arg) => /^\d+$/.test(arg))) return ['.']
  if (name === 'fd' || name === 'fdfind') return orHere(operands.slice(1))
  if (
    /^(?:[ef]?grep|rg|ag)$/.test(name) &&
    (hasLetter(args, 'l') || has(args, '--files', '--files-with-matches'))
  )
    return orHere(operands.slice(1))
  return name === 'git' && (args[0] === 'ls-files' || has(args, '--name-only')) ? ['.'] : null
}

/** What find finds, as patterns in which "**" stands for any folders. Its tests count up to the action. */
export function foundBy(args: readonly string[]): string[] | null {
  const start = args.findIndex((arg) => /^[-(!]/.test(arg) && !/^-[HPEXxds]$/.test(arg))
  const end = args.findIndex((arg) => /^-(?:delete|exec|ok)/.test(arg))
  const folders = positional(start < 0 ? args : args.slice(0, start))
  const tests = start < 0 ? [] : args.slice(start, end < 0 ? undefined : end)
  if (args.some((arg) => /^-(?:L|follow|files0-from)$/.test(arg))) return null
  const branches: string[][] = [[]]
  for (const test of tests) {
    if (/^(?:-or?|,)$/.test(test)) branches.push([])
    else branches.at(-1)!.push(test)
  }
  const isOf = (branch: readonly string[], type: string) =>
    branch.some((test, at) => test === type && branch[at - 1] === '-type')
  const found = branches
    .filter((branch, at) => at === branches.length - 1 || !branch.includes('-prune'))
    // An empty folder holds nothing that could be lost.
    .filter((branch) => !(isOf(branch, 'd') && branch.includes('-empty')))
    .map((branch) => ({
      isFolder: !isOf(branch, 'f') && !args.includes('-mindepth'),
      named: branch.filter(
        (_, at) => /^-i?name$/.test(branch[at - 1] ?? '') && !/^(?:!|-not)$/.test(branch[at - 2] ?? ''),
      ),
    }))
  return (folders.length > 0 ? folders : ['.']).flatMap((folder) =>
    found.flatMap(({ isFolder, named }) => [
      ...(named.length > 0 ? named : ['*']).map((name) => `${folder}/**/${name}`),
      // It never deletes the folder in which it stands.
      ...(isFolder && named.length === 0 && folder !== '.' ? [folder] : []),
    ]),
  )
}

/** The names that a pipeline prints which ends with this command, as patterns; null when they are not known. */
export function listedFiles(commands: readonly SimpleCommand[], last: number): string[] | null {
  const at = listingAt(commands, last)
  if (at === null) return null
  const [command, ...args] = commands[at]!.words.map(({ value }) => value)
  const name = programName(command)
  if (name === 'find') return foundBy(args)
  // For a folder, it prints the names alone, except with "-d".
  if (name === 'ls') {
    const listed = positional(args)
    const isAsGiven = hasLetter(args, 'd') || listed.every((each) => /\*\.[\w.]+$/.test(each))
    return listed.length > 0 && isAsGiven ? listed : ['*', ...listed]
  }
  return listedFolders(commands[at]!)!.map((folder) => `${folder}/**/*`)
}

/** The listing whose names a pipeline prints that ends with this command; null when they have another source. */
function listingAt(commands: readonly SimpleCommand[], last: number): number | null {
  for (let at = last; at >= 0; at--) {
    if (listedFolders(commands[at]!)) return at
    if (!selects(commands[at]!) || !commands[at]!.pipedFrom) return null
  }
  return null
}

type Use = NonNullable<Rule['takesFiles']>

/**
 * Whether the arguments that xargs or "find -exec" adds at run time are files which the program may read or, in a task's
 * copy, change.
 */
export function mayTakeFed(call: Call, use: Use): boolean {
  const { commands, index } = call
  const own = commands[index]!
  if (programName(own.words[0]?.value) === 'find') return mayTakeFrom(own, call, use)
  const at = own.pipedFrom && commands[index - 1]?.pipesTo ? listingAt(commands, index - 1) : null
  if (use === 'delete') return at !== null && listedFiles(commands, index - 1) !== null
  return at !== null && mayTakeFrom(commands[at]!, call, use)
}

/** The same for the names that a substitution lists, as in "wc -l $(git ls-files)". */
export function mayTakeListed(call: Call, use: Use, { value, subs }: ShellWord): boolean {
  if (value !== '$()' || subs.length !== 1 || use === 'delete') return false
  const commands = parse(subs[0]!)
  return listingAt(commands, commands.length - 1) === 0 && mayTakeFrom(commands[0]!, call, use)
}

function mayTakeFrom(listing: SimpleCommand, call: Call, use: Use): boolean {
  const { context, state } = call
  const folders = listedFolders(listing)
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
