/*
 * Answers ssh and scp calls with verdicts that ask, and adds a read-only grant for the host when
 * the call only looks. Both rules read options through one scanner, which returns the arguments
 * that follow them, and an option it finds unsafe rules out the grant. An ssh script is tested for
 * secrets before it reaches the read-only check for its kind of host. A copy gets the grant only
 * from a single remote host to a local place that writeTargets allows. The same ssh parsing tells
 * which machine a typed line opens a shell on.
 */
import type { Rule } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { remoteSecret } from '../secret-paths.ts'
import { parse } from '../shell/parse.ts'
import { isOption, programName } from '../shell/word.ts'
import { SHELLS } from '../tools/readers.ts'
import { ask, remoteReadGrant } from '../verdict.ts'
import { unwrapCommand } from '../walk/wrappers.ts'
import { holdsKeys, remoteScriptReadOnly, windowsScriptReadOnly } from './read-only.ts'

/**
 * A value letter takes the rest of its group or the next argument; if one were left out, its value
 * would pass for the destination. The letter "o" is not among the unsafe ones because its setting
 * is judged by PLAIN_SETTING.
 */
const SSH = { valueLetters: 'BbcDEeFIiJLlmOoPpQRSWw', unsafeLetters: 'LRDWwOFEIJSfNMAXYgKs' }
const SCP = { valueLetters: 'PiFoSJlcDX', unsafeLetters: 'FSJDAT' }
/** Other settings can forward connections, run local programs or lead to another host. */
const PLAIN_SETTING =
  /^\s*(?:BatchMode|ConnectTimeout|ConnectionAttempts|ServerAlive\w+|StrictHostKeyChecking|IdentitiesOnly|IdentityFile|LogLevel|Port|User|Compression|PasswordAuthentication)[\s=]+\S+$/i

interface SshTarget {
  host: string
  destination: string
  /** Empty for an interactive shell. */
  script: string
  /** An option makes the connection more than a look. */
  unsafe: boolean
}

/** Reads the options at the start of the arguments. */
function readOptions(args: readonly string[], { valueLetters, unsafeLetters }: typeof SSH) {
  let unsafe = false
  let login = ''
  let at = 0
  while (isOption(args[at] ?? '')) {
    const group = args[at++]!
    if (group === '--') break
    for (const [index, letter] of [...group.slice(1)].entries()) {
      unsafe ||= unsafeLetters.includes(letter)
      if (!valueLetters.includes(letter)) continue
      // In "-vp2222" the "p" has index 1, so slice(3) gives "2222". In "-p 2222" the slice is
      // empty and the next argument is used up instead.
      const value = group.slice(index + 2) || (args[at++] ?? '')
      if (letter === 'l') login = value
      unsafe ||= letter === 'o' && !PLAIN_SETTING.test(value)
      break
    }
  }
  return { unsafe, login, rest: args.slice(at) }
}

export function parseSsh(args: readonly string[]): SshTarget | null {
  const before = readOptions(args, SSH)
  const [target = '', ...rest] = before.rest
  // ssh also reads options that follow the destination.
  const after = readOptions(rest, SSH)
  const [, user, name] = /^(?:ssh:\/\/)?(?:(.*)@)?([a-z\d][\w.-]*)$/i.exec(target) ?? []
  if (!name) return null
  const host = name.toLowerCase()
  const login = user || before.login || after.login
  return {
    host,
    destination: login ? `${login}@${host}` : host,
    script: after.rest.join(' '),
    unsafe: before.unsafe || after.unsafe,
  }
}

/** The machine on which a typed line opens a shell, as "ssh box" does. */
export function openedRemote(line: string): string | undefined {
  for (const { words } of parse(line)) {
    const [command, ...args] = unwrapCommand(words).words.map(({ value }) => value)
    const target = programName(command) === 'ssh' ? parseSsh(args) : null
    const script = target?.script.trim()
    if (target && (!script || SHELLS.has(programName(script)))) return target.destination
  }
  return undefined
}

export const ssh: Rule = ({ args, context }) => {
  const target = parseSsh(args)
  if (!target) return ask('runs commands on another machine')
  const { host, script, unsafe } = target
  if (!script.trim()) return ask(`opens a shell on ${host}`)
  if (remoteSecret(script)) return ask(`reads keys or credentials on ${host}`)
  const readsOnly = context.windowsHosts?.has(host) ? windowsScriptReadOnly : remoteScriptReadOnly
  return !unsafe && readsOnly(script)
    ? { ...ask(`looks at ${host} over ssh (read-only)`), grant: remoteReadGrant(host) }
    : ask(`runs a command on ${host} that may change it`)
}

/**
 * "me@box:logs/a" gives "box" and "logs/a"; "./a:b" gives null, because a slash before the colon
 * makes it a local path.
 */
const remoteOf = (word: string) => /^(?:[^/@]+@)?([\w.-]+):(.*)$/s.exec(word)

export const scp: Rule = (call) => {
  const { unsafe, rest } = readOptions(call.args, SCP)
  const destination = rest.at(-1)
  const sources = rest.slice(0, -1).map(remoteOf)
  if (
    unsafe ||
    !destination ||
    rest.some((word) => isOption(word) || /^scp:\/\//i.test(word)) ||
    remoteOf(destination) ||
    sources.length === 0 ||
    sources.includes(null)
  )
    return ask('copies files to or from another machine')
  // Hosts are compared in lower case, so "Box:a" and "box:b" count as one host and one grant
  // covers both.
  const [host, ...others] = new Set(sources.map((source) => source![1]!.toLowerCase()))
  // The remote shell may expand a source path.
  if (
    others.length > 0 ||
    sources.some((source) => remoteSecret(source![2]!) || /[`$;&|<>\n]/.test(source![2]!))
  )
    return ask('copies files from another machine')
  const copiesFolders = call.args.some((arg) => /^-[a-zA-Z\d]*r/.test(arg))
  if (copiesFolders && sources.some((source) => holdsKeys(source![2]!)))
    return ask('copies a whole home or hidden folder from another machine')
  if (writeTargets([destination], call).verdict !== 'allow')
    return ask('copies files from another machine to outside this task')
  return { ...ask(`copies files from ${host} into this task (read-only)`), grant: remoteReadGrant(host!) }
}
