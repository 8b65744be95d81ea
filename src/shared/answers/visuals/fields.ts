import { stripLabelMarks } from '../../speech/markdown.ts'
import { ellipsize, trimmedText } from '../../util/cut-text.ts'
import { asObject, type JsonObject } from '../../util/json.ts'

/** A label or a cell as trimmed text. Models often write figures as numbers. */
export const cellText = (value: unknown, max = Number.POSITIVE_INFINITY): string =>
  ellipsize(trimmedText(typeof value === 'number' ? String(value) : value), max)

/** A label without its Markdown, for widgets that draw plain text. */
export const labelText = (value: unknown, max?: number): string =>
  cellText(typeof value === 'string' ? stripLabelMarks(value) : value, max)

/** The fields of a visual of one of these kinds; an empty object for anything else. */
export function fieldsOf(visual: unknown, ...kinds: string[]): JsonObject {
  const fields = asObject(visual)
  return fields && kinds.some((kind) => kind === fields.kind) ? fields : {}
}
