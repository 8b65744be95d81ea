import { valueOfNumberWords } from '../../../shared/speech/number-words.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { tidyReply } from './turn-kinds.ts'

const MAX_ANSWER_CHARS = 120

/** Reads a whole number said in words, such as "one hundred and five". */
function parseSpokenNumber(text: string): number | null {
  const words = text.toLowerCase().match(/[^\s-]+/g) ?? []
  return valueOfNumberWords(words.filter((word) => word !== 'and'))
}

/** After "Timer set for 10 minutes" or "Your flight is at 9", "add 5" is no sum. */
const NO_RESULT_RE = phrase`\b(?:timers?|alarms?|reminders?|volume|brightness|lists?|added|set (?:to|for|at)|at \d)`

/** Returns the number that a short line of Jarn's gave as its answer. */
export function numericAnswerOf(line: string): number | undefined {
  const text = tidyReply(line)
  if (text.length > MAX_ANSWER_CHARS || NO_RESULT_RE.test(text)) return undefined
  // The hyphen of a range such as "5-10" is no minus sign.
  const digits = text.match(/(?:(?<!\w)-)?\d[\d,]*(?:\.\d+)?/g)?.at(-1)
  if (digits) return Number(digits.replaceAll(',', ''))
  return parseSpokenNumber(trimEndChars(text, '.!?')) ?? undefined
}

function readNumber(said: string): number | null {
  return /^-?\d[\d,]*(?:\.\d+)?$/.test(said)
    ? Number(said.replaceAll(',', ''))
    : parseSpokenNumber(said.replace(/^a /i, ''))
}

type FollowUp = { expr: string; value: number }
type Operation = (last: number, n: number) => FollowUp

const times: Operation = (last, n) => ({ expr: `${last} times ${n}`, value: last * n })
const dividedBy: Operation = (last, n) => ({ expr: `${last} divided by ${n}`, value: last / n })
/** "-3 squared" would be read as -9. */
const base = (last: number) => (last < 0 ? `(${last})` : last)

const IT = phrase`it|that|this`
const ARITH_FOLLOWUP: [RegExp, Operation][] = [
  [phrase`^(?:${IT} )?(?:times|multipl(?:y|ied)(?: ${IT})? by) (.+)$`, times],
  [phrase`^(?:${IT} )?(?:over|divided?(?: ${IT})? by) (.+)$`, dividedBy],
  [
    phrase`^(?:${IT} )?(?:plus|add) (.+?)(?: to ${IT})?$`,
    (last, n) => ({ expr: `${last} plus ${n}`, value: last + n }),
  ],
  [
    phrase`^(?:${IT} )?(?:minus|subtract|take away) (.+?)(?: from ${IT})?$`,
    (last, n) => ({ expr: `${last} minus ${n}`, value: last - n }),
  ],
  [
    phrase`^(.+?)(?: percent|%) of ${IT}$`,
    (last, n) => ({ expr: `${n} percent of ${last}`, value: (n / 100) * last }),
  ],
  [phrase`^double ${IT}$`, (last) => times(last, 2)],
  [phrase`^triple ${IT}$`, (last) => times(last, 3)],
  [phrase`^(?:halve|half(?: of)?) ${IT}$`, (last) => dividedBy(last, 2)],
  [
    phrase`^(?:square ${IT}|(?:${IT} )?squared)$`,
    (last) => ({ expr: `${base(last)} squared`, value: last ** 2 }),
  ],
  [
    phrase`^(?:the )?square root(?: of ${IT})?$`,
    (last) => ({ expr: `the square root of ${last}`, value: Math.sqrt(last) }),
  ],
]

const LEAD_RE = phrase`^(?:(?:ok|okay|so|now|and|cool|great|hey)[ ,.!]+){0,8}(?:(?:can you|could you|please|what's|what is) )?`

/** Reads a reply such as "times two" as arithmetic on the last answer. */
export function arithmeticFollowUp(text: string, lastValue: number | undefined): FollowUp | null {
  if (lastValue === undefined || !Number.isFinite(lastValue)) return null
  const reply = trimEndChars(tidyReply(text).replace(LEAD_RE, ''), ' .!?')
  for (const [pattern, operation] of ARITH_FOLLOWUP) {
    const match = pattern.exec(reply)
    const n = match && (match[1] === undefined ? 0 : readNumber(match[1]))
    if (n === null) continue
    const result = operation(lastValue, n)
    return Number.isFinite(result.value) ? result : null
  }
  return null
}
