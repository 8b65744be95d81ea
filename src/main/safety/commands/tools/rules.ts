import { join } from 'node:path'
import { type Call, type Rule, rulesFor } from '../context.ts'
import { placeOf, resolvePath } from '../places/place.ts'
import { writeTargets } from '../places/targets.ts'
import { powershellReadOnly } from '../remote/read-only.ts'
import { scp, ssh } from '../remote/ssh.ts'
import { allWords, functionBody, functionsIn, writtenTargets } from '../shell/parse.ts'
import { isCount, names, plainWord, positional, programName, type ShellWord } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import { countersIn } from '../walk/variables.ts'
import { isSystemProgram, unwrapCommand } from '../walk/wrappers.ts'
import { APPLE_RULES } from './apple.ts'
import { ARCHIVE_RULES } from './archives.ts'
import { BUILTIN_RULES, printsSecretVariable } from './builtins.ts'
import { CLOUD_RULES } from './cloud.ts'
import { CODING_AGENT_RULES } from './coding-agents.ts'
import { COMPILER_RULES } from './compilers.ts'
import { CONTAINER_RULES } from './containers.ts'
import { DATABASE_RULES } from './databases.ts'
import { mayTakeFed, mayTakeListed } from './fed-files.ts'
import { FILE_RULES } from './files.ts'
import { git } from './git.ts'
import { GITHUB_RULES } from './github.ts'
import {
  DOWNLOADED,
  DOWNLOADERS,
  interpreter,
  isInterpreter,
  passesArguments,
  scriptFile,
} from './interpreters.ts'
import { JAVASCRIPT_RULES } from './javascript.ts'
import { JVM_RULES } from './jvm.ts'
import { MOBILE_RULES } from './mobile.ts'
import { isForOwnServer, NETWORK_RULES } from './network.ts'
import { packageManager, packageRunner } from './packages.ts'
import { projectChoosesProgram } from './project-programs.ts'
import { PYTHON_RULES } from './python.ts'
import { COUNTERS, INERT, READER_RULES, READERS, SHELLS } from './readers.ts'
import { RUBY_AND_PHP_RULES } from './ruby-php.ts'
import { SOFTWARE_RULES } from './software.ts'
import { SYSTEM_RULES } from './system.ts'
import { judgeBy, reading, reads } from './table.ts'
import { TEXT_RULES } from './text.ts'
import { worksOnOwnFiles } from './unknown-program.ts'
import { valueStatement, WINDOWS_RULES } from './windows.ts'

/** Their arguments are code, in which a lost backslash changes what runs. */
const READS_CODE = names('ssh sed gsed awk gawk mawk nawk')
/** The folders in which a project keeps tools that are known by name. */
const PROJECT_BIN =
  /^(?:\.\/)?(?:node_modules\/\.bin\/|vendor\/bin\/|\.?v?env\/(?:bin|Scripts)\/|bin\/(?=rails$|rake$|console$)|(?=(?:gradlew|mvnw)(?:\.bat|\.cmd)?$|manage\.py$|artisan$))/

/** A terminal on Windows may also run a POSIX shell, in which these are other programs. */
const ALSO_IN_POSIX = names('rm cp mv mkdir touch tee tree more man history sort')
const WINDOWS_SWITCH = /^(?:-[a-z]{3,}|\/[a-z?]{1,2})$/i

/** The commands of PowerShell that print what a file holds. */
const READS_FILES = names('gc get-content type cat more sls select-string import-csv ipcsv')

const powershell: Rule = ({ args }) => {
  const at = args.findIndex((arg) => !/^-(?:NoProfile|NonInteractive|NoLogo)$/i.test(arg))
  return /^-c(?:ommand)?$/i.test(args[at] ?? '') && powershellReadOnly(args.slice(at + 1).join(' '))
    ? allow()
    : ask('runs a PowerShell script that may change your Mac')
}

const UNNAMED = 'gets arguments it cannot name in advance'

