import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

export const MAX_TITLE_CHARS = 120

/** A text of a service as one line of a card. Empty when the value is not a text. */
export const cleanText = (value: unknown, max: number): string =>
  typeof value === 'string' ? ellipsize(oneLine(value), max) : ''
