import { resolve } from 'node:path'
import { type Call, type Rule, rulesFor } from '../context.ts'
import { GLOB, resolvePath, scriptText } from '../places/place.ts'
import type { SimpleCommand } from '../shell/parse.ts'
import { has, isCount, isOption, operands, positional, type ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { countersIn } from '../walk/variables.ts'
import { edits, isInProject, reading, reads, runsOwnWrites, unlisted } from './table.ts'
import { judgeVariables } from './variables.ts'

/** Variables that hold no key. Lower-case ones are those of the line itself. */
export const PRINTABLE =
  /^(?:HOME|USER|LOGNAME|SHELL|PATH|PWD|OLDPWD|LANG|LC_\w+|TERM\w*|COLORTERM|TZ|HOST|HOSTNAME|EDITOR|VISUAL|PAGER|TMPDIR|TEMP|TMP|USERNAME|USERPROFILE|COMPUTERNAME|APPDATA|LOCALAPPDATA|PROGRAMFILES|WINDIR|SYSTEMROOT|OS|CD|DATE|TIME|DISPLAY|SHLVL|COLUMNS|LINES|LINENO|RANDOM|SECONDS|E?UID|PPID|OSTYPE|MACHTYPE|HOSTTYPE|PIPESTATUS|REPLY|GOPATH|GOROOT|GOBIN|VIRTUAL_ENV|CI|PORT|\w+_(?:HOME|ROOT|DIR|PATH|VERSION|ENV)|[a-z_]\w*|\d+|[A-Z])$/

/** Variables that the line sets itself are left out: what they get is judged where they are set. */
export function printsSecretVariable(
  words: readonly ShellWord[],
  { commands: line, state }: Pick<Call, 'commands' | 'state'>,
): Verdict {
  if (state.scriptFolder) return allow()
  const used = words
    .filter(({ dynamic }) => dynamic)
    .flatMap(({ value }) =>
      [...value.matchAll(/(\$env:|%)(\w+)|\$\{?(\w+)/gi)].map(
        ([, , ofWindows, name]) => ofWindows?.toUpperCase() ?? name!,
      ),
    )
  const isSet = (name: string) =>
    line.some(
      (each) =>
        each.words.length > 0 &&
        each.words.every(({ value }) => /^\w+=/.test(value)) &&
        each.words.some(({ value }) => value.startsWith(`${name}=`)),
    )
  const secret = used.find((name) => !PRINTABLE.test(name) && !isSet(name))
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

/** The files with which the user's own shells begin, and those of tools that put themselves there. */
const USERS_OWN =
  /^(?:~|\$\{?HOME\}?)\/\.(?:zshrc|zprofile|bashrc|bash_profile|profile|nvm\/nvm\.sh|cargo\/env|asdf\/asdf\.sh|deno\/env|local\/bin\/env|sdkman\/bin\/sdkman-init\.sh)$/

export const printsEnvironment = ask('prints the environment, which can hold keys')
const assignment = (word: string): [name: string, value: string] => {
  const end = word.indexOf('=')
  return end < 0 ? [word, ''] : [word.slice(0, end), word.slice(end + 1)]
}

// A shell evaluates a name that stands for a number, and runs the substitutions in that variable's value.
const isNumber = (word = '') => /^-?[\d.]+$/.test(word)

const comparesNames = (words: readonly ShellWord[], counters: ReadonlySet<string>) =>
  words.some(
    ({ value }, at) =>
      /^-(?:eq|ne|[lg][te])$/.test(value) &&
      ![words[at - 1], words[at + 1]].every(
        (word) =>
          word &&
          (isNumber(word.value) || isCount(word) || counters.has(word.value.replace(/^\$\{?|\}$/g, ''))),
      ),
  )

const printf: Rule = ({ args, state }) => {
  if (state.scriptFolder) return allow()
  const [format = '', ...values] = args[0] === '--' ? args.slice(1) : args
  if (format.startsWith('-v')) return ask('sets a variable of the shell')
  const fields = format.replaceAll('%%', '').match(/%[^a-z]*[a-z]/gi) ?? []
  const takesText = (at: number) => /^%[-\d.]*[sbqc]$/.test(fields[at % fields.length] ?? '%s')
  return values.every((value, at) => isNumber(value) || takesText(at))
    ? allow()
    : ask('prints a value in a way that can run other commands')
}

/** What the line gives a variable that "export" only names; "$" for what is known only at run time. */
function valueInLine(name: string, line: readonly SimpleCommand[]): string {
  const words = line.flatMap((each) => each.words.map(({ value }) => value))
  const isRead = line.some(
    (each) => each.words[0]?.value === 'read' && each.words.some(({ value }) => value === name),
  )
  return isRead ? '$' : (words.findLast((word) => word.startsWith(`${name}=`))?.slice(name.length + 1) ?? '')
}

const readsVariables: Rule = ({ args, commands }) =>
  args.length === 0 || args.some(isOption)
    ? printsEnvironment
    : judgeVariables(
        args.map((arg) => (arg.includes('=') ? assignment(arg) : [arg, valueInLine(arg, commands)])),
      )

/** In "declare -i" and "declare -n", the value can run commands or name another variable. */
const declares: Rule = (call) => {
  const { args, state, context } = call
  const variables = args.filter((arg) => !isOption(arg))
  const options = args.filter(isOption)
  const isPlain = variables.length > 0 && options.every((option) => /^-[aAgrx]+$/.test(option))
  if (state.project || !isPlain) return unlisted(call)
  const exported = options.some((option) => option.includes('x')) ? undefined : context.fullEnv
  return judgeVariables(variables.map(assignment), { ...state, exported })
}

export const BUILTIN_RULES = rulesFor({
  'cd pushd popd': reading(changeFolder),
  'export unset': readsVariables,
  'local declare typeset readonly': declares,
  for: reading((call) =>
    worst(
      // "for ((" names none.
      judgeVariables(call.args.slice(0, 1).filter(Boolean).map(assignment), call.state),
      printsSecretVariable(call.rawArgs, call),
    ),
  ),
  // Whatever it reads counts as known only at run time.
  read: reading((call) => {
    const names = operands(call.args, '-p', '-n', '-t', '-d').map((name) => name.replace(/\?.*/s, ''))
    const isPlain = call.args.filter(isOption).every((option) => /^-(?:[rse]*[pntd]?|[ntd].*)$/.test(option))
    return isPlain && names.every((name) => /^\w+$/.test(name))
      ? judgeVariables(
          names.map((name) => [name, '$']),
          call.state,
        )
      : unlisted(call)
  }),
  // A task's variables reach only the programs that it starts, and those may read its files in any case.
  set: ({ args, context }) =>
    (context.sourcePath !== undefined && args.length > 0) ||
    /^(?:[-+][eux]*o? ?|pipefail ?)+$/.test(args.join(' '))
      ? allow()
      : ask('changes or prints the settings of the shell'),
  'env printenv': reading(({ args }) =>
    args.length === 1 && PRINTABLE.test(args[0]!) && !/^[a-z]/.test(args[0]!) ? allow() : printsEnvironment,
  ),
  command: reading(({ args }) =>
    args.length === 0 || /^-[vV]$/.test(args[0]!)
      ? allow()
      : ask('starts a program in a way this task cannot check'),
  ),
  printf: reading(printf),
  'test [ [[': reading(({ args, rawArgs, state, commands }) =>
    !state.scriptFolder &&
    (has(args, '-v') || args.some((arg) => /\w\[/.test(arg)) || comparesNames(rawArgs, countersIn(commands)))
      ? ask('tests an expression that can run other commands')
      : allow(),
  ),
  'history jobs dirs hash': reads('-lr -#', { match: /^\d+$/ }),
  // The commands in its text are judged at the end of the script.
  trap: (call) =>
    /^\$\{?\w+\}?$/.test(positional(call.args)[0] ?? '')
      ? ask('runs text as a command')
      : call.state.scriptFolder
        ? allow()
        : unlisted(call),
  'alias ulimit umask': reads('-ap', { match: /^[\w.-]+$/ }),
  deactivate: (call) => (call.state.inVirtualEnv ? allow() : unlisted(call)),
  // In front of a group of commands, which are judged by themselves.
  time: (call) => (call.args.length === 0 ? allow() : unlisted(call)),
  'fg bg': edits('', { match: /^%?\d*$/ }),
  'return break continue shift': reads('', { match: /^\d+$/ }),
  // These run in the current shell, whose folder they may change.
  eval: ({ args, script }) => worst(script(args.join(' ')), ask('runs text as a command')),
  'source .': (call) => {
    const { args, state, context, script } = call
    // Without a file, the shell only says how to use it.
    if (args.length === 0 && !call.fedArgs) return allow()
    if (/^(?:\.\/)?\.?v?env\/bin\/activate$/.test(args[0] ?? '')) {
      state.inVirtualEnv = true
      return runsOwnWrites(call)
    }
    // What it sets can only be judged like the line's own commands.
    const isLoaded =
      USERS_OWN.test(args[0] ?? '') && !context.disk.isRewritten(resolvePath(args[0]!, call) ?? '')
    if (args.length === 1 && isLoaded) return allow()
    const text = isInProject(args[0] ?? '', call) ? scriptText(args[0]!, call) : undefined
    if (args.length === 1 && text !== undefined && !/\b(?:cd|pushd|popd)\b/.test(text)) return script(text)
    state.cwdUnknown = true
    return ask('runs a script inside the shell')
  },
})
