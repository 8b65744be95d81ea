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

/** Holds a button or menu item whose label, or whose dialog's text, says that it sends, deletes or pays. */
export function labelHold(control: DangerControl, rows: readonly GuideElement[]): DangerHold | undefined {
  const { tag = '' } = control
  const label = control.label.trim().slice(0, LABEL_MAX)
  if (DRAWN_TAG_RE.test(tag) && SEND_LABEL_RE.test(label)) return { danger: 'publish', label }
  if (!COMMAND_TAG_RE.test(tag)) return undefined
  const inContext = confirmDangerInContext(control, rows)
  if (inContext) return { danger: inContext.danger, label }
  if (!labelIsDangerous(label)) return undefined
  const effect = inferCommitEffectFromLabel({ label })
  if (effect === 'money') return { danger: 'money', label }
  return { danger: effect === 'send' || effect === 'publish' ? 'publish' : 'destructive', label }
}
