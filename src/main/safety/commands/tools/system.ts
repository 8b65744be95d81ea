import { type Rule, rulesFor } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { hasLetter, hasLong, isOption, operands, optionValues, positional } from '../shell/word.ts'
import { allow, ask, refuse, worst } from '../verdict.ts'

const readsWhen =
  (pattern: RegExp, reason: string): Rule =>
  ({ args }) =>
    pattern.test(args.join(' ')) ? allow() : ask(reason)

const CURL_VALUED = [
  '-o',
  '--output',
  '-H',
  '--header',
  '-m',
  '--max-time',
  '--connect-timeout',
  '--retry',
  '-A',
  '-X',
  '--request',
]
const CURL_FLAG =
  /^(?:-[sSLfIivOkN46#]*o?|--(?:silent|show-error|location|fail|head|include|verbose|compressed|remote-name))$/

const savedAs = (address: string) => `./${address.split(/[?#]/)[0]!.split('/').at(-1) || 'index.html'}`

/** Only plain downloads are allowed: the other options upload, read files or write elsewhere. */
const curl: Rule = (call) => {
  const { args } = call
  const outputs = args.filter((_, index) => /^(?:-[a-zA-Z]*o|--output)$/.test(args[index - 1] ?? ''))
  const addresses = operands(args, ...CURL_VALUED).filter((arg) => !outputs.includes(arg))
  const isPlain =
    args.filter(isOption).every((option) => CURL_FLAG.test(option) || CURL_VALUED.includes(option)) &&
    optionValues(args, '-X', '--request').every((method) => /^(?:GET|HEAD)$/i.test(method)) &&
    !args.some((arg) => arg.startsWith('@')) &&
    addresses.every((address) => /^(?:https?:\/\/|localhost\b|127\.0\.0\.1\b)/i.test(address))
  const remoteNames = hasLetter(args, 'O') || args.includes('--remote-name') ? addresses.map(savedAs) : []
  return worst(
    writeTargets([...outputs, ...remoteNames], call),
    isPlain ? allow() : ask('can send data to a server or change something there'),
  )
}

const wget: Rule = (call) => {
  const isPlain = call.args
    .filter(isOption)
    .every((option) => /^(?:-q?O-?|-q|-nv|-c|--quiet|--spider)$/.test(option))
  const outputs = optionValues(call.args, '-O')
  return worst(
    writeTargets(
      outputs.length > 0 ? outputs.filter((output) => output !== '-') : positional(call.args).map(savedAs),
      call,
    ),
    isPlain ? allow() : ask('can send data to a server or change something there'),
  )
}

export const SYSTEM_RULES = rulesFor({
  curl,
  wget,
  'sudo su doas runas': () => refuse('runs with administrator rights'),
  'shutdown reboot halt': () => refuse('shuts down or restarts your Mac'),
  'mkfs fdisk format csrutil nvram spctl': () => refuse('changes disks or security settings of your Mac'),
  diskutil: ({ args }) =>
    /^(?:list|info)$/.test(args[0] ?? '') ? allow() : refuse('changes or erases disks'),
  'kill pkill killall taskkill': readsWhen(/^-(?:0 \d+|l)$/, 'stops programs this task did not start'),
  ps: ({ args }) =>
    args.some((arg, at) => /^[a-zA-Z]*e[a-zA-Z]*$/.test(arg) && !/^-\w*[oOuUC]$/.test(args[at - 1] ?? '')) ||
    hasLetter(args, 'E')
      ? ask('prints the environment, which can hold keys')
      : allow(),
  launchctl: readsWhen(/^(?:list|print)\b/, 'changes the services that run on your Mac'),
  crontab: readsWhen(/^-l$/, 'changes the jobs that run on a schedule'),
  defaults: readsWhen(/^(?:read|read-type|domains|find)\b/, 'changes settings on your Mac'),
  sysctl: readsWhen(/^(?:-[an]+ ?)*[\w. ]*$/, 'changes settings on your Mac'),
  pmset: readsWhen(/^-g\b/, 'changes settings on your Mac'),
  'ifconfig ipconfig': readsWhen(
    /^(?:-a|\/all|(?:getifaddr )?[a-z]+\d+)?$/,
    'changes the network settings of your Mac',
  ),
  'xcode-select': readsWhen(/^(?:-p|--print-path)$/, 'changes the developer tools of your Mac'),
  tailscale: readsWhen(/^(?:status|ip|version|netcheck)\b/, 'changes your Tailscale network'),
  'top pbcopy': allow,
  say: ({ args }) =>
    hasLetter(args, 'on') || hasLong(args, '--output-file', '--network-send')
      ? ask('saves speech to a file or sends it to another machine')
      : allow(),
  security: () => ask('reads or changes your keychain'),
  open: () => ask('opens an app, a file or an address on your Mac'),
  'rsync sftp nc ncat netcat telnet ftp': () => ask('copies files or talks to another machine'),
})
