import { oneLine } from '../../../../shared/util/one-line.ts'
import { confirmDangerInContext } from '../../../desktop/guards/danger-in-context.ts'
import { labelIsDangerous } from '../../../desktop/menus/dangerous-labels.ts'
import type { ControlAct, ControlFacts } from '../../page-scripts/contract.ts'
import { onlyWordsOf, wordsOf } from './words.ts'

const [PAY, REMOVE, SEND] = [wordsOf('pay'), wordsOf('remove'), wordsOf('send')]
const CONFIRM = onlyWordsOf('confirm')
/** Beside the acts that count in every application, these change something for other people or end the sign-in. */
const IN_ACCOUNTS =
  /^(?:(?:sign|log) ?(?:out|off)|reply|comment|repost|retweet|share now|apply now|cancel (?:my |the )?(?:order|booking|subscription|membership|plan)|close (?:my )?account)\b/i
const SUBMIT = /^(?:submit|send|go)$/i
const ONLY_SEND = onlyWordsOf('send')
/** Clearing a filter deletes nothing: "Filter löschen", "Borrar filtros". */
const FILTERS = /filt[erw]|фильтр|фільтр|筛选|篩選|絞り込み|필터/i
/** A link with such a label mostly opens a page. These do what they say. */
const LINK_ACTS =
  /^(?:(?:delete|remove|erase)(?: (?:it|this|permanently|forever|post|comment|message|account))*|(?:sign|log) ?out|pay(?: now)?|(?:place|confirm|complete|submit) (?:my |your |the )?(?:order|payment|purchase|booking))[.!…]*$/i
const ONLY_REMOVE = onlyWordsOf('remove')

const AMOUNT = /\p{Sc}\s?\d|\d\s?(?:\p{Sc}|EUR|USD|GBP|CHF|kr|zł|Kč|руб|грн)/u

const TOTAL =
  /total|summe|gesamt|importe|suma\b|razem|celkem|totalt|summa|yhteensä|toplam|итого|всього|σύνολο|סה"כ|المجموع|tổng|合計|合计|总计|總計|합계/iu

/** A notice about cookies says how to delete them. */
const COOKIES = /cookie|куки|クッキー|쿠키/i

/** Whether a control's name alone says that it pays, deletes, sends or publishes, in any common language. */
export function userBrowserLabelIsDangerous(text: string): boolean {
  const label = oneLine(text)
  return (
    labelIsDangerous(label) ||
    [IN_ACCOUNTS, PAY, SEND].some((pattern) => pattern.test(label)) ||
    (REMOVE.test(label) && !FILTERS.test(label))
  )
}

/** "OK" beside a price or a warning does what the text says. */
function confirmsDanger(label: string, context: string): boolean {
  if (confirmDangerInContext({ label }, [{ label: context }])) return true
  if (!CONFIRM.test(label)) return false
  if (AMOUNT.test(context) && (PAY.test(context) || TOTAL.test(context))) return true
  return REMOVE.test(context) && !COOKIES.test(context)
}

const isButtonLike = ({ tag, role, type = '' }: Pick<ControlFacts, 'tag' | 'role' | 'type'>): boolean =>
  /^(?:button|a|summary)$/i.test(tag) ||
  /^(?:button|link|checkbox|radio|switch|menuitem.*|tab|option)$/i.test(role) ||
  (/^input$/i.test(tag) && /^(?:submit|button|reset|image|checkbox|radio)$/i.test(type))

/** A field of several lines. */
const isEditor = ({ tag, role }: Pick<ControlFacts, 'tag' | 'role'>): boolean =>
  /^textarea$/i.test(tag) || (/^textbox$/i.test(role) && !/^input$/i.test(tag))

const isActivation = (key = ''): boolean => /^(?:enter|return| |space|spacebar)$/i.test(key)

type Action = Pick<ControlAct, 'action' | 'key'> & Omit<ControlFacts, 'isPassword'>

/**
 * Returns the name of the control or form that would pay, delete, send or publish something in the user's account. It
 * judges the control by its name, its role, its form and the text around it.
 */
export function userBrowserActionDanger(facts: Action): string | undefined {
  const { action, key, context, leadsTo, form } = facts
  const label = facts.label.trim()
  const presses = action === 'click' || (action === 'press' && isActivation(key) && isButtonLike(facts))
  if (presses) {
    const name = label || 'this control'
    if (leadsTo) return LINK_ACTS.test(label) || ONLY_REMOVE.test(label) ? name : undefined
    const submits = form && /^(?:submit|image)$/i.test(facts.type ?? '')
    if (submits && form.takesCard) return name
    if (submits && form.isSearch && (SUBMIT.test(label) || ONLY_SEND.test(label))) return undefined
    return userBrowserLabelIsDangerous(label) || confirmsDanger(label, context) ? name : undefined
  }
  if (action !== 'press' || !/^(?:enter|return)$/i.test(key ?? '')) return undefined
  // Some search fields are fields of several lines.
  if (form?.isSearch && !form.takesCard) return undefined
  // Enter sends the message in many chats, and a line break can be typed as text.
  if (isEditor(facts)) return label || 'this field'
  // Elsewhere it submits the field's form.
  if (!form) return undefined
  const submit = form.submit?.trim() ?? ''
  if (form.takesCard) return submit || 'this form'
  if (userBrowserLabelIsDangerous(submit)) return submit
  return confirmsDanger(submit || 'OK', context) ? submit || 'this form' : undefined
}
