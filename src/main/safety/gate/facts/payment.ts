/** Tells the user what a yes to a payment costs, and who gets the money, as far as the window says it. */
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { TOTAL, wordsOf } from '../../../../shared/safety/press/label-words.ts'
import { wordCount } from '../../../../shared/speech/word-count.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { toggleStateOf } from '../../../desktop/accessibility/row-state.ts'
import { isBrowserApp } from '../../../desktop/perception/privacy/sensitive-screen.ts'

/** A longer text that speaks of a total is no line of a bill. */
const TOTAL_LABEL_MAX = 60

/** "1,299.00", "1’299.–" or "1,23,456". A number that goes on is not cut: half a price is worse than none. */
const NUMBER = String.raw`(?:\d{1,3}(?:(?:,\d\d)+,\d{3}|(?:[.,'’ \u00a0\u202f]\d{3})*)|\d+)(?:[.,]\d{1,2})?(?![.,'’]?\d)`
const CURRENCY = String.raw`(?:[A-Z]{0,3}\p{Sc}|(?<!\p{L})(?:EUR|USD|GBP|CHF|SEK|NOK|DKK|PLN|CZK|CAD|AUD)(?!\p{L})|(?<!\p{L})(?:kr|zł|Kč|руб|грн)(?!\p{L}))`
const AMOUNT = new RegExp(`${CURRENCY}\\s?(?:${NUMBER})|(?:${NUMBER})\\s?${CURRENCY}`, 'gu')
/** "Subtotal" lacks the delivery, and "Total savings" is no price. */
const OTHER_SUM =
  /sub-?\s?total|zwischensumme|sous-total|\bsav(?:e|ed|ings?)\b|\bpaid\b|refund|discount|rabatt|points|\bitems?:? total|total items/i
/** What the user has, or has paid before: "Total last year", "Total balance". */
const NOT_DUE =
  /\b(?:last|previous|past) (?:year|month|week|quarter)|\b(?:to date|so far|spent|balance(?! due))\b|vorjahr|kontostand|guthaben/i
/** A trial or a first month can cost less than what follows. */
const DUE_NOW = /\b(?:today|now|heute|jetzt|aujourd|hoy|oggi)/i
/** The button itself says it: "Pay $12.99". */
const PAY = wordsOf('pay')
const PAY_WORDS_MAX = 3
/** Their texts say nothing of the page. */
const CHROME_TAG = /^(?:menu|tab|toolbar|window|webarea|scroll)/i

type Row = Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox' | 'ax'>

const isPayButton = (label: string) => {
  const words = label.replace(AMOUNT, '').trim()
  // "Pay in 4: $11.25" names one instalment.
  return words !== label.trim() && PAY.test(words) && wordCount(words) <= PAY_WORDS_MAX && !/\d/.test(words)
}

export const amountsIn = (text: string): string[] =>
  (text.match(AMOUNT) ?? []).map((amount) => oneLine(amount))

/** "$3" on a button and "$3.00" in the bill are the same. */
const plainNumber = (amount = ''): string =>
  amount
    .replace(/[^\d.,]/g, '')
    .replace(/[.,](?=\d{3})/g, '')
    .replace(/[.,]00?$/, '')

/** The amount in the same line of a table, or else in the row that follows. */
function amountBeside(rows: readonly Row[], place: number): string | undefined {
  const { bbox: name } = rows[place]!
  const isBeside = ({ bbox }: Row) =>
    bbox.x >= name.x && bbox.y < name.y + name.h / 2 && bbox.y + bbox.h > name.y + name.h / 2
  const beside = rows
    .filter((row, at) => at !== place && isBeside(row))
    .flatMap(({ label }) => amountsIn(label))
  return beside.at(-1) ?? amountsIn(rows[place + 1]?.label ?? '')[0]
}

