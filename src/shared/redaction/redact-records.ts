// Redacts records about the screen and the input before they leave the process or are written to a file.

import { isPasswordKind } from '../safety/password-fields.ts'
import { isPlainObject, type JsonObject } from '../util/json.ts'
import {
  isLinkName,
  REDACTED,
  redactTyped,
  redactUrl,
  SENSITIVE_VALUE_SHAPE,
  scrubScreenText,
  scrubUrl,
  TOKEN_ONCE,
} from './redact.ts'
import { ID_KEY } from './scrub/screen.ts'
import { isSecretName } from './scrub/shapes.ts'

const STATE_MAX_DEPTH = 12

const IMAGE_FIELD = /(?:image|screenshot|thumbnail|picture)(?:s|data|url|base64)*$/i
/** The id of a stored screenshot, which reveals nothing about its content. */
const VETTED_IMAGE_REF = /^fr_[\da-f]{32}$/

/** The label, id or name of a field whose value is private. */
export const SENSITIVE_FIELD_LABEL = new RegExp(
  [
    'pass(?:word|wd|phrase|code)|secret|credential|social security|maiden name|date of birth',
    String.raw`(?:card|account|routing|passport|licen[cs]e|tax|insurance)[\s_-]*(?:number|num|no|id)(?![a-z])`,
    String.raw`(?:security|verification|authentication|one[\s_-]?time|recovery|backup)[\s_-]*(?:code|answer)`,
    String.raw`(?:api|access|private)[\s_-]*(?:key|token)`,
    '(?<![a-z])(?:pin|ssn|cvv|cvc|csc|otp|iban|dob)(?![a-z])',
  ].join('|'),
  'i',
)
const SENSITIVE_VALUE_FIELD = /^(?:(?:current)?value|text|content)$/i
const SECURE_ELEMENT_TEXTS = /^(?:label|value|text|placeholder|title|description|content)$/i

/** A shadow run decides nothing, so the user's memory, clipboard and selection are not sent. */
const SHADOW_DROPPED_FIELDS = new Set(['memory', 'selection', 'clipboard'])

const isSecure = (kind: unknown) => typeof kind === 'string' && isPasswordKind(kind)

/** Whether the record describes a password field. */
function isSecureElement({ role, subrole, tag, ax }: JsonObject): boolean {
  if (isSecure(role) || isSecure(subrole) || isSecure(tag)) return true
  return isPlainObject(ax) && (isSecure(ax.role) || isSecure(ax.subrole))
}

/** What a field's name implies about its content. */
interface FieldKind {
  name: string
  secret: boolean
  link: boolean
  image: boolean
  /** An element's text, or text typed into it. */
  elementText: boolean
  value: boolean
  /** The last records seen in this field, indexed by their number of keys. */
  records: { names: string[]; sorted: FieldKind[] }[]
}

/** A cache: the records of a screen have thousands of fields but few distinct names. */
const fieldKinds = new Map<string, FieldKind>()
const MAX_FIELD_KINDS = 1000
/** Records with more keys are lookup tables, which never repeat and are not cached. */
const MAX_RECORD_NAMES = 32

function fieldKindOf(name: string): FieldKind {
  const known = fieldKinds.get(name)
  if (known) return known
  const kind: FieldKind = {
    name,
    secret: isSecretName(name),
    link: isLinkName(name),
    image: IMAGE_FIELD.test(name),
    elementText: SECURE_ELEMENT_TEXTS.test(name),
    value: SENSITIVE_VALUE_FIELD.test(name),
    records: [],
  }
  if (fieldKinds.size >= MAX_FIELD_KINDS) fieldKinds.clear()
  fieldKinds.set(name, kind)
  return kind
}

function isHidden(record: JsonObject, item: unknown, { elementText, value }: FieldKind): boolean {
  if (elementText && isSecureElement(record)) return true
  if (!value || typeof item !== 'string' || item === '') return false
  const { label, id, name } = record
  return SENSITIVE_VALUE_SHAPE.test(item) || SENSITIVE_FIELD_LABEL.test([label, id, name].join(' '))
}

/**
 * Returns a record's fields sorted by name. The order is cached, because records in the same place usually
 * share their keys.
 */
function sortedFields(record: JsonObject, { records }: FieldKind): FieldKind[] {
  const names = Object.keys(record)
  const last = records[names.length]
  if (last?.names.every((name, at) => name === names[at])) return last.sorted
  const sorted = names.toSorted().map(fieldKindOf)
  if (names.length <= MAX_RECORD_NAMES) records[names.length] = { names, sorted }
  return sorted
}

/**
 * Returns a scrubbed, deterministic copy of a state for the hosted judge. Throws "state-depth",
 * "state-number" or "state-type" for a state that can't be sent.
 */
export function scrubVerdictState(value: unknown, shadow = false, key = '', depth = 0): unknown {
  return scrubField(value, fieldKindOf(key), shadow, depth)
}

