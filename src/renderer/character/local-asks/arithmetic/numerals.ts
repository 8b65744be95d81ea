import { digitWords, integerWords } from '../../../../shared/speech/number-words.ts'
import { capitalised } from '../../../../shared/util/words.ts'

/** Six decimals, or six significant digits for a small value. */
const NUMERAL_FORMAT = new Intl.NumberFormat('en-US', {
  useGrouping: false,
  maximumFractionDigits: 6,
  maximumSignificantDigits: 6,
  roundingPriority: 'morePrecision',
  signDisplay: 'negative',
})

/** Digits beyond the fifteenth are an artefact of binary fractions. */
export const arithNumberText = (value: number): string => NUMERAL_FORMAT.format(Number(value.toPrecision(15)))

function numeralWords(numeral: string): string {
  const [whole, decimals] = numeral.split('.')
  return integerWords(Number(whole)) + (decimals ? ` point ${digitWords(decimals)}` : '')
}

/** Returns the sentence that says a number, such as "Negative three." or "About three point one four." */
export function numberSentence(n: number): string {
  if (!Number.isFinite(n)) return ''
  const numeral = arithNumberText(Math.abs(n))
  const [whole = '', decimals = ''] = numeral.split('.')
  const rounded = decimals.length > 3 ? arithNumberText(Number(Math.abs(n).toFixed(2))) : numeral
  const inDigits = whole.length > 9 || (rounded === '0' && n !== 0)
  const hedge = !inDigits && decimals.length > 3 ? 'about ' : ''
  const words = `${hedge}${n < 0 ? 'negative ' : ''}${inDigits ? numeral : numeralWords(rounded)}.`
  return capitalised(words)
}
