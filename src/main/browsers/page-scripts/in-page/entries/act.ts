import type { Frame } from '../../../../../shared/desktop/frame.ts'
import type { ActReply, BrowserActRequest } from '../../contract.ts'
import { clickBox } from '../dom/boxes.ts'
import { isDisabled, labelOf, shownValue } from '../dom/facts.ts'
import { fillField } from '../dom/fill-field.ts'
import { chooseOption, press } from '../dom/input.ts'
import { stored } from '../page-state.ts'

/** A browser opens a list, a picker or a new tab only for a real click. */
const NEEDS_POINTER =
  'select, input:not([type=button], [type=submit], [type=reset], [type=image], [type=checkbox], [type=radio]), a[target=_blank]'
const MOVE_TOLERANCE_PX = 4

const refusal = (error: string, why?: string): ActReply => ({ ok: false, error, why })
const stale = (why: string) => refusal('stale-target', why)
const hasMoved = (before: Frame, now: Frame) =>
  Math.hypot(now.x - before.x, now.y - before.y) > MOVE_TOLERANCE_PX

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

  if (action === 'fill') return fillField(element, text)
  if (action === 'select') return select(element, text)
  if (action === 'click' && !element.matches(NEEDS_POINTER)) return { ok: true, readback: press(element) }
  // The caller goes on at the place where the control was read.
  if (document.hidden) return stale('hidden')
  if (hasMoved(seen.box, box)) return stale('moved')
  return action === 'verify' ? { ok: true, readback: {} } : refusal('needs-pointer')
}
