import type { Call, Rule } from '../context.ts'
import { scriptText } from '../places/place.ts'
import { stdinIsLiteral, stdinText } from '../places/stdin.ts'
import { has, isOption, names, operands, positional, programName } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import { sqlIn } from '../walk/prose.ts'
import { django } from './databases.ts'

export const SHELLS = names('sh bash zsh dash ksh')
const DOWNLOADERS = names('curl wget fetch http aria2c')
const DOWNLOADED = 'runs a script downloaded from the internet'
const INLINE = 'runs code passed inline, which this task cannot check in advance'
const UNREAD_SCRIPT = 'runs a script this task cannot read in advance'
/** Calls that delete, start a program or use the network, in any of the languages. */
const RISKY_CODE =
  /\b(?:subprocess|child_process|system|popen|spawn(?:Sync)?|execSync|execFile|unlink(?:Sync)?|rm(?:Sync|_r?f?)?|rmdir(?:Sync)?|rmtree|rimraf|os\.replace|urllib|requests|httpx|aiohttp|https?|wss?|\w*socket|ftplib|smtplib|kill(?:pg)?|from\s+(?:os|shutil)\s+import)\b|["'](?:node:)?(?:net|tls|dgram)["']|\b(?:fetch|exec|eval|__import__)\s*\(|\/etc\/|\/System\/|~\/\.ssh|~\/\.aws|Keychain|\.env\b/i
/** Lists, maps and tables have such calls too. In Python and JavaScript, files have them only in these modules. */
const CHANGES_FILES = /\b(?:(?:remove|delete|rename|truncate)\w*|move)\b/i
const FILE_MODULE = /\b(?:os|posix|nt|fs|shutil|pathlib|importlib|ctypes|bun)\b/i
const NEEDS_MODULE = /^(?:python|pypy|node|bun|tsx|ts-node)/
/** Calls that may lead into a blocked folder without naming it. */
const LISTS_FOLDERS = /\b(?:r?glob|walk|listdir|scandir|iterdir|(?:read|open)dir(?:Sync)?|Dir)\b/
/** Calls that replace what is in a file. */
const OVERWRITES =
  /\b(?:write_(?:text|bytes)|writeFile(?:Sync)?|createWriteStream|copyFile(?:Sync)?|copy(?:file|2|tree)?|file_put_contents|File\.write)\b|\bf?open\s*\([^;\n]*,\s*(?:mode\s*=\s*)?["'][rbt]*[wx+][bt+]*["']/i
/** A path in a string that may lead out of the shell's folder. */
const LEAVES_FOLDER =
  /["'`](?:~|\.\.|[a-z]:[\\/]|\/(?!dev\/|tmp\/))|\b(?:expanduser|homedir|home)\s*\(|\bHOME\b/i
const VALUE_OPTIONS = [
  '-W',
  '-X',
  '-r',
  '-C',
  '--require',
  '--import',
  '--loader',
  '--experimental-loader',
  '--conditions',
]
/** Options that make an interpreter run more code than its script. */
const LOADS_CODE =
  /^(?:-[Mm].|--(?:import|require|(?:experimental-)?loader)=?data:|data:|--(?:rcfile|init-file))/

export const isInterpreter = (name: string) =>
  SHELLS.has(name) || /^(?:python|pypy|node|bun|deno|tsx|ts-node|perl|ruby|php|osascript)[\d.]*$/.test(name)

/** The index of the argument that holds inline code, or -1. */
function inlineCodeAt(name: string, args: readonly string[]): number {
  const language = name.replace(/[\d.]+$/, '')
  if (language === 'deno') return args[0] === 'eval' ? 1 : -1
  const isPython = /^py/.test(language)
  const letters = isPython ? 'c' : ({ perl: 'eE', ruby: 'eE', php: 'rBRFE' }[language] ?? 'ep')
  for (const [at, arg] of args.entries()) {
    if (isPython && /^-[WX]$/.test(args[at - 1] ?? '')) continue
    if (arg === '--' || (isPython && (arg === '-m' || !isOption(arg)))) break
    if (/^--(?:eval|print)$/.test(arg) || new RegExp(`^-\\w*[${letters}]$`).test(arg)) return at + 1
    if (/^--(?:eval|print)=/.test(arg) || new RegExp(`^-\\w*[${letters}]`).test(arg)) return at
  }
  return -1
}

function isRisky(code: string, { name, state, context }: Call): boolean {
  if (RISKY_CODE.test(code) || (context.blocked.length > 0 && LISTS_FOLDERS.test(code))) return true
  if (CHANGES_FILES.test(code) && (!NEEDS_MODULE.test(name) || FILE_MODULE.test(code))) return true
  const leavesFolder = state.cwdUnknown || LEAVES_FOLDER.test(code.replaceAll(`${state.cwd}/`, ''))
  return leavesFolder && OVERWRITES.test(code)
}

function inlineCode(code: string, call: Call): Verdict {
  const { prose, state, context } = call
  const inner = prose(code)
  const isSafe = context.allowSafeInlineCode && inner.verdict === 'allow' && !isRisky(code, call)
  return state.project || isSafe ? withoutText(inner) : worst(ask(INLINE), withoutText(inner))
}

function withoutText({ verdict, reason, blocked }: Verdict): Verdict {
  return { verdict, reason, ...(blocked && { blocked }) }
}

/** Judges a script file: a shell script command by command, any other by the commands that it names. */
export function scriptFile(file: string, call: Call): Verdict {
  const text = scriptText(file, call)
  if (text === undefined) return ask(UNREAD_SCRIPT)
  const interpreter =
    isInterpreter(call.name) && file !== call.original
      ? call.name
      : programName(/^#! ?(?:\S*env +)?(\S+)/.exec(text)?.[1] ?? 'sh')
  if (SHELLS.has(interpreter)) return call.script(text)
  if (!isInterpreter(interpreter) || interpreter === 'osascript') return ask(UNREAD_SCRIPT)
  const found = call.prose(text)
  return found.matched === 'phrase' && !sqlIn(text) ? allow() : withoutText(found)
}

function scriptOnStdin(call: Call): Verdict {
  const { name, state, commands } = call
  const isShell = SHELLS.has(name)
  const text = stdinText(call)
  if (text === null) return ask(UNREAD_SCRIPT)
  if (text === undefined) {
    // Inside a longer line, a group or a nested script may feed it.
    if (isShell || name === 'bun')
      return commands.length === 1 && state.depth === 0 ? allow() : ask(UNREAD_SCRIPT)
    return state.project ? allow() : ask('opens an interpreter that runs whatever is typed into it')
  }
  const inner = isShell ? call.script(text) : withoutText(call.prose(text))
  return !state.project && stdinIsLiteral(call) ? worst(ask(INLINE), inner) : inner
}

function isFedByDownload({ commands, index }: Call): boolean {
  for (let at = index; at > 0 && commands[at]!.pipedFrom; at--)
    if (commands[at - 1]!.words.some(({ value }) => DOWNLOADERS.has(programName(value)))) return true
  return false
}

function shell(call: Call): Verdict {
  const { args, rawArgs } = call
  const end = args.findIndex((arg) => !isOption(arg))
  const options = end < 0 ? args : args.slice(0, end)
  if (!options.every((option) => /^-[ceuxlivns]+$/.test(option))) return ask(UNREAD_SCRIPT)
  if (options.some((option) => option.includes('c')))
    return end < 0 || rawArgs[end]!.dynamic
      ? worst(call.script(args[end] ?? ''), ask(UNREAD_SCRIPT))
      : call.script(args[end]!)
  const readsStdin = end < 0 || args[end] === '-' || options.some((option) => option.includes('s'))
  return readsStdin ? scriptOnStdin(call) : scriptFile(args[end]!, call)
}

export const interpreter: Rule = (call) => {
  const { name, args, rawArgs } = call
  const readsStdin =
    (positional(args).length === 0 || has(args, '-', '-s')) && !args.some((arg) => /^-\w*[ce]$/.test(arg))
  if (
    (readsStdin && isFedByDownload(call)) ||
    rawArgs.some(({ subs }) => /\b(?:curl|wget)\b/.test(subs.join()))
  )
    return refuse(DOWNLOADED)
  if (name === 'osascript') return ask('controls apps on your Mac')
  if (SHELLS.has(name)) return shell(call)
  if (args.length > 0 && args.every((arg) => /^(?:--version|-v|-V|version|--help|-h|help)$/.test(arg)))
    return allow()

  const at = inlineCodeAt(name, args)
  if (at >= 0) return inlineCode(args.slice(at).join(' '), call)
  if (name.startsWith('python') && args[0] === '-m') return call.again(rawArgs.slice(1))
  if (name.startsWith('python') && programName(args[0]) === 'manage.py')
    return django({ ...call, args: args.slice(1) })
  if (args.some((arg) => LOADS_CODE.test(arg))) return ask(INLINE)

  const words = operands(args, ...VALUE_OPTIONS)
  const hasSubcommands = name === 'bun' || name === 'deno'
  const file = words[hasSubcommands && words[0] === 'run' ? 1 : 0]
  if (file === undefined || file === '-') return has(args, '--test') ? allow() : scriptOnStdin(call)
  if (!hasSubcommands || /\/|\.[cm]?[jt]sx?$/.test(file)) return scriptFile(file, call)
  return /^(?:test|fmt|lint|check|build|info)$/.test(file) ? allow() : ask(UNREAD_SCRIPT)
}
