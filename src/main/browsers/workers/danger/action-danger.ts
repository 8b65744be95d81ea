import { oneLine } from '../../../../shared/util/one-line.ts'
import { confirmDangerInContext } from '../../../desktop/guards/danger-in-context.ts'
import { labelIsDangerous } from '../../../desktop/menus/dangerous-labels.ts'
import { FILTERS, onlyWordsOf, wordsOf } from '../../../desktop/menus/label-words.ts'
import type { ControlAct, ControlFacts } from '../../page-scripts/contract.ts'
import { isMessageField } from './message-fields.ts'
import { pressedKey } from './pressed-key.ts'

const [PAY, REMOVE, SEND] = [wordsOf('pay'), wordsOf('remove', 'signOut'), wordsOf('send', 'reply')]
/** Beside the acts that count in every application, these change something for other people or end the sign-in. */
const IN_ACCOUNTS =
  /^(?:(?:sign|log) ?(?:out|off)|reply|comment|share now|apply now|paypal|(?:confirm |squash and |rebase and )?merge\b(?! (?:cells?|tables?|fields?|layers?)\b)|approve|reject|refund|withdraw|reserve|invite|deploy|authori[sz]e|grant(?: access)?)\b(?! history\b)/i
const SUBMIT = /^(?:submit|send|go)$/i
const ONLY_SEND = onlyWordsOf('send', 'reply')
/** A link with such a label mostly opens a page. These do what they say. */
const LINK_ACTS =
  /^(?:(?:delete|remove|erase)(?: (?:it|this|permanently|forever|post|comment|message|account))*|(?:sign|log) ?out|pay(?: now)?|(?:place|confirm|complete|submit) (?:my |your |the )?(?:order|payment|purchase|booking)|(?:jetzt )?(?:zahlungs|kosten)pflichtig (?:bestellen|buchen|kaufen))[.!…]*$/i
/** A link whose address names a deletion as its action: "?action=trash", "/posts/7/delete". */
const DELETING_ADDRESS =
  /[?&](?:action|cmd|do|op|task)=(?:delete|destroy|erase|remove|trash)\b|\/(?:delete|destroy|remove)\/?(?:[?#]|$)/i
const ONLY_REMOVE = onlyWordsOf('remove', 'signOut')

/** What the page's author calls a control that shows only a picture. */
const ICON_ACTS = /trash|delete|remove|send|submit|pay|buy|publish|paper-?plane/i
const ICON_SIGNS = /[🗑➤✉📤]/u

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
const confirmsDanger = (label: string, context: string): boolean =>
  confirmDangerInContext({ label }, [{ label: context }]) !== null

/** Whether a control without words pays, deletes or sends, by its picture and the names in the page's code. */
function iconIsDangerous({ label, hint = '', form }: Pick<ControlFacts, 'label' | 'hint' | 'form'>): boolean {
  if (/[\p{L}\p{N}]/u.test(label)) return false
  return ICON_SIGNS.test(label) || (!form?.isSearch && ICON_ACTS.test(hint) && !/search/i.test(hint))
}

const isButtonLike = ({ tag, role, type = '' }: Pick<ControlFacts, 'tag' | 'role' | 'type'>): boolean =>
  /^(?:button|a|summary)$/i.test(tag) ||
  /^(?:button|link|checkbox|radio|switch|menuitem.*|tab|option)$/i.test(role) ||
  (/^input$/i.test(tag) && /^(?:submit|button|reset|image|checkbox|radio)$/i.test(type))

/** A field of several lines. */
const isEditor = ({ tag, role }: Pick<ControlFacts, 'tag' | 'role'>): boolean =>
  /^textarea$/i.test(tag) || (/^textbox$/i.test(role) && !/^input$/i.test(tag))

/** A field that takes text, so that the keys that delete elsewhere only write there. */
const isTextField = (facts: Pick<ControlFacts, 'tag' | 'role' | 'type'>): boolean =>
  isEditor(facts) ||
  /^(?:searchbox|combobox|spinbutton)$/i.test(facts.role) ||
  (/^input$/i.test(facts.tag) && !isButtonLike(facts))

type Action = Pick<ControlAct, 'action' | 'key'> & Omit<ControlFacts, 'isPassword'>

/**
 * Returns the name of the control or form that would pay, delete, send or publish something in the user's account. It
 * judges the control by its name, its role, its form and the text around it.
 */
export function userBrowserActionDanger(facts: Action): string | undefined {
  const { action, context, leadsTo, form, type = '' } = facts
  const label = facts.label.trim()
  const key = action === 'press' ? pressedKey(facts.key) : ''
  const isEnter = key === 'enter'
  // Many editors send with Control or Command, whichever control has the focus.
  if (isEnter && /.\+./.test(facts.key ?? '')) return label || 'this field'
  // Enter on a box submits its form, and ticks nothing.
  const isPressedBy = isEnter ? !/^(?:checkbox|radio)$/i.test(type) : key === 'space'
  if (action === 'click' || (isPressedBy && isButtonLike(facts))) {
    const name = label || 'this control'
    if (leadsTo) {
      const acts = LINK_ACTS.test(label) || ONLY_REMOVE.test(label) || DELETING_ADDRESS.test(leadsTo)
      return acts ? name : undefined
    }
    const submits = form && /^(?:submit|image)$/i.test(type)
    if (submits && (form.takesCard || (!label && !form.isSearch))) return name
    if (submits && form.isSearch && (SUBMIT.test(label) || ONLY_SEND.test(label))) return undefined
    if (userBrowserLabelIsDangerous(label) || iconIsDangerous(facts)) return name
    return confirmsDanger(label, context) ? name : undefined
  }
  // Mail and file applications delete what is selected.
  if (/^(?:delete|backspace|#)$/.test(key)) return isTextField(facts) ? undefined : facts.key
  if (!isEnter) return undefined
  // Some search fields are fields of several lines.
  if (form?.isSearch && !form.takesCard) return undefined
  // Enter sends the message in many chats, and a line break can be typed as text.
  if (isEditor(facts) || isMessageField(facts)) return label || 'this field'
  // Elsewhere it submits the field's form.
  if (!form) return undefined
  const submit = form.submit?.trim() ?? ''
  if (form.takesCard) return submit || 'this form'
  if (userBrowserLabelIsDangerous(submit)) return submit
  return confirmsDanger(submit || 'OK', context) ? submit || 'this form' : undefined
}
