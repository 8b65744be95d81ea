import { createHash } from 'node:crypto'
import { normText } from '../../../../shared/util/norm-text.ts'

const MAX_SHORT_VALUE = 120
const MAX_LONG_WORDS = 60
const LONG_SHARE = 0.8

/** Whether a normalised text holds every word of the value. */
export function hasWords(value: string, text: string): boolean {
  const words = normText(value).split(' ').filter(Boolean)
  const padded = ` ${text} `
  return words.length > 0 && words.every((word) => padded.includes(` ${word} `))
}

/** Like `hasWords`. A long value may have been shortened or reformatted by the service. */
export function present(value: string, text: string): boolean {
  if (value.length <= MAX_SHORT_VALUE) return hasWords(value, text)
  const words = [...new Set(value.split(/\s+/).filter((word) => word.length >= 3))].slice(0, MAX_LONG_WORDS)
  if (words.length === 0) return hasWords(value, text)
  const found = words.filter((word) => hasWords(word, text))
  return found.length >= words.length * LONG_SHARE
}

export const shortHash = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex').slice(0, 12)
