/*
 * Judges the commands of cmd and PowerShell, and the PowerShell statements that are values instead
 * of commands. The rules sort arguments into switches and paths, and hand the paths to the shared
 * checks for removing, writing and replacing. Commands that only show something under certain
 * arguments are matched as a whole against a pattern, and other arguments lead to a question.
 * Nested command lines go back through `call.script` or `again`, so their contents get verdicts of
 * their own. `valueStatement` returns undefined for what it doesn't handle, which leaves the
 * command to other rules.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { resolvePath } from '../places/place.ts'
import { noteCopies, removal, replacesIn, writeTargets } from '../places/targets.ts'
import type { ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { changeFolder, PRINTABLE, printsEnvironment } from './builtins.ts'
import { asks, commands, except, reading, reads, unlisted } from './table.ts'
import { judgeVariables } from './variables.ts'

/** "/s" of cmd and "-Recurse" of PowerShell. */
const isSwitch = (word: string) => /^\/(?:[a-z?]|[a-z]+:[^/]*|-\w+)$/i.test(word) || /^-[a-z]/i.test(word)
/** In both shells a comma can join two paths, and in cmd a semicolon too. */
const pathsOf = (args: readonly string[]) =>
  args.filter((arg) => !isSwitch(arg)).flatMap((arg) => arg.split(/[,;]/).filter(Boolean))
/**
 * How strict this is depends on the anchors of the pattern: /^-f/i takes "-Force" and "-Filter"
 * alike.
 */
const given = (args: readonly string[], pattern: RegExp) => args.some((arg) => pattern.test(arg))

/** Only files have paths. "HKCU:\…", "Env:\…" and "Alias:\…" are settings of the system or the shell. */
const onlyFiles =
  (rule: Rule): Rule =>
  (call) =>
    call.args.some((arg) => /^[a-z]\w+:/i.test(arg) && !/^https?:/i.test(arg))
      ? ask('works on settings of Windows or of the shell')
      : rule(call)

/**
 * Takes "/s", "-r", "-rf", "-fr" and shortened forms such as "-Rec".
 */
const RECURSES = /^\/s$|^-r(?:e\w*|f)?$|^-fr$/i

/** Without a path, PowerShell takes what is piped in. */
const remove: Rule = (call) => {
  const paths = call.fedArgs ? [] : pathsOf(call.args)
  // With no known path, nothing tells how much would go, so the removal counts as recursive even
  // without a switch.
  return removal(
    paths,
    { recursive: given(call.args, RECURSES) || paths.length === 0, linkItself: true },
    call,
  )
}

/** The values of a PowerShell parameter such as "-Destination", which may be shortened. */
const valuesOf = (args: readonly string[], parameter: RegExp) =>
  args.flatMap((arg, at) => (parameter.test(args[at - 1] ?? '') ? arg : []))

const copy: Rule = (call) => {
  const { args } = call
  const [named] = valuesOf(args, /^-d(?:est\w*)?$/i)
  const paths = pathsOf(args)
  // A named destination wins. Otherwise the last of several paths is the target, and a single path
  // is copied into the current folder.
  const target = named ?? (paths.length > 1 ? paths.at(-1)! : '.')
  // These switches of robocopy also delete: "/mir" and "/purge" in the target, "/mov" and "/move"
  // at the source.
  const mirrors = given(args, /^\/(?:mir|purge|mov|move)$/i)
  const merges = /^(?:xcopy|robocopy)$/.test(call.name) || given(args, /^-r/i)
  // A target that can't be resolved is looked up as an empty path.
  const isFolder = call.context.disk.isFolder(resolvePath(target, call) ?? '')
  noteCopies(paths.slice(0, 1), target, call)
  // Copying into a folder writes a file inside it: with an existing folder "out", "copy docs/a.txt
  // out" is judged as writing "out/a.txt". If "out" is no folder, it is the written file itself.
  const copied = paths.slice(0, 1).map((path) => `${target}/${path.split('/').at(-1)}`)
  // The three verdicts are independent. Merging a tree into an existing folder can replace files
  // that the command doesn't name, which the check of the target alone would miss.
  return worst(
    writeTargets(isFolder ? copied : [target], call),
    isFolder && merges ? replacesIn(target, call) : allow(),
    mirrors ? ask('deletes or moves what it copies over') : allow(),
  )
}

