/*
 * Turns a checked batch of notes or reminders into one AppleScript, runs it and reads back which
 * items were made. The script prints a status line followed by one id per line, and
 * `runNativeBatch` parses that layout, so the two have to change together. Titles and bodies enter
 * the script only through `literal`. A fully successful run also returns the script as a template
 * with the texts taken out.
 */
import { z } from 'zod'
import type { OperatingSystem } from '../../../platform/operating-system.ts'

export const BATCH_TITLE_MAX = 200
export const BATCH_BODY_MAX = 12_000
const BATCH_ITEMS_MAX = 10
/**
 * Limits all titles and bodies together, far below the 120,000 characters that ten full bodies
 * would need.
 */
const BATCH_TEXT_MAX = 14_000
const RUN_LIMITS = { timeoutMs: 8000, maxBytes: 64 * 1024 }

/**
 * The script is passed as a process argument, which can't hold a NUL character.
 */
const textUpTo = (max: number) => z.string().refine((text) => text.length <= max && !text.includes('\0'))
const Item = z.strictObject({
  title: textUpTo(BATCH_TITLE_MAX).refine((title) => title.trim() !== ''),
  body: textUpTo(BATCH_BODY_MAX),
})
const NativeBatch = z.strictObject({
  app: z.enum(['Notes', 'Reminders']),
  items: z
    .array(Item)
    .min(1)
    .max(BATCH_ITEMS_MAX)
    .refine((items) => items.map(({ title, body }) => title + body).join('').length <= BATCH_TEXT_MAX),
})
export type NativeBatch = z.infer<typeof NativeBatch>

export interface NativeBatchResult {
  ok: boolean
  completed: number
  /** The ids of the items that were made, also of one that then failed its check. */
  ids: string[]
  error?: string
  /** The run was interrupted, so items may exist that have no id here. */
  partialUnknown?: true
  /** The script with placeholders for the texts, and the texts. */
  script?: { template: string; params: Record<string, string> }
}

export function parseNativeBatch(value: unknown, expectedApp?: NativeBatch['app']): NativeBatch | undefined {
  const batch = NativeBatch.safeParse(value).data
  return !expectedApp || batch?.app === expectedApp ? batch : undefined
}

const ESCAPES: Record<string, string> = { '\n': 'n', '\r': 'r', '\t': 't' }
/**
 * Quotes and backslashes have no entry in `ESCAPES` and stand for themselves after the added
 * backslash. A line break becomes a backslash and an n, so a literal stays on one line.
 */
const literal = (text: string) => `"${text.replace(/["\\\n\r\t]/g, (char) => `\\${ESCAPES[char] ?? char}`)}"`

/**
 * One pass replaces all special characters, so the ampersands it adds are not escaped again. Line
 * breaks become tags only afterwards, or those tags would be escaped too.
 */
const html = (text: string) =>
  text.replace(/[&<>"]/g, (char) => `&#${char.charCodeAt(0)};`).replaceAll('\n', '<br>')

function itemLines(app: NativeBatch['app'], { title, body }: z.infer<typeof Item>): string[] {
  const isNote = app === 'Notes'
  const place = isNote ? 'note at default folder of default account' : 'reminder at default list'
  const content = isNote ? `<h1>${html(title)}</h1><div>${html(body)}</div>` : body
  // The id is recorded before the checks, so an item that fails one still appears among the
  // receipts.
  return [
    `set madeItem to make new ${place} with properties {name:${literal(title)}, body:${literal(content)}}`,
    'set end of receipts to (id of madeItem as text)',
    // Notes drops repeated spaces. Reported as a failure, the note would be made a second time.
    'ignoring white space',
    `if name of madeItem is not ${literal(title)} then error number 1001`,
    ...(body
      ? [
          `if (${isNote ? 'plaintext' : 'body'} of madeItem) does not contain ${literal(body)} then error number 1002`,
        ]
      : []),
    'end ignoring',
  ]
}

export function compileNativeBatch(value: NativeBatch): string {
  const batch = parseNativeBatch(value)
  if (!batch) throw new Error('invalid-batch')
  // An error leaves the `try` block: later items are not made, but the receipts gathered so far
  // are still printed.
  return [
    'set receipts to {}',
    'set outcome to "ok"',
    'try',
    `tell application "${batch.app}"`,
    ...batch.items.flatMap((item) => itemLines(batch.app, item)),
    'end tell',
    'on error number errorNumber',
    'set outcome to "error:" & errorNumber',
    'end try',
    "set AppleScript's text item delimiters to linefeed",
    'return outcome & linefeed & (receipts as text)',
  ].join('\n')
}

function templateOf({ app, items }: NativeBatch): NativeBatchResult['script'] {
  const params: Record<string, string> = {}
  function placeholder(name: string, text: string): string {
    params[name] = text
    return `{{${name}}}`
  }
  // Names count from 1, as in `title1` and `body1`. An empty body stays empty, so the template
  // lacks the body check just as the real script does.
  const shape = items.map(({ title, body }, at) => ({
    title: placeholder(`title${at + 1}`, title),
    body: body && placeholder(`body${at + 1}`, body),
  }))
  return { template: compileNativeBatch({ app, items: shape }), params }
}

/** Creates notes or reminders in one script run, which checks each after making it. Never rejects. */
export async function runNativeBatch(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  value: unknown,
): Promise<NativeBatchResult> {
  const batch = os.name === 'darwin' && parseNativeBatch(value)
  if (!batch) return { ok: false, completed: 0, ids: [], error: 'invalid-batch-or-platform' }
  const run = await os
    .run('/usr/bin/osascript', ['-e', compileNativeBatch(batch)], RUN_LIMITS)
    .catch(() => null)
  // The script catches errors of single items itself and reports them in its status line. Here the
  // run as a whole broke off or could not start, so nothing is known about the items.
  if (run?.code !== 0)
    return { ok: false, completed: 0, ids: [], error: 'batch-interrupted', partialUnknown: true }
  // The output `error:1001`, then `id1`, gives that status and one id, so `completed` also counts
  // the item that failed its check.
  const [status = '', ...ids] = run.stdout.trim().split(/\r?\n/)
  const made = { completed: ids.length, ids }
  if (status !== 'ok') return { ok: false, ...made, error: status }
  // An `ok` with fewer or more ids than items is not taken as success.
  return ids.length === batch.items.length
    ? { ok: true, ...made, script: templateOf(batch) }
    : { ok: false, ...made }
}
