import { resolve } from 'node:path'
import { type Rule, rulesFor } from '../context.ts'
import { GLOB, resolvePath } from '../places/place.ts'
import { has, isOption, positional } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'

const RISKY_VARIABLE =
  /^(?:[CF]?D?PATH|HOME|TMPDIR|O?L?D?PWD|IFS|ENV|SHELL|ZDOTDIR|PS[0-4]|R?PROMPT\w*|(?:BASH|LD|DYLD|GIT|SSH|NPM_CONFIG|YARN|PIP|XDG|LESS|RIPGREP|CURL|WGET|TAR|DOCKER|GH|AWS|CARGO|BUN)\w*|\w*(?:PAGER|EDITOR|_PROXY|ASKPASS|_OPTIONS|_WRAPPER|NULLCMD)|HISTFILE|GOFLAGS|ZIPOPT|VISUAL|BROWSER|NODE_PATH|PYTHON(?:PATH|HOME|STARTUP|INSPECT|WARNINGS)|PERL5?(?:LIB|OPT|DB)|RUBY(?:OPT|LIB)|MAKEFLAGS|CC|CXX|KUBECONFIG)$/i

/** Variables that make a command load or start other programs, or that move the paths which the policy resolves. */
export function riskyEnv(variables: readonly string[]): Verdict {
  const name = variables.find((each) => RISKY_VARIABLE.test(each) || !/^\w+$/.test(each))
  return name ? ask(`sets ${name}, which can change what other commands run`) : allow()
}

const changeFolder: Rule = (call) => {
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

const printsEnvironment = ask('prints the environment, which can hold keys')
const variablesOf = (args: string[]) => positional(args).map((arg) => arg.split('=', 1)[0]!)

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

export const BUILTIN_RULES = rulesFor({
  'cd pushd popd': changeFolder,
  'export unset': ({ args }) =>
    args.length === 0 || args.some(isOption) ? printsEnvironment : riskyEnv(variablesOf(args)),
  for: ({ args }) => riskyEnv(args.slice(0, 1)),
  set: ({ args }) =>
    /^(?:[-+][eux]*o? ?|pipefail ?)+$/.test(args.join(' '))
      ? allow()
      : ask('changes or prints the settings of the shell'),
  'env printenv': ({ args }) =>
    args.length === 1 && /^(?:PATH|HOME|SHELL|USER|LANG|PWD)$/.test(args[0]!) ? allow() : printsEnvironment,
  command: ({ args }) =>
    /^-[vV]$/.test(args[0] ?? '') ? allow() : ask('starts a program in a way this task cannot check'),
  printf,
  'test [ [[': ({ args }) =>
    has(args, '-v') || args.some((arg) => /\w\[/.test(arg)) || comparesNames(args)
      ? ask('tests an expression that can run other commands')
      : allow(),
  // These run in the current shell, whose folder they may change.
  eval: ({ args, script }) => worst(script(args.join(' ')), ask('runs text as a command')),
  'source .': ({ args, state }) => {
    if (/^(?:\.\/)?\.?v?env\/bin\/activate$/.test(args[0] ?? '')) return allow()
    state.cwdUnknown = true
    return ask('runs a script inside the shell')
  },
})
