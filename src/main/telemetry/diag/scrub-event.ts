import { createHmac } from 'node:crypto'
import { CAP_ENUM } from '../../../shared/diag/diag.ts'
import { type DiagFieldKind, type DiagKind, SCHEMA } from '../../../shared/diag/schema.ts'
import { isToken, redactText } from '../../../shared/redaction/scrub/scrub.ts'
import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'

/** A diagnostic event as the log holds it. */
export interface DiagEvent {
  e: DiagKind
  /** When it was accepted, in ISO form. */
  t: string
  [field: string]: unknown
}

const MAX_ACTIONS = 24
const CAP_TEXT = 400
/** "darwin 15.2" is a value, a sentence is not. */
const MAX_WORDS = 2

/** Returns the value, or undefined when it is too long or may be user content. */
function scrubEnum(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > CAP_ENUM) return undefined
  const words = value.split(' ')
  return words.length <= MAX_WORDS && words.every(isToken) && redactText(value) === value ? value : undefined
}

function scrubNum(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** Identifies equal asks without revealing their text. */
function askHash(salt: string, text: string): string {
  return createHmac('sha256', salt).update(text).digest('hex').slice(0, 16)
}

function scrubField(kind: DiagFieldKind, value: unknown): unknown {
  if (kind === 'num') return scrubNum(value)
  if (kind === 'bool') return typeof value === 'boolean' ? value : undefined
  if (kind === 'enum') return scrubEnum(value)
  if (!Array.isArray(value)) return undefined
  const words = value
    .map(scrubEnum)
    .filter((word) => word !== undefined)
    .slice(0, MAX_ACTIONS)
  return words.length > 0 || kind === 'enums0' ? words : undefined
}

/** Returns the loggable part of an event, or undefined for an unknown kind. */
export function redactDiagEvent(
  raw: Record<string, unknown>,
  { salt, includeText, now = new Date().toISOString() }: { salt: string; includeText: boolean; now?: string },
): DiagEvent | undefined {
  if (typeof raw.e !== 'string' || !Object.hasOwn(SCHEMA, raw.e)) return undefined
  const kind = raw.e as DiagKind
  const event: DiagEvent = { e: kind, t: now }
  for (const [field, fieldKind] of Object.entries(SCHEMA[kind])) {
    const value = scrubField(fieldKind, raw[field])
    if (value !== undefined) event[field] = value
  }
  if (typeof raw._t === 'string' && raw._t !== '') {
    event.ask = askHash(salt, redactSecretShapes(raw._t))
    if (includeText) event.text = redactText(raw._t, CAP_TEXT)
  }
  return event
}
