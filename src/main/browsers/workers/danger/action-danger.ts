import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { signsOut } from '../../../../shared/safety/press/signs-out.ts'
import type { ControlAct, ControlFacts } from '../../page-scripts/contract.ts'
import { isMessageField } from './message-fields.ts'
import { pressedKey } from './pressed-key.ts'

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

/** Whether a press of the control would pay, delete, send, publish or grant something, or end the sign-in. */
function pressIsDangerous({
  label,
  type = '',
  hint,
  context,
  leadsTo,
  form,
  isFilled = true,
}: Action): boolean {
  const control = {
    label,
    tag: leadsTo ? 'link' : 'button',
    hint,
    leadsTo,
    form: form && { ...form, isSubmitted: /^(?:submit|image)$/i.test(type) },
    isFilled,
  }
  // A task must not end the sign-in that the user will need again.
  return signsOut(label, !!leadsTo) || isSerious(pressEffect(control, [{ label: context }]))
}

/**
 * Returns the name of the control or form that would pay, delete, send or publish something in the user's account. It
 * judges the control by its name, its role, its form and the text around it.
 */
export function userBrowserActionDanger(facts: Action): string | undefined {
  const { action, form, type = '' } = facts
  const label = facts.label.trim()
  const key = action === 'press' ? pressedKey(facts.key) : ''
  const isEnter = key === 'enter'
  // Many editors send with Control or Command, whichever control has the focus.
  if (isEnter && /.\+./.test(facts.key ?? '')) return label || 'this field'
  // Enter on a box submits its form, and ticks nothing.
  const isPressedBy = isEnter ? !/^(?:checkbox|radio)$/i.test(type) : key === 'space'
  if (action === 'click' || (isPressedBy && isButtonLike(facts)))
    return pressIsDangerous({ ...facts, label }) ? label || 'this control' : undefined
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
  const presses = { ...facts, label: submit || 'OK', type: 'submit', leadsTo: undefined }
  return pressIsDangerous(presses) ? submit || 'this form' : undefined
}
