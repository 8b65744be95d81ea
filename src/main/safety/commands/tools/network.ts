/*
 * Judges commands that reach other machines or show network settings. Downloads get two verdicts,
 * one on the files they write and one on what they send, and the worse counts. A curl call that
 * sends data can still pass when it goes to a server on this computer. Lookups are limited to
 * names given as operands, and tools that could change settings are matched by their whole
 * argument line. Copying tools and mail programs lead to a question.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { removal, replacesIn, writeTargets } from '../places/targets.ts'
import { remoteSecret } from '../secret-paths.ts'
import { hasLetter, isOption, optionValues, positional, type ShellWord } from '../shell/word.ts'
import { allow, ask, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { asks, edits, isInProject, reading, reads } from './table.ts'
import { ON_THIS_COMPUTER } from './unknown-program.ts'

const SENDS = 'can send data to a server or change something there'
const TALKS = asks('copies files or talks to another machine')

/**
 * Options that upload, such as -d, -F and -T, are left out on purpose of this list: with one of
 * them the request is not plain and can pass only through callsOwnServer.
 */
const CURL = compileOptions(
  `-sSLfIivkNG46#Oo>H=m=A=e=w=X=r= --silent --show-error --location --fail --fail-with-body --head --include --verbose
  --insecure --compressed --remote-name --no-progress-meter --progress-bar --http1.1 --http2 --output> --header= --max-time=
  --connect-timeout= --retry= --retry-delay= --user-agent= --referer= --write-out= --request= --range= --create-dirs --no-buffer`,
)
/** Cloud machines read their keys from these addresses. */
const GIVES_KEYS = /169\.254\.|metadata\.google|fd00:ec2|100\.100\.100\.200|\/\/0x|\/\/\d+(?:[/:]|$)/i
/**
 * Accepts web addresses and bare hosts such as "example.com/a", but not "file:" addresses.
 * GIVES_KEYS overrides this, also for hosts written as one number or in hexadecimal, where the
 * real address cannot be read off.
 */
const isPlainAddress = (address: string) =>
  /^(?:https?:\/\/|(?:[\w-]+\.)+[a-z]{2,}(?:[/:?]|$)|localhost\b|127\.0\.0\.1\b)/i.test(address) &&
  !GIVES_KEYS.test(address)

const savedAs = (address: string) => `./${address.split(/[?#]/)[0]!.split('/').at(-1) || 'index.html'}`

/** What a task sends to the server that it tests stays on this computer. */
const LOCAL_CURL = compileOptions(
  `-sSiIvkLfGNo>c>d:X=H=b:F:w:T:u:A: --write-out: --silent --show-error --include --fail --location --get --no-buffer --output>
  --cookie-jar> --data: --data-raw: --data-binary: --data-urlencode: --json: --request= --header= --cookie: --form: --form-string:
  --upload-file: --user: --user-agent: --max-time= --retry= --retry-connrefused --retry-delay=`,
)

/** The addresses among the arguments of curl; undefined with an option that may name others. */
export function addressesIn(args: readonly string[]): readonly string[] | undefined {
  // Reading stops at the first option that is not listed, so the operands found up to there may be
  // incomplete and must not be returned.
  const { operands, unlisted } = readOptions(args, LOCAL_CURL)
  return unlisted === undefined ? operands : undefined
}

/** The files that curl sends, as in "-T a", "-d @a", "--data-urlencode x@a" and "-F 'x=@a;type=text/csv'". */
const sentFiles = (args: readonly string[]): string[] => [
  ...optionValues(args, '-T', '--upload-file'),
  ...optionValues(args, '-d', '--data', '--data-binary', '--json', '-H', '--header', '-w', '--write-out')
    .filter((value) => value.startsWith('@'))
    .map((value) => value.slice(1)),
  ...optionValues(args, '--data-urlencode').flatMap((value) => /^[^=@]*@(.+)/s.exec(value)?.[1] ?? []),
  ...optionValues(args, '-F', '--form').flatMap(
    (value) => /^[^=]*=[@<]([^;]*)/.exec(value)?.[1]?.split(',') ?? [],
  ),
]

/**
 * True when the task has a source folder, may write, and sends only project files that
 * remoteSecret does not flag to addresses on this computer. An unlisted option fails the test,
 * because what follows it was not read. At least one address is required, since "every" holds for
 * an empty list.
 */
function callsOwnServer(call: Call): boolean {
  const { args, context } = call
  const { operands, unlisted } = readOptions(args, LOCAL_CURL)
  return (
    context.sourcePath !== undefined &&
    !context.readOnly &&
    !unlisted &&
    !args.some((arg) => arg.includes('%output')) &&
    sentFiles(args).every((file) => isInProject(file, call) && !remoteSecret(file)) &&
    operands.length > 0 &&
    operands.every((address) => ON_THIS_COMPUTER.test(address))
  )
}

