import { userTurnsOfAsk } from '../../../../shared/asks/ask-turns.ts'
import { toldSecrets } from '../../../../shared/memory/looks-secret.ts'
import { HIDDEN_SECRET, maskSecretsDeep } from '../../../../shared/redaction/scrub/screen.ts'
import { ACCESS_CODE } from '../../../../shared/redaction/scrub/shapes.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import { type ActionLogEntry, type AskCapsule, type EntryOf, entriesOf } from './entries.ts'

export const MAX_LINE_BYTES = 128 * 1024
export const CAPSULE_MAX_BYTES = 512 * 1024
const TEXT_MAX = 100_000
const CUT_TRIES = 8

/**
 * Matches a told password. A word or a number may also be part of others. In an address, an escape such as "%20" may
 * stand before it.
 */
function patternOf(secret: string): RegExp {
  const isPlain = /^(?:[\p{L} ]+|\d+)$/u.test(secret)
  const text = escapeRegExp(secret)
  return new RegExp(
    isPlain ? String.raw`(?:(?<![\p{L}\p{N}])|(?<=%[\dA-F]{2}))${text}(?![\p{L}\p{N}])` : text,
    'gu',
  )
}

/** Undefined for a value that cannot be serialized, such as a cyclic one. */
export function jsonOf(value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}

/** The entry with its long text changed; nothing for an entry without one. */
function withText(entry: ActionLogEntry, change: (text: string) => string): ActionLogEntry | undefined {
  if (entry.t === 'artifact' && entry.text) return { ...entry, text: change(entry.text) }
  if (entry.t !== 'step' || !entry.result.out) return undefined
  return { ...entry, result: { ...entry.result, out: change(entry.result.out) } }
}

/** The entry as it will be kept, with its JSON line. Only an artifact's text and a step's output can be cut to fit. */
export function lineOf(entry: ActionLogEntry): { line: string; entry: ActionLogEntry } | undefined {
  const whole = jsonOf(entry)
  if (!whole) return undefined
  if (Buffer.byteLength(whole) <= MAX_LINE_BYTES) return { line: whole, entry }
  let limit = TEXT_MAX
  for (let tries = 0; tries < CUT_TRIES; tries++) {
    const cut = withText(entry, (text) => cutCharsSafe(text, limit))
    if (!cut) return undefined
    const line = JSON.stringify(cut)
    const bytes = Buffer.byteLength(line)
    if (bytes <= MAX_LINE_BYTES) return { line, entry: cut }
    limit = Math.floor(limit * (MAX_LINE_BYTES / bytes) * 0.95)
  }
  return undefined
}

/** A reply to "What's the password?" may be the password alone, "it's hunter2" or "ada, hunter2". */
function secretsInReply(reply: string): string[] {
  const words = reply.match(/[^\s,;]*[^\s,;.!?/]/g) ?? []
  return [
    reply.replace(/[.!?]+$/, ''),
    ...words.filter((word) => words.length <= 2 || /\d/.test(word)),
    ...toldSecrets(`password: ${reply}`),
  ]
}

const secretsIn = ({ said, secret }: EntryOf<'ask'>): string[] =>
  secret ? userTurnsOfAsk(said).flatMap(secretsInReply) : toldSecrets(said)

/** Shorter ones are mostly words and numbers of their own. */
const TOLD_SECRET_MIN = 4
/** The log is read back by these fields. */
const STRUCTURE: readonly string[] = ['t', 'ask_id']

/**
 * Returns the JSON as it may be stored. A password that an ask among the entries tells, as in "log in with password
 * hunter2", is masked everywhere, because the planner may have it typed.
 */
export function maskedJson(json: string, entries: readonly ActionLogEntry[]): string {
  const told = entriesOf(entries, 'ask')
    .flatMap(secretsIn)
    .filter(({ length }) => length >= TOLD_SECRET_MIN)
    .map(patternOf)
  const value = JSON.parse(json, (key, part) =>
    typeof part === 'string' && !STRUCTURE.includes(key)
      ? [ACCESS_CODE, ...told].reduce((text, secret) => text.replace(secret, HIDDEN_SECRET), part)
      : part,
  )
  return JSON.stringify(maskSecretsDeep(value))
}

/** The stored form of a capsule: masked, without artifact texts, and without its log when that is too large. */
export function capsuleLine(
  { log, ...summary }: AskCapsule,
  earlier: readonly ActionLogEntry[] = [],
): string | undefined {
  const entries = log.map((entry) => (entry.t === 'artifact' ? { ...entry, text: undefined } : entry))
  function lineWith(rest: object): string | undefined {
    const json = jsonOf({ ...summary, ...rest })
    const line = json && maskedJson(json, [...earlier, ...log])
    return line && Buffer.byteLength(line) <= CAPSULE_MAX_BYTES ? line : undefined
  }
  return lineWith({ log: entries }) ?? lineWith({ log: [], log_dropped: log.length })
}
