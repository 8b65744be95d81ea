import { HIDDEN_GLOB, remoteSecret } from '../secret-paths.ts'
import { allWords, isMisread, parse, type SimpleCommand, writtenTargets } from '../shell/parse.ts'
import { hasLetter, hasLong, operands, optionValues, programName } from '../shell/word.ts'
import { INERT, READERS, SHELLS } from '../tools/readers.ts'
import { judgeVariables } from '../tools/variables.ts'
import { isSystemProgram, unwrapCommand } from '../walk/wrappers.ts'

const DEPTH_MAX = 3
/** Whole command lines that only read, of programs that can also change something. */
const READING_LINE =
  /^(?:cd\b.*|hostname|date|ps(?: (?:-\w+|[a-df-z]+|\d+))*|top -bn ?1|nvidia-smi|\S+ (?:--version|--help)|(?:docker|podman) (?:ps|logs|images|version|info)(?: .*)?|systemctl (?:status|is-active|is-enabled|list-units|list-timers)(?: [^-\s]\S*| --no-pager)*|git (?:status|log|diff|show)(?: [^-\s]\S*| -\d+| --oneline| --stat)*|journalctl(?: -[unb]| -f| --no-pager| --since| [^-\s]\S*)*|sed -n \d+(?:,(?:\d+|\$))?p(?: [^-\s]\S*)*|sort(?: -[nrhuk\d]+)*|uniq(?: -[cdu])*)$/s
const POWERSHELL_READ =
  /^\s*(?:Get-(?!Credential|Secret|Clipboard|Variable)\w+|Test-(?:Path|Connection|NetConnection)|(?:Select|Where|Sort|Measure|Group)-Object|Select-String|Format-(?:List|Table|Wide)|Out-String|ConvertTo-(?:Json|Csv)|Resolve-Path)(?:\s|$)/i

