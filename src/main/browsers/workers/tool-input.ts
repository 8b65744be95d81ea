import { z } from 'zod'
import type { JsonObject } from '../../../shared/util/json.ts'
import { BrowserRefusal } from './contract.ts'
import { CURSOR_ONLY, notMouseFreeLine, STALE_ROW } from './lines.ts'

const TEXT_MAX = 16_000
const KEY_MAX = 59
const ACTS = /^(?:click|type|key|scroll)$/

const text = z.string().catch('')
const BrowserToolInput = z.object({
  action: z
    .unknown()
    .optional()
    .transform((action) => String(action ?? '')),
  /** Empty for the session's only page. */
  pageId: text,
  url: text,
  newPage: z.literal(true).optional().catch(undefined),
  /** Its number in the last inspect; NaN for what is no number. */
  row: z
    .unknown()
    .optional()
    .transform((row) => (row === undefined || row === null ? undefined : Math.trunc(Number(row)))),
  /** Names a control in Jarn's own browser, and none here. */
  ref: z.unknown().optional(),
  selector: text.transform((selector) => selector.trim()),
  text: z.unknown().optional(),
  key: z.unknown().optional(),
  x: z.unknown().optional(),
  y: z.unknown().optional(),
  accept: z.literal(true).optional().catch(undefined),
})

/** One call of the tool "browser". */
export type BrowserToolInput = z.infer<typeof BrowserToolInput>

/** Throws for an action that only the real pointer can do, and for one on a control that is not known here. */
export function parseToolInput(input: JsonObject): BrowserToolInput {
  const parsed = BrowserToolInput.parse(input)
  if (Object.hasOwn(CURSOR_ONLY, parsed.action))
    throw new BrowserRefusal(notMouseFreeLine(CURSOR_ONLY[parsed.action]!))
  const { action, ref, row, selector } = parsed
  // Without the control that it names, the act would reach the focused one.
  if (ref && ACTS.test(action) && row === undefined && !selector) throw new BrowserRefusal(STALE_ROW)
  return parsed
}

export const isAtPoint = ({ x, y }: BrowserToolInput): boolean => x !== undefined || y !== undefined

export function textToType({ text: typed }: BrowserToolInput): string {
  if (typeof typed === 'string' && typed.length <= TEXT_MAX) return typed
  throw new BrowserRefusal('Give the text to type (at most 16000 characters).')
}

export function keyToPress({ key }: BrowserToolInput): string {
  if (typeof key === 'string' && key !== '' && key.length <= KEY_MAX) return key
  throw new BrowserRefusal('Give one key name, like Enter or Escape.')
}
