import { basename, dirname, resolve } from 'node:path'
import type { PolicyState, Setting } from '../context.ts'
import { isInSight, keepsFiles } from '../places/in-sight.ts'
import { GLOB, resolvePath } from '../places/place.ts'
import { topLevelOf } from '../places/repository.ts'
import { parse, type SimpleCommand } from '../shell/parse.ts'
import { has, names, plainWord, positional, programName, type ShellWord } from '../shell/word.ts'
import { listedFiles } from '../tools/fed-files.ts'
import { addressesIn } from '../tools/network.ts'
import { ON_THIS_COMPUTER } from '../tools/unknown-program.ts'
import { substitutedCalls } from './substituted-calls.ts'
import { unwrapCommand } from './wrappers.ts'

/** Their operands are files, also where a variable stands for several. */
const TAKE_FILES = names('rm rmdir unlink rimraf trash mv cp ln mkdir touch tee cd pushd find ls make gmake')
const VALUES_MAX = 20
const HOPS_MAX = 8
/** They print a name that can't lead to another folder. */
const PRINTS_NAME =
  /^(?:date \+(?:%[YmdHMSsjyuaAbBN]|[\w:.-](?!\.))+|uuidgen|whoami|hostname|git rev-parse --short HEAD)$/
/** What stands in front of a path, as in "OUT=$FOLDER" and "-C$FOLDER". */
const NAMES_NO_PLACE = /^(?:[\w-]+=|-\w)?$/
const PART = /\$(?:(\(\))|\{([^{}]*)\}|(\d|[@*]|[a-z_]\w*))/gi
/** "NAME", and what the shell does with its value. */
const EXPANSION = /^(\w+|[@*])(?:\[0\])?(?:(:?[-=?])(.*)|(%%?|##?)(.+))?$/s
const SETS_VARIABLES = names('read mapfile readarray getopts select unset let printf')
const DECLARES = names('export local declare typeset readonly')

interface Block {
  /** The function whose body it is, or lies in. */
  owner: string
  outer?: Block
}

/** The function, loop or branch in which each command stands. */
function blocksOf(commands: readonly SimpleCommand[]): Block[] {
  let block: Block = { owner: '' }
  const enter = (owner = block.owner) => {
    block = { owner, outer: block }
  }
  const leave = () => {
    block = block.outer ?? block
  }
  return commands.map(({ before, keywords, words }, index) => {
    const defined = before.join('').includes('()') ? commands[index - 1]?.words.at(-1)?.value : undefined
    for (const keyword of keywords) {
      if (/^(?:\}|fi|done)$/.test(keyword)) leave()
      else if (/^(?:\{|if|while|until)$/.test(keyword)) enter(keyword === '{' ? defined : undefined)
      else if (/^(?:else|elif)$/.test(keyword)) {
        leave()
        enter()
      }
    }
    const found = block
    if (/^(?:for|case)$/.test(words[0]?.value ?? '')) enter()
    else if (words[0]?.value === 'esac') leave()
    return found
  })
}

const isWithin = (inner: Block | undefined, outer: Block): boolean =>
  !!inner && (inner === outer || isWithin(inner.outer, outer))

/** The value without the shortest end, or the longest beginning, that a simple pattern matches. */
function withoutPart(value: string, operator: string, pattern: string): string | null {
  if (operator === '##' && pattern === '*/') return basename(value)
  if (operator === '#' && !GLOB.test(pattern))
    return value.startsWith(pattern) ? value.slice(pattern.length) : value
  if (!operator.startsWith('%')) return null
  if (pattern === '.*' && operator === '%') return value.replace(/\.[^.]*$/, '')
  if (pattern === '/*' && operator === '%') return value.replace(/\/[^/]*$/, '')
  if (GLOB.test(pattern)) return null
  return value.endsWith(pattern) ? value.slice(0, -pattern.length) : value
}

/**
 * Follows the variables of a script at one of its commands. `withFollowedFiles` writes the files which the command deletes,
 * moves or writes in place of the variables and substitutions that name them. What a variable may hold is every value that
 * the script gives it anywhere. Words that can't be followed stay as they are, and count as known only at run time.
 */
export function createFollowedFiles(commands: readonly SimpleCommand[], context: Setting) {
  const blocks = blocksOf(commands)
  const shifts = commands.some(({ words }) => words[0]?.value === 'shift')
  const setsArguments = commands.some(
    ({ words }) =>
      words[0]?.value === 'set' &&
      has(
        words.map(({ value }) => value),
        '--',
      ),
  )
  const loadsOthers = commands.some(
    ({ words }) =>
      /^(?:eval|source|\.)$/.test(words[0]?.value ?? '') && !/\/activate$/.test(words[1]?.value ?? ''),
  )

  const inCalls = substitutedCalls(commands).map((each) => ({ ...each, isInner: true }))
  // The walk replaces commands once it has followed them.
  const all = () => [...commands.map((simple, from) => ({ simple, from, isInner: false })), ...inCalls]

  return function follow(index: number, state: PolicyState) {
    const where = { state, context }
    /** The folders in which a command may run that the walk has not reached, or has left. */
    const otherFolders = () => [
      state.cwd,
      ...commands.flatMap(({ words: [command, folder] }) => {
        const path = /^(?:cd|pushd)$/.test(command?.value ?? '') && folder && resolvePath(folder.value, where)
        return path ? resolve(path) : []
      }),
    ]

    /**
     * Every combination of the values that the parts may have; null when the first of them is unknown. Behind a beginning, an
     * unknown part stands for any name, as in "backups/$(date).tar".
     */
    const joined = (parts: readonly (readonly string[] | null)[]): string[] | null =>
      parts.reduce<string[] | null>(
        (before, part) => {
          const ends = part ?? (before?.every((start) => !NAMES_NO_PLACE.test(start)) ? ['*'] : null)
          const all = before && ends && before.flatMap((start) => ends.map((end) => start + end))
          return all && all.length <= VALUES_MAX ? all : null
        },
        [''],
      )

    function valuesOf(word: ShellWord, at: number, seen: readonly string[] = []): string[] | null {
      if (seen.length > HOPS_MAX) return null
      if (!word.dynamic) return [word.value]
      const parts: (readonly string[] | null)[] = []
      // "X=$X" adds no value, and "X=$X/.." may add any.
      const within = /^\$(?:\{[^{}]*\}|\w+)$/.test(word.value) ? seen : seen.map((name) => `${name} and more`)
      let end = 0
      let subs = 0
      for (const { 0: whole, 1: isSub, 2: braced, 3: bare, index: start } of word.value.matchAll(PART)) {
        const text = word.value.slice(end, start)
        if (text.includes('$')) return null
        parts.push([text])
        parts.push(
          isSub
            ? printed(word.subs[subs++] ?? '', at, [...within, '$()'])
            : expanded(bare ?? braced ?? '', at, within),
        )
        end = start + whole.length
      }
      const rest = word.value.slice(end)
      return rest.includes('$') ? null : joined([...parts, [rest]])
    }

    function expanded(text: string, at: number, seen: readonly string[]): string[] | null {
      const [, name, orElse, instead = '', cut, pattern = ''] = EXPANSION.exec(text) ?? []
      if (!name) return null
      // Each function has a "$1" of its own.
      const key = /^[\d@*]$/.test(name) ? `${name} of ${blocks[at]?.owner}` : name
      if (seen.includes(`${key} and more`)) return null
      // "PORT=${PORT:-3000}" sets what the script inherits, or 3000.
      const isItself = seen.includes(key)
      if (isItself && !orElse) return cut && pattern !== '/' ? null : []
      const values = isItself ? inherited(name) : valuesOfVariable(name, at, [...seen, key])
      if (!values) return null
      if (cut) {
        const rest = values.map((value) => withoutPart(value, cut, pattern))
        return rest.some((value) => value === null) ? null : (rest as string[])
      }
      if (!orElse) return values
      const given = values.filter(Boolean)
      if (orElse.endsWith('?') || (given.length === values.length && !isItself)) return given
      const other = valuesOf({ value: instead, subs: [], dynamic: instead.includes('$') }, at, [...seen, key])
      return other && [...given, ...other]
    }

    function valuesOfVariable(name: string, at: number, seen: readonly string[]): string[] | null {
      if (name === '0' || name === 'BASH_SOURCE')
        return state.scriptArgs?.slice(0, 1).map(({ value }) => value) ?? null
      if (/^[\d@*]$/.test(name)) return valuesOfArgument(name, at, seen)
      if (name === 'HOME') return [context.home]
      if (name === 'RANDOM') return ['*']
      if (name === 'PWD') return state.cwdUnknown ? null : at === index ? [state.cwd] : otherFolders()
      if (name === 'OLDPWD') return state.leftFolder && at === index ? [state.leftFolder] : null
      if (name === 'TMPDIR') return [context.fullEnv.TMPDIR || context.tempRoots[0] || '/tmp']
      const found: string[] = []
      let isCertain = false
      for (const { simple, from, isInner } of all()) {
        const values = assigned(name, simple, from, seen)
        if (values === null) return null
        if (!values) continue
        found.push(...values)
        // "X=$X" leaves the value that it had.
        isCertain ||=
          values.length > 0 &&
          !isInner &&
          from < at &&
          isWithin(blocks[at], blocks[from]!) &&
          !/&&|\|\|/.test(simple.before.join(' '))
      }
      if (isCertain) return found
      // What the shell inherits, or a file that it loads sets, is known only at run time.
      if (loadsOthers) return null
      if (state.outer) {
        const values = state.outer.valuesOf(name)
        return values && [...found, ...values]
      }
      return inherited(name) && [...found, '']
    }

    /** The values that the variable may have before the script begins; null when they are not known. */
    const inherited = (name: string) =>
      state.outer
        ? state.outer.valuesOf(name)
        : context.fullEnv[name] || state.scriptVariables?.has(name)
          ? null
          : []

    /** Undefined for a command that leaves the variable as it is. */
    function assigned(
      name: string,
      { words, pipedFrom }: SimpleCommand,
      at: number,
      seen: readonly string[],
    ): string[] | null | undefined {
      const command = words.find(({ value }) => !/^\w+=/.test(value))?.value ?? ''
      if (command === 'for' && words[1]?.value === name)
        return words[2]?.value === 'in' ? listed(words.slice(3), at, seen) : valuesOfArgument('@', at, seen)
      if (SETS_VARIABLES.has(command) && words.some(({ value }) => value === name)) {
        return command === 'read' && pipedFrom ? listedFiles(commands, at - 1) : null
      }
      const values = words.flatMap((word, position) => {
        if (!new RegExp(String.raw`^${name}(?:\[.*\])?\+?=`).test(word.value)) return []
        const isPlain = word.value.startsWith(`${name}=`) && !(word.unsure && word.value === `${name}=`)
        const isAssignment =
          DECLARES.has(command) || words.slice(0, position).every(({ value }) => /^\w+=/.test(value))
        if (!isAssignment) return []
        return isPlain ? [valuesOf({ ...word, value: word.value.slice(name.length + 1) }, at, seen)] : [null]
      })
      return values.length === 0
        ? undefined
        : values.includes(null)
          ? null
          : values.flatMap((each) => each ?? [])
    }

    const isDivided = ({ dynamic, undivided }: ShellWord) => dynamic && !undivided
    const isOneWord = (word: ShellWord, at: number, seen: readonly string[]) =>
      !isDivided(word) || !!valuesOf(word, at, seen)?.every((value) => /^\S+$/.test(value))

    function listed(words: readonly ShellWord[], at: number, seen: readonly string[]): string[] | null {
      const values = words.map((word) => {
        const found = valuesOf(word, at, seen)
        return found && isDivided(word) ? found.flatMap((value) => value.split(/\s+/)) : found
      })
      return values.includes(null) ? null : values.flatMap((each) => each ?? [])
    }

    /** How many arguments "shift" has taken away from a function before a command; null when that is not certain. */
    function shiftedBefore(at: number): number | null {
      const owner = blocks[at]?.owner
      const found = commands.flatMap((simple, from) =>
        simple.words[0]?.value === 'shift' && blocks[from]?.owner === owner ? [{ simple, from }] : [],
      )
      const isCertain = found.every(
        ({ simple, from }) =>
          simple.words.length === 1 &&
          from < at &&
          // In a loop, it takes more of them.
          blocks[from]?.outer?.owner !== owner &&
          !/&&|\|\||[()]/.test(simple.before.join('').replace('()', '')),
      )
      return owner && isCertain ? found.length : null
    }

    /** "$1" and "$@" of a function, or of the script itself. */
    function valuesOfArgument(name: string, at: number, seen: readonly string[]): string[] | null {
      const owner = blocks[at]?.owner
      if (!owner && state.outer) return setsArguments ? null : state.outer.valuesOf(shifts ? '@' : name)
      const calls = owner
        ? all().flatMap(({ simple, from }) => {
            const { words } = unwrapCommand(simple.words)
            return words[0]?.value === owner && !words[0].unsure ? [{ words, from }] : []
          })
        : state.scriptArgs
          ? [{ words: state.scriptArgs, from: at }]
          : []
      if (calls.length === 0 || setsArguments) return null
      const shifted = shifts ? shiftedBefore(at) : 0
      const values = calls.map(({ words: [, ...args], from }) => {
        const isCounted =
          shifted !== null &&
          !args.some(({ value }) => /\$[{]?[@*]/.test(value)) &&
          args.every((word) => isOneWord(word, from, seen))
        const rest = isCounted ? args.slice(shifted) : args
        const given = /\d/.test(name) && isCounted ? rest.slice(Number(name) - 1, Number(name)) : rest
        const found = listed(given, from, seen)
        return found && (found.length === 0 || !isCounted ? [...found, ''] : found)
      })
      return values.includes(null) ? null : values.flatMap((each) => each ?? [])
    }

    /** The paths from each of the folders; null when one of them is not known. */
    function pathsFrom(folders: readonly string[], paths: readonly string[] | null): string[] | null {
      const found = paths?.flatMap((path) =>
        folders.map((cwd) => resolvePath(path, { state: { ...state, cwd }, context })),
      )
      return found?.every((path) => path !== null) ? found.map((path) => resolve(path)) : null
    }

    /** What the commands of a substitution print, when that is a path. */
    function printed(text: string, at: number, seen: readonly string[]): string[] | null {
      if (PRINTS_NAME.test(text.trim().replace(/['"]/g, ''))) return ['*']
      const inner = parse(text)
      let folders = at === index ? [state.cwd] : otherFolders()
      for (const [position, { words, redirects, pipesTo }] of inner.entries()) {
        const [command = '', ...args] = words.map(({ value }) => value)
        const isLast = position === inner.length - 1
        const isQuiet = redirects.every(({ target }) => /^(?:\/dev\/null|1|2)$/.test(target?.value ?? ''))
        if (!isQuiet || state.cwdUnknown) return null
        const [operand] = words.slice(1).filter(({ value }) => !/^-/.test(value))
        const given = () => (operand ? valuesOf(operand, at, seen) : null)
        if (command === 'cd') {
          const entered = pathsFrom(folders, given())
          if (isLast || !entered) return null
          folders = entered
        } else if (!isLast) {
          if (!pipesTo) return null
        } else if (command === 'pwd') return folders
        else if (command === 'dirname') return given()?.map(dirname) ?? null
        else if (command === 'basename' && args.length === 1)
          return given()?.map((each) => basename(each)) ?? null
        else if (command === 'realpath' || (command === 'readlink' && args[0] === '-f'))
          return pathsFrom(folders, given())
        else if (
          command === 'git' &&
          positional(args).join(' ') === 'rev-parse' &&
          args.at(-1) === '--show-toplevel'
        ) {
          const roots = folders.map((folder) => topLevelOf(folder, context.disk))
          return roots.includes(undefined) ? null : roots.flatMap((root) => root ?? [])
        } else
          return inner.some(({ words: [first] }) => first?.value === 'cd')
            ? null
            : listedFiles(inner, position)
      }
      return null
    }

    /**
     * Where each branch sets "d", "$d/" is not the root folder. The value that it would have without them is left out if all
     * others lie in folders of the user.
     */
    function withoutUnset(values: string[], word: ShellWord): string[] {
      const [name] = /^\$(?:\w+|\{\w+\})(?=\/)/.exec(word.value) ?? []
      if (!name) return values
      const rest = word.value.slice(name.length)
      const unset = valuesOf({ ...word, value: rest, dynamic: rest.includes('$') }, index)
      const set = values.filter((value) => !unset?.includes(value))
      // Where the user isn't asked, none of the branches may set an empty value.
      const isSetEmpty = values.length - set.length !== unset?.length
      if (isSetEmpty && context.workspace !== context.home) return values
      const folders = otherFolders().map((cwd) => ({ state: { ...state, cwd, cwdUnknown: false }, context }))
      const areInSight = set.every((value) =>
        folders.every((from) =>
          isInSight(resolvePath(GLOB.test(value) ? dirname(value) : value, from), context),
        ),
      )
      return set.length > 0 && areInSight ? set : values
    }

    function followed(word: ShellWord, receivesFiles = false): ShellWord[] {
      const found = word.dynamic ? valuesOf(word, index)?.filter(Boolean) : undefined
      const values = found && receivesFiles ? withoutUnset(found, word) : found
      if (!values?.length) return [word]
      const texts = word.undivided
        ? values
        : values.flatMap((value) => [value, ...value.split(/\s+/).slice(1)])
      return texts.map((value) => ({
        value,
        subs: word.subs,
        dynamic: false,
        expanded: true,
        ...(GLOB.test(value) && { globs: true }),
      }))
    }

    const withAnyPort = (value: string) =>
      context.sourcePath === undefined ? value : value.replace(/:\*(?=[/?]|$)/, ':0')
    const namesOwnServer = (word: ShellWord) =>
      word.dynamic && !!valuesOf(word, index)?.every((value) => ON_THIS_COMPUTER.test(withAnyPort(value)))

    /** What the calls of a function give to curl, as in "curl "$@"", unless they name other servers too. */
    function passedOn(word: ShellWord): ShellWord[] {
      const values = word.value === '$@' && word.undivided ? valuesOfVariable('@', index, []) : null
      const isOwn = (address: string) => ON_THIS_COMPUTER.test(withAnyPort(address))
      return values && addressesIn(values)?.every(isOwn)
        ? values.filter(Boolean).map((value) => ({ ...plainWord(withAnyPort(value)), expanded: true }))
        : [word]
    }

    function withFollowedFiles(simple: SimpleCommand): SimpleCommand {
      const command = programName(unwrapCommand(simple.words).words[0]?.value)
      const [assignment] = simple.words
      const isAssignment = simple.words.length === 1 && /^\w+=/.test(assignment!.value)
      // Only the last of several folders counts as the target, so the others are not searched for files of the same name.
      const mayReplace =
        context.workspace !== context.home && !keepsFiles(simple.words.map(({ value }) => value))
      // As a source, "$d/"* may be the whole disk.
      const receivesFiles = (position: number) =>
        command === 'mkdir' || (command === 'mv' && !mayReplace && position === simple.words.length - 1)
      return {
        ...simple,
        words: TAKE_FILES.has(command)
          ? simple.words.flatMap((word, position) =>
              position === 0 ? word : followed(word, receivesFiles(position)),
            )
          : /^(?:curl|wget)$/.test(command)
            ? simple.words.flatMap((word) =>
                namesOwnServer(word)
                  ? followed(word).map((each) => ({ ...each, value: withAnyPort(each.value) }))
                  : passedOn(word),
              )
            : isAssignment && assignment!.subs.length > 0
              ? [settled(assignment!)]
              : simple.words,
        redirects: simple.redirects.map((redirect) => {
          const [target, ...others] =
            redirect.target && !redirect.operator.startsWith('<<') ? followed(redirect.target) : []
          return target && others.length === 0 ? { ...redirect, target } : redirect
        }),
      }
    }

    /** A later command may stand in another folder, so "ROOT=$(pwd)" gets its value here. */
    function settled(word: ShellWord): ShellWord {
      const [value, ...others] = valuesOf(word, index) ?? []
      return value === undefined || others.length > 0
        ? word
        : { ...word, value, dynamic: false, unsure: undefined }
    }

    return {
      withFollowedFiles,
      valuesOf: (name: string) => valuesOfVariable(name, index, [name]),
      valuesOfWord: (word: ShellWord) => valuesOf(word, index),
    }
  }
}