function scrubField(value: unknown, kind: FieldKind, shadow: boolean, depth: number): unknown {
  if (depth > STATE_MAX_DEPTH) throw new Error('state-depth')
  if (kind.secret && typeof value !== 'boolean') return REDACTED
  if (value === null || value === undefined) return null
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) throw new Error('state-number')
    return value
  }
  if (kind.image) return typeof value === 'string' && VETTED_IMAGE_REF.test(value) ? value : REDACTED
  if (typeof value === 'string') return kind.link ? redactUrl(value) : scrubScreenText(value)
  if (Array.isArray(value)) return scrubItems(value, kind, shadow, depth)
  if (typeof value !== 'object') throw new Error('state-type')

  const record = value as JsonObject
  const clean: JsonObject = {}
  for (const field of sortedFields(record, kind)) {
    const { name } = field
    const item = record[name]
    if (item === undefined || (shadow && SHADOW_DROPPED_FIELDS.has(name))) continue
    clean[name] = isHidden(record, item, field) ? REDACTED : scrubField(item, field, shadow, depth + 1)
  }
  return clean
}

/** Separate from `scrubField`, where its closure would be allocated for every field. */
function scrubItems(items: unknown[], kind: FieldKind, shadow: boolean, depth: number): unknown[] {
  return items.map((item) => scrubField(item, kind, shadow, depth + 1))
}

const JOURNAL_MAX_ELEMENTS = 200
const JOURNAL_MAX_ARRAY = 100
const JOURNAL_MAX_TEXT = 4000
/** Longer text is not searched; its rest is left out. */
const PRE_SCRUB_CAP = 20_000

const IMAGE_BLOCK = new Set<unknown>(['image', 'image_url', 'input_image'])
const DROPPED = new Set(['_trace', 'headers', 'signature'])
const BLOB = /^(?:data:[^,\s]*,)?[\w+/=-]{256,}$/
const SAFE_ID = /^[\w.:-]{1,80}$/
const TYPING = new Set<unknown>(['type', 'ax_type', 'fill_node'])

const isTypeAction = ({ type, action, op, name }: JsonObject) =>
  [type, action, op, name].some((word) => TYPING.has(word))

/** Ids are as random as keys, so only text with a key's known format is excluded. */
const isSafeId = (text: string) => SAFE_ID.test(text) && !TOKEN_ONCE.test(text)

function scrubString(text: string, key: string): string | undefined {
  if (BLOB.test(text)) return undefined
  if (ID_KEY.test(key) && isSafeId(text)) return text
  // A secret that spans the cut must go entirely, because its first half would not be recognised.
  const searched =
    text.length > PRE_SCRUB_CAP ? text.slice(0, PRE_SCRUB_CAP).replace(/(?<!\S)\S*$/, '') : text
  const clean = isLinkName(key) ? scrubUrl(searched) : scrubScreenText(searched)
  return clean.length > JOURNAL_MAX_TEXT ? `${clean.slice(0, JOURNAL_MAX_TEXT)}…` : clean
}

function redactTypedText(text: unknown, depth: number): unknown {
  if (typeof text === 'string') return redactTyped(text)
  if (!isPlainObject(text) || typeof text.value !== 'string') return redactValue(text, 'text', depth)
  return { ...redactRecord({ ...text, value: undefined }, depth), value: redactTyped(text.value) }
}

function redactRecord(
  record: JsonObject,
  depth: number,
  typing = isTypeAction(record),
): JsonObject | undefined {
  if (depth > STATE_MAX_DEPTH) return undefined
  const secure = isSecureElement(record)
  const kept: JsonObject = {}
  for (const [key, value] of Object.entries(record)) {
    if (value === undefined || DROPPED.has(key)) continue
    if (IMAGE_FIELD.test(key) && typeof value !== 'number' && typeof value !== 'boolean') continue
    let clean: unknown
    if ((isSecretName(key) && typeof value !== 'boolean') || (secure && (key === 'value' || key === 'text')))
      clean = REDACTED
    else if (typing && key === 'text') clean = redactTypedText(value, depth + 1)
    // In a model's tool call, the typed text is one level below the tool's name.
    else if (typing && key === 'input' && isPlainObject(value)) clean = redactRecord(value, depth + 1, true)
    else clean = redactValue(value, key, depth + 1)
    if (clean !== undefined) kept[key] = clean
  }
  const { elements, elementsDropped } = record
  if (Array.isArray(elements) && elements.length > JOURNAL_MAX_ELEMENTS) {
    const before = typeof elementsDropped === 'number' ? elementsDropped : 0
    kept.elementsDropped = elements.length - JOURNAL_MAX_ELEMENTS + before
  }
  return kept
}

/** Returns a redacted copy of a journal record, or undefined when nothing of it may be written. */
export function redactValue(value: unknown, key = '', depth = 0): unknown {
  if (depth > STATE_MAX_DEPTH) return undefined
  if (typeof value === 'string') return scrubString(value, key)
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (value === null || typeof value === 'boolean') return value
  if (Array.isArray(value)) {
    const items = value.slice(0, key === 'elements' ? JOURNAL_MAX_ELEMENTS : JOURNAL_MAX_ARRAY)
    return items.map((item) => redactValue(item, key, depth + 1)).filter((item) => item !== undefined)
  }
  return isPlainObject(value) && !IMAGE_BLOCK.has(value.type) ? redactRecord(value, depth) : undefined
}
