/*
 * Judges commands that start a shell or a language interpreter. `interpreter` first refuses
 * downloaded code, then sorts the arguments into inline code, a module, a script file or code on
 * standard input, and hands each form to its own judge. Shell text goes back through
 * `call.script`, which judges the commands in it, while text in other languages is searched with
 * `call.prose` and checked by `taskCode` or `writtenScript`. Partial results are joined with
 * `worst`, so an allowed part cannot hide a refused one. Script text that cannot be read normally
 * ends in a question. Nested scripts share the word budget in `call.context`.
 */
import { dirname, join } from 'node:path'
import { listWords } from '../../../../shared/util/words.ts'
import type { Call, PolicyState, Rule } from '../context.ts'
import { resolvePath, scriptText } from '../places/place.ts'
import { stdinIsLiteral, stdinText } from '../places/stdin.ts'
import { isMadeByTask, isRegenerable, writeTargets } from '../places/targets.ts'
import { parse } from '../shell/parse.ts'
import {
  has,
  isOption,
  names,
  optionValues,
  plainWord,
  positional,
  programName,
  quoteArg,
  type ShellWord,
} from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import { sqlIn } from '../walk/prose.ts'
import { namedFolders } from '../walk/task-folder.ts'
import { unwrapCommand } from '../walk/wrappers.ts'
import { django, isPhpConsole, phpConsole } from './databases.ts'
import { mayTakeFed } from './fed-files.ts'
import { isHarmlessCode, mayOpenProgram } from './inline-code.ts'
import { compileOptions, type Options, readOptions } from './options.ts'
import { SHELLS } from './readers.ts'
import {
  builds,
  isInProject,
  judgeBy,
  leavesProject,
  reading,
  runsOwnWrites,
  staysInside,
  unlisted,
} from './table.ts'
import { taskCode, usesOwnDatabase } from './task-code.ts'
import { codeLanguageOf, isOwnScript, withoutFollowedCommands, writtenScript } from './written-script.ts'

export const DOWNLOADERS = names('curl wget fetch http aria2c')
export const DOWNLOADED = 'runs a script downloaded from the internet'
/**
 * Also asked for literal code on standard input and for modules that options load from elsewhere,
 * since both amount to code nobody has seen in a file.
 */
const INLINE = 'runs code passed inline, which this task cannot check in advance'
const UNREAD_SCRIPT = 'runs a script this task cannot read in advance'
/** The options in front of a script. Others load code from elsewhere or change what the script may do. */
const OPTIONS: Record<string, Options> = {
  python: compileOptions('-uBOsSEIqvbtW=X= -3*', { stops: true }),
  node: compileOptions(
    `-r<C= --require< --import< --loader< --experimental-loader< --conditions= --watch --watch-path= --inspect --inspect-brk --test
    --env-file= --env-file-if-exists= --no-warnings --max-old-space-size= --enable-source-maps --trace-warnings --trace-deprecation
    --experimental-strip-types --experimental-transform-types --experimental-test-coverage --test-name-pattern: --test-reporter= --test-only --check -c
    --experimental-vm-modules --experimental-json-modules --experimental-specifier-resolution= --preserve-symlinks --expose-gc --prof --smol --hot --bun --silent
    --tsconfig= --transpile-only --esm --files -P= -T --stack-size= --trace-uncaught --unhandled-rejections=`,
    { stops: true },
  ),
  deno: compileOptions(
    '-AqNREW --allow-* --no-check --check --watch --unstable* --config< --import-map< --no-lock --quiet --no-prompt --reload --filter: --coverage? --parallel',
    { stops: true },
  ),
  ruby: compileOptions('-cwWI=T -W* --yjit --jit', { stops: true }),
  perl: compileOptions('-cwTtI=', { stops: true }),
  php: compileOptions('-qlfS=t=', { stops: true }),
}
/**
 * Fallback for interpreters without a row in `OPTIONS`, such as lua or julia.
 */