const move: Rule = (call) => {
  const paths = pathsOf(call.args)
  // With one path the current folder stands in as the target, but only for this note; the write
  // check below then gets an empty list.
  noteCopies(paths.slice(0, 1), paths[1] ?? '.', call, true)
  // A move changes two places: "ren a.txt b.txt" takes "a.txt" away and writes "b.txt". Either one
  // can raise the question.
  return worst(
    removal(paths.slice(0, 1), { recursive: false, what: 'moves', linkItself: true }, call),
    writeTargets(paths.slice(1), call),
  )
}

/**
 * The kind of item is a bare word, so "ni notes -ItemType Directory" would seem to name two paths;
 * the filter leaves "notes". The test for links comes first, because a link matters for where it
 * leads and not just for where it stands.
 */
const create: Rule = (call) =>
  given(call.args, /^-(?:i\w*|type)$/i) && given(call.args, /link|junction/i)
    ? ask('makes a link that may lead outside the task workspace')
    : writeTargets(
        pathsOf(call.args).filter((path) => !/^(?:file|directory)$/i.test(path)),
        call,
        given(call.args, /^-f/i) ? 'replaces' : 'creates',
      )

/**
 * Builds the rule for a command that replaces or appends by default, so that both kinds find their
 * target in the same way.
 */
const writesFile =
  (kind: 'replaces' | 'appends'): Rule =>
  (call) => {
    const named = valuesOf(call.args, /^-(?:f\w*|path|p|literalpath)$/i)
    // Without a parameter only the first path is the target: in "set-content a.txt hello" the
    // second word is the content.
    const target = named.length > 0 ? named : pathsOf(call.args).slice(0, 1)
    // "tee -Append log.txt" appends, although the rule of tee is built with "replaces".
    return writeTargets(target, call, given(call.args, /^-a(?:pp\w*)?$/i) ? 'appends' : kind)
  }

const sets: Rule = reading(({ args }) => {
  // The words are joined again because a value may contain spaces, as in "set NAME=a b". "set
  // NAME=" gives an empty value, which is judged like any other.
  const [, name, value] = /^(\w+)=(.*)$/s.exec(args.join(' ')) ?? []
  if (name) return judgeVariables([[name, value!]])
  // A name alone prints its variable, and cmd ignores case in names. The rest, "set" alone
  // included, counts as printing the environment.
  return args.length === 1 && PRINTABLE.test(args[0]!.toUpperCase()) ? allow() : printsEnvironment
})

const fetches: Rule = reading((call) => {
  const { args } = call
  const files = valuesOf(args, /^-outf?\w*$/i)
  // Each word must be known, so "-Method Get" passes, while "-Method Post", "-Body" or "-Headers"
  // asks. The word behind "-OutFile" may be anything here, since `writeTargets` judges it.
  const isPlain = args.every(
    (arg, at) =>
      /^(?:-(?:uri|outf?\w*|useb\w*|timeoutsec|method)|https?:\/\/\S+|\d+|get|head)$/i.test(arg) ||
      /^-outf?\w*$/i.test(args[at - 1] ?? ''),
  )
  // A plain download can still raise a question by the place where it puts its file.
  return worst(
    writeTargets(files, call),
    isPlain ? allow() : ask('can send data to a server or change something there'),
  )
})

/**
 * The pattern sees all arguments as one text, joined by spaces. Patterns for this need both
 * anchors, or a further argument would slip by: "tzutil /g" passes and "tzutil /s UTC" asks.
 */
const shows = (pattern: RegExp, reason = 'changes settings of Windows'): Rule =>
  reading(({ args }) => (pattern.test(args.join(' ')) ? allow() : ask(reason)))

const READS_INPUT = 'runs a script this task cannot read in advance'
/**
 * Looks up the command in its line. "echo dir | cmd" and "cmd < a.txt" are fed, so the shell would
 * run what comes in; without input it is only started.
 */
