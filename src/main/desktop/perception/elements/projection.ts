import type { Rectangle } from '../../../../platform/screen.ts'
import { validFrame } from '../../../../shared/desktop/frame.ts'
import {
  AX_TEXT_TAGS,
  CONTROL_LABEL_MAX,
  type GuideElement,
} from '../../../../shared/desktop/guide-element.ts'
import type { PerceptionRow } from '../../../../shared/desktop/helper/eyes.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { numberOr } from '../../../../shared/util/json.ts'
import { AX_CONTROL_CAP, AX_TEXT_ROW_CAP } from '../../accessibility/completeness.ts'
import { axWinRowFields } from '../../accessibility/row-fields.ts'
import { centreOnDisplay } from '../geometry.ts'

const TEXT_LABEL_MAX = 400
/** The menu bar and its menus may be drawn on another display. */
const MENU_TAGS = ['menubar', 'menuitem']

function toElement(row: PerceptionRow): GuideElement {
  const { label, tag, x, y, w, h, target } = row
  const highlightBbox = validFrame(row.highlightBbox)
  return {
    index: 0,
    label: cutCharsSafe(label, AX_TEXT_TAGS.has(tag) ? TEXT_LABEL_MAX : CONTROL_LABEL_MAX),
    tag,
    bbox: { x: numberOr(x, 0), y: numberOr(y, 0), w: numberOr(w, 0), h: numberOr(h, 0) },
    ...(highlightBbox && { highlightBbox }),
    ...(target?.source === 'ax' && { target }),
    inViewport: true,
    ...axWinRowFields(row),
  }
}

/** Numbers the enabled rows on the display: controls first, then texts. */
export function projectPerceptionRows(rows: readonly PerceptionRow[], display: Rectangle): GuideElement[] {
  const enabled = rows.filter((row) => row && row.enabled !== false)
  const controls = enabled.filter(({ tag }) => !AX_TEXT_TAGS.has(tag)).slice(0, AX_CONTROL_CAP)
  const texts = enabled.filter(({ tag }) => AX_TEXT_TAGS.has(tag)).slice(0, AX_TEXT_ROW_CAP)
  const elements = [...controls, ...texts]
    .map(toElement)
    .filter(({ tag, bbox }) => MENU_TAGS.includes(tag) || centreOnDisplay(bbox, display))
  for (const [index, element] of elements.entries()) element.index = index
  return elements
}
