import { asObject, type JsonObject, parseJson } from '../../../../../shared/util/json.ts'

// Readers for JSON text that is still arriving. None of them throws on text that is cut off.

const ESCAPES: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' }

export interface PartialString {
  value: string
  closed: boolean
  /** The index after the closing quote, or -1. */
  end: number
}

/** Reads the string whose opening quote is at `start`. */
function partialString(text: string, start: number): PartialString {
  let value = ''
  for (let i = start + 1; i < text.length; i++) {
    const char = text[i]!
    if (char === '"') return { value, closed: true, end: i + 1 }
    if (char !== '\\') {
      value += char
      continue
    }
    const escaped = text[++i]
    if (escaped === undefined || (escaped === 'u' && i + 4 >= text.length)) break
    if (escaped === 'u') {
      value += String.fromCharCode(Number.parseInt(text.slice(i + 1, i + 5), 16))
      i += 4
    } else {
      value += ESCAPES[escaped] ?? escaped
    }
  }
  return { value, closed: false, end: -1 }
}

/** Returns the index after the closing quote, or -1. */
function stringEnd(text: string, start: number): number {
  for (let i = start + 1; i < text.length; i++) {
    if (text[i] === '\\') i++
    else if (text[i] === '"') return i + 1
  }
  return -1
}

export function skipBlanks(text: string, from: number): number {
  let i = from
  while (i < text.length && ' \t\r\n'.includes(text[i]!)) i++
  return i
}

/** Returns where the value of `key` begins in the object that opens at `from`, or -1. */
export function valueAt(text: string, from: number, key: string): number {
  if (text[from] !== '{') return -1
  const token = JSON.stringify(key)
  let depth = 0
  for (let i = from; i < text.length; i++) {
    const char = text[i]
    if (char === '{' || char === '[') depth++
    else if ((char === '}' || char === ']') && --depth === 0) return -1
    else if (char === '"') {
      const end = stringEnd(text, i)
      if (end < 0) return -1
      const colon = skipBlanks(text, end)
      if (depth === 1 && text[colon] === ':' && text.slice(i, end) === token) {
        const value = skipBlanks(text, colon + 1)
        return value < text.length ? value : -1
      }
      i = end - 1
    }
  }
  return -1
}

/** Parses the object that opens at `at`. Returns null until it has closed. */
export function objectAt(text: string, at: number): JsonObject | null {
  if (text[at] !== '{') return null
  let depth = 0
  for (let i = at; i < text.length; i++) {
    const char = text[i]
    if (char === '{' || char === '[') depth++
    else if ((char === '}' || char === ']') && --depth === 0)
      return asObject(parseJson(text.slice(at, i + 1)))
    else if (char === '"') {
      const end = stringEnd(text, i)
      if (end < 0) return null
      i = end - 1
    }
  }
  return null
}

/** Reads the member `key` of the object that opens at `from`, when its value has begun as a string. */
export function stringMember(text: string, from: number, key: string): PartialString | null {
  const at = valueAt(text, from, key)
  return text[at] === '"' ? partialString(text, at) : null
}

/** Returns where the first element of the plan's `steps` begins, or -1. */
export function firstStepAt(text: string): number {
  const steps = valueAt(text, text.indexOf('{'), 'steps')
  return text[steps] === '[' ? skipBlanks(text, steps + 1) : -1
}