const isFed = ({ commands: line, index }: Call) =>
  line[index]!.pipedFrom || line[index]!.redirects.some(({ operator }) => operator.startsWith('<'))

const SIGNS_IN = ask('signs in to another machine')
/** "-ComputerName" and "-CimSession", which may be shortened. */
const OTHER_MACHINE = /^-c(?!l|ou|on(?:ti|f)|ommand|u)/i

/**
 * Reading is limited to files as well: "type Env:PATH" asks. A drive such as "C:/a.txt" passes,
 * because `onlyFiles` needs at least two characters before the colon.
 */
const readsFiles = reading(onlyFiles(reads('*')))

/** The commands of cmd and PowerShell. Those of other programs are the same on every system. */
export const WINDOWS_RULES = new Map(
  rulesFor({
    [`dir ls gci get-childitem type cat gc get-content more tree where.exe where where-object ? findstr fc comp sort-object select
    select-object group group-object measure measure-object ft fl fw format-table format-list format-wide
    out-string out-host out-null echo write write-host write-output get-item gi get-itemproperty gp test-path resolve-path rvpa
    split-path join-path convertto-json convertfrom-json convertto-csv convertfrom-csv convertto-html import-csv ipcsv select-string sls
    compare-object compare diff get-filehash get-acl get-unique`]: readsFiles,
    [`pwd gl get-location cls clear clear-host ver vol get-process gps ps get-service gsv get-date get-help help man get-command gcm
    get-alias gal get-member gm get-history h history ghy get-computerinfo get-hotfix get-netipaddress get-netipconfiguration gip
    get-nettcpconnection get-netadapter get-netroute get-dnsclientserveraddress get-psdrive gdr get-volume get-disk get-physicaldisk
    get-partition get-eventlog get-winevent get-ciminstance gcim get-random get-module gmo get-installedmodule get-package get-uptime
    get-timezone get-culture get-host get-executionpolicy get-scheduledtask get-printer get-localuser get-appxpackage get-counter`]:
      except(reads('*'), (args) => given(args, OTHER_MACHINE), SIGNS_IN),
    'tasklist systeminfo getmac driverquery quser query': except(
      reads('*'),
      (args) => given(args, /^[-/]s(?:erver)?(?::|$)/i),
      SIGNS_IN,
    ),
    'start-sleep sleep measure-command test-connection test-netconnection tnc resolve-dnsname pathping tracert chcp':
      reads('*'),
    tzutil: shows(/^\/[gl]$/i),
    // Other names could be methods, such as Delete.
    '% foreach foreach-object': reads('', {
      match:
        /^(?:\{\}|(?:Full|Base|Process|Display)?Name|Length|Extension|Id|Path|Directory|LastWriteTime|CreationTime|CPU|Status|Version|Count)$/i,
    }),
    'cd chdir sl set-location pushd push-location': reading((call) =>
      changeFolder({ ...call, name: 'cd', args: call.args.filter((arg) => !/^(?:\/d|-path)$/i.test(arg)) }),
    ),
    'popd pop-location': reading((call) => changeFolder({ ...call, name: 'popd' })),
    'del erase rd rmdir rm ri remove-item': onlyFiles(remove),
    'copy xcopy robocopy cp cpi copy-item': onlyFiles(copy),
    'move ren rename mv mi move-item rename-item rni': onlyFiles(move),
    'mkdir md ni new-item touch': onlyFiles(create),
    'set-content out-file export-csv epcsv tee-object tee clear-content clc': onlyFiles(
      writesFile('replaces'),
    ),
    'add-content ac': onlyFiles(writesFile('appends')),
    sort: reading((call) =>
      given(call.args, /^\/o/i)
        ? writeTargets(pathsOf(call.args), call)
        : given(call.args, /^-o|^--/)
          ? ask('may write a file')
          : allow(),
    ),
    set: sets,
    'invoke-webrequest iwr invoke-restmethod irm': fetches,
    'iex invoke-expression': asks('runs text as a command'),
    'start start-process saps call': asks('opens an app, a file or an address on your Mac'),
    'stop-process spps kill taskkill': asks('stops programs this task did not start'),
    '&': ({ rawArgs, again }) =>
      rawArgs[0]?.dynamic || rawArgs[0]?.subs.length
        ? ask('runs a program it cannot name in advance')
        : again(rawArgs),
    // "if not exist notes.txt md notes" of cmd.
    not: ({ rawArgs, again }) => again(rawArgs),
    'exist defined errorlevel': ({ rawArgs, again }) => again(rawArgs.slice(1)),
    'compress-archive expand-archive': onlyFiles((call) => {
      const [named] = valuesOf(call.args, /^-d(?:est\w*)?$/i)
      const target = named ?? pathsOf(call.args)[1] ?? '.'
      // One rule serves both directions: packing writes the target as a file, while unpacking can
      // replace files inside it as a folder.
      return worst(writeTargets([target], call), replacesIn(target, call))
    }),
    expand: asks('writes the files that it unpacks'),
    'date time': shows(/^\/t$/i, 'sets the clock'),
    certutil: shows(/^-hashfile [^|]+ (?:md5|sha1|sha256|sha512)$/i),
    reg: shows(/^query "?HK\w+(?:\/(?!.*(?:SAM|SECURITY|Winlogon|PuTTY))[\w ./-]+)?"?(?: \/v \w+)?$/i),
    sc: shows(/^(?:query|qc|queryex)(?: [\w-]+)?$/i),
    net: shows(/^(?:user|view|use|share|localgroup|statistics|accounts|config)$/i),
    netsh: shows(/^(?:interface|int|wlan|advfirewall|winsock|http)(?: \w+)* show (?!.*key=)[\w ]+$/i),
    wmic: shows(
      /^\w+(?: where (?!.* (?:call|create|delete|set|assoc) )[^;]*)? (?:get [\w, ]+|list brief)(?: \/format:\w+)?$/i,
    ),
    schtasks: shows(/^\/query(?: \/(?!s\b)\w+(?: \w+)?)*$/i),
    powercfg: shows(/^[/-](?:l|list|getactivescheme|a|batteryreport)$/i),
    ipconfig: shows(/^(?:\/all|\/displaydns|\/flushdns)?$/i),
    route: shows(/^print(?: -4| -6)?$/i),
    icacls: reads('', { match: /^(?!\/)/ }),
    attrib: reads('', { match: /^[^+-]/ }),
    wsl: shows(/^(?:-l|--list|--status|--version)(?: -v| --verbose)?$/i, 'starts another system'),
    cmd: (call) => {
      if (call.args.length === 0) return isFed(call) ? ask(READS_INPUT) : allow()
      // All behind "/c" or "/k" is the command line, so "cmd /q /c del a.txt" is judged as "del
      // a.txt" by the rules of cmd.
      const at = call.args.findIndex((arg) => /^\/[ck]$/i.test(arg))
      if (at < 0) return unlisted(call, call.args[0])
      return call.script(call.args.slice(at + 1).join(' '), { shell: 'cmd' })
    },
    'powershell pwsh': (call) => {
      // Skips the switches that change nothing about what runs. If no other word follows, this is
      // the same case as a bare "pwsh".
      const at = call.args.findIndex((arg) => !/^-(?:NoProfile|NonInteractive|NoLogo)$/i.test(arg))
      if (at < 0) return isFed(call) ? ask(READS_INPUT) : allow()
      // "pwsh -NoProfile -c ls" is judged as "ls". Other words here, such as "-File" or the name
      // of a script, ask without a look at the contents.
      return /^-c(?:ommand)?$/i.test(call.args[at]!)
        ? call.script(call.args.slice(at + 1).join(' '), { shell: 'powershell' })
        : ask('runs a PowerShell script that may change your Mac')
    },
    'activate activate.ps1 activate.bat': ({ state }) => {
      // Changes the state itself and not a copy, so that later commands judged with the same state
      // see it.
      state.inVirtualEnv = true
      return allow()
    },
    winget: commands('', {
      'list show search': reads(
        '-eqsn= --exact --query= --id= --name= --source= --count= --upgrade-available --accept-source-agreements --versions',
      ),
      source: commands('', { 'list export': reads(), '*': asks('changes where software is installed from') }),
      '*': asks('installs or removes software on your Mac'),
    }),
  }),
)

