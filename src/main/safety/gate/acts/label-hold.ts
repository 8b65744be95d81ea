import type { ElementFacts } from '../../../../shared/desktop/guide-element.ts'
import { visibleLabel } from '../../../../shared/desktop/visible-label.ts'
import { confirmDangerInContext, type DangerControl } from '../../../desktop/guards/danger-in-context.ts'
import { labelIsDangerous } from '../../../desktop/menus/dangerous-labels.ts'
import { foreignEffect } from '../../../desktop/menus/label-words.ts'
import type { DangerHold } from '../enforced-outcome.ts'
import { inferCommitEffectFromLabel } from '../facts/commit-labels.ts'

const LABEL_MAX = 80
export const BUTTON_ROLE_RE = /^AX(?:Menu)?Button$/i
const COMMAND_TAG_RE = /^(?:ax)?(?:button|menubutton|splitbutton|menuitem)$/i

/** Pages and chat apps draw buttons from pictures and plain text, which count only by a whole label such as "Send". */
const DRAWN_TAG_RE = /^(?:ax)?(?:image|group|generic|(?:static)?text)$/i
const SEND_LABEL_RE =
  /^(?:send|submit|post|publish|tweet)(?: (?:now|it|message|reply|comment|e-?mail|mail))?$/i

/** Some pages delete or pay by a link. Most other links only lead to a page, even one that is called "Post" or "Buy". */
const LINK_TAG_RE = /^(?:ax)?link$/i
const WHOLE_LABELS: readonly [DangerHold['danger'], RegExp][] = [
  [
    'destructive',
    /^(?:(?:delete|remove|erase|discard)(?: (?:it|this|all|permanently|forever|post|page|comment|message|item|draft|account))*|(?:move to|empty) (?:the )?(?:trash|bin))[.!…]*$/i,
  ],
  [
    'money',
    /^(?:pay(?: now| [$€£¥] ?[\d.,]+)?|(?:confirm|buy|finish) (?:and|&) pay|(?:place|confirm|complete|submit) (?:an |the |my |your )?(?:order|payment|purchase))[.!…]*$/i,
  ],
]

const FOREIGN_DANGERS = { money: 'money', delete: 'destructive', send: 'publish' } as const

/** Holds a button or menu item whose label, or whose dialog's text, says that it sends, deletes or pays. */
export function labelHold(control: DangerControl, rows: readonly DangerControl[]): DangerHold | undefined {
  const { tag = '' } = control
  const label = visibleLabel(control.label).slice(0, LABEL_MAX)
  const isDrawn = DRAWN_TAG_RE.test(tag)
  if (isDrawn && SEND_LABEL_RE.test(label)) return { danger: 'publish', label }
  if (!COMMAND_TAG_RE.test(tag)) {
    if (!isDrawn && !LINK_TAG_RE.test(tag)) return undefined
    const foreign = foreignEffect(label, { isWhole: true })
    const danger =
      WHOLE_LABELS.find(([, pattern]) => pattern.test(label))?.[0] ??
      (foreign && (isDrawn || foreign !== 'send') ? FOREIGN_DANGERS[foreign] : undefined)
    return danger && { danger, label }
  }
  const inContext = confirmDangerInContext(control, rows)
  if (inContext) return { danger: inContext.danger, label }
  if (!labelIsDangerous(label)) return undefined
  const effect = inferCommitEffectFromLabel({ label })
  if (effect === 'money') return { danger: 'money', label }
  return { danger: effect === 'send' || effect === 'publish' ? 'publish' : 'destructive', label }
}

interface Row extends DangerControl {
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

/** Outside a text field, Return presses the focused button or the dialog's default one. */
export function returnHold(
  focus: { role?: string; label?: string } | null,
  rows: readonly Row[],
): DangerHold | undefined {
  const { role = '', label = '' } = focus ?? {}
  const focused = BUTTON_ROLE_RE.test(role) ? [{ tag: role, label }] : []
  const defaults = rows.filter(({ ax }) => ax?.isDefault && !ax.blocked)
  const buttons = [...focused, ...(defaults.length > 0 ? defaults : buttonsOfDialog(rows, role))]
  const holds = buttons.flatMap((button) => labelHold(button, rows) ?? [])
  return BY_SERIOUSNESS.flatMap((danger) => holds.find((hold) => hold.danger === danger) ?? [])[0]
}
