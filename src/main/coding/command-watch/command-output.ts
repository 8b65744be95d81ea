import { stripVTControlCharacters } from 'node:util'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'

const KEY_LENGTH = 48
const PROMPT_MIN = 4
const SEARCHED_CHARS = 200_000
const PROMPT = /^.*?[%$#❯➜λ»›>](?= )/
/** White space, since terminals wrap long lines, and quotes, which the typed line may have escaped. */
const IGNORED = /[\s'"\\]/

const compact = (text: string) => text.replace(new RegExp(IGNORED, 'g'), '')

interface Place {
  /** What stands before the command on its line. */
  before: string
  end: number
}

/** The last place of a command. One behind a prompt goes first, since the command's output can contain its name. */
function placeOf(text: string, key: string): Place | undefined {
  const positions: number[] = []
  for (let at = 0; at < text.length; at++) if (!IGNORED.test(text[at]!)) positions.push(at)
  const compacted = compact(text)
  let last: Place | undefined
  for (let found = compacted.lastIndexOf(key); found >= 0; ) {
    const start = positions[found]!
    const before = text.slice(text.lastIndexOf('\n', start) + 1, start)
    const place = { before, end: positions[found + key.length - 1]! }
    if (PROMPT.test(before)) return place
    last ??= place
    found = found > 0 ? compacted.lastIndexOf(key, found - 1) : -1
  }
  return last
}

/** Finds the prompt that stood before a command, also after a change of the folder that it names. */
function nextPrompt(before: string): RegExp | undefined {
  const [prompt = ''] = PROMPT.exec(before) ?? []
  // A bare "$" or ">" also begins lines of output.
  if (prompt.length < PROMPT_MIN) return undefined
  const [, user, ending] = /^((?:\(\S+\) )?[^\s:~/]+@[^\s:~/]+)[\s:~/].*?(\s?.)$/.exec(prompt) ?? []
  if (!user || !ending) return new RegExp(`^${escapeRegExp(prompt)}`, 'm')
  // "ada@mac ~ %" becomes "ada@mac shop %".
  return new RegExp(`^${escapeRegExp(user)}[\\s:~/].*${escapeRegExp(ending)}(?: |$)`, 'm')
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
  const place = key ? placeOf(text, key) : undefined
  if (!place) return null
  const at = text.indexOf('\n', place.end)
  const output = at < 0 ? '' : text.slice(at + 1)
  const next = nextPrompt(place.before)?.exec(output)
  return next ? { text: output.slice(0, next.index), hasPrompt: true } : { text: output, hasPrompt: false }
}
