/*
 * Turns the arguments of a write into rows for a card and puts a text that the user changed back
 * into them. Details and fields both start from the same flat list of values, cut to different
 * lengths and depths. The path in a field row is what `setAt` later follows, so it has to fit the
 * arguments from which the row was made.
 */
import type { ConnectorWriteCard, WriteFieldRow } from '../../../shared/island/records.ts'
import { cutCharsSafe, ellipsize } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { capitalised } from '../../../shared/util/words.ts'
import { isCodeKey, isDestinationKey, nameWords, textKeys } from '../../safety/gate/services/argument-keys.ts'

export const MAX_WRITE_FIELDS = 12
export const WRITE_EDIT_MAX_CHARS = 4000
const MAX_DETAILS = 6
const MAX_LABEL_CHARS = 40
const MAX_VALUE_CHARS = 160
const DETAIL_DEPTH = 5
const FIELD_DEPTH = 6
const ONE_LINE_CHARS = 80

const UUID = /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i
const ADDRESS = /^(?:[a-z][a-z\d+.-]*:\/\/|www\.)\S+$/i
const STARTS_WITH_DATE = /^\d{4}-\d{2}-\d{2}/
/** A text that contains them can look different from what is sent. */
const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g

/**
 * The steps from the arguments down to one value: keys of objects and indexes of lists.
 */
type Path = WriteFieldRow['path']
interface Leaf {
  path: Path
  value: unknown
}

/** The values of the arguments in their order. A list or object at the depth limit counts as one value. */
function leavesOf(value: unknown, maxDepth: number, path: Path = []): Leaf[] {
  // Empty values give no row and are not counted as left out either, but `false` and 0 stay.
  if (value === null || value === undefined || value === '') return []
  if (typeof value !== 'object' || path.length >= maxDepth) return [{ path, value }]
  const members: [string | number, unknown][] = Array.isArray(value)
    ? [...value.entries()]
    : Object.entries(value)
  // Indexes are taken before empty members drop out, so `{ labels: ['', 'bug'] }` gives the path
  // `['labels', 1]`, which still points at "bug" in the arguments.
  return members.flatMap(([step, member]) => leavesOf(member, maxDepth, [...path, step]))
}

/** The text on one line, without characters that change how it reads. */
export const plainText = (text: string, max: number): string =>
  ellipsize(oneLine(text.replace(DIRECTION_MARKS, '')), max)

const shownValue = (value: unknown) =>
  plainText(typeof value === 'object' ? JSON.stringify(value) : String(value), MAX_VALUE_CHARS)

function labelOf(path: Path): string {
  const words = textKeys(path).slice(-2).flatMap(nameWords).join(' ')
  return cutCharsSafe(capitalised(words), MAX_LABEL_CHARS).trimEnd() || 'Value'
}

/** Whether the user may change this text on the card: only words, never where the write goes. */
export function editableLeaf(path: Path, text: string): boolean {
  // One destination key anywhere in the path locks the text, while only the last key is checked
  // for code. The shapes look at the trimmed text: "2025-03-01 Launch" is locked for its
  // beginning, but a sentence that merely contains a link stays editable.
  const keys = textKeys(path)
  const trimmed = text.trim()
  return (
    keys.length > 0 &&
    !keys.some(isDestinationKey) &&
    !isCodeKey(keys.at(-1)!) &&
    trimmed !== '' &&
    text.length <= WRITE_EDIT_MAX_CHARS &&
    ![UUID, ADDRESS, STARTS_WITH_DATE].some((shape) => shape.test(trimmed))
  )
}

export function writeDetails(args: JsonObject): Pick<ConnectorWriteCard, 'details' | 'moreFields'> {
  const leaves = leavesOf(args, DETAIL_DEPTH)
  const details = leaves
    .slice(0, MAX_DETAILS)
    .map(({ path, value }) => ({ label: labelOf(path), value: shownValue(value) }))
  // With eight values the card shows six and says that two more exist.
  return { details, moreFields: leaves.length - details.length }
}

export function writeFields(args: JsonObject): Pick<ConnectorWriteCard, 'fields' | 'moreEditable'> {
  const leaves = leavesOf(args, FIELD_DEPTH)
  const fields = leaves.slice(0, MAX_WRITE_FIELDS).map(({ path, value }): WriteFieldRow => {
    const row = { key: path.join('.') || 'value', path, label: labelOf(path), value: shownValue(value) }
    if (typeof value !== 'string' || !editableLeaf(path, value)) return { ...row, editable: false }
    // The row's `value` is shortened for display, so the editor gets the whole text here.
    // Direction marks are gone from it, so that the user edits what they see.
    const full = value.replaceAll('\0', '').replace(DIRECTION_MARKS, '')
    const multiline = /[\r\n]/.test(full) || full.length > ONE_LINE_CHARS
    return { ...row, editable: true, full, ...(multiline && { multiline }) }
  })
  return { fields, moreEditable: leaves.length - fields.length }
}

/** Returns a copy of the arguments with another text at the path. Throws with a sentence for the user. */
export function setAt(args: JsonObject, path: Path, text: string): JsonObject {
  // Changes go into the copy, so the caller's arguments stay as they were even when a later step
  // throws.
  const copy = structuredClone(args)
  const last = path.at(-1)
  if (last === undefined) throw new Error('Nothing to change.')
  let holder: JsonObject = copy
  for (const [index, step] of path.entries()) {
    // Only existing members count, so an edit can never add a field, nor follow an inherited name
    // such as "constructor".
    if (!Object.hasOwn(holder, step)) throw new Error('That field is not in this change.')
    // Stops one step early: `holder` must remain the object or list around the value, since the
    // text is assigned to its member. For `['labels', 1]` that is the list.
    if (index === path.length - 1) break
    const member = holder[step]
    const next = Array.isArray(member) ? (member as unknown as JsonObject) : asObject(member)
    if (!next) throw new Error('That field is not in this change.')
    holder = next
  }
  if (typeof holder[last] !== 'string') throw new Error('Only text fields can be changed here.')
  holder[last] = text
  return copy
}
