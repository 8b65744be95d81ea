import { centreInside, type Frame, grown, liesInside, validFrame } from '../../../../shared/desktop/frame.ts'
import { AX_TEXT_TAGS, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { PointHit } from './point-hit.ts'

const NEAR_PT = 3
const MOVE_MARGIN_PT = 6
/** The row list and the hit test name these differently. */
const RENAMED_TAGS = ['tab', 'radio', 'row', 'cell', 'listitem', 'text', 'statictext', 'heading']
const STATIC_TEXT_TAGS = ['text', 'statictext']
/** What may lie between a control and its text. */
const PASSIVE_TAGS = [...AX_TEXT_TAGS, 'group', 'generic']
const FIELD_TAGS = ['textfield', 'textarea', 'combobox', 'searchfield']
/** Labels are truncated in row lists, so a prefix of this length stands for the whole label. */
const CUT_LABEL_MIN = 40

export type AimedRow = Partial<Pick<GuideElement, 'bbox' | 'tag' | 'label' | 'value' | 'target' | 'source'>>
export type TargetVerdict = 'same' | 'covered' | 'target-changed' | 'different-element'

export interface CompareContext {
  selfPid?: number
  /** The changed rectangle around the point. */
  patch?: Frame | null
  /** What the observation that the model aimed with showed. */
  seen?: { windows?: readonly { id?: number; pid?: number }[]; pids?: readonly number[] }
  /** The window of that observation. */
  owner?: { windowId?: number } | null
}

const fold = (label = '') => oneLine(label).toLowerCase()
const near = (one: number, other: number) => Math.abs(one - other) <= NEAR_PT
const inside = (inner: Frame, outer: Frame) => liesInside(inner, grown(outer, NEAR_PT))
export const comparableRow = ({ source, target }: AimedRow) =>
  source !== 'pixel' && (target?.source ?? 'ax') === 'ax'

const labelIsValue = ({ tag = '', label, value }: AimedRow) =>
  FIELD_TAGS.includes(tag) && (value === undefined || fold(value) === fold(label))

export function labelsCompatible(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one]
  return short === long || short === '' || (short.length >= CUT_LABEL_MIN && long.startsWith(short))
}

/** Whether the label contains the caption as whole words. */
export const holderLabelHolds = (label: string, caption: string) => ` ${label} `.includes(` ${caption} `)

/** Whether the element under the point is a text or picture in the row's own control, whose name may be another one. */
export function isTextInRow({ tag, label }: AimedRow, hit: PointHit): boolean {
  const control = hit.around?.find((each) => !PASSIVE_TAGS.includes(each.tag))
  const isContent = AX_TEXT_TAGS.has(hit.tag ?? '') || hit.tag === 'image'
  return isContent && control?.tag === tag && fold(control?.label) === fold(label)
}

function isCovered(aimed: AimedRow, { pid, window }: PointHit, { seen, owner }: CompareContext): boolean {
  const windowId = window?.id ?? 0
  const windowSeen =
    windowId > 0 &&
    seen?.windows?.some(
      (each) => each.id === windowId && (!each.pid || !window?.pid || each.pid === window.pid),
    )
  if (windowSeen) return false
  const aimedPid = aimed.target?.pid
  if (aimedPid && pid && aimedPid !== pid && !seen?.pids?.includes(pid)) return true
  const ownerId = owner?.windowId ?? 0
  return !!seen && ownerId > 0 && windowId > 0 && ownerId !== windowId
}

/** Compares the row that the model aimed at with what is under the point now; null when it can't tell. */
export function compareTarget(
  aimed: AimedRow,
  hit: PointHit,
  context: CompareContext = {},
): TargetVerdict | null {
  const { selfPid, patch } = context
  const [box, frame] = [validFrame(aimed.bbox), validFrame(hit.frame)]
  if (!comparableRow(aimed) || !box || !frame) return null
  if (selfPid !== undefined && (hit.pid === selfPid || hit.window?.pid === selfPid)) return null

  const [aimedLabel, hitLabel] = [fold(aimed.label), fold(hit.label)]
  const big = !!patch && inside(patch, box)
  const tagsAgree = !aimed.tag || !hit.tag || RENAMED_TAGS.includes(aimed.tag) || aimed.tag === hit.tag
  const labelsAgree = labelsCompatible(aimedLabel, hitLabel)
  const bothNamed = aimedLabel !== '' && hitLabel !== ''
  const sameFrame = inside(frame, box) && inside(box, frame)
  const captionMatch =
    bothNamed &&
    (hit.role === 'AXStaticText' ||
      [hit.tag, aimed.tag].some((tag = '') => STATIC_TEXT_TAGS.includes(tag))) &&
    (holderLabelHolds(aimedLabel, hitLabel) || holderLabelHolds(hitLabel, aimedLabel))
  const sameSize = near(box.w, frame.w) && near(box.h, frame.h)

  if (!big && sameFrame && (labelsAgree || captionMatch || isTextInRow(aimed, hit))) return 'same'
  if (!big && tagsAgree && labelsAgree && bothNamed && sameSize) return 'same'
  // Tested before the next line: another app's small control can lie within the aimed rectangle, too.
  if (isCovered(aimed, hit, context)) return 'covered'
  if (big) return null
  if (!sameFrame && inside(frame, box)) return 'same'
  if (sameFrame) return labelIsValue(aimed) ? null : 'target-changed'
  return inside(box, frame) ? null : 'different-element'
}

export const hitEncloses = (aimed: Frame, hit: Frame): boolean => inside(aimed, hit)

/** Whether the element under the point lies away from the aimed rectangle. */
export function hitMoved(aimed: Frame, hit: Frame): boolean {
  if (hitEncloses(aimed, hit) || centreInside(hit, grown(aimed, MOVE_MARGIN_PT))) return false
  return Math.max(Math.abs(hit.x - aimed.x), Math.abs(hit.y - aimed.y)) > 2 * MOVE_MARGIN_PT
}