/** Words with which only a line of PowerShell begins. */
const OF_POWERSHELL = /^(?:[%?!]|foreach|!\(.*\))$/

/**
 * The shape alone isn't enough: "apt-get" has it too, but is no key of the map. The name must be
 * in lower case.
 */
const isCmdlet = (name: string) => /^[a-z]+-[a-z]+$/.test(name) && WINDOWS_RULES.has(name)

/**
 * An operator outside this list makes `isExpression` fail, because the word behind its "-" then
 * matches nothing.
 */
const COMPARISON =
  'eq|ne|gt|ge|lt|le|like|notlike|match|notmatch|contains|notcontains|in|notin|and|or|not|is|join|split|replace|f'
/** Values, their properties and comparisons. The methods here only compute. */
const EXPRESSION = new RegExp(
  String.raw`^(?:\s|""|\$(?:\?|(?:_|PSItem|[a-z]\w*)\b(?!:))|\(Get-Date\)|\.(?:ToString|Contains|StartsWith|EndsWith|ToLower|ToUpper|Trim|Substring|AddDays|AddHours|AddMinutes)\(|\.\w+\b(?!\s*\()|-(?:${COMPARISON})\b|\d[\d.]*(?:[kmgt]b)?\b|[()!,+*/%-])+$`,
  'i',
)

