/*
 * Turns a file tool's input with a host field into ssh arguments that read, search or list
 * sessions on that machine. remoteTarget resolves the host to a destination and a Shape, the shape
 * writes the script, and commandFor passes both to sshWithDefaults; nothing is run here. An
 * undefined result means this computer, whereas input that can't be used throws.
 */
import { clamp } from '../../../shared/util/clamp.ts'
import { type JsonObject, numberOr, textOr } from '../../../shared/util/json.ts'
import { sshWithDefaults } from '../../safety/commands/remote/connection.ts'
import { GREP_VISIBLE } from '../../safety/commands/remote/read-only.ts'
import { quoteArg } from '../../safety/commands/shell/word.ts'
import type { RemoteMachines, SshArguments } from '../contract/remote-machines.ts'
import { familyOf } from './hosts-note.ts'
import type { RemoteHost } from './remote-host.ts'

const LINES = 400
const LINES_MAX = 2000
const MATCHES = 20
const MATCHES_MAX = 50
const SESSIONS = 20
const PATTERN_CHARS = 1000
const PATH_CHARS = 1000
/**
 * The group is optional, so an empty host also means this computer.
 */
const HERE = /^(?:local|localhost|this mac|here)?$/i
/**
 * Neither the user nor the host may begin with a dash, or ssh would read the destination as an
 * option.
 */
const HOST = /^(?:[a-z_][\w.-]{0,31}@)?[a-z\d][\w.-]{0,62}$/i
const CONTROL = /[\0\r\n]/

interface Search {
  pattern: string
  path: string
  max: number
  ignoreCase: boolean
  fixed: boolean
  filesOnly: boolean
}

/** The commands of one kind of remote system. Paths and patterns are any text. */
interface Shape {
  lastLines(path: string, count: number): string
  lines(path: string, first: number, count: number): string
  search(search: Search): string
  /** The latest Codex sessions, the newest first. */
  codexSessions: string
}

/** The remote shell expands "~" only outside quotes. */
const posixPath = (path: string): string =>
  path === '~' ? path : path.startsWith('~/') ? `~/${quoteArg(path.slice(2))}` : quoteArg(path)
/** A search enters hidden folders, where most keys are, only when its path names one. */
const isHidden = (path: string) => /(?:^|[\\/])\.[^.\\/]/.test(path)
const words = (...parts: (string | false)[]) => parts.filter(Boolean).join(' ')

const posix: Shape = {
  lastLines: (path, count) => `tail -n ${count} -- ${posixPath(path)}`,
  lines: (path, first, count) => `tail -n +${first} -- ${posixPath(path)} | head -n ${count}`,
  search({ pattern, path, max, ignoreCase, fixed, filesOnly }) {
    // -e keeps a pattern that begins with a dash from being read as an option, and -- does the
    // same for the path.
    const rest = words(filesOnly && '-l', '-e', quoteArg(pattern), '--', posixPath(path))
    // ripgrep skips hidden files by default but grep doesn't, so only grep needs these arguments.
    const visible = !isHidden(path) && GREP_VISIBLE.map(quoteArg).join(' ')
    const ripgrep = words(`rg -n --no-heading --max-count ${max}`, ignoreCase && '-i', fixed && '-F', rest)
    const grep = words(`grep -rn -I -m ${max}`, ignoreCase && '-i', fixed ? '-F' : '-E', visible, rest)
    // rg fails when it is missing and also when it finds nothing, so grep runs in both cases. The
    // pipe binds tighter than ||, so head limits the output of grep alone.
    return `${ripgrep} 2>/dev/null || ${grep} | head -n 400`
  },
  // The index has the names of the sessions. The first line of each session's file has its folder.
  codexSessions: `tail -n ${SESSIONS} ~/.codex/session_index.jsonl 2>/dev/null; grep -m 1 -oH '"cwd":"[^"]*"' ~/.codex/sessions/*/*/*/rollout-*.jsonl | sort -r | head -n ${SESSIONS}`,
}

