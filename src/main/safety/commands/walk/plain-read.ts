import { allWords, type SimpleCommand } from '../shell/parse.ts'
import { has, hasLetter, names, programName } from '../shell/word.ts'
import { onlyLists } from '../tools/git.ts'
import { INERT, READERS } from '../tools/readers.ts'
import { TEXT_RULES } from '../tools/text.ts'
import { isSystemProgram } from './wrappers.ts'

/** Their rules allow only reads, apart from writes to files, which a read-only context refuses. */
const READS_BY_RULE = new Set([
  ...TEXT_RULES.map(([name]) => name),
  ...names(
    'printf ps top launchctl crontab defaults sysctl pmset ifconfig ipconfig xcode-select tailscale diskutil',
  ),
])
const GH_READ =
  /^(?:api|status|search|auth status|(?:pr|issue|repo|release|run|workflow|gist|label) (?:view|list|status|diff|checks))\b/
const DOCKER_READ = /^(?:ps|images|info|version|logs|compose (?:ps|logs))\b/

function gitReads(args: string[]): boolean {
  const [subcommand = '', ...rest] = args[0] === '--no-pager' ? args.slice(1) : args
  // Reaching a remote starts ssh and credential helpers.
  const usesNetwork = subcommand === 'ls-remote' || (subcommand === 'remote' && has(rest, 'show'))
  return !usesNetwork && onlyLists(subcommand, rest)
}

/** Whether a command is a reading program, started directly and in the shell's own folder. Its rule still judges it. */
export function isPlainRead(simple: SimpleCommand): boolean {
  const [command = '', ...args] = simple.words.map(({ value }) => value)
  const name = programName(command)
  if (!isSystemProgram(command) || allWords(simple).some(({ subs }) => subs.length > 0)) return false
  if (name === 'git') return gitReads(args)
  if (name === 'gh') return GH_READ.test(args.join(' ')) && !has(args, '--web') && !hasLetter(args, 'w')
  if (name === 'docker') return DOCKER_READ.test(args.join(' '))
  return READERS.has(name) || INERT.has(name) || READS_BY_RULE.has(name)
}
