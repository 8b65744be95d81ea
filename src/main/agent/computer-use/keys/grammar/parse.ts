/*
 * Turns an untyped list of actions into typed ones, or into one error code for the whole list.
 * Each action is first normalized, then its single operation is picked by the order of `OPS`, and
 * its value goes through the schema for that operation. Objects are strict, so an unknown field
 * refuses the action instead of being ignored. An `expect` beside the operation is parsed
 * separately and attached at the end.
 */
import { z } from 'zod'
import { plainCombo } from '../../../../../shared/desktop/keys.ts'
import { asObject, type JsonObject, textOr } from '../../../../../shared/util/json.ts'
import { looksLikeKeyChord } from './chords.ts'
import { normalizeActionObj } from './normalize.ts'
import {
  EXPECT_STRINGS,
  type KeysAction,
  type KeysExpect,
  type KeysMatch,
  OPS,
  type WaitDownloadSpec,
} from './records.ts'

export const MAX_ACTIONS = 40
export const WAIT_MAX = 10_000
export const WAIT_DOWNLOAD_DEFAULT_MS = 20_000
const WAIT_DOWNLOAD_MAX_MS = 90_000
const DIALOG_PATH_MAX = 1024
const CHORD_MAX = 40
const TEXT_MAX = 20_000
const WINDOW_FOCUS_WAIT_MS = 50

/**
 * Not trimmed, because spaces belong to text that is typed. `word` trims before it checks the
 * length, so a blank one is refused.
 */
const text = z.string().min(1).max(TEXT_MAX)
const word = z.string().trim().min(1).max(400)
const chord = z.string().trim().min(1).max(CHORD_MAX)
const path = z
  .string()
  .trim()
  .min(1)
  .max(DIALOG_PATH_MAX)
  .refine((value) => !value.includes('\0'))
/**
 * Too long a time is cut to `max`, while a negative one is refused: for a wait, 99999 becomes
 * 10000 and -1 fails.
 */
const milliseconds = (max: number) =>
  z.coerce
    .number()
    .min(0)
    .transform((ms) => Math.min(ms, max))
/**
 * Needed because `partial` makes every field optional, and an empty object would otherwise pass as
 * a selector or an expectation.
 */
const hasField = (object: object) => Object.keys(object).length > 0

const match = z.union([
  word.transform((label_has): KeysMatch => ({ label_has })),
  z.strictObject({ role: word, label_has: word, value_has: word }).partial().refine(hasField),
])

const expectation = z
  .strictObject({
    ...Object.fromEntries([...EXPECT_STRINGS, 'text'].map((field) => [field, text])),
    focused_role: z.union([word, z.array(word).min(1)]),
    text_any: z.array(text).min(1),
    focused_editable: z.boolean(),
    clipboard_changed: z.boolean(),
    element: match,
    no_element: match,
  })
  .partial()
  .refine(hasField)

/**
 * Refuses slashes, a null character and the bare names "." and "..". The dot is added after the
 * check, so "csv" becomes ".csv" and ".pdf" stays.
 */
const extension = z
  .string()
  .trim()
  .regex(/^(?!\.\.?$)[^/\\\0]{1,32}$/)
  .transform((ext) => (ext.startsWith('.') ? ext : `.${ext}`))

const download = z.strictObject({
  dir: path.optional(),
  ext: extension.optional(),
  ms: milliseconds(WAIT_DOWNLOAD_MAX_MS).default(WAIT_DOWNLOAD_DEFAULT_MS),
})

function parseExpect(value: unknown): KeysExpect | null {
  const parsed: (KeysExpect & { text?: string }) | undefined = expectation.safeParse(value).data
  if (!parsed) return null
  // `text` is accepted as another name for `text_has`. If both are given, `text_has` wins, because
  // `rest` is spread last.
  const { text: text_has, ...rest } = parsed
  return { ...(text_has && { text_has }), ...rest }
}

function parseWaitDownload(raw: unknown, siblingMs?: unknown): WaitDownloadSpec | null {
  // A string with a leading dot and no slash is an extension, as ".pdf"; any other, as
  // "~/Desktop", is a folder.
  const given =
    typeof raw === 'string' ? { [/^\.[^/\\]*$/.test(raw.trim()) ? 'ext' : 'dir']: raw } : asObject(raw)
  return (given && download.safeParse({ ...given, ms: given.ms ?? siblingMs }).data) ?? null
}

