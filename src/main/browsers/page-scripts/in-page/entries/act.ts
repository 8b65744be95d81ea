import type { Frame } from '../../../../../shared/desktop/frame.ts'
import { comparableText } from '../../../../../shared/desktop/label-match.ts'
import type { ActReply, BrowserActRequest } from '../../contract.ts'
import { clickBox } from '../dom/boxes.ts'
import { isDisabled, isEditableContent, isSecure, labelOf, shownValue } from '../dom/facts.ts'
import { chooseOption, press, setText } from '../dom/input.ts'
import { stored } from '../page-state.ts'

/** A browser opens a list, a picker or a new tab only for a real click. */
const NEEDS_POINTER =
  'select, input:not([type=button], [type=submit], [type=reset], [type=image], [type=checkbox], [type=radio]), a[target=_blank]'
const MOVE_TOLERANCE_PX = 4

const refusal = (error: string, why?: string): ActReply => ({ ok: false, error, why })
const stale = (why: string) => refusal('stale-target', why)
const hasMoved = (before: Frame, now: Frame) =>
  Math.hypot(now.x - before.x, now.y - before.y) > MOVE_TOLERANCE_PX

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

function fill(element: Element, text: string): ActReply {
  if (isSecure(element)) return refusal('secure-field')
  const value = setText(element, text)
  if (value === undefined) return refusal('not-editable')
  return isKept(text, value, isEditableContent(element))
    ? { ok: true, readback: { value } }
    : refusal('fill-not-verified')
}

function select(element: Element, text: string): ActReply {
  if (!(element instanceof HTMLSelectElement)) return refusal('not-editable')
  return chooseOption(element, text)
    ? { ok: true, readback: { value: shownValue(element) } }
    : refusal('no-option')
}

/** Acts on a control of the last digest, if it is still what that digest saw and nothing covers it. */
export default function act({ target, action, text = '' }: BrowserActRequest): ActReply {
  const records = stored('jarn.tab.records')
  if (!records || records.document !== target.document) return refusal('stale-document')
  const seen = records.controls.get(target.id ?? '')
  const element = seen?.element.deref()
  if (!seen || !element?.isConnected) return stale('gone')
  if (labelOf(element) !== seen.label) return stale('label')
  if (isDisabled(element)) return stale('disabled')
  const box = clickBox(element)
  if (!box) return stale('covered')

  if (action === 'fill') return fill(element, text)
  if (action === 'select') return select(element, text)
  if (action === 'click' && !element.matches(NEEDS_POINTER)) return { ok: true, readback: press(element) }
  // The caller goes on at the place where the control was read.
  if (document.hidden) return stale('hidden')
  if (hasMoved(seen.box, box)) return stale('moved')
  return action === 'verify' ? { ok: true, readback: {} } : refusal('needs-pointer')
}
