import { resolve } from 'node:path'
import { type Rule, rulesFor } from '../context.ts'
import { GLOB, resolvePath } from '../places/place.ts'
import { has, isOption, positional, type ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { edits, reading, reads, runsOwnWrites } from './table.ts'
import { judgeVariables } from './variables.ts'

/** Variables that hold no key. Lower-case ones are those of the line itself. */
export const PRINTABLE =
  /^(?:HOME|USER|LOGNAME|SHELL|PATH|PWD|OLDPWD|LANG|LC_\w+|TERM\w*|COLORTERM|TZ|HOST|HOSTNAME|EDITOR|VISUAL|PAGER|TMPDIR|TEMP|TMP|USERNAME|USERPROFILE|COMPUTERNAME|APPDATA|LOCALAPPDATA|PROGRAMFILES|WINDIR|SYSTEMROOT|OS|CD|DATE|TIME|DISPLAY|SHLVL|COLUMNS|LINES|RANDOM|SECONDS|E?UID|PPID|OSTYPE|MACHTYPE|HOSTTYPE|GOPATH|GOROOT|GOBIN|VIRTUAL_ENV|CI|PORT|\w+_(?:HOME|ROOT|DIR|PATH|VERSION|ENV)|[a-z_]\w*|\d+|[A-Z])$/

export function printsSecretVariable(words: readonly ShellWord[]): Verdict {
  const used = words
    .filter(({ dynamic }) => dynamic)
    .flatMap(({ value }) =>
      [...value.matchAll(/(\$env:|%)(\w+)|\$\{?(\w+)/gi)].map(
        ([, , ofWindows, name]) => ofWindows?.toUpperCase() ?? name!,
      ),
    )
  const secret = used.find((name) => !PRINTABLE.test(name))
  return secret ? ask(`prints a variable that may hold a key (${secret})`) : allow()
}

export const changeFolder: Rule = (call) => {
  const { name, args, state, context } = call
  const [folder = '~', ...extra] = positional(args)
  const isNamed = name === 'cd' || (name === 'pushd' && /^[^+-]/.test(args[0] ?? ''))
  const path =
    isNamed && folder !== '-' && extra.length === 0 && !GLOB.test(folder) && resolvePath(folder, call)
  // The shell takes ".." by text, and later commands get it from the system. They differ after a link.
  const isCertain = path && context.disk.realTarget(path) === context.disk.realTarget(resolve(path))
  if (isCertain) state.cwd = resolve(path)
  state.cwdUnknown = !isCertain
  return allow()
}

export const printsEnvironment = ask('prints the environment, which can hold keys')
const assignment = (word: string): [name: string, value: string] => {
  const end = word.indexOf('=')
  return end < 0 ? [word, ''] : [word.slice(0, end), word.slice(end + 1)]
}

// A shell evaluates a name that stands for a number, and runs the substitutions in that variable's value.
const isNumber = (word = '') => /^-?[\d.]+$/.test(word)

const comparesNames = (args: string[]) =>
  args.some((arg, at) => /^-(?:eq|ne|[lg][te])$/.test(arg) && ![args[at - 1], args[at + 1]].every(isNumber))

const printf: Rule = ({ args }) => {
  const [format = '', ...values] = args[0] === '--' ? args.slice(1) : args
  if (format.startsWith('-v')) return ask('sets a variable of the shell')
  const fields = format.replaceAll('%%', '').match(/%[^a-z]*[a-z]/gi) ?? []
  const takesText = (at: number) => /^%[-\d.]*[sbqc]$/.test(fields[at % fields.length] ?? '%s')
  return values.every((value, at) => isNumber(value) || takesText(at))
    ? allow()
    : ask('prints a value in a way that can run other commands')
}

const readsVariables: Rule = ({ args }) =>
  args.length === 0 || args.some(isOption) ? printsEnvironment : judgeVariables(args.map(assignment))

export const BUILTIN_RULES = rulesFor({
  'cd pushd popd': reading(changeFolder),
  'export unset': readsVariables,
  for: reading(({ args }) => judgeVariables(args.slice(0, 1).map(assignment))),
  set: ({ args }) =>
    /^(?:[-+][eux]*o? ?|pipefail ?)+$/.test(args.join(' '))
      ? allow()
      : ask('changes or prints the settings of the shell'),
  'env printenv': reading(({ args }) =>
    args.length === 1 && PRINTABLE.test(args[0]!) && !/^[a-z]/.test(args[0]!) ? allow() : printsEnvironment,
  ),
  command: reading(({ args }) =>
    /^-[vV]$/.test(args[0] ?? '') ? allow() : ask('starts a program in a way this task cannot check'),
  ),
  printf: reading(printf),
  'test [ [[': reading(({ args }) =>
    has(args, '-v') || args.some((arg) => /\w\[/.test(arg)) || comparesNames(args)
      ? ask('tests an expression that can run other commands')
      : allow(),
  ),
  'history jobs dirs hash': reads('-lr -#', { match: /^\d+$/ }),
  'alias ulimit umask': reads('-ap', { match: /^[\w.-]+$/ }),
  'fg bg': edits('', { match: /^%?\d*$/ }),
  'return break continue shift': reads('', { match: /^\d+$/ }),
  // These run in the current shell, whose folder they may change.
  eval: ({ args, script }) => worst(script(args.join(' ')), ask('runs text as a command')),
  'source .': (call) => {
    const { args, state } = call
    if (/^(?:\.\/)?\.?v?env\/bin\/activate$/.test(args[0] ?? '')) {
      state.inVirtualEnv = true
      return runsOwnWrites(call)
    }
    state.cwdUnknown = true
    return ask('runs a script inside the shell')
  },
})
