import { parse } from '../commands/shell/parse.ts'
import { isOption, names, programName } from '../commands/shell/word.ts'
import { unwrapCommand } from '../commands/walk/wrappers.ts'
import { isOnThisComputer, webAddress } from './places.ts'

/** These send their arguments to a server, be it only the name of a host to a name server. */
const SENDERS = names(`
  host dig nslookup ping ping6 traceroute traceroute6 tracepath mtr whois curl wget http https xh nc ncat netcat telnet
  ssh scp sftp rsync ftp pg_isready`)
/** These send only the address of what they fetch. Their other arguments stay here, such as a commit's message. */
const FETCHERS = names('git go docker podman helm ffprobe ffmpeg deno npm npx pnpm yarn bun pip pip3 uv')
/** These also look up the packages that they are given by name. The project's settings may name the registry. */
const PACKAGE_CLIENTS = names('npm npx pnpm yarn bun pip pip3 pipx uv poetry conda gem cargo brew composer')
/** A shorter name says little. */
const LONG_NAME = /^(?!-|\.{0,2}\/)(?:@[\w.-]+\/)?[^/]{30,}$/
const SHELLS = names('sh bash zsh dash')
/** With a scheme or a path after the host, because "README.md" is a file. */
const REMOTE = /^(?:[a-z][a-z+]*:\/\/|[\w.-]+@[\w.-]+:|(?:[\w-]+\.)+[a-z]{2,}(?::\d+)?\/)/i

/** What one program of a command line sends elsewhere. */
export interface SentByCommand {
  program: string
  text: string
  addresses: string[]
  /** The text consists of the names of packages. */
  isNames?: true
}

/** Only what the line itself has: the command policy judges substitutions and files. */
export function sentByCommand(line: string): SentByCommand[] {
  return parse(line).flatMap((command): SentByCommand[] => {
    const { words, fedArgs } = unwrapCommand(command.words)
    const [first, ...rest] = words
    if (!first) return []
    const program = programName(first.value)
    const args = rest.map(({ value }) => value)
    if (SHELLS.has(program) && args.some((arg) => /^-[a-z]*c$/.test(arg)))
      return args.filter((arg) => !isOption(arg)).flatMap(sentByCommand)

    const packages = PACKAGE_CLIENTS.has(program) ? args.filter((arg) => LONG_NAME.test(arg)) : []
    if (packages.length > 0)
      return [
        {
          program,
          text: packages.join(' '),
          addresses: args.filter((arg) => REMOTE.test(arg)),
          isNames: true,
        },
      ]
    // The name of the program may stand in a variable.
    const isSender = SENDERS.has(program) || first.dynamic
    const sent = isSender ? args : FETCHERS.has(program) ? args.filter((arg) => REMOTE.test(arg)) : []
    if (sent.length === 0) return []
    const addresses = sent.filter((arg) => !isOption(arg) && webAddress(arg))
    if (addresses.length > 0 && addresses.every((address) => isOnThisComputer(webAddress(address)!)))
      return []
    // The rest of the line gives its variables their values.
    const isFilledIn = fedArgs || rest.some(({ dynamic }) => dynamic)
    return [{ program, text: isFilledIn ? line : sent.join(' '), addresses }]
  })
}
