/** How a turn's tool uses are named in receipts and in the action log. */
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { isPoint } from '../toolset/members.ts'

const TRACED_ACTS_MAX = 12
/**
 * The order here is the order of the fields in a receipt, whatever order the model wrote them in.
 */
const TRACED_FIELDS = ['action', 'op', 'coordinate', 'label', 'key', 'text', 'role', 'path']

export interface ToolUse {
  id: string
  name: string
  input: JsonObject
  toolset_name?: string
}

export interface ToolResult {
  content: unknown
  is_error?: true
}

export interface HandAct {
  tool: string
  act: string
  ok: boolean
  out: string
}

export function toolResultText({ content }: ToolResult): string {
  if (typeof content === 'string') return content.trim()
  // Blocks that are not text, such as images, turn into empty strings and drop out, so a result of
  // images alone gives ''.
  return objectsOf(content)
    .map(({ type, text }) => (type === 'text' ? trimmedText(text) : ''))
    .filter(Boolean)
    .join('\n')
}

/**
 * The first name that is not blank wins, in the order label, app, label of the indexed row.
 * Without a name, a point gives its rounded coordinates, so [10.4, 20.6] becomes "10,21", and the
 * typed text comes last. A text of 50 characters is cut to 37 plus three dots, which is 40 in all.
 */
export function targetLabelFrom(input: JsonObject, elements: readonly GuideElement[]): string | undefined {
  const row = elements.find(({ index }) => index === input.index)
  const named = [input.label, input.app, row?.label].map((name) => trimmedText(name, 80)).find(Boolean)
  if (named) return named
  if (isPoint(input.coordinate)) return input.coordinate.map(Math.round).join(',')
  const text = trimmedText(input.text)
  return text.length > 40 ? `${text.slice(0, 37)}...` : text || undefined
}

/** The kind of act by which the wait for a quiet screen is chosen. */
export function actKind(name: string): 'type' | 'key' | 'scroll' | 'click' | 'other' {
  if (name === 'type' || name === 'ax_type') return 'type'
  if (name === 'key' || name === 'hold_key') return 'key'
  if (name === 'scroll') return 'scroll'
  return /click|^left_mouse_(?:down|up)$/.test(name) ? 'click' : 'other'
}

/**
 * A value for which textOr gives null is written as JSON, so that a coordinate pair can still be
 * read in the trace.
 */
const fieldsOf = (input: JsonObject) =>
  TRACED_FIELDS.filter((field) => input[field] !== undefined)
    .map((field) => `${field}=${textOr(input[field], null) ?? JSON.stringify(input[field])}`)
    .join(' ')

/** `results` holds each use's result at the use's position. */
export function handActs(uses: readonly ToolUse[], results: readonly ToolResult[]): HandAct[] {
  // The cut is taken from the front, so `place` still points at the matching result. A use without
  // a result counts as not ok and has an empty `out`.
  return uses.slice(0, TRACED_ACTS_MAX).map(({ name, input }, place) => {
    const result = results[place]
    return {
      tool: name,
      act: [input, ...objectsOf(input.steps)].map(fieldsOf).filter(Boolean).join('; ').slice(0, 160),
      ok: !!result && !result.is_error,
      out: result ? oneLine(toolResultText(result), 200) : '',
    }
  })
}
