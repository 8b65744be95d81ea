import type { Where } from '../context.ts'
import { resolvePath } from '../places/place.ts'
import { repositoryAbove } from '../places/repository.ts'
import {
  has,
  hasLetter,
  hasLong,
  isOption,
  names,
  optionValues,
  positional,
  programName,
} from '../shell/word.ts'

const ALWAYS = names('find fd rg ag du tree tar mv ln ditto rsync mdfind')
const BY_OPTION = names('grep egrep fgrep cp diff zip ls rm chmod scp')
const GIT_READS_FILES = names('grep diff diff-tree range-diff show cat-file blame')
/** Their first operand is a pattern, not a path. */
const SEARCHERS = names('grep egrep fgrep rg ag fd')
const READS_HIDDEN_FILES = names('grep egrep fgrep cp diff zip scp tar ditto rsync git')
/** An option that is not of this form may take the next word as its value. */
const PLAIN_FLAG = /^(?:-[rRnilLwcFhHvoqsSIa]+|--[\w-]+=.*|--(?:hidden|recursive|ignore-case|line-number))$/s

const LINK_LETTERS: Record<string, string> = {
  grep: 'RS',
  egrep: 'RS',
  fgrep: 'RS',
  tar: 'hL',
  tree: 'l',
  git: '',
}
/** A program may follow one of these, an option or its value. */
const STARTS_PROGRAM =
  /^(?:env|xargs|time|nohup|command|builtin|exec|nice|ionice|timeout|gtimeout|stdbuf|chronic|caffeinate|unbuffer|-.*|\d+\w?|.*=.*|\{\})$/
/** With such a pattern, rg reads only files whose names end like that. */
const NAMES_CODE = /^!?[^.]*\*?\.(?!env|pem|key|p12|pfx)(?:\w+|\{[\w,]+\})$/

export interface Recursion {
  /** It walks the current folder, because no argument certainly names another. */
  fromHere: boolean
  /** It searches the index of the whole disk. */
  everywhere: boolean
  followsLinks: boolean
  readsHiddenFiles: boolean
}

function recurses(name: string, args: string[], where: Where): boolean {
  // Even without "-r", diff prints the files that lie directly in a folder.
  const isFolder = (word: string) => where.context.disk.isFolder(resolvePath(word, where) ?? '')
  if (name === 'diff' && positional(args).some(isFolder)) return true
  if (name.endsWith('grep') && (hasLetter(args, 'd') || hasLong(args, '--dereference-recursive'))) return true
  if (name === 'git')
    return (
      (args.some((arg) => GIT_READS_FILES.has(arg)) || has(args, '-p', '-u', '--patch')) &&
      (has(args, '--no-index') || repositoryAbove(where.state.cwd, where.context.disk) !== undefined)
    )
  if (name === 'tar') return /^-{0,2}[a-zA-Z]*[cru]/.test(args[0] ?? '')
  return (
    ALWAYS.has(name) ||
    hasLetter(args, name === 'ls' ? 'R' : name === 'cp' ? 'rRa' : 'rR') ||
    hasLong(args, '--recursive', '--directories', '--archive')
  )
}

function namesPlace(name: string, args: string[], where: Where): boolean {
  const exists = (word = '$') => where.context.disk.exists(resolvePath(word, where) ?? '')
  if (name === 'git') return false
  if (name === 'find') return exists(args[0])
  if (!SEARCHERS.has(name)) return positional(args).some(exists)
  return args.filter(isOption).every((option) => PLAIN_FLAG.test(option)) && positional(args).length > 1
}

function followsLinks(name: string, args: string[]): boolean {
  if (name === 'zip') return !hasLetter(args, 'y')
  if (name === 'find') return has(args, '-L', '-follow')
  return (
    name === 'diff' ||
    hasLetter(args, LINK_LETTERS[name] ?? 'L') ||
    hasLong(args, '--follow', '--dereference', '--dereference-recursive')
  )
}

/** How a command walks folders; null when it reads only what it names. */
export function recursionOf(words: readonly string[], where: Where): Recursion | null {
  const programs = words.map((word) => programName(word))
  const at = programs.findIndex(
    (name, index) =>
      (ALWAYS.has(name) || BY_OPTION.has(name) || name === 'git') &&
      (index === 0 || STARTS_PROGRAM.test(words[index - 1]!)),
  )
  const [name = '', args] = [programs[at], words.slice(at + 1)]
  if (at < 0 || !recurses(name, args, where)) return null
  return {
    fromHere: !namesPlace(name, args, where),
    everywhere: name === 'mdfind' && !has(args, '-onlyin'),
    followsLinks: followsLinks(name, args),
    readsHiddenFiles:
      READS_HIDDEN_FILES.has(name) ||
      (/^(?:rg|ag)$/.test(name) &&
        (hasLetter(args, 'u.') ||
          has(args, '--hidden', '--unrestricted') ||
          !optionValues(args, '-g', '--glob', '--iglob').every(
            (glob) => glob.startsWith('!') || NAMES_CODE.test(glob),
          ))),
  }
}