/** Options that keep a recursive grep out of hidden files and folders, where most keys are. */
export const GREP_VISIBLE = ['--exclude=.[!.]*', '--exclude-dir=.[!.]*']
/** A home folder or one above it, a hidden folder, or a path that only the remote shell knows. */
const HOLDS_KEYS = /^(?:~[\w-]*|\/(?:root|home|Users)(?:\/[\w-]+)?)?[/.]*$|(?:^|\/)\.[^./]|\$/
/** The remote shell could expand it to the name of a key file, or to a secret itself. */
const DISGUISED = /\{[^{}]*,|\$\{\w*[^\w}]|\$\{?\w*(?:TOKEN|SECRET|PASS|KEY|CREDENTIAL)/i

/** Whether a remote path names a folder in which keys are likely. */
export const holdsKeys = (path: string): boolean => HOLDS_KEYS.test(path)

function grepsKeys(args: readonly string[]): boolean {
  const isRecursive =
    hasLetter(args, 'rRd') || hasLong(args, '--recursive', '--dereference-recursive', '--directories')
  if (!isRecursive || GREP_VISIBLE.every((option) => args.includes(option))) return false
  const patterns = optionValues(args, '-e', '-f', '--regexp', '--file')
  const others = operands(args, '-m', '-A', '-B', '-C').filter((word) => !patterns.includes(word))
  const places = patterns.length > 0 ? others : others.slice(1)
  return places.length === 0 || places.some(holdsKeys)
}

function remoteWordsReadOnly([command = '', ...args]: string[]): boolean {
  const name = programName(command)
  if (!isSystemProgram(command) || /^(?:sudo|su|doas)$/.test(name)) return false
  // A Windows machine's shell starts PowerShell for anything more than a plain program.
  if (/^(?:powershell|pwsh)$/.test(name)) {
    const at = args.findIndex((arg) => /^-c(?:ommand)?$/i.test(arg))
    const isPlain = args.slice(0, at).every((arg) => /^-(?:NoProfile|NonInteractive|NoLogo)$/i.test(arg))
    return at >= 0 && isPlain && powershellReadOnly(args.slice(at + 1).join(' '))
  }
  if (name === 'rg')
    return !args.some((arg) => /^(?:--(?:pre|hostname-bin|hidden|unrestricted)\b|-[a-zA-Z]*[u.])/.test(arg))
  if (/^[ef]?grep$/.test(name) && grepsKeys(args)) return false
  if (name === 'find') return !args.some((arg) => /^-(?:exec|ok|delete|fprint|fls)/.test(arg))
  if (name === 'ps' && (hasLetter(args, 'E') || hasLong(args, '--environment'))) return false
  return READERS.has(name) || INERT.has(name) || READING_LINE.test([name, ...args].join(' '))
}

function commandReadOnly(simple: SimpleCommand, depth: number): boolean {
  const { words, prefix, fedArgs } = unwrapCommand(simple.words)
  const values = words.map(({ value }) => value)
  const name = programName(values[0])
  if (
    fedArgs ||
    judgeVariables(prefix).verdict !== 'allow' ||
    writtenTargets(simple).some(({ target }) => !/^\/dev\/(?:null|stdout|stderr)$/.test(target.value)) ||
    isMisread(simple) ||
    allWords(simple).some(
      ({ value, globs, subs }) =>
        (globs && HIDDEN_GLOB.test(value)) ||
        remoteSecret(value) ||
        !subs.every((sub) => remoteScriptReadOnly(sub, depth + 1)),
    ) ||
    allWords(simple).some(({ value, dynamic }) => dynamic && DISGUISED.test(value)) ||
    (words.some(({ dynamic }) => dynamic) && !READERS.has(name) && !INERT.has(name))
  )
    return false
  if (!SHELLS.has(name)) return values.length === 0 ? prefix.size === 0 : remoteWordsReadOnly(values)
  return (
    /^-[elux]*c[elux]*$/.test(values[1] ?? '') &&
    !words[2]?.lossy &&
    remoteScriptReadOnly(values[2] ?? '', depth + 1)
  )
}

export function remoteScriptReadOnly(script: string, depth = 0): boolean {
  const commands = depth > DEPTH_MAX ? null : parse(script)
  return (
    !!commands &&
    (commands.length > 0 || depth > 0) &&
    commands.every((simple) => commandReadOnly(simple, depth))
  )
}

/** A path on another computer, which gets the user's sign-in when Windows opens it. */
const NETWORK_PATH = /(?<![\w.-]|(?:^|[\s'"])[a-z]:)[\\/]{2}/i

/** A wildcard or the short name "AWS~1" can stand for a hidden folder of keys. */
const HIDDEN_WINDOWS_NAME = /[\\/]\.[\w-]*[*?[]|\w~\d/

export function powershellReadOnly(script: string): boolean {
  // A single quote inside double quotes begins no string, and PowerShell also accepts typographic quotes.
  if (/["\u2018-\u201e#]/.test(script) && script.includes("'")) return false
  const code = script.trim().replace(/'[^']*'/g, "''")
  if (/[;&>`{}$()@\r\n]|Invoke-|\biex\b|-(?:Encoded)?Command|-Install\b/i.test(code)) return false
  if (NETWORK_PATH.test(script) || HIDDEN_WINDOWS_NAME.test(script)) return false
  if (/\b(?:Env|Variable|Cert):/i.test(script) || remoteSecret(script)) return false
  return code.split('|').every((part) => POWERSHELL_READ.test(part))
}

/**
 * Whole command lines of cmd.exe that only read. Its wildcards also match hidden files, and "AWS~1" is the short name of
 * ".aws", so what prints files gets neither.
 */
const CMD_READ = new RegExp(
  `^(?:${[
    `(?:dir|tree|where|netstat)(?: .*)?`,
    // "/s" connects to another computer.
    String.raw`tasklist(?!.*[/-]s\b)(?: .*)?`,
    String.raw`(?:type|more|findstr(?!.*(?:\/| -)\w*s))(?: (?:[^*?~]|\*\.log\b)*)?`,
    String.raw`hostname|whoami|ver|systeminfo|ipconfig(?: \/all)?`,
    // Not any program: "md --help" makes a folder.
    `(?:node|npm|pnpm|yarn|bun|deno|python3?|py|pip|git|java|go|rustc|cargo|dotnet|php|ruby|gcc|cmake|docker|ffmpeg|nvidia-smi) --(?:version|help)`,
    String.raw`git (?:status|log|diff|show)(?: [^-\s]\S*| -\d+| --oneline| --stat)*`,
  ].join('|')})$`,
  'i',
)
const POWERSHELL_CALL =
  /^powershell(?:\.exe)?(?: -(?:NoProfile|NonInteractive|NoLogo))* -c(?:ommand)? (?:"([^"]*)"|([\w .:\\/-]*))$/i

/**
 * The same for a Windows machine, where ssh leads to cmd.exe. It takes no single quote for a quote, so a line with any
 * other sign than those of plain words and paths is not trusted.
 */
export function windowsScriptReadOnly(script: string): boolean {
  const line = script.trim()
  if (/[%^\r\n]/.test(line)) return false
  const [, quoted, plain] = POWERSHELL_CALL.exec(line) ?? []
  const inner = quoted ?? plain
  if (inner !== undefined) return powershellReadOnly(inner)
  // Windows ignores dots at the end of a name.
  const named = line.replace(/\.+(?=[\\/\s]|$)/g, '')
  return (
    /^[\w .:\\/+@~*?-]+$/.test(line) &&
    CMD_READ.test(line) &&
    !NETWORK_PATH.test(line) &&
    !remoteSecret(named)
  )
}
