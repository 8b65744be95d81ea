import { type Frame, grown, liesInside } from '../../../../shared/desktop/frame.ts'
import { AX_TEXT_TAGS } from '../../../../shared/desktop/guide-element.ts'

const MARGIN_PX = 3
const PRESSED_TAG =
  /^(?:ax)?(?:(?:menu|popup|split|radio)?button|link|menuitem|tab|checkbox|radio|switch|toggle)$/i

interface Row {
  tag: string
  bbox: Frame
}

/**
 * The row that a press on this one presses. Accessibility trees list a control's caption and picture as elements of
 * their own, inside the control.
 */
export function pressedRow<Pressed extends Row>(rows: readonly Pressed[], row: Pressed): Pressed {
  if (!AX_TEXT_TAGS.has(row.tag) && row.tag !== 'image') return row
  const around = rows.filter(
    (each) => each !== row && PRESSED_TAG.test(each.tag) && liesInside(row.bbox, grown(each.bbox, MARGIN_PX)),
  )
  return around.sort((one, other) => one.bbox.w * one.bbox.h - other.bbox.w * other.bbox.h)[0] ?? row
}
