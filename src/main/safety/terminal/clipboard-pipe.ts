/*
 * Works out, without running a shell, the text that a simple `echo` or `printf` piped into
 * `pbcopy` would put on the clipboard. The arguments are first split into literal words, then
 * joined as the program would print them. Null at any stage means the result cannot be told from
 * the text alone.
 */
import { withoutSubmitTail } from './input-kinds.ts'

const WORD = /'([^']*)'|"([^$`\\"]*)"|([\w@./:%+=,~-]+)/.source
const PRINTF_ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t', '\\': '\\' }

const unescapePrintf = (text: string) => text.replace(/\\([nrt\\])/g, (_all, char) => PRINTF_ESCAPES[char]!)

/** Null when the arguments hold anything that a shell would expand or run. */
function literalWords(args: string): string[] | null {
  // The sticky matches must cover the arguments completely. In `a; rm b` matching stops at the
  // semicolon, `end` stays 0 and the result is null.
  const words: string[] = []
  let end = 0
  for (const [all, single, double, bare] of args.matchAll(new RegExp(`(?:${WORD})(?:\\s+|$)`, 'gy'))) {
    words.push(single ?? double ?? bare!)
    end += all.length
  }
  return end === args.length ? words : null
}

function echoed(words: string[]): string | null {
  const first = words.findIndex((word) => !/^-[neE]$/.test(word))
  if (first < 0) return null
  return words.slice(first).join(' ') + (words.slice(0, first).includes('-n') ? '' : '\n')
}

function printed([format, ...values]: string[]): string | null {
  if (format === undefined) return null
  if (!format.replaceAll('%%', '').includes('%'))
    return values.length > 0 ? null : unescapePrintf(format.replaceAll('%%', '%'))
  // With `%s\n` and the values `a` and `b`, the tail follows each value: "a\nb\n".
  if (!/^%s[^%]*$/.test(format)) return null
  const tail = unescapePrintf(format.slice(2))
  return values.length > 0 ? values.map((value) => value + tail).join('') : tail
}

/** The text that `echo … | pbcopy` or `printf … | pbcopy` would copy; null for any other command. */
export function clipboardPipeText(command: string): string | null {
  const [, program, args = ''] =
    /^(printf|echo)\s(.*)\|\s*pbcopy$/s.exec(withoutSubmitTail(command).trim()) ?? []
  const words = program ? literalWords(args.trim()) : null
  if (!words) return null
  return program === 'echo' ? echoed(words) : printed(words)
}
