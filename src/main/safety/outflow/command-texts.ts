import { parse } from '../commands/shell/parse.ts'
import { isOption, names, programName } from '../commands/shell/word.ts'
import { unwrapCommand } from '../commands/walk/wrappers.ts'
import { webAddress } from './places.ts'

/** These send their arguments to a server, be it only the name of a host to a name server. */
const SENDERS = names(`
  host dig nslookup ping ping6 traceroute whois curl wget http https xh nc ncat netcat telnet ssh scp sftp rsync ftp`)

/** What one program of a command line sends elsewhere. */
export interface SentByCommand {
  program: string
  text: string
  addresses: string[]
}

/** Only what the line itself has: the command policy judges substitutions and files. */
export function sentByCommand(line: string): SentByCommand[] {
  return parse(line)
    .map(({ words }) => unwrapCommand(words).words.map(({ value }) => value))
    .filter(([program]) => SENDERS.has(programName(program)))
    .map(([program = '', ...args]) => ({
      program,
      text: args.join(' '),
      addresses: args.filter((arg) => !isOption(arg) && webAddress(arg)),
    }))
}
