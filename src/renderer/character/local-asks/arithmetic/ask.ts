import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { arithNumberText, numberSentence } from './numerals.ts'
import { parseArithmetic } from './parse.ts'
import { arithTokens } from './tokens.ts'

export interface ArithmeticAnswer {
  /** The worked expression, such as "12 × 14 = 168". */
  expr: string
  /** The result as it is shown, which may be rounded. */
  value: number
  spoken: string
}

const MAX_ASK_CHARS = 200
const MAX_MAGNITUDE = 1e15

const LEAD_RE = phrase`
  ^(?:quick (?:math|question)[,:]? )?(?:(?:can|could|would) you )?(?:please )?
  (?:(?:tell me|do you know|calculate|compute|work out|figure out|solve|evaluate):? )?
  (?:what(?:'s| is| does| do you get (?:for|from))? |how much is )?(?:the (?:result|value|answer) (?:of|to) )?`
/** A "!" right after a digit is a factorial, which is left to the planner. */
const TAIL_RE = phrase`(?:,? (?:equals?|equal to|is|makes?|please|for me|again|exactly))*(?:[ =?.]|(?<![\d)])!)*$`
/** Names, phone numbers and dates that would also parse as a division or a subtraction. */
const NOT_A_SUM_RE =
  /^(?:9\/11|24\/7|(?:(?:1-)?\d{3}-)?\d{3}-\d{4}|\d{4}-\d\d-\d\d|\d\d?\/\d\d?\/(?:19|20)?\d\d|\d\d?-\d\d?-(?:19|20)\d\d)$/

/** Everyday forms, in the words of the grammar. "Half 7" is not one of them: it may be the time 7:30. */
const NUMERAL = /\d[\d,]*(?:\.\d+)?/
const CURRENCY = /[$£€] ?(?=[\d.])/g
/** "€1.500" may be fifteen hundred. */
const THOUSANDS_BY_POINT = /[$£€] ?\d{1,3}\.\d{3}(?!\d)/
const REWRITES: [RegExp, string][] = [
  [phrase`^(?:an? )?(${NUMERAL})(?:%| percent) (?:off(?: of)?|discount on) (${NUMERAL})$`, '$2 - $1% of $2'],
  [
    phrase`^(?:an? )?(${NUMERAL})(?:%| percent) tip on (?:an? )?(${NUMERAL})(?: (?:bill|check|meal|dinner|lunch|ride))?$`,
    '$1% of $2',
  ],
  [phrase`^half of (${NUMERAL})$`, '$1 / 2'],
  [phrase`^(?:a )?third of (${NUMERAL})$`, '$1 / 3'],
  [phrase`^(?:a )?quarter of (${NUMERAL})$`, '$1 / 4'],
]

/** Answers an arithmetic ask, typed or spoken. Returns null for every other ask. */
export function arithmeticAsk(ask: string): ArithmeticAnswer | null {
  if (ask.trim().length > MAX_ASK_CHARS) return null
  const question = stripLeadFiller(oneLine(ask))
    .toLowerCase()
    .replace(/(?<=[a-z])-(?=[a-z])/g, ' ')
    .replace(LEAD_RE, '')
    .replace(TAIL_RE, '')
  if (NOT_A_SUM_RE.test(question)) return null
  // "$5 + £3" has no sum.
  if (new Set(question.match(CURRENCY)?.map(([sign]) => sign)).size > 1) return null
  if (THOUSANDS_BY_POINT.test(question)) return null
  const amounts = question.replace(CURRENCY, '')
  const tokens = arithTokens(REWRITES.reduce((text, [said, sum]) => text.replace(said, sum), amounts))
  if (!tokens || tokens.every(({ t }) => t === 'num' || t === 'lp' || t === 'rp')) return null
  const result = parseArithmetic(tokens)
  if (!result || !(Math.abs(result.value) < MAX_MAGNITUDE)) return null

  const shown = arithNumberText(result.value)
  const value = Number(shown)
  const isRounded = Math.abs(result.value - value) > 1e-9 * Math.max(1, Math.abs(result.value))
  return { expr: `${result.text} ${isRounded ? '≈' : '='} ${shown}`, value, spoken: numberSentence(value) }
}
