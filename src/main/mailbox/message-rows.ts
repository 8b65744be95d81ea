import {
  MAILBOX_KINDS,
  MAILBOX_SOURCES,
  type MailboxMessage,
  mailboxTaskRef,
} from '../../shared/mailbox/messages.ts'
import { trimmedText } from '../../shared/util/cut-text.ts'
import { asObject, isPlainObject, type JsonObject, numberOr, oneOf } from '../../shared/util/json.ts'
import { listOf, presentFields } from '../../shared/util/present.ts'

export const MAILBOX_DATA_BYTES = 64 * 1024
const MAX_TEXT_CHARS = 8000
const MAX_OPTION_CHARS = 200
const MAX_OPTIONS = 12
const MAX_ID_CHARS = 100
const MAX_TASK_ID_CHARS = 300

export const shapeText = (text: unknown): string => trimmedText(text, MAX_TEXT_CHARS)

const validId = (value: unknown, max: number) =>
  typeof value === 'string' && value !== '' && value.length <= max ? value : null

/** Returns a deep copy, or undefined for anything but an object that fits. */
function shapeData(value: unknown): JsonObject | undefined {
  if (!isPlainObject(value)) return undefined
  try {
    const encoded = JSON.stringify(value)
    return Buffer.byteLength(encoded) <= MAILBOX_DATA_BYTES
      ? (asObject(JSON.parse(encoded)) ?? undefined)
      : undefined
  } catch {
    return undefined
  }
}

/** Shapes a new or a stored message. Returns null when it is malformed. A missing `seq` becomes 0. */
export function validate(value: unknown): MailboxMessage | null {
  const row = asObject(value) ?? {}
  const id = validId(row.id, MAX_ID_CHARS)
  const taskId = validId(row.taskId, MAX_TASK_ID_CHARS)
  const source = oneOf(MAILBOX_SOURCES, row.source)
  const kind = oneOf(MAILBOX_KINDS, row.kind)
  const at = numberOr(row.at, null)
  const text = shapeText(row.text)
  if (!id || !taskId || !source || !kind || at === null || (!text && kind !== 'progress')) return null

  const seq = Number.isInteger(row.seq) ? Math.max(0, row.seq as number) : 0
  const options = listOf(row.options)
    .map((option) => trimmedText(option, MAX_OPTION_CHARS))
    .filter(Boolean)
    .slice(0, MAX_OPTIONS)
  const forQuestion = { options, answeredBy: oneOf(MAILBOX_SOURCES, row.answeredBy) }
  return {
    id,
    taskId,
    source,
    kind,
    text,
    seq,
    at,
    ...presentFields({
      account: trimmedText(row.account, MAX_ID_CHARS),
      data: shapeData(row.data),
      ...(kind === 'question' && forQuestion),
    }),
  }
}

/** A write to a service ends with the process, and its card holds what the user was about to send. */
export function persistable({ taskId }: MailboxMessage): boolean {
  const { owner } = mailboxTaskRef(taskId)
  return owner !== null && owner !== 'connector'
}