/** After "for", "cd" and "trap", the commands are held that use what can't be named. "kill" and "[[" look at it themselves. */
const JUDGES_UNKNOWN = names('for cd trap kill [[')

/** Other computers see what these are given, such as "$(cat notes.txt)" in an address. */
const SENDS_ARGUMENTS = names('curl wget fetch http aria2c dig host nslookup ping whois traceroute')

/** Their operands are files, and none of them is code. */
const JUDGES_PLACES = new Set(FILE_RULES.map(([name]) => name))

const readsAnything = reads('*')

const RULES = new Map<string, Rule>([
  ...[...READERS, ...INERT].map((name): [string, Rule] => [name, readsAnything]),
  ...READER_RULES,
  ...BUILTIN_RULES,
  ...FILE_RULES,
  ...TEXT_RULES,
  ...NETWORK_RULES,
  ...SYSTEM_RULES,
  ...ARCHIVE_RULES,
  ...CODING_AGENT_RULES,
  ...SOFTWARE_RULES,
  ...APPLE_RULES,
  ...JAVASCRIPT_RULES,
  ...PYTHON_RULES,
  ...COMPILER_RULES,
  ...JVM_RULES,
  ...RUBY_AND_PHP_RULES,
  ...MOBILE_RULES,
  ...DATABASE_RULES,
  ...CONTAINER_RULES,
  ...CLOUD_RULES,
  ...GITHUB_RULES,
  ...rulesFor({ git, ssh, scp, 'npm yarn pnpm': packageManager, 'powershell pwsh': powershell }),
])

function ruleFor({ name, args, state }: Call): Rule | undefined {
  const managesPackages =
    name === 'bun' &&
    positional(args).length > 0 &&
    !args.some((arg) => /\/|\.[cm]?[jt]sx?$|^-[ep]$|^--(?:eval|print)|^test$/.test(arg))
  if (managesPackages) return packageManager
  const ofWindows = state.shell && WINDOWS_RULES.get(name)
  const ofPosix = RULES.get(name)
  const mayBePosix = ALSO_IN_POSIX.has(name) && !args.some((arg) => WINDOWS_SWITCH.test(arg))
  if (ofWindows)
    return ofPosix && mayBePosix
      ? reading((call) => worst(judgeBy(ofWindows, call), judgeBy(ofPosix, call)))
      : ofWindows
  return isInterpreter(name) ? interpreter : RULES.get(name)
}

/** Whether the command is the program that its name says. */
const isKnownPlace = (call: Call) =>
  isSystemProgram(call.original) ||
  (PROJECT_BIN.test(call.original) &&
    !call.original.includes('..') &&
    !call.context.disk.isRewritten(resolvePath(call.original, call) ?? ''))

/** Whether it is no command but a value of "FILES=(a.js b.js)". */
function isListed({ commands, index }: Call): boolean {
  const start = commands
    .slice(0, index + 1)
    .findLastIndex(({ before }) => before.some((each) => /[()]/.test(each)))
  return (
    start > 0 &&
    commands[start]!.before.at(-1) === '(' &&
    /^\w+\+?=$/.test(commands[start - 1]!.words.at(-1)?.value ?? '')
  )
}

function ruleVerdict(call: Call, rule: Rule | undefined): Verdict {
  const { name, original, state, context } = call
  // After "SUDO=", "$SUDO rm a" runs "rm a".
  if (!original) return call.rawArgs.length > 0 ? call.again(call.rawArgs) : allow()
  // What a known program would do counts all the same, because "${FILES[@]}" may run the list.
  if (!rule && isListed(call)) return allow()
  // A program that came with a project may do more than its name says.
  if (context.readOnly && (!isSystemProgram(original) || projectChoosesProgram(name, call)))
    return refuse('is not known to only read')
  // A file that has the name of a known program is not that program.
  if (!isKnownPlace(call) && !state.prose) return scriptFile(original, call)
  if (rule) return judgeBy(rule, call)
  const isOwnTool = state.project && context.disk.exists(join(state.cwd, 'node_modules', '.bin', name))
  if (state.prose || (state.scriptFolder && state.project) || isOwnTool) return allow()
  return worksOnOwnFiles(call) ?? ask(`runs a program this task does not know (${original})`)
}