/** Whether a word that is known only at run time is data for the task's own server. In quotes, it is no further address. */
export const isForOwnServer = (word: ShellWord, call: Call): boolean =>
  call.name === 'curl' &&
  !!word.undivided &&
  callsOwnServer(call) &&
  !readOptions(call.args, LOCAL_CURL).written.some((file) => word.value.endsWith(file))

/** Only plain downloads are allowed: the other options upload, read files or write elsewhere. */
const curl: Rule = reading((call) => {
  const { args } = call
  // The addresses are complete only if nothing is unlisted, which is why isPlain tests that first.
  const { operands: addresses, unlisted, written } = readOptions(args, CURL)
  // What a script can't name is no finding, as in "while read -r url".
  const isFollowed = (address: string) => call.state.project && /^\$\{?\w+\}?$/.test(address)
  // Without -X there is no method to check, and the request counts as a GET. Even with listed
  // options, a header or format read from a file makes the request more than a plain download.
  const isPlain =
    !unlisted &&
    optionValues(args, '-X', '--request').every((method) => /^(?:GET|HEAD)$/i.test(method)) &&
    // "@" names a file to read, and "%output{…}" one to write.
    !args.some((arg) => /^(?:-[Hw]|--header=|--write-out=)?@|%output/.test(arg)) &&
    addresses.every((address) => isPlainAddress(address) || isFollowed(address))
  // With -O curl names the file itself, after the address, so the name has to be worked out by
  // savedAs.
  const saves = hasLetter(args, 'O') || args.includes('--remote-name')
  // Both lists are read because each reading stops at its first unlisted option. In "curl -d x -o
  // out.json URL" the first stops at -d and finds no file, while the second goes on and finds
  // "out.json". The Set removes files found twice, and "-" means standard output, not a file.
  const files = [
    ...new Set([...written, ...readOptions(args, LOCAL_CURL).written]),
    ...(saves ? addresses.map(savedAs) : []),
  ].filter((file) => file !== '-')
  // The place of the files is judged even for a plain download, and a call to the task's own
  // server gets no exemption from it.
  return worst(writeTargets(files, call), isPlain || callsOwnServer(call) ? allow() : ask(SENDS))
})

const WGET = compileOptions(
  '-qcSO=T=t= --quiet --spider --continue --show-progress --no-verbose --server-response --timeout= --tries= --output-document=',
)

const wget: Rule = reading((call) => {
  // Letters after one dash are read one by one, and the list has neither n nor v, so "-nv" is
  // replaced by the equally harmless "-q".
  const args = call.args.map((arg) => arg.replace(/^-nv$/, '-q'))
  const { operands: addresses, unlisted } = readOptions(args, WGET)
  const outputs = optionValues(args, '-O', '--output-document')
  // Unlike curl, wget saves without being told to: each address gives a file unless -O names the
  // output. With --spider nothing is downloaded.
  const files = args.includes('--spider') ? [] : outputs.length > 0 ? outputs : addresses.map(savedAs)
  return worst(
    writeTargets(
      files.filter((file) => file !== '-'),
      call,
    ),
    !unlisted && addresses.every(isPlainAddress) ? allow() : ask(SENDS),
  )
})

/** Names as operands. Without one, or with "-", nslookup reads commands from its input. */
const NAME = /^[\w+@:][\w.:+=/@-]*$/
/**
 * Wraps the rule of a lookup tool and passes the call on only if the names are visible on the
 * command line.
 */
const looksUpNames = (rule: Rule): Rule =>
  reading((call) => {
    const { pipedFrom, redirects } = call.commands[call.index]!
    // Input from a pipe or from "<", "<<" or "<<<" could supply names that are not among the
    // arguments.
    const isFed = pipedFrom || redirects.some(({ operator }) => operator.startsWith('<'))
    return positional(call.args).length > 0 && !isFed ? rule(call) : ask(SENDS)
  })

/**
 * With -z, nc only tests whether a port is open and sends no data. One option outside the set, as
 * in "nc -z -e sh", is enough for a question.
 */
const ports: Rule = reading(({ args }) =>
  hasLetter(args, 'z') && args.filter(isOption).every((option) => /^-[znvuw46G\d]+$/.test(option))
    ? allow()
    : ask('copies files or talks to another machine'),
)

const serves = edits('-slb=p=d= --bind= --port= --directory= --single')

