import { relative, resolve } from 'node:path'
import type { Where } from '../context.ts'
import { within } from '../places/disk.ts'
import { GLOB, literalPlace, resolvePath } from '../places/place.ts'
import { allWords, parse, type SimpleCommand } from '../shell/parse.ts'
import { isOption, type ShellWord } from '../shell/word.ts'
import { unwrapCommand } from './wrappers.ts'

interface Script {
  commands: readonly SimpleCommand[]
  /** Every value that a word may have; null when that is known only at run time. */
  valuesOf(word: ShellWord): string[] | null
}

/** What they print is the folder in which the shell stands, one around it, or a name without a folder. */
const PRINTS_NO_OTHER_FOLDER = /^(?:basename|pwd|git rev-parse|npm (?:prefix|root)|mktemp)\b/
/** Tools keep their own files there. */
const OF_TOOLS = /^(?:\.(?!\.)|Library(?:[\\/]|$))/

/** The folder outside the task in which a path begins, up to its first pattern or variable. */
function outsideFolder(text: string, where: Where): string | undefined {
  const { disk } = where.context
  const written = text.replace(/^\$(?:HOME|\{HOME\})(?=\/|$)/, '~')
  const end = written.search(/[*?[$]/)
  const start = end < 0 ? written : written.slice(0, end).replace(/[^/]*$/, '')
  const path = start ? resolvePath(start, where) : null
  const real = path && disk.realTarget(path)
  return real && disk.isFolder(real) && literalPlace(real, where.context) === 'outside' ? real : undefined
}

/** The texts that may be a path, also in documents, lists and quoted code. */
export const textsIn = (commands: readonly SimpleCommand[]): string[] =>
  commands
    .flatMap(allWords)
    .flatMap(({ value, body = '', subs }) => [
      value,
      ...`${value}\n${body}`.split(/[\s,;:="'`()]+/),
      ...subs.flatMap((sub) => textsIn(parse(sub))),
    ])

/** The folders of the user that the commands name. */
export function namedFolders(commands: readonly SimpleCommand[], where: Where): string[] {
  const { disk, home } = where.context
  const realHome = disk.realTarget(home) ?? home
  return textsIn(commands)
    .flatMap((text) => outsideFolder(text, where) ?? [])
    .filter((folder) => within(realHome, folder) && !OF_TOOLS.test(relative(realHome, folder)))
}

/** The substitutions that a word holds, also by way of the variables in it. */
function substitutionsOf(word: ShellWord, commands: readonly SimpleCommand[]): string[] {
  const words = commands.flatMap((simple) => simple.words)
  const found = new Set([word])
  // The loop also visits the words that it adds.
  for (const { value: text } of found)
    for (const [, name] of text.matchAll(/\$\{?(\w+)/g))
      for (const each of words) if (each.value.startsWith(`${name}=`)) found.add(each)
  return [...found].flatMap(({ subs }) => subs)
}

/** Where "cd" leads when its folder is known only at run time. */
function likelyFolder(word: ShellWord, { commands }: Script, where: Where): string | undefined {
  const subs = substitutionsOf(word, commands).map((sub) => parse(sub))
  const isHere = (sub: readonly SimpleCommand[]) =>
    sub.some(({ words }) => PRINTS_NO_OTHER_FOLDER.test(words.map(({ value }) => value).join(' ')))
  const [inside] = namedFolders(subs.flat(), where)
  const script = [...commands, ...(where.state.outer?.commands ?? [])]
  return inside ?? (subs.length > 0 && subs.every(isHere) ? undefined : namedFolders(script, where)[0])
}

/**
 * Changes the folder in which a task's shell stands, as "cd", "pushd" and "popd" do. After a change to a folder that can't be
 * told exactly, it stands in a folder of the user if it may have gone there, and otherwise stays where it was.
 */
export function changeTaskFolder(simple: SimpleCommand, where: Where, script: Script): void {
  const { state, context } = where
  const { cwd, leftFolder, pushedFolders = [] } = state
  const [command, ...args] = unwrapCommand(simple.words).words
  const folder = args.find(({ value }) => !isOption(value))

  function target(): string | undefined {
    if (command?.value !== 'cd' && (!folder || command?.value === 'popd')) return pushedFolders.at(-1)
    if (!folder) return context.home
    if (/^(?:-|\$\{?OLDPWD\}?)$/.test(folder.value)) return leftFolder
    const values = script.valuesOf(folder)
    if (!values) return likelyFolder(folder, script, where)
    const [only = '', ...others] = values
    const path = only && others.length === 0 && !GLOB.test(only) ? resolvePath(only, where) : null
    // The shell takes ".." by text, and later commands get it from the system. They differ after a link.
    if (path && context.disk.realTarget(path) === context.disk.realTarget(resolve(path))) return resolve(path)
    return values.flatMap((value) => outsideFolder(value, where) ?? [])[0]
  }

  state.cwd = target() ?? cwd
  state.leftFolder = cwd
  if (command?.value === 'popd') state.pushedFolders = pushedFolders.slice(0, -1)
  if (command?.value === 'pushd')
    state.pushedFolders = [...(folder ? pushedFolders : pushedFolders.slice(0, -1)), cwd]
}
