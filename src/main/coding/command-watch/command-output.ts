import { stripVTControlCharacters } from 'node:util'

const KEY_LENGTH = 48
const PROMPT_MIN = 4
const SEARCHED_CHARS = 200_000

const compact = (text: string) => text.replace(/\s+/g, '')

/** Where the last occurrence of `key` ends in a text, not counting white space: terminals wrap long lines. */
function endOfLast(text: string, key: string): number {
  const places: number[] = []
  for (let at = 0; at < text.length; at++) if (/\S/.test(text[at]!)) places.push(at)
  const found = compact(text).lastIndexOf(key)
  return found < 0 ? -1 : places[found + key.length - 1]!
}

interface CommandOutput {
  text: string
  /** The shell's prompt stands again after the command. */
  hasPrompt: boolean
}

/** What a terminal shows after a command. Null when it doesn't show the command. */
export function outputOf(terminalText: string, command: string): CommandOutput | null {
  const text = stripVTControlCharacters(terminalText.slice(-SEARCHED_CHARS)).replaceAll('\r', '')
  const key = compact(command).slice(0, KEY_LENGTH)
  const end = key ? endOfLast(text, key) : -1
  if (end < 0) return null
  const lineStart = text.lastIndexOf('\n', end) + 1
  const at = text.indexOf('\n', end)
  const output = at < 0 ? '' : text.slice(at + 1)
  const [prompt = ''] = /^.*?[%$#❯➜λ»›>](?= )/.exec(text.slice(lineStart, end + 1)) ?? []
  // A bare "$" or ">" also begins lines of output.
  if (prompt.length < PROMPT_MIN) return { text: output, hasPrompt: false }
  const next = `\n${output}`.indexOf(`\n${prompt}`)
  return next < 0 ? { text: output, hasPrompt: false } : { text: output.slice(0, next), hasPrompt: true }
}