/** A web server lets others read what is in its folder. */
export const sharesFolder: Rule = (call) => {
  // The current folder is included even when another one is named, so both must lie in the
  // project.
  const folders = ['.', ...positional(call.args), ...optionValues(call.args, '-d', '--directory')]
  // An operand of digits alone, as in "serve 3000", is taken as a port and not as a folder.
  const isProject = folders.every((folder) => /^\d+$/.test(folder) || isInProject(folder, call))
  return isProject ? serves(call) : ask('lets others read this folder')
}

/**
 * Only the last operand of rsync is written; those before it are sources.
 */
const copiesHere = edits(
  `-avzrtlpgoDnPhucimqxW --exclude= --include= --exclude-from= --filter= --progress --archive --verbose --dry-run --human-readable
  --stats --checksum --delete --delete-* --ignore-existing --update --partial --inplace --quiet --recursive --times --info=`,
  { writes: (folders) => folders.slice(-1) },
)

/**
 * The pattern must match the joined arguments from start to end, so an extra word leads to the
 * question. With the pattern for ip, "ip addr show eth0" passes and "ip addr add" does not. A
 * pattern that is optional as a whole also allows the bare command.
 */
const shows = (match: RegExp, reason: string): Rule =>
  reading(({ args }) => (match.test(args.join(' ')) ? allow() : ask(reason)))
const CHANGES_NETWORK = 'changes the network settings of your Mac'

export const NETWORK_RULES = rulesFor({
  curl,
  wget,
  dig: looksUpNames(reads('-46rt=x=p=', { match: NAME })),
  nslookup: looksUpNames(reads('-type=* -query=* -q=* -debug* -timeout=* -port=*', { match: NAME })),
  host: looksUpNames(reads('-aCdilrsTv46t=W=R=', { match: NAME })),
  whois: looksUpNames(reads('-H', { match: NAME })),
  'ping ping6': reads('-noqDv46c=i=t=W=w=s=', { match: NAME }),
  'traceroute traceroute6 tracepath': reads('-nIm=q=w=', { match: NAME }),
  mtr: reads('-nrwc= --report --report-cycles='),
  'nc ncat netcat': ports,
  arp: reads('-an'),
  ifconfig: shows(/^(?:-a|[a-z]+\d*)?$/, CHANGES_NETWORK),
  ipconfig: shows(
    /^(?:[/-]all|[/-]displaydns|(?:getifaddr|getpacket|getsummary) [a-z]+\d+)?$/i,
    CHANGES_NETWORK,
  ),
  ip: shows(
    /^(?:-[\w]+ )*(?:a|addr|address|l|link|r|route|n|neigh)(?: (?:show|list|ls|get)(?: [\w.:/]+)*)?$/,
    CHANGES_NETWORK,
  ),
  route: shows(/^(?:-n|-n get [\w.:]+|get [\w.:]+|print)?$/, CHANGES_NETWORK),
  networksetup: shows(/^-(?:get|list)\w+(?!.* -)(?: .*)?$/, CHANGES_NETWORK),
  scutil: shows(/^--(?:dns|proxy|nwi|get \w+)$/, CHANGES_NETWORK),
  nmcli: shows(/^(?:general|device|connection|dev|con)?(?: (?:status|show|list))?$/, CHANGES_NETWORK),
  networkquality: reads('-vsc'),
  tailscale: shows(
    /^(?:status(?: --(?:json|active|peers))*|ip(?: -[46])?(?: [\w.-]+)?|version|netcheck)$/,
    'changes your Tailscale network',
  ),
  rsync: (call) => {
    // A colon marks a remote side, as in "host:path". This has to come before the checks below,
    // which treat the last operand as a local folder.
    if (call.args.some((arg) => arg.includes(':'))) return ask('copies files or talks to another machine')
    const [folder = '.'] = positional(call.args).slice(-1)
    // Covers "--del", "--delete" and variants such as "--delete-after". They remove files at the
    // destination that the source lacks, so the folder is also judged as a recursive removal.
    const deletes = call.args.some((arg) => /^--del/.test(arg))
    // One copy can create, delete and overwrite, so each effect is judged by itself and the worst
    // verdict stands.
    return worst(
      copiesHere(call),
      writeTargets([folder], call),
      deletes ? removal([folder], { recursive: true }, call) : allow(),
      replacesIn(folder, call),
    )
  },
  'sftp telnet ftp socat rclone s3cmd s5cmd surge gist croc wormhole ngrok cloudflared': TALKS,
  'http https xh grpcurl websocat': asks(SENDS),
  'mail mailx mutt neomutt sendmail msmtp swaks': asks('sends mail'),
  'lp lpr': asks('prints on paper'),
  'serve http-server live-server': sharesFolder,
})