/** Whether PowerShell text only computes a value, as in "{ $_.Length -gt 1mb }". */
export const isExpression = (text: string) =>
  text.length < 500 && EXPRESSION.test(text.replace(/"[^"$]*"|'[^']*'/g, '""'))

/**
 * A statement that begins with a variable or a value. Undefined when it is a command. In cmd no program has such a
 * name, so the line does nothing there.
 */
export function valueStatement(command: ShellWord, call: Call): Verdict | undefined {
  const { name, original, args, rawArgs, state, again } = call
  // This has to come before the tests below, which would read the same beginnings as PowerShell.
  if (
    state.shell === 'cmd' &&
    (/^[$([{@]|^\.[a-z]+$/i.test(original) || OF_POWERSHELL.test(original) || isCmdlet(name))
  )
    return allow()
  // "if (!(Test-Path a))": what stands in the parentheses is judged by itself.
  if (/^!\(\)$/.test(original)) return allow()
  // Other beginnings are those of commands, and undefined passes them on.
  if (!/^[$([{@"]|^\d/.test(original)) return undefined
  // "$env:NAME=abc" gives all three parts. "$a = 5" gives only the variable, with "=" as the first
  // argument, and "$a.Count" matches nothing.
  const [, scope, variable = '', joined] = /^\$(env:)?(\w+)(?:=(.*))?$/is.exec(original) ?? []
  if (variable && (joined !== undefined || args[0] === '=')) {
    // Both spellings end up as a value and the words behind it. The joined value keeps the other
    // properties of its word, such as whether it is quoted, which the next test reads.
    const [value, ...rest] =
      joined === undefined ? rawArgs.slice(1) : [{ ...command, value: joined }, ...rawArgs]
    // A bare word after "=" is a command whose output is assigned.
    const isLiteral = !value || value.quoted || /^[\d.]*$/.test(value.value)
    // Only variables of the environment reach other programs, so a plain "$a" needs no such check.
    // "$files = ls src" has "ls src" judged as a command, while "$n = 5" runs nothing.
    return worst(
      scope ? judgeVariables([[variable, value?.value ?? '']]) : allow(),
      isLiteral ? allow() : again([value, ...rest]),
    )
  }
  // A variable that stands alone is printed. One of the shell passes, but one of the environment
  // must have a name known to be printable.
  if (variable && args.length === 0)
    return !scope || PRINTABLE.test(variable.toUpperCase())
      ? allow()
      : ask(`prints a variable that may hold a key (${variable})`)
  // "().Length" only reads a property of a result, and "$a.Count -gt 3" only compares.
  // "().Delete()" fits neither pattern, because a method must be one of those listed in
  // `EXPRESSION`.
  return /^\(\)(?:\.\w+)*$/.test(original) || isExpression([original, ...args].join(' '))
    ? allow()
    : ask('runs PowerShell code this task cannot check')
}
