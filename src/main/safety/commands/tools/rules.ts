import { join } from 'node:path'
import { type Call, type Rule, rulesFor } from '../context.ts'
import { placeOf, resolvePath } from '../places/place.ts'
import { powershellReadOnly } from '../remote/read-only.ts'
import { scp, ssh } from '../remote/ssh.ts'
import { has, names, positional, type ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { isSystemProgram } from '../walk/wrappers.ts'
import { APPLE_RULES } from './apple.ts'
import { ARCHIVE_RULES } from './archives.ts'
import { BUILTIN_RULES, riskyEnv } from './builtins.ts'
import { CLOUD_RULES } from './cloud.ts'
import { DATABASE_RULES } from './databases.ts'
import { FILE_RULES } from './files.ts'
import { git } from './git.ts'
import { INSTALLER_RULES } from './installers.ts'
import { interpreter, isInterpreter, SHELLS, scriptFile } from './interpreters.ts'
import { packageManager, packageRunner } from './packages.ts'
import { INERT, READERS } from './readers.ts'
import { SYSTEM_RULES } from './system.ts'
import { TEXT_RULES } from './text.ts'

/** Compilers, test runners and linters. They run the project's own code, as its scripts do. */
const PROJECT_TOOLS =
  names(`tsc vite vitest jest mocha eslint prettier biome next nuxt astro webpack rollup esbuild turbo expo
  react-native playwright cypress pytest unittest ruff black mypy flake8 venv make cmake ninja gradle gradlew mvn rspec rubocop
  gcc g++ cc clang rustc javac swiftc`)
const PUBLISHING_WORD = /^(?:\w+:)?(?:deploy|publish|release|upload|install|uninstall|login)/i
/** Their arguments are code, in which a lost backslash changes what runs. */
const READS_CODE = names('ssh sed gsed awk gawk mawk nawk')
/** The folders in which a project keeps tools that are known by name. */
const PROJECT_BIN =
  /^(?:\.\/)?(?:node_modules\/\.bin\/|\.?v?env\/bin\/|bin\/(?=rails$|rake$)|(?=gradlew$|manage\.py$))/

/** Whether the commands to run come from the line itself instead of the project's files. */
function takesCommands({ name, args, commands, index }: Call): boolean {
  if (name === 'cmake') return has(args, '-E', '-P')
  if (name !== 'make') return has(args, '-wrapper')
  const assigned = positional(args).flatMap((arg) => /^[^=]*(?==)/.exec(arg) ?? [])
  const { pipedFrom, redirects } = commands[index]!
  return (
    riskyEnv(assigned).verdict !== 'allow' ||
    args.some((arg) => /=.*[$;&|`]/s.test(arg)) ||
    pipedFrom ||
    redirects.some(({ operator }) => operator.startsWith('<'))
  )
}

const projectTool: Rule = (call) => {
  if (takesCommands(call)) return ask(`gives ${call.name} commands this task cannot check`)
  const word = positional(call.args).find((arg) => PUBLISHING_WORD.test(arg) && !/[./]/.test(arg))
  if (word) return ask(`can publish or install something (${call.name} ${word})`)
  const paths = ['.', ...call.args.map((arg) => arg.replace(/^(?:[^/~=]*=|-[a-zA-Z](?=[/~.]))/, ''))]
  const leaves = paths.some(
    (path) => /^[./~]|\.\./.test(path) && ['outside', 'unknown'].includes(placeOf(path, call)),
  )
  return leaves || call.args.some((arg) => /^--eval|^SHELL=/.test(arg))
    ? ask('may work on files outside the task workspace')
    : allow()
}

const powershell: Rule = ({ args }) => {
  const at = args.findIndex((arg) => !/^-(?:NoProfile|NonInteractive|NoLogo)$/i.test(arg))
  return /^-c(?:ommand)?$/i.test(args[at] ?? '') && powershellReadOnly(args.slice(at + 1).join(' '))
    ? allow()
    : ask('runs a PowerShell script that may change your Mac')
}

const RULES = new Map<string, Rule>([
  ...BUILTIN_RULES,
  ...FILE_RULES,
  ...TEXT_RULES,
  ...SYSTEM_RULES,
  ...ARCHIVE_RULES,
  ...INSTALLER_RULES,
  ...APPLE_RULES,
  ...DATABASE_RULES,
  ...CLOUD_RULES,
  ...rulesFor({ git, ssh, scp, 'npm yarn pnpm': packageManager, 'powershell pwsh': powershell }),
])

function ruleVerdict(call: Call): Verdict {
  const { name, original, args, state, context } = call
  const rule = RULES.get(name)
  const isKnownPlace =
    isSystemProgram(original) ||
    (PROJECT_BIN.test(original) &&
      !original.includes('..') &&
      !context.disk.isRewritten(resolvePath(original, call) ?? ''))
  // A file that has the name of a known program is not that program.
  if (!isKnownPlace)
    return state.prose
      ? (rule?.(call) ?? allow())
      : worst(rule?.(call) ?? allow(), scriptFile(original, call))

  const ran = packageRunner(call)
  if (ran) return ran
  const managesPackages =
    name === 'bun' &&
    positional(args).length > 0 &&
    !args.some((arg) => /\/|\.[cm]?[jt]sx?$|^-[ep]$|^--(?:eval|print)|^test$/.test(arg))
  if (managesPackages) return packageManager(call)
  if (isInterpreter(name)) return interpreter(call)
  if (rule) return rule(call)
  if (READERS.has(name) || INERT.has(name) || state.prose) return allow()
  if (
    PROJECT_TOOLS.has(name) ||
    (state.project && context.disk.exists(join(state.cwd, 'node_modules', '.bin', name)))
  )
    return projectTool(call)
  return ask(`runs a program this task does not know (${original})`)
}

/** Judges a command by the rule of its program. A program without a rule, or a word that can't be read, is asked about. */
export function classifyCommandWords(command: ShellWord, call: Call): Verdict {
  const { name, rawArgs, fedArgs, state, context } = call
  if (command.dynamic) return state.prose ? allow() : ask('runs a program it cannot name in advance')
  const verdict = ruleVerdict(call)
  if (state.prose || INERT.has(name)) return verdict

  const isUnknown = ({ value, dynamic }: ShellWord) =>
    dynamic && value !== '/dev/fd/63' && !(/^\$\{?(?:HOME|TMPDIR)\b/.test(value) && resolvePath(value, call))
  // A reader may be fed the path of a key file or of a blocked folder.
  const mayReadAnything = READERS.has(name) && !context.guardWorkspaceSecrets && context.blocked.length === 0
  if ((fedArgs && !mayReadAnything) || rawArgs.some(isUnknown))
    return worst(verdict, ask('gets arguments it cannot name in advance'))
  const isMisread = (READS_CODE.has(name) || SHELLS.has(name)) && rawArgs.some(({ lossy }) => lossy)
  return isMisread ? worst(verdict, ask('is written in a way this task cannot check')) : verdict
}
