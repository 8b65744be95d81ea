import { randomBytes } from 'node:crypto'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { type DiagEvent, redactDiagEvent } from './scrub-event.ts'

const RING_MAX = 4000
const SALT_KEY = 'diag.salt'
const SALT_LENGTH_MIN = 16

export interface DiagAskEdge {
  phase: 'start' | 'end'
  /** An end event may have none. */
  id?: string
  /** Where a starting ask came from. */
  source: string
  /** How an ask ended, such as "done", "aborted" or "superseded". */
  outcome?: string
}

const ring: DiagEvent[] = []
const askListeners = createListeners<[edge: DiagAskEdge]>('[jarn-desktop] asks')
let openAskId: string | undefined
let salt: string | undefined
let saltStore: KeyValueStore | undefined

/** Without a store the salt lasts for one run. */
export function configureDiagSalt(store: KeyValueStore): void {
  saltStore = store
}

function readSalt(): string {
  const fresh = randomBytes(16).toString('hex')
  try {
    const stored = saltStore?.get(SALT_KEY)
    if (typeof stored === 'string' && stored.length >= SALT_LENGTH_MIN) return stored
    saltStore?.set(SALT_KEY, fresh)
  } catch {
    // This run's hashes then can't be compared with other runs'.
  }
  return fresh
}

/** Returns the per-install salt, so that an ask's hash is stable on this install and differs on others. */
export function diagSalt(): string {
  salt ??= readSalt()
  return salt
}

export function diagTextEnabled(): boolean {
  return process.env.JARN_DIAG_TEXT === '1'
}

/** The first whole JSON object that begins at or after the position. */
export function extractJsonObject(text: string, from: number): string | undefined {
  const start = text.indexOf('{', from)
  if (start < 0) return undefined
  let depth = 0
  let inString = false
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (inString) {
      if (char === '\\') at++
      else if (char === '"') inString = false
    } else if (char === '"') inString = true
    else if (char === '{') depth++
    else if (char === '}' && --depth === 0) return text.slice(start, at + 1)
  }
  return undefined
}

function readEvent(text: string, from: number): DiagEvent | undefined {
  const raw = asObject(parseJson(extractJsonObject(text, from) ?? ''))
  return raw ? redactDiagEvent(raw, { salt: diagSalt(), includeText: diagTextEnabled() }) : undefined
}

/**
 * Returns the line that the log writer should write. A diagnostic event is also kept in memory. One that
 * violates the schema returns undefined and is not logged at all.
 */
export function scrubDiagLine(message: string): string | undefined {
  const tag = message.indexOf(DIAG_TAG)
  if (tag < 0) return message
  const event = readEvent(message, tag + DIAG_TAG.length)
  if (!event) return undefined
  ring.push(event)
  if (ring.length > RING_MAX) ring.shift()
  followAsk(event)
  return `${DIAG_TAG} ${JSON.stringify(event)}`
}

function followAsk({ e, id, source, outcome }: DiagEvent): void {
  if (e === 'ask.start' && typeof id === 'string') {
    openAskId = id
    askListeners.emit({ phase: 'start', id, source: textOr(source, '') })
  } else if (e === 'ask.end') {
    const ended = textOr(id, undefined)
    if (ended === undefined || ended === openAskId) openAskId = undefined
    askListeners.emit({ phase: 'end', id: ended, source: '', outcome: textOr(outcome, undefined) })
  }
}

/** Subscribes to the start and end of every ask in the character window. */
export const onDiagAsk = askListeners.add

/** The ask in progress. */
export function currentDiagAskId(): string | undefined {
  return openAskId
}

/** Returns the events within the window before `now`, oldest first. An infinite window returns all. */
export function recentDiagEvents(windowMs: number, now = Date.now()): DiagEvent[] {
  if (windowMs === Number.POSITIVE_INFINITY) return [...ring]
  return ring.filter(({ t }) => {
    const at = Date.parse(t)
    return at >= now - windowMs && at <= now
  })
}