/** ssh lands in cmd.exe, which knows only double quotes, so those can't stand inside. */
function powershell(script: string): string {
  // cmd.exe expands %NAME% even inside double quotes, so a percent sign is refused as well.
  if (/["%]/.test(script)) throw new Error('On Windows, a path or pattern must hold no " and no %.')
  return `powershell -NoProfile -Command "${script}"`
}
/**
 * PowerShell expands nothing in single quotes and reads a doubled one as one character: ada's
 * becomes 'ada''s'.
 */
const literal = (text: string) => `'${text.replaceAll("'", "''")}'`

const windows: Shape = {
  lastLines: (path, count) => powershell(`Get-Content -Tail ${count} -LiteralPath ${literal(path)}`),
  lines: (path, first, count) =>
    powershell(
      `Get-Content -LiteralPath ${literal(path)} | Select-Object -Skip ${first - 1} -First ${count}`,
    ),
  search({ pattern, path, max, ignoreCase, fixed, filesOnly }) {
    // Select-String ignores case unless told otherwise, the reverse of grep, so the flag is added
    // when ignoreCase is false.
    const match = words(
      `Select-String -Pattern ${literal(pattern)}`,
      fixed && '-SimpleMatch',
      !ignoreCase && '-CaseSensitive',
      filesOnly && '-List',
    )
    // This limit covers all files together, unlike -m of grep, which counts in each file: max 20
    // shows at most 400 matches.
    const shown = filesOnly ? 'Select-Object -ExpandProperty Path' : `Select-Object -First ${max * 20}`
    const files = [
      `Get-ChildItem -Recurse -File -LiteralPath ${literal(path)}`,
      !isHidden(path) && String.raw`Where-Object FullName -NotMatch '\\\.'`,
    ]
    return powershell([...files, match, shown].filter(Boolean).join(' | '))
  },
  codexSessions: powershell(
    String.raw`Get-ChildItem -Recurse -File -LiteralPath '.codex\sessions' -Filter 'rollout-*.jsonl' | Sort-Object Name -Descending | Select-Object -First ${SESSIONS} -ExpandProperty FullName`,
  ),
}

interface Target {
  destination: string
  shape: Shape
}

/** Returns undefined for this computer. */
function remoteTarget({ host }: JsonObject, hosts: readonly RemoteHost[]): Target | undefined {
  const given = typeof host === 'string' ? host.trim() : host
  if (given === undefined || given === null || (typeof given === 'string' && HERE.test(given)))
    return undefined
  const wanted = String(given).toLowerCase()
  // Names are compared without the user, so ada@build-box finds build-box. A leading "the", "my"
  // or "our" is dropped on both sides, so "Build machine" finds the host mentioned as "the build
  // machine".
  const bare = wanted.replace(/^[^@]*@/, '')
  const known = hosts.find(
    ({ name, destination, mentionedAs = '' }) =>
      name.toLowerCase() === bare ||
      destination.toLowerCase() === wanted ||
      mentionedAs.toLowerCase().replace(/^(?:the|my|our)\s+/, '') === bare.replace(/^(?:the|my|our)\s+/, ''),
  )
  // A known machine may be given in words with spaces. An unknown one must have the form of a host
  // name, and a value that isn't a string is refused.
  if (typeof given !== 'string' || !(known || HOST.test(given)))
    throw new Error("host must be one of the user's machines by name, such as build-box or me@build-box.")
  // A user in the input wins: me@build-box stays as it is, while build-box becomes its known
  // destination, such as deploy@build-box. An unknown host is treated as posix.
  return {
    destination: given.includes('@') ? given : (known?.destination ?? given),
    shape: known && familyOf(known) === 'windows' ? windows : posix,
  }
}

/**
 * Only a search passes a fallback, so a read without a path throws.
 */
function pathOf({ path }: JsonObject, fallback?: string): string {
  const text = textOr(path, '').trim() || fallback
  if (!text || text.length > PATH_CHARS || CONTROL.test(text))
    throw new Error('path is required: one line, as it is on that machine.')
  return text
}

/**
 * Rounds first, then keeps the number in range: 5000 lines become 2000, and 0 becomes 1.
 */
const whole = (value: unknown, fallback: number, most: number) =>
  clamp(Math.round(numberOr(value, fallback)), 1, most)

const commandFor = ({ destination }: Target, script: string): SshArguments =>
  sshWithDefaults([destination, script])

/** Shapes what the tools for files do on another machine. */
export const remoteCommands = (hosts: readonly RemoteHost[]): Omit<RemoteMachines, 'note'> => ({
  windowsHosts: new Set(
    hosts
      .filter((host) => familyOf(host) === 'windows')
      .flatMap(({ name, destination }) => [name, destination.replace(/^.*@/, '')])
      .map((host) => host.toLowerCase()),
  ),

  remoteRead(input) {
    const target = remoteTarget(input, hosts)
    if (!target) return undefined
    const path = pathOf(input)
    // With an offset, limit alone sets the count and tail is ignored. Without one, tail goes
    // before limit.
    const count = whole(
      input.offset === undefined ? (input.tail ?? input.limit) : input.limit,
      LINES,
      LINES_MAX,
    )
    const { shape } = target
    return commandFor(
      target,
      input.offset === undefined
        ? shape.lastLines(path, count)
        : shape.lines(path, whole(input.offset, 1, Number.MAX_SAFE_INTEGER), count),
    )
  },

  remoteSearch(input) {
    const target = remoteTarget(input, hosts)
    if (!target) return undefined
    const pattern = textOr(input.pattern, '')
    if (!pattern || pattern.length > PATTERN_CHARS || CONTROL.test(pattern))
      throw new Error('pattern is required: one line of text or a regular expression.')
    return commandFor(
      target,
      target.shape.search({
        pattern,
        path: pathOf(input, '.'),
        max: whole(input.max, MATCHES, MATCHES_MAX),
        ignoreCase: input.ignoreCase === true,
        fixed: input.fixed === true,
        filesOnly: input.filesOnly === true,
      }),
    )
  },

  codexSessions(input) {
    const target = remoteTarget(input, hosts)
    return target && commandFor(target, target.shape.codexSessions)
  },
})
