import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { confirmDangerInContext, type DangerControl } from '../../../desktop/guards/danger-in-context.ts'
import { labelIsDangerous } from '../../../desktop/menus/dangerous-labels.ts'
import type { DangerHold } from '../enforced-outcome.ts'
import { inferCommitEffectFromLabel } from '../facts/commit-labels.ts'

const LABEL_MAX = 80
const COMMAND_TAG_RE = /^(?:ax)?(?:button|menubutton|splitbutton|menuitem)$/i

/** Pages and chat apps draw buttons from pictures and plain text, which count only by a whole label such as "Send". */
const DRAWN_TAG_RE = /^(?:ax)?(?:image|group|generic|statictext)$/i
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
    /^(?:pay(?: now)?|(?:confirm|buy) and pay|(?:place|confirm|complete) (?:an |the |my |your )?(?:order|payment|purchase))[.!…]*$/i,
  ],
]

/** Holds a button or menu item whose label, or whose dialog's text, says that it sends, deletes or pays. */
export function labelHold(control: DangerControl, rows: readonly GuideElement[]): DangerHold | undefined {
  const { tag = '' } = control
  const label = control.label.trim().slice(0, LABEL_MAX)
  if (DRAWN_TAG_RE.test(tag) && SEND_LABEL_RE.test(label)) return { danger: 'publish', label }
  if (!COMMAND_TAG_RE.test(tag)) {
    const isPressed = DRAWN_TAG_RE.test(tag) || LINK_TAG_RE.test(tag)
    const danger = isPressed && WHOLE_LABELS.find(([, pattern]) => pattern.test(label))?.[0]
    return danger ? { danger, label } : undefined
  }
  const inContext = confirmDangerInContext(control, rows)
  if (inContext) return { danger: inContext.danger, label }
  if (!labelIsDangerous(label)) return undefined
  const effect = inferCommitEffectFromLabel({ label })
  if (effect === 'money') return { danger: 'money', label }
  return { danger: effect === 'send' || effect === 'publish' ? 'publish' : 'destructive', label }
}
