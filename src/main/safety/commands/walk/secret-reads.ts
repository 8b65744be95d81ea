import { join, relative } from 'node:path'
import type { Where } from '../context.ts'
import { within } from '../places/disk.ts'
import { place, placeOf, resolvePath } from '../places/place.ts'
import { copyDestination, holdsSettings } from '../places/targets.ts'
import { HIDDEN_GLOB, remoteSecret } from '../secret-paths.ts'
import type { SimpleCommand } from '../shell/parse.ts'
import { has, hasLetter, isOption, names, optionValues, programName, type ShellWord } from '../shell/word.ts'
import { COUNTERS, INERT } from '../tools/readers.ts'
import { allow, ask, type Verdict } from '../verdict.ts'
import { linksBelow } from './links.ts'
import { globMatches, LISTS_FILES, pathTexts, spellings, valuesOf } from './reach.ts'
import { recursionOf } from './recursion.ts'

const COPIERS = names('cp mv ln install')
const SEARCHERS = names('grep egrep fgrep zgrep rg ag ack')
/** They tell whether a file exists, or change it, and show nothing of its text. */
const SHOWS_NO_TEXT = names('test [ [[ mkdir touch rm chmod')
/** Of git, these take names and messages. */
const GIT_TAKES_NAMES = /^(?:add|rm|mv|commit|tag|branch|check-ignore|status)$/

/** The arguments that may name a file whose text the command shows or passes on. */
function readWords({ words }: SimpleCommand): ShellWord[] {
  const [command, ...args] = words
  const name = programName(command?.value)
  const values = args.map(({ value }) => value)
  if (INERT.has(name) || COUNTERS.has(name) || SHOWS_NO_TEXT.has(name)) return []
  if (name === 'git' && GIT_TAKES_NAMES.test(values[0] ?? '') && !has(values, '-F', '--file')) return []
  // The key signs in to the machine that the user is asked about. Its text goes nowhere.
  if (/^(?:ssh|scp|sftp)$/.test(name)) return args.filter((_, index) => values[index - 1] !== '-i')
  if (COPIERS.has(name)) {
    const { at } = copyDestination(values)
    return args.filter((_, index) => index !== at)
  }
  if (name === 'find')
    return args.filter((_, index) => !/^-i?(?:name|path|regex)$/.test(values[index - 1] ?? ''))
  if (!SEARCHERS.has(name)) return args
  // The first operand is the pattern, unless an option gives it. What "!" excludes is not read.
  const pattern =
    hasLetter(values, 'ef') || has(values, '--file', '--regexp')
      ? -1
      : values.findIndex((value) => !isOption(value))
  return args.filter(
    ({ value }, index) =>
      index !== pattern &&
      !value.startsWith('!') &&
      !/^(?:-e|--regexp|--exclude(?:-dir)?)$/.test(values[index - 1] ?? ''),
  )
}

/** What lies in the Trash counts as what it would be in the home folder. The whole Trash may hold settings. */
function outOfTrash(path: string, home: string): string {
  const trash = join(home, '.Trash')
  const rest = within(trash, path) ? relative(trash, path) : ''
  return /^[*?/]*$/.test(rest) ? path : join(home, rest)
}

/** Whether everything below a path includes what other programs keep for themselves, such as keys. */
function holdsKeys(path: string, readsHidden: boolean, { context }: Where): boolean {
  const home = context.disk.realTarget(context.home) ?? context.home
  if (within(path, home)) return readsHidden
  const { workspace, scratch = [], readable = [] } = context
  const isOfTask = [workspace, ...scratch, ...readable].some(
    (root) => root !== context.home && within(root, path),
  )
  return (
    (holdsSettings(outOfTrash(path, home), context) && !isOfTask) ||
    (!!context.guardWorkspaceSecrets && remoteSecret(path))
  )
}

/** A link below the folder that leads to keys. */
function linkToKeys(folder: string, where: Where): string | undefined {
  for (const link of linksBelow([folder], where.context.disk)) {
    const target = link && where.context.disk.realTarget(link)
    if (target && (remoteSecret(target) || holdsKeys(target, true, where))) return link
  }
  return undefined
}

function wholeFolderRead(
  simple: SimpleCommand,
  read: readonly ShellWord[],
  where: Where,
): string | undefined {
  const values = valuesOf(simple)
  const recursion = where.state.prose ? null : recursionOf(values, where)
  if (!recursion || LISTS_FILES.has(programName(values[0]))) return undefined
  const texts = [...read.map(({ value }) => value), ...(recursion.fromHere ? ['.'] : [])].filter(
    (text) => text && !isOption(text),
  )
  const whole = texts.find((text) =>
    spellings(text, where).some((path) => holdsKeys(path, recursion.readsHiddenFiles, where)),
  )
  if (whole !== undefined || !recursion.followsLinks) return whole
  const folders = texts.flatMap((text) => where.context.disk.realTarget(resolvePath(text, where) ?? '') ?? [])
  return folders.map((folder) => linkToKeys(folder, where)).find(Boolean)
}

/** A pattern such as "-g .env" picks key files out of the folders that are searched. */
function picksKeys(simple: SimpleCommand, read: readonly ShellWord[], where: Where): string | undefined {
  const [program, ...args] = valuesOf(simple)
  if (!SEARCHERS.has(programName(program))) return undefined
  const leaves = read.some(({ value }) => !isOption(value) && placeOf(value, where) !== 'workspace')
  return where.context.guardWorkspaceSecrets || leaves
    ? optionValues(args, '-g', '--glob', '--iglob', '--include').find(
        (glob) => !glob.startsWith('!') && remoteSecret(glob.replace(/[*?]+/g, 'x')),
      )
    : undefined
}

export function secretReads(simple: SimpleCommand, where: Where): Verdict {
  const read = readWords(simple)
  const inputs = simple.redirects.flatMap(({ operator, target }) =>
    operator === '<' || operator === '<>' ? (target ?? []) : [],
  )
  const isSecret = (word: ShellWord) =>
    pathTexts(word.value).some((text) => {
      const paths = [text, ...spellings(text, where), ...(globMatches(word, where) ?? [])]
      if (!(word.globs && HIDDEN_GLOB.test(text)) && !paths.some(remoteSecret)) return false
      const at = place(resolvePath(text, where), where.context)
      return where.context.guardWorkspaceSecrets || at === 'outside' || at === 'unknown'
    })
  const word =
    [...read, ...inputs].find(isSecret)?.value ??
    picksKeys(simple, read, where) ??
    wholeFolderRead(simple, read, where)
  return word ? ask(`reads keys or credentials (${word})`) : allow()
}