/** What "$X a" runs for each text that the script gives the variable, as in "X='rm -rf'" and "for X in ls rm". */
function valuesSetFor({ value }: ShellWord, { commands, rawArgs }: Call): ShellWord[][] {
  const [, before = '', name, after = ''] = /^([^$]*)\$\{?(\w+)\}?([^$]*)$/.exec(value) ?? []
  if (!name) return []
  const texts = commands.flatMap(({ words: [first, ...others] }) => {
    if (first?.value === 'for' && others[0]?.value === name)
      return others.slice(2).map((each) => ({ ...each, value: before + each.value + after }))
    const isSet = first && before + after === '' && others.length === 0 && first.value.startsWith(`${name}=`)
    return isSet ? { ...first, value: first.value.slice(name.length + 1) } : []
  })
  return texts
    .filter(({ dynamic }) => !dynamic)
    .map((text) => [...text.value.split(/\s+/).filter(Boolean).map(plainWord), ...rawArgs])
}

/** Whether an earlier command has saved a download under the name that is run, as in "curl -o "$T" …; "$T"". */
const isDownloaded = ({ value }: ShellWord, { commands, index }: Call) =>
  commands
    .slice(0, index)
    .some(
      ({ words, redirects }) =>
        DOWNLOADERS.has(programName(words[0]?.value)) &&
        [...words.slice(1), ...redirects.flatMap(({ target }) => target ?? [])].some(
          (word) => word.value === value,
        ),
    )

/**
 * The verdict for a call of a function of the script; undefined when there is none of this name. Its body is judged where it
 * stands, and once more for a folder of the user, where it works on other files.
 */
function ownFunction(call: Call): Verdict | undefined {
  const { original, state, context } = call
  const script = [...(state.outer?.commands ?? []), ...call.commands]
  const functions = functionsIn(script)
  if (!functions.has(original)) return undefined
  if (context.sourcePath === undefined || placeOf('.', call) !== 'outside') return allow()
  const body = functionBody(original, script)
  if (body.length === 0 || body.some(({ words }) => functions.has(words[0]?.value ?? '')))
    return ask(`runs a function outside the task workspace (${original})`)
  return worst(
    ...body.flatMap((simple) => [
      writeTargets(
        writtenTargets(simple).map(({ target }) => target.value),
        call,
      ),
      ...allWords(simple).flatMap(({ subs }) => subs.map((sub) => call.script(sub))),
      call.again(simple.words),
    ]),
  )
}

/** What goes on behind these characters stays in their folder, as in "out/{}" and "part-{}.txt". */
const BEGINS_NAME = /^(?!-[^=]*$).*(?:[^./][^/]*|[^./]\/)$/s

/**
 * The call with "*" where "xargs -I{}" puts its items; undefined when these could name another folder or server, or be
 * code.
 */
function withAnyItem(call: Call): Call | undefined {
  const { name, args, rawArgs, commands, index } = call
  const own = commands[index]!.words
  const { placeholder, words } = unwrapCommand(own)
  const isWhole = programName(words[0]?.value) === name && words.length === args.length + 1
  if (!placeholder || !isWhole) return undefined
  // Anywhere else, an item could choose the program or its folder.
  const before = own.slice(0, own.length - args.length).filter(({ value }) => value.includes(placeholder))
  const filled = args.filter((arg) => arg.includes(placeholder))
  const staysHere =
    filled.every((arg) => isForOwnServer({ ...plainWord(arg), undivided: true }, call)) ||
    (JUDGES_PLACES.has(name) &&
      (filled.every((arg) => BEGINS_NAME.test(arg.split(placeholder)[0]!)) || mayTakeFed(call, 'edit')))
  if (before.length !== 1 || !staysHere) return undefined
  const anyItem = (word: ShellWord) =>
    word.value.includes(placeholder)
      ? { ...word, value: word.value.replaceAll(placeholder, '*'), globs: true as const }
      : word
  const given = rawArgs.map(anyItem)
  return { ...call, fedArgs: false, rawArgs: given, args: given.map(({ value }) => value) }
}

