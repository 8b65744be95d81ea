import { type Frame, grown, liesInside } from '../../../../shared/desktop/frame.ts'
import { AX_TEXT_TAGS, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import {
  comparableRow,
  hitEncloses,
  hitMoved,
  holderLabelHolds,
  isTextInRow,
  labelsCompatible,
} from '../../../desktop/perception/elements/compare-target.ts'
import type { PointHit } from '../../../desktop/perception/elements/point-hit.ts'
import { controlOfElement } from '../facts/observed.ts'
import { pressedRow } from '../facts/pressed-row.ts'
import type { GateControl } from '../facts/vocabulary.ts'

const LABEL_MAX = 80
const BOX_MARGIN_PX = 6
const ANCESTOR_FACTOR = 1.4
const CAPTION_SHRINK_PX = 4
const CONTAINER_MIN = { w: 400, h: 200 }
const CONTAINED_SHARE = 0.6

const CONTAINER_TAGS = ['group', 'webarea', 'scrollarea', 'document', 'window']
export const COARSE_TAGS: readonly string[] = [...CONTAINER_TAGS, 'generic']

/** What lies under a point now, compared with what the observation showed there. */
export interface PointInspection {
  shifted: boolean
  cached?: GuideElement
  hit: PointHit | null
  control?: GateControl
  label: string
  tag: string
  textBox: boolean
}

export const boxContains = (outer: Frame, inner: Frame): boolean =>
  liesInside(inner, grown(outer, BOX_MARGIN_PX))

export const hitTag = ({ tag, role }: PointHit): string => (tag || role).replace(/^AX/, '').toLowerCase()

const isTextBox = ({ tag }: GuideElement) => /text ?(?:area|field)|textbox|searchfield/i.test(tag)

function isCoarseAncestor({ bbox }: GuideElement, hit: PointHit): boolean {
  const { frame } = hit
  if (!frame || !COARSE_TAGS.includes(hitTag(hit)) || !boxContains(frame, bbox)) return false
  return frame.w >= ANCESTOR_FACTOR * bbox.w || frame.h >= ANCESTOR_FACTOR * bbox.h
}

/** The hit is the row's own caption, or a small element of a row that is a large container. */
function isPartOfRow({ bbox, tag, label }: GuideElement, hit: PointHit, frame: Frame): boolean {
  const isCaption =
    hitEncloses(frame, bbox) &&
    holderLabelHolds(fold(label), fold(hit.label)) &&
    (['statictext', 'group'].includes(hitTag(hit)) ||
      hit.role === 'AXStaticText' ||
      Math.max(bbox.w - frame.w, bbox.h - frame.h) > CAPTION_SHRINK_PX)
  const isContained =
    boxContains(bbox, frame) &&
    CONTAINER_TAGS.includes(tag) &&
    bbox.w >= CONTAINER_MIN.w &&
    bbox.h >= CONTAINER_MIN.h &&
    (frame.w < CONTAINED_SHARE * bbox.w || frame.h < CONTAINED_SHARE * bbox.h)
  return isCaption || isContained
}

const fold = (label: string) => oneLine(label).toLowerCase()

function hasShifted(cached: GuideElement, hit: PointHit): boolean {
  const { frame } = hit
  if (!frame || !comparableRow(cached) || isPartOfRow(cached, hit, frame)) return false
  const [before, now] = [fold(cached.label), fold(hit.label)]
  const labelDiffers =
    before !== '' &&
    !labelsCompatible(before, now) &&
    !isTextBox(cached) &&
    !(hitEncloses(cached.bbox, frame) && holderLabelHolds(now, before))
  return labelDiffers || hitMoved(cached.bbox, frame)
}

/**
 * Compares the observation's row at a point with a fresh hit test, and names the control that an act would hit. `rows`
 * are those of the observation, in which the point's row may be the caption of a control.
 */
export function inspectPoint(
  cached: GuideElement | undefined,
  hit: PointHit | null,
  rows: readonly GuideElement[] = [],
): PointInspection {
  const pressed = cached && pressedRow(rows, cached)
  const seen = hit && AX_TEXT_TAGS.has(hitTag(hit)) ? cached : pressed
  // A hit on a large container, or on a button's caption, says less about the control than the row does.
  const isVague =
    !!seen &&
    !!hit &&
    (isCoarseAncestor(seen, hit) ||
      isCaptionOfControl(seen, hit) ||
      isSameCaption(seen, hit) ||
      isTextInRow(seen, hit))
  const own = isVague ? null : hit
  const tag = own?.tag || own?.role
  const label = own?.label || pressed?.label || cached?.label || ''
  const control = controlOfElement(tag ? { ...pressed, tag, label } : pressed)
  return {
    shifted: !!seen && !!own && hasShifted(seen, own),
    cached,
    hit,
    control,
    label: label.slice(0, LABEL_MAX),
    tag: tag || pressed?.tag || 'control',
    textBox: !!control?.in_field || (!!pressed && isTextBox(pressed)),
  }
}

const isSameCaption = ({ tag, label }: GuideElement, hit: PointHit) =>
  AX_TEXT_TAGS.has(tag) && AX_TEXT_TAGS.has(hitTag(hit)) && labelsCompatible(fold(label), fold(hit.label))

const isCaptionOfControl = (cached: GuideElement, hit: PointHit) =>
  !!hit.frame && !CONTAINER_TAGS.includes(cached.tag) && isPartOfRow(cached, hit, hit.frame)