/**
 * The amount that a press would pay: the one on the button, the last total, or the only amount in the window. `asked`
 * quotes the button, if one is pressed. Undefined where the amount is not certain, as on a page with the prices of many
 * things.
 */
function amountToPay(given: readonly Row[], asked: string): string | undefined {
  const pressed = /"([^"]+)"/.exec(asked)?.[1]
  const rows = given
    .filter(({ tag, ax }) => !CHROME_TAG.test(tag) && !ax?.elsewhere)
    // A shop offers other things beside the order, each with a button of its own.
    .filter(({ label }) => pressed === undefined || label === pressed || !isPayButton(label))
    .map((row) => ({ ...row, label: `${row.label} ${row.value ?? ''}`.trim() }))
  const sums = rows.flatMap(({ label }, place) => {
    if (label.length > TOTAL_LABEL_MAX || !TOTAL.test(label) || OTHER_SUM.test(label)) return []
    const amount = amountsIn(label).at(-1) ?? amountBeside(rows, place)
    return amount ? { amount, isDue: !NOT_DUE.test(label), isDueNow: DUE_NOW.test(label) } : []
  })
  const totals = sums.filter(({ isDue }) => isDue)
  const total = (totals.findLast(({ isDueNow }) => isDueNow) ?? totals.at(-1))?.amount
  const [onButton, ...onOthers] = new Set(
    rows.flatMap(({ label }) => (isPayButton(label) ? amountsIn(label)[0]! : [])),
  )
  // With several prices, which button is meant is unknown.
  if (onButton && onOthers.length === 0)
    return pressed || !total || plainNumber(total) === plainNumber(onButton) ? onButton : undefined
  if (total) return total
  const amounts = rows.flatMap(({ label }) => amountsIn(label))
  const [only, ...others] = new Set(amounts.filter((each) => !sums.some(({ amount }) => amount === each)))
  if (!only || others.length > 0) return undefined
  const places = rows.filter(({ label }) => amountsIn(label).includes(only))
  // The price of a choice is not that of the order, and may not even be chosen.
  if (places.some(toggleStateOf)) return undefined
  // "€ 95 a night" is not what the whole stay costs. A long text may name what a cancellation costs.
  return places.map(({ label }) => oneLine(label)).find((line) => line.length <= TOTAL_LABEL_MAX)
}

/** The same for the text of a page, of which each line is one row. Undefined when the button says the amount itself. */
export function amountInText(text: string, button: string): string | undefined {
  if (amountsIn(button).length > 0) return undefined
  const rows = text
    .split('\n')
    .map((label, y) => ({ tag: 'text', label, bbox: { x: 0, y: 2 * y, w: 1, h: 1 } }))
  return amountToPay(rows, `"${button}"`)
}

export interface PaymentWindow {
  rows: readonly Row[]
  app?: string
  url?: string
}

function payment(question: string, { rows, app = '', url = '' }: PaymentWindow): string {
  // The quoted label may say it already.
  const amount = amountsIn(question).length === 0 && amountToPay(rows, question)
  const site = siteHost(url)
  const payee = site ? `at ${site}` : app && !isBrowserApp(app) ? `in ${app}` : ''
  return [amount && `: ${amount}`, payee].filter(Boolean).join(' ')
}

/** Completes a question such as "Should I complete "Place order"? This may charge or move money." */
export function withPayment(question: string, window: PaymentWindow): string {
  const told = payment(question, window)
  if (!told) return question
  const opening = question.endsWith('.') ? question.slice(0, -1) : `${question} This may charge or move money`
  return `${opening}${told.startsWith(':') ? '' : ' '}${told}.`
}

/** Whether a question for the same payment now names another amount than the one that the user answered. */
export function isOtherAmount(asked: string, now: string): boolean {
  const [old, amount] = [asked, now].map((question) => amountsIn(question).at(-1))
  // A part of the text is not enough: "50 €" also stands in "1,50 €".
  return amount !== undefined && plainNumber(old) !== plainNumber(amount)
}