/** Judges a command by the rule of its program. A program without a rule, or a word that can't be read, is asked about. */
export function classifyCommandWords(command: ShellWord, call: Call): Verdict {
  const { name, rawArgs, fedArgs, state, commands, index } = call
  // Windows signs in to the machine that such a path names, also within a list or after the name of an option.
  const targets = commands[index]!.redirects.flatMap(({ target }) => target ?? [])
  if (
    state.shell &&
    [...rawArgs, ...targets].some(({ value }) => /(?:^|[,;=]|^[-/]\w+:|::)\/\/[^/\s]/.test(value))
  )
    return ask('reaches files on another machine')
  const value = state.shell && valueStatement(command, call)
  if (value) return value
  const called = state.scriptFolder ? ownFunction(call) : undefined
  if (called) return called
  if (command.dynamic) {
    if (state.prose || isListed(call)) return allow()
    if (isDownloaded(command, call)) return refuse(DOWNLOADED)
    const values = state.scriptFolder ? valuesSetFor(command, call) : []
    if (values.length > 0 || (state.scriptFolder && state.project))
      return worst(...values.map((words) => call.again(words)))
    return ask('runs a program it cannot name in advance')
  }
  const ran = isKnownPlace(call) && packageRunner(call)
  if (ran) return ran
  const rule = ruleFor(call)
  const filled = fedArgs ? withAnyItem(call) : undefined
  const verdict = ruleVerdict(filled ?? call, rule)
  if (state.prose) return verdict
  const isFed =
    fedArgs &&
    !filled &&
    !JUDGES_UNKNOWN.has(name) &&
    !COUNTERS.has(name) &&
    !passesArguments(call) &&
    !(rule?.takesFiles && mayTakeFed(call, rule.takesFiles))
  if (isFed) return worst(verdict, ask(UNNAMED))
  if (state.scriptFolder && (state.project || !SENDS_ARGUMENTS.has(name))) return verdict
  if (INERT.has(name)) return worst(verdict, printsSecretVariable(rawArgs, call))

  // PowerShell computes such a path, as in "gc ('C:\\Users\\' + $name)".
  const isComputed = ({ value, subs }: ShellWord) =>
    READS_FILES.has(name) && value.includes('()') && subs.some((sub) => /["'$]/.test(sub))
  if (state.shell && rawArgs.some(isComputed)) return worst(verdict, ask(UNNAMED))

  const isUnknown = (word: ShellWord) =>
    word.dynamic &&
    !JUDGES_UNKNOWN.has(name) &&
    !(word.undivided && /^(?:test|\[)$/.test(name)) &&
    word.value !== '/dev/fd/63' &&
    !(/^\$\{?(?:HOME|TMPDIR|PWD)\b/.test(word.value) && resolvePath(word.value, call)) &&
    !isCount(word) &&
    !isForOwnServer(word, call) &&
    !countersIn(commands).has(/^\$\{?(\w+)\}?$/.exec(word.value)?.[1] ?? '') &&
    !(rule?.takesFiles && mayTakeListed(call, rule.takesFiles, word))
  if (rawArgs.some(isUnknown)) return worst(verdict, ask(UNNAMED))
  const isMisread = (READS_CODE.has(name) || SHELLS.has(name)) && rawArgs.some(({ lossy }) => lossy)
  return isMisread ? worst(verdict, ask('is written in a way this task cannot check')) : verdict
}
