import type { ElementFacts } from '../../../../shared/desktop/guide-element.ts'
import { visibleLabel } from '../../../../shared/desktop/visible-label.ts'
import type { LabelledElement } from '../../../../shared/safety/press/agreed-effect.ts'
import { isSerious, type PressedControl, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import type { DangerHold } from '../enforced-outcome.ts'
import { detectPromptFacts } from './prompt-facts.ts'

const LABEL_MAX = 80
export const BUTTON_ROLE_RE = /^AX(?:Menu)?Button$/i
const COMMAND_TAG_RE = /^(?:ax)?(?:button|menubutton|splitbutton|menuitem)$/i

const DANGERS = { money: 'money', delete: 'destructive', send: 'publish', publish: 'publish' } as const

/**
 * Holds a control whose label, or whose dialog's text, says that it sends, deletes or pays. The gate asks about a
 * permission in its own words (`prompt-facts.ts`).
 */
export function labelHold(control: PressedControl, rows: readonly LabelledElement[]): DangerHold | undefined {
  const effect = pressEffect(control, rows)
  if (!isSerious(effect) || effect === 'grant') return undefined
  return { danger: DANGERS[effect], label: visibleLabel(control.label).slice(0, LABEL_MAX) }
}

interface Row extends LabelledElement {
  ax?: Pick<ElementFacts, 'isDefault' | 'blocked'>
}

const CANCELS =
  /^(?:cancel|not now|abbrechen|annuler|cancelar|annulla|annuleren|annuleer|avbryt|annuller|anuluj|zrušit|iptal|отмена|キャンセル|取消|취소)[.…]*$/i
/** With the focus on one of these, Return belongs to it. */
const TAKES_RETURN_RE = /^ax(?:link|row|outlinerow|cell|list|table|outline|browser|webarea|menuitem)$/i
const BY_SERIOUSNESS: readonly DangerHold['danger'][] = ['money', 'destructive', 'publish']

/** The buttons of a dialog that does not say which one Return presses. */
function buttonsOfDialog(rows: readonly Row[], focusRole: string): readonly Row[] {
  const reachable = rows.filter(({ ax }) => !ax?.blocked)
  const buttons = reachable.filter(({ tag = '' }) => COMMAND_TAG_RE.test(tag))
  const isDialog = reachable.length < rows.length || buttons.some(({ label }) => CANCELS.test(label.trim()))
  return isDialog && !TAKES_RETURN_RE.test(focusRole) ? buttons : []
}

interface Focus {
  role?: string
  label?: string
}

/** Outside a text field, Return presses the focused button or the dialog's default one. */
function buttonsOfReturn(focus: Focus | null, rows: readonly Row[]): readonly Row[] {
  const { role = '', label = '' } = focus ?? {}
  const focused = BUTTON_ROLE_RE.test(role) ? [{ tag: role, label }] : []
  const defaults = rows.filter(({ ax }) => ax?.isDefault && !ax.blocked)
  return [...focused, ...(defaults.length > 0 ? defaults : buttonsOfDialog(rows, role))]
}

export function returnHold(focus: Focus | null, rows: readonly Row[]): DangerHold | undefined {
  const holds = buttonsOfReturn(focus, rows).flatMap((button) => labelHold(button, rows) ?? [])
  return BY_SERIOUSNESS.flatMap((danger) => holds.find((hold) => hold.danger === danger) ?? [])[0]
}

/** The permission that Return grants outside a text field. */
export const returnPrompt = (focus: Focus | null, rows: readonly Row[]) =>
  buttonsOfReturn(focus, rows).flatMap(({ label }) => detectPromptFacts(label, rows) ?? [])[0]
