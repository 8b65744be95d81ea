/*
 * Cuts an ask into arithmetic tokens from the front. arithTokens calls readToken on what is left,
 * drops the length that was read and repeats until the text is used up or a part cannot be read.
 * readToken tries digits first, then the fixed words and signs, then the joining words, and number
 * words last. The previous token is passed along because "and" and "x" depend on it.
 */
import { NUMBER_WORD_VALUES, valueOfNumberWords } from '../../../../shared/speech/number-words.ts'

export type ArithOperator = '+' | '-' | '*' | '/' | '%of' | '^'
export type ArithToken =
  | { t: 'num'; v: number; sym?: string }
  | { t: 'op'; v: ArithOperator }
  | { t: 'sqrt' | 'pow2' | 'pow3' | 'lp' | 'rp' }

/**
 * Text that remains after this many tokens makes the whole ask null.
 */
const MAX_TOKENS = 61
/** "2.500" is two thousand five hundred in much of Europe, and nobody writes two and a half like that. */
const NUMERAL_RE = /^(?![1-9]\d{0,2}(?:\.\d\d0)+(?!\d))(?:(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?|\.\d+)/

const op = (v: ArithOperator): ArithToken => ({ t: 'op', v })

/**
 * Patterns are anchored because they are tried on the front of the remaining text. The token
 * objects are shared by all asks that match, so nobody may change them.
 */
const FIXED_TOKENS: [RegExp, ArithToken][] = [
  [/^(?:pi\b|π)/, { t: 'num', v: Math.PI, sym: 'π' }],
  [/^(?:tau\b|τ)/, { t: 'num', v: 2 * Math.PI, sym: 'τ' }],
  [
    /^(?:(?:the )?(?:euler['’]?s? number|napier['’]?s constant|number e)|e)\b/,
    { t: 'num', v: Math.E, sym: 'e' },
  ],
  [/^(?:(?:the )?golden (?:ratio|mean)\b|phi\b|φ)/, { t: 'num', v: (1 + Math.sqrt(5)) / 2, sym: 'φ' }],
  [/^(?:(?:the )?(?:square root(?: of)?|sqrt)\b|√)/, { t: 'sqrt' }],
  [/^(?:(?:raised )?to the power(?: of)?\b|\^)/, op('^')],
  [/^(?:per ?cent|%) *of\b/, op('%of')],
  [/^squared\b/, { t: 'pow2' }],
  [/^cubed\b/, { t: 'pow3' }],
  [/^(?:(?:multiplied(?: by)?|times)\b|[*×])/, op('*')],
  [/^(?:(?:divided? by|over)\b|[/÷])/, op('/')],
  [/^(?:plus\b|\+)/, op('+')],
  [/^(?:(?:minus|negative|less(?! than))\b|[-−–])/, op('-')],
  [/^\(/, { t: 'lp' }],
  [/^\)/, { t: 'rp' }],
]

const NUMBER_WORD = `(?:${[...NUMBER_WORD_VALUES.keys()].join('|')})\\b`
const SCALE_WORD = '(?:hundred|thousand|million)\\b'
/**
 * "A" is accepted only before a scale word, and "and" only after one. "Two hundred and five" is
 * thus one run, while "two and five" stops after "two" and leaves "and" to become a plus.
 */
const NUMBER_WORDS_RE = new RegExp(
  `^(?:a (?=${SCALE_WORD}))?${NUMBER_WORD}(?:(?:(?<=${SCALE_WORD}),? and |[ ,]+)${NUMBER_WORD})*`,
)
/** "And" and "x" are operators only between two operands. */
const JOINING_RE = new RegExp(
  String.raw`^(and\b|x(?![a-z]))(?= *(?:[\d.(√πτφ-]|(?:a|e|pi|tau|phi|the|square|sqrt|negative)\b|${NUMBER_WORD}))`,
)

type Read = { token: ArithToken; length: number }

function readNumberWords(text: string): Read | null {
  const run = NUMBER_WORDS_RE.exec(text)?.[0] ?? ''
  // "A" and "and" add no value and are dropped here, but the returned length still covers them, so
  // the caller cuts off the whole run.
  const v = valueOfNumberWords(run.split(/[ ,]+/).filter((word) => word !== 'a' && word !== 'and'))
  return v === null ? null : { token: { t: 'num', v }, length: run.length }
}

function readToken(text: string, previous: ArithToken | undefined): Read | null {
  const numeral = NUMERAL_RE.exec(text)?.[0]
  if (numeral) return { token: { t: 'num', v: Number(numeral.replaceAll(',', '')) }, length: numeral.length }
  for (const [pattern, token] of FIXED_TOKENS) {
    const length = pattern.exec(text)?.[0].length
    if (length) return { token, length }
  }
  const joining = JOINING_RE.exec(text)?.[0]
  // The previous token must end an operand, so "and" cannot open an expression or follow an
  // operator.
  if (joining && previous && ['num', 'rp', 'pow2', 'pow3'].includes(previous.t))
    return { token: op(joining === 'x' ? '*' : '+'), length: joining.length }
  return readNumberWords(text)
}

/** Reads a lower-case text into tokens. Returns null when any part of it is not arithmetic. */
export function arithTokens(text: string): ArithToken[] | null {
  const tokens: ArithToken[] = []
  // Spaces and commas between tokens are skipped. A text with nothing else gives an empty list,
  // which parseArithmetic turns into null.
  for (let rest = text.replace(/^[ ,]+/, ''); rest; ) {
    const read = tokens.length < MAX_TOKENS && readToken(rest, tokens.at(-1))
    if (!read) return null
    tokens.push(read.token)
    rest = rest.slice(read.length).replace(/^[ ,]+/, '')
  }
  return tokens
}