function parseOp(op: (typeof OPS)[number], { [op]: value, ms }: JsonObject): KeysAction | undefined {
  const read = <Value>(schema: z.ZodType<Value>, make: (parsed: Value) => KeysAction) => {
    const parsed = schema.safeParse(value)
    return parsed.success ? make(parsed.data) : undefined
  }
  switch (op) {
    case 'key':
      return read(chord, (key) => ({ key: plainCombo(key) }))
    case 'type':
      return read(text, (type) => ({ type }))
    case 'paste':
      return value === '' || value === true ? { key: 'cmd+v' } : read(text, (paste) => ({ paste }))
    // "W3" names a window, not an element, and becomes a short wait.
    case 'focus':
      // The step's window is already in front.
      return /^w\d+$/i.test(textOr(value, '').trim())
        ? { wait: WINDOW_FOCUS_WAIT_MS }
        : read(match, (focus) => ({ focus }))
    case 'press': {
      // An object or a text longer than `CHORD_MAX` fails here and is read as a selector, as is
      // "Delete", which doesn't count as a chord.
      const key = chord.safeParse(value).data
      return key && looksLikeKeyChord(key) ? { key: plainCombo(key) } : read(match, (press) => ({ press }))
    }
    case 'wait':
      return read(milliseconds(WAIT_MAX), (wait) => ({ wait }))
    case 'dialog_file':
      return read(path, (dialog_file) => ({ dialog_file }))
    case 'wait_download': {
      const wait_download = parseWaitDownload(value, ms)
      return wait_download ? { wait_download } : undefined
    }
    default: {
      const expect = parseExpect(value)
      // A missing `ms` is valid and stays missing; an invalid one refuses the action.
      const limit = milliseconds(WAIT_DOWNLOAD_MAX_MS).optional().safeParse(ms)
      if (!expect || !limit.success) return undefined
      return {
        ...(op === 'until' ? { until: expect } : { expect }),
        ...(limit.data !== undefined && { ms: limit.data }),
      }
    }
  }
}

/** Returns the action, or the error code. */
function parseAction(raw: unknown, place: number): KeysAction | string {
  const given = asObject(raw)
  if (!given) return `bad_action:${place}`
  const action = normalizeActionObj(given)
  // `ms` is no operation and may stand beside any, though only some read it.
  const fields = Object.keys(action).filter((field) => field !== 'ms')
  const ops = OPS.filter((op) => fields.includes(op))
  const stray = fields.find((field) => !ops.some((op) => op === field))
  // `ops` keeps the order of `OPS`, where "expect" is last. So "key" with "expect" gives `second`
  // as "expect" and passes, while "key" with "type" is refused.
  const [op, second = 'expect'] = ops
  if (stray !== undefined || !op || second !== 'expect')
    return `unsupported_action:${place}:${(textOr(action.action, stray) ?? ops.join('+')).slice(0, 20)}`

  const parsed = parseOp(op, action)
  // Undefined means that no `expect` stands beside the operation, null that it is invalid.
  const expect = ops.length > 1 ? parseExpect(action.expect) : undefined
  if (!parsed || expect === null) return `bad_action:${place}`
  // Tests the operation as given, not the result: focus "W3" becomes a wait and still keeps its
  // `expect`.
  return expect && op !== 'wait' && op !== 'until' ? { ...parsed, expect } : parsed
}

/** One invalid action refuses the whole list. */
export function parseActions(
  raw: unknown,
): { ok: true; actions: KeysAction[] } | { ok: false; error: string } {
  if (!Array.isArray(raw) || raw.length === 0) return { ok: false, error: 'no_actions' }
  if (raw.length > MAX_ACTIONS) return { ok: false, error: 'too_many_actions' }
  const parsed = raw.map(parseAction)
  // The first faulty action in the list gives the code.
  const error = parsed.find((each) => typeof each === 'string')
  return error
    ? { ok: false, error }
    : { ok: true, actions: parsed.filter((each) => typeof each !== 'string') }
}
