import { comparableText } from '../../../../../shared/desktop/label-match.ts'
import type { ActReply } from '../../contract.ts'
import { isEditableContent, isSecure } from './facts.ts'
import { setText } from './input.ts'

const refusal = (error: string): ActReply => ({ ok: false, error })

/** A number without what only groups its digits or names its currency: "€ 1,250.50" is "1250.5". */
function amountOf(text: string): string | undefined {
  const [, sign = '', whole, cents = ''] =
    /^([-−]?)[\p{Sc}\s]*(\d+|\d{1,3}(?:[\s.,'’]\d{3})+)(?:[.,](\d{1,2}))?[\p{Sc}%\s]*$/u.exec(text) ?? []
  return whole && `${sign && '-'}${whole.replace(/\D/g, '')}.${cents.replace(/0+$/, '')}`
}

/** Letters and digits, a code in groups, a time, or a telephone's digits with their marks. */
const CODE =
  /^(?=.*\d)[\p{L}\d ]+$|^(?=.*\d)(?=.*\p{L})[\p{L}\d]+(?:-[\p{L}\d]+)+$|^\d?\d:\d\d$|^\+?(?:[ ()./-]*\d){7,}$/u

/** The text without what a page may rewrite: spaces, curly quotes, and the sign or scheme that it shows by itself. */
const plain = (text: string) =>
  comparableText(text)
    .replace(/ ?([^\p{L}\p{N} ]) ?/gu, '$1')
    .replace(/^(?:https?:\/\/|[@#])(?=.)|(?<=.)\/$/g, '')

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** Whether the field shows the text, perhaps in the page's own form: a phone number in groups, a name in capitals. */
function isKept(text: string, value: string, isEditor: boolean): boolean {
  // An editor turns "- milk" into an item of a list, and "**now**" into bold text.
  if (isEditor && lettersOf(text)) return lettersOf(text) === lettersOf(value)
  const [amount, shownAmount] = [amountOf(text.trim()), amountOf(value.trim())]
  if (amount && shownAmount) return amount === shownAmount
  const withoutMarks = (code: string) => code.replace(/[\s():./-]/g, '')
  const [typed, shown] = [plain(text), plain(value)]
  return typed === shown || (CODE.test(text.trim()) && withoutMarks(typed) === withoutMarks(shown))
}

/** Replaces the field's text, and checks that the page keeps it. */
export function fillField(element: Element, text: string): ActReply {
  if (isSecure(element)) return refusal('secure-field')
  const value = setText(element, text)
  if (value === undefined) return refusal('not-editable')
  return isKept(text, value, isEditableContent(element))
    ? { ok: true, readback: { value } }
    : refusal('fill-not-verified')
}