const NO_OPTIONS = compileOptions('--vanilla --quiet', { stops: true })
/**
 * `languageOf` maps these names to node, so a test for the language `node` further down holds for
 * bun, tsx and ts-node too. Code that means node alone has to look at `name`.
 */
const LIKE_NODE = /^(?:bun|tsx|ts-node)$/

/**
 * A version may follow the name, so "python3.11" passes, while the anchors keep out longer names
 * such as "nodemon". The names are compared in lower case.
 */
export const isInterpreter = (name: string) =>
  SHELLS.has(name) ||
  /^(?:python|pypy|py|node|bun|deno|tsx|ts-node|perl|ruby|php|osascript|lua|luajit|rscript|julia|elixir|ocaml|runghc|tclsh|octave)[\d.]*$/.test(
    name,
  )

/**
 * Enough for names that passed `isInterpreter`, where python, pypy and py are the languages that
 * start this way.
 */
const isPython = (name: string) => name.startsWith('py')

/** A perl script that only replaces text, as sed does. Other flags and variables can run code. */
const PERL_SUBSTITUTIONS =
  /^(?:\s*s([/#|,!])(?:(?!\1)[^\\\n$@`]|\\[^\n]|\$(?=\1|[)|]))*\1(?:(?!\1)[^\\\n$@`]|\\[^\n]|\$\d+(?![\d[{]|->))*\1[gimsx]*\s*(?:;|$))+$/

/** The verdict for "perl -pi -e 's/a/b/' FILE…"; undefined for any other script. */
function perlSubstitution(at: number, call: Call): Verdict | undefined {
  // `at` may be -1 when `passesArguments` calls this. No script text is found then, the pattern
  // fails and the result is undefined.
  const options = call.args.slice(0, at)
  const files = call.args.slice(at + 1)
  // The options may only loop, print, edit in place or introduce the script, as in "-pi", "-i.bak"
  // or "-e". "(?{" and "(??{" are turned away because Perl runs the code inside them while
  // matching. A file name that looks like an option could add a flag that was never checked.
  const isPlain =
    call.name === 'perl' &&
    options.every((option) => /^-(?:[0np]*(?:i(?:\.\w+)?)?|[0np]+i?e|e)$/.test(option)) &&
    PERL_SUBSTITUTIONS.test(call.args[at] ?? '') &&
    !/\(\?+\{/.test(call.args[at]!) &&
    !files.some(isOption) &&
    !mayOpenProgram(call, files)
  if (!isPlain) return undefined
  // Without "-i" the result goes to standard output and no file changes. For "perl -pi -e 's/a/b/'
  // x.txt" the options are "-pi" and "-e", so x.txt is judged as a file being written.
  return options.some((option) => option.includes('i')) ? writeTargets(files, call) : allow()
}

/** The index of the argument that holds inline code, or -1. */
function inlineCodeAt(name: string, args: readonly string[]): number {
  // Drops the version, so that "python3.11" and "php8.2" find their letters below.
  const language = name.replace(/[\d.]+$/, '')
  // Deno has no flag for inline code, just the subcommand `eval`, which must come first.
  if (language === 'deno') return args[0] === 'eval' ? 1 : -1
  // The letters that introduce code for each language. Anything not named here, node included,
  // uses "-e" and "-p".
  const letters = isPython(name) ? 'c' : ({ perl: 'eE', ruby: 'eE', php: 'rBRFE' }[language] ?? 'ep')
  for (const [at, arg] of args.entries()) {
    // "-W" and "-X" may take their value from the next argument. Without this skip, "python -W
    // ignore -c CODE" would stop at "ignore" as if it were a script, and the code would go unseen.
    if (isPython(name) && /^-[WX]$/.test(args[at - 1] ?? '')) continue
    // "-rjson" and "-MJSON" name modules.
    if (/^(?:ruby|perl)$/.test(language) && /^-[rMmI]./.test(arg)) continue
    // Python passes on everything after a module or script name, so the "-c" in "python app.py -c
    // x" is not Python's own and the result is -1.
    if (arg === '--' || (isPython(name) && (arg === '-m' || !isOption(arg)))) break
    // A letter at the end of the flag means the code is the next argument: "-c", "print(1)" gives
    // 1. This has to be tested before the looser pattern below, which matches "-c" as well and
    // would point at the flag itself.
    if (/^--(?:eval|print)$/.test(arg) || new RegExp(`^-\\w*[${letters}]$`).test(arg)) return at + 1
    // Here the code is attached to its flag, as in "-cprint(1)" or "--eval=x", so the argument
    // returned still starts with the flag.
    if (/^--(?:eval|print)=/.test(arg) || new RegExp(`^-\\w*[${letters}]`).test(arg)) return at
  }
  return -1
}

/**
 * Judges inline code that starts at index `at`. `taskCode` has the first word, and the code is
 * searched as text when it gives no verdict.
 */
function inlineCode(at: number, call: Call): Verdict {
  const { args, prose, state, context } = call
  // What the code is given is searched along with it, so a command named in a later argument is
  // found too.
  const code = args.slice(at).join(' ')
  const judged = taskCode(args[at] ?? '', { options: args.slice(0, at), given: args.slice(at + 1) }, call)
  if (judged) return judged
  const inner = prose(code)
  // Three things must hold together: the context permits it, the text search found nothing, and
  // `isHarmlessCode` agrees.
  const isSafe =
    (context.allowSafeInlineCode || context.readOnly) && inner.verdict === 'allow' && isHarmlessCode(at, call)
  // A read-only context does not ask. Code that is not shown to be harmless is refused.
  if (context.readOnly && !isSafe) return refuse('is not known to only read')
  // Inside a script of the project just the findings count. Elsewhere the question is added, and
  // `worst` still lets a refusal in `inner` win over it.
  return state.project || isSafe ? withoutText(inner) : worst(ask(INLINE), withoutText(inner))
}

/**
 * Keeps the verdict and drops details of the text search such as `matched`. `scriptFile` therefore
 * has to read `matched` before it calls this.
 */
function withoutText({ verdict, reason, blocked }: Verdict): Verdict {
  return { verdict, reason, ...(blocked && { blocked }) }
}

/** A script that runs what it is given, as with "exec "$@"". */
const RUNS_ARGUMENTS = /(?:^|[;&|({]|\b(?:then|do|else|exec|eval|time|command)\b)\s*"?\$\{?[@*\d]/m

/** The script without the names of its functions in front of what they are given, as in "run rm -rf dist". */
function withoutFunctions(text: string): string {
  // Finds definitions written with parentheses, as in "run() {" or "function run() {". The names
  // hold just word characters and hyphens, so they can go into a pattern unescaped.
  const names = [...text.matchAll(/^\s*(?:function\s+)?([\w-]+)\s*\(\)/gm)].map(([, name]) => name!)
  if (names.length === 0) return text
  // With a function `run`, the line "run rm -rf dist" becomes "rm -rf dist", which puts the real
  // command where the parser looks for one. The lookahead leaves the definition "run () {" alone.
  const calls = new RegExp(
    String.raw`(^|[;&|({]|\b(?:then|do|else)\b)(\s*)(?:${names.join('|')})[ \t]+(?!\()`,
    'gm',
  )
  return text.replace(calls, '$1$2')
}

/** The script with what it is given in place of "$1" and "$@". */
function withArguments(text: string, given: readonly ShellWord[]): string {
  // Other programs have a "$1" of their own, as in "awk '{ print $1 }'".
  const parameter = /'[^'\n]*'|("?)\$(?:([@*1-9])|\{([@*1-9])(?::?[-=?][^{}]*)?\})("?)/g
  // The first alternative swallows single-quoted text whole, so that a "$1" inside it is never
  // matched as a parameter.
  return text.replace(parameter, (whole, open = '', bare, braced, close = '') => {
    const name: string = bare ?? braced ?? ''
    // "$1" takes the first word given, "$@" and "$*" take them all. Single-quoted text has no name
    // and a missing argument has no value, and both stay as written, so "${1:-dist}" keeps its
    // default.
    const values = /\d/.test(name) ? given.slice(Number(name) - 1, Number(name)) : name ? given : []
    if (values.length === 0) return whole
    // A parameter quoted on its own becomes separately quoted words. Inside a longer word, other
    // characters turn into "_", so a value cannot add quotes or commands to the script: "$1/out"
    // given "a;b" becomes "a_b/out".
    return open && close
      ? values.map(({ value }) => quoteArg(value)).join(' ')
      : open + values.map(({ value }) => value.replace(/[^\w./~@:+=, -]/g, '_')).join(' ') + close
  })
}

/** The question shows only the name of a script, so its reason tells in which folders of the user the script works. */
function withFolders(found: Verdict, text: string, call: Call): Verdict {
  const { home, sourcePath } = call.context
  if (found.verdict === 'allow' || found.blocked || sourcePath === undefined) return found
  const named = namedFolders(parse(text), call).flatMap((folder) => {
    const shown = folder.replace(home, '~')
    // Skips the home folder itself and folders that the reason already names in either form, so
    // the question does not repeat itself.
    return folder === home || [folder, shown].some((each) => found.reason.includes(each)) ? [] : shown
  })
  return named.length > 0
    ? { ...found, reason: `${found.reason}; it works in ${listWords([...new Set(named)])}` }
    : found
}

/**
 * Judges the script as written, again with its arguments filled in, and the arguments themselves
 * where the script runs them. The worst result counts.
 */
function shellScript(file: string, text: string, call: Call): Verdict {
  const path = isInProject(file, call) && !call.state.cwdUnknown ? resolvePath(file, call) : null
  const isOwn = call.context.sourcePath === undefined && !!path && isOwnScript(path, call)
  // These scripts are judged without setting `project`, so they do not gain the looser handling
  // that `inlineCode` and `scriptOnStdin` give to scripts of the project.
  if (!path || isOwn) return call.script(text, { scriptFolder: undefined })
  const { args, rawArgs, original } = call
  // For "./build.sh dist" the script is the command itself and all arguments are its own. For
  // "bash build.sh dist" they start after the file name. `args` and `rawArgs` must keep the same
  // positions for this to work.
  const given = file === original ? rawArgs : rawArgs.slice(args.indexOf(file) + 1)
  const runsArguments = RUNS_ARGUMENTS.test(text)
  const written = runsArguments ? withoutFunctions(text) : text
  const filledIn = withArguments(written, given)
  const { budget } = call.context
  // Must be saved before the first judging, which spends from the shared budget. Words are given
  // back at depth 0 alone, so nested scripts that start one another cannot refill it.
  const wordsLeft = budget.words
  const judge = (script: string) =>
    call.script(script, {
      project: true,
      scriptFolder: dirname(path),
      scriptArgs: [plainWord(file), ...given],
      scriptVariables: call.prefix,
    })
  const verdict = judge(written)
  // The same words are judged again, so that a script may be as long with arguments as without.
  if (call.state.depth === 0 && verdict.verdict === 'allow') budget.words = wordsLeft
  // With `exec "$@"` in run.sh, "run.sh rm -rf dist" also has "rm -rf dist" judged as a command of
  // its own.
  return withFolders(
    worst(
      verdict,
      filledIn === written ? allow() : judge(filledIn),
      runsArguments && given.length > 0 ? call.again(given) : allow(),
      runsOwnWrites(call),
    ),
    text,
    call,
  )
}

/** A program that an allowed build of the task has made. */
function isOwnBuild(file: string, call: Call): boolean {
  // All conditions must hold: the file lies in the project, exists or can be made again, was not
  // rewritten, and came from the task's own build.
  const path = resolvePath(file, call)
  const { disk } = call.context
  return (
    !!path &&
    isInProject(file, call) &&
    // An earlier command of the line may still have to build it.
    (disk.exists(path) || isRegenerable(path)) &&
    !disk.isRewritten(path) &&
    isMadeByTask(path, call)
  )
}

/** Judges a script file: a shell script command by command, any other by the commands that it names. */
export function scriptFile(file: string, call: Call): Verdict {
  // Comes before the text is read, because a built program may have no readable text and would end
  // in a question.
  if (call.context.disk.isBuilt(resolvePath(file, call) ?? '')) return allow()
  const text = scriptText(file, call)
  if (text === undefined) return isOwnBuild(file, call) ? allow() : ask(UNREAD_SCRIPT)
  // In "python3 tool.py" the command names the language. In "./tool.py" the first line decides, so
  // "#!/usr/bin/env python3" gives python3, and a file without such a line counts as sh.
  const interpreter =
    isInterpreter(call.name) && file !== call.original
      ? call.name
      : programName(/^#! ?(?:\S*env +)?(\S+)/.exec(text)?.[1] ?? 'sh')
  if (SHELLS.has(interpreter)) return shellScript(file, text, call)
  if (!isInterpreter(interpreter) || interpreter === 'osascript') return ask(UNREAD_SCRIPT)
  // Needs `sourcePath` to be set, the reverse of the test in `shellScript`.
  const isOwn = call.context.sourcePath !== undefined && isOwnScript(resolvePath(file, call) ?? '', call)
  const found = call.prose(isOwn && codeLanguageOf(interpreter, file) ? withoutFollowedCommands(text) : text)
  // The script may load another file of the project.
  const isHarmlessPhrase = found.matched === 'phrase' && (!sqlIn(text) || usesOwnDatabase(text, call))
  // A harmless phrase cancels just the finding in the text. The other two checks still count.
  return worst(
    isHarmlessPhrase ? allow() : withoutText(found),
    runsOwnWrites(call),
    writtenScript(file, interpreter, call),
  )
}

/**
 * `stdinText` has three outcomes here: text that can be judged, undefined when no text is known,
 * and null, which leads straight to a question.
 */
function scriptOnStdin(call: Call): Verdict {
  const { name, state, context, commands } = call
  const isShell = SHELLS.has(name)
  const text = stdinText(call)
  if (text === null) return ask(UNREAD_SCRIPT)
  if (text === undefined) {
    // Inside a longer line, a group or a nested script may feed it.
    if (isShell || name === 'bun')
      return commands.length === 1 && state.depth === 0 ? allow() : ask(UNREAD_SCRIPT)
    return state.project ? allow() : ask('opens an interpreter that runs whatever is typed into it')
  }
  const judged = isShell
    ? undefined
    : taskCode(text, { options: call.args.filter(isOption), given: [] }, call)
  if (judged) return judged
  const inner = isShell ? call.script(text) : withoutText(call.prose(text))
  // A function, so the check runs just when the last line needs it. It presents the text as if it
  // had been passed with "-c" or "-e", with the code at index 1.
  const isSafe = () =>
    !isShell &&
    context.allowSafeInlineCode &&
    inner.verdict === 'allow' &&
    isHarmlessCode(1, { ...call, args: [isPython(name) ? '-c' : '-e', text] })
  // Code written literally into the command is as unseen as inline code, so outside the project it
  // gets the same question.
  return !state.project && stdinIsLiteral(call) && !isSafe() ? worst(ask(INLINE), inner) : inner
}

/**
 * Walks back through the whole pipeline. In "curl … | tee x | sh" it passes `tee` and finds
 * `curl`, while "curl …; sh" stops at once because no pipe leads into `sh`. Wrappers are removed
 * first, so they do not hide the downloader.
 */
function isFedByDownload({ commands, index }: Call): boolean {
  for (let at = index; at > 0 && commands[at]!.pipedFrom; at--)
    if (DOWNLOADERS.has(programName(unwrapCommand(commands[at - 1]!.words).words[0]?.value))) return true
  return false
}

/** A line of a task is judged like a script that it has written, apart from programs that no rule knows. */
export const ownLine = (cwd: string, args: readonly ShellWord[] = []): Partial<PolicyState> => ({
  scriptFolder: cwd,
  scriptArgs: args,
})

function shell(call: Call): Verdict {
  const { args, rawArgs } = call
  const end = args.findIndex((arg) => !isOption(arg))
  const options = end < 0 ? args : args.slice(0, end)
  // Long options and other letters lead to a question, since some load further files, as
  // "--rcfile" does.
  if (!options.every((option) => /^-[ceuxlivns]+$/.test(option))) return ask(UNREAD_SCRIPT)
  // The first operand is the command line, and the words after it become "$0", "$1" and so on.
  // `scriptArgs` uses the same order, with the script's name first.
  if (options.some((option) => option.includes('c'))) {
    // A task could as well write the line into a script.
    const asScript =
      call.context.sourcePath === undefined ? {} : ownLine(call.state.cwd, rawArgs.slice(end + 1))
    // Text that is missing or made at run time is judged as far as it is known, but never passes
    // without a question.
    return end < 0 || rawArgs[end]!.dynamic
      ? worst(call.script(args[end] ?? ''), ask(UNREAD_SCRIPT))
      : call.script(args[end]!, asScript)
  }
  // With "-s" the shell reads standard input even when operands follow, as those are arguments.
  const readsStdin = end < 0 || args[end] === '-' || options.some((option) => option.includes('s'))
  return readsStdin ? scriptOnStdin(call) : scriptFile(args[end]!, call)
}

/** The language whose options an interpreter takes. */
const languageOf = (name: string) =>
  name
    .replace(/[\d.]+$/, '')
    .replace(/^py(?:py)?$/, 'python')
    .replace(LIKE_NODE, 'node')

/** A module by its name, or a file of the project. */
const loadsOwnCode = (module: string, { context, state }: Call) =>
  /^[@\w][\w./-]*$/.test(module) || (/^\.\.?\//.test(module) && context.disk.exists(join(state.cwd, module)))

/** The file of a task that "python3 -m app.main" runs. */
function moduleFile(module: string | undefined, call: Call): string | undefined {
  // "app.main" becomes app/main.py or, for a package, app/main/__main__.py. The first that exists
  // in the project is used.
  const path = module?.replaceAll('.', '/')
  return path === undefined || call.context.sourcePath === undefined
    ? undefined
    : [`${path}.py`, `${path}/__main__.py`].find(
        (file) => isInProject(file, call) && call.context.disk.exists(resolvePath(file, call) ?? ''),
      )
}

export const interpreter: Rule = reading((call) => {
  const { name, args, rawArgs } = call
  // With "-c" or "-e" the code comes from the arguments and standard input is just data, so "curl
  // … | python3 -c CODE" is not refused here.
  const readsStdin =
    (positional(args).length === 0 || has(args, '-', '-s')) && !args.some((arg) => /^-\w*[ce]$/.test(arg))
  // Checked before any form that could be allowed. The second part catches a download inside a
  // substitution, as in `bash -c "$(curl …)"`.
  if (
    (readsStdin && isFedByDownload(call)) ||
    rawArgs.some(({ subs }) => /\b(?:curl|wget)\b/.test(subs.join()))
  )
    return refuse(DOWNLOADED)
  if (name === 'osascript') return ask('controls apps on your Mac')
  if (SHELLS.has(name)) return judgeBy(shell, call)
  // All arguments must be of this kind, because "-v" in front of a script is an ordinary option
  // and the script still runs.
  if (args.length > 0 && args.every((arg) => /^(?:--version|-v|-V|version|--help|-h|help)$/.test(arg)))
    return allow()
  if (name === 'php' && args.join(' ') === '-m') return allow()

  const at = inlineCodeAt(name, args)
  if (at >= 0) return perlSubstitution(at, call) ?? inlineCode(at, call)
  const language = languageOf(name)
  if (language === 'python' && args[0] === '-m') {
    const own = moduleFile(args[1], call)
    if (own)
      return scriptFile(own, {
        ...call,
        args: [own, ...args.slice(2)],
        rawArgs: [plainWord(own), ...rawArgs.slice(2)],
      })
    // A relative path such as ".venv/bin/python" points to the project's own environment. The
    // module is then judged as a command, so "python3 -m pytest x" is judged as "pytest x".
    const isOfProject = /^[^/~].*\//.test(call.original)
    const state = { ...call.state, inVirtualEnv: isOfProject || call.state.inVirtualEnv }
    return call.again(rawArgs.slice(1), { state })
  }
  return judgeBy(runsScript, call)
})

/** Whether more arguments would only reach a task's script. Those of a shell script are followed, so they must be known. */
export function passesArguments(call: Call): boolean {
  const { name, args, context } = call
  // Shells are left out because `shellScript` judges a script together with its arguments.
  if (context.sourcePath === undefined || !isInterpreter(name) || SHELLS.has(name)) return false
  // Further arguments of a substitution would be files to edit, not data for a script.
  if (perlSubstitution(inlineCodeAt(name, args), call)) return mayTakeFed(call, 'write')
  const [file = ''] = readOptions(args, OPTIONS[languageOf(name)] ?? NO_OPTIONS).operands
  return (
    inlineCodeAt(name, args) < 0 &&
    /\.\w+$/.test(file) &&
    programName(file) !== 'manage.py' &&
    isInProject(file, call)
  )
}

const runsScript: Rule = (call) => {
  const { name, args } = call
  const language = languageOf(name)
  // The subcommand decides what manage.py does, so it is judged by `django` and not as a script
  // file.
  if (language === 'python' && programName(args[0]) === 'manage.py')
    return django({ ...call, args: args.slice(1) })
  const hasSubcommands = name === 'bun' || name === 'deno'
  const runs = (hasSubcommands && args[0] === 'run') || (name === 'tsx' && args[0] === 'watch')
  const given = runs ? args.slice(1) : args
  const { operands, unlisted: option, run, values } = readOptions(given, OPTIONS[language] ?? NO_OPTIONS)
  const ran = optionValues(given, '--run')[0]
  // "node --run test" starts a package script, so it is judged as "npm run test".
  if (language === 'node' && ran !== undefined) return call.script(`npm run ${quoteArg(ran)}`, call.state)
  const foreign = run.find((module) => !loadsOwnCode(module, call))
  // Either one stops the run here. When both are present, the foreign module decides the question.
  if (option ?? foreign) return foreign ? ask(INLINE) : unlisted(call, option)
  // Settings and variables of another folder can load code too.
  const setting = values.find((value) => leavesProject(value, call))
  if (setting) return unlisted(call, setting)
  const [file] = operands
  if (language === 'php' && args.includes('-S')) return builds('-S=t=')(call)
  // It only reads the syntax. Bun and ts-node run the file all the same.
  if (name.startsWith('node') && has(args, '--check', '-c')) return staysInside(operands, call)
  // The operands name tests to run, so it is enough that they stay inside the project.
  if (has(args, '--test')) return worst(runsOwnWrites(call), staysInside(operands, call))
  if (file === undefined || file === '-') return scriptOnStdin(call)
  if (language === 'php' && isPhpConsole(file)) return phpConsole({ ...call, args: operands.slice(1) })
  // For bun and deno a bare word is a subcommand. A slash or a script ending marks a file, so "bun
  // test" goes on below while "bun index.ts" is judged as a script.
  if (!hasSubcommands || /\/|\.[cm]?[jt]sx?$/.test(file)) return scriptFile(file, call)
  if (!/^(?:test|fmt|lint|check|build|info|task|types|doc)$/.test(file)) return ask(UNREAD_SCRIPT)
  const outside = operands.find((word) => leavesProject(word, call))
  return outside ? unlisted(call, outside) : runsOwnWrites(call)
}
