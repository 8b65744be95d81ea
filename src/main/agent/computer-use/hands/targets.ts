/*
 * Resolves what the model names by id, index, label or region to rows and places on the screen.
 * findAxElement goes from exact ids down to the looser label match, while sameRowIn finds a known
 * row again in a newer list and gives up when it is ambiguous. Highlight input is cut down to a
 * few bounded targets, with regions as fractions of the image. Nothing is kept between calls, and
 * a lookup that fails gives null or undefined.
 */
import type { Frame } from '../../../../shared/desktop/frame.ts'
import {
  AX_TEXT_TAGS,
  type ElementTarget,
  type GuideElement,
} from '../../../../shared/desktop/guide-element.ts'
import { labelMatch } from '../../../../shared/desktop/label-match.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, numberOr } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { isOtherThanBar } from '../../../safety/gate/facts/address-bar.ts'
import type { Point } from '../toolset/members.ts'
import type { FrameGeometry } from './geometry.ts'

const HIGHLIGHTS_MAX = 6

export interface HighlightTarget {
  index?: number
  text?: string
  role?: string
  area?: string
  note?: string
  explanation?: string
  /** In fractions of the image. */
  region?: Frame
}

/** "AXButton" and "button" both become "button". */
export const plainRole = (role: unknown): string => trimmedText(role).toLowerCase().replace(/^ax/, '')

/** The row whose label fits best. Of equal ones, a control comes before a text, and a page's field before the browser's. */
export function rowByLabel<Row extends { label: string; tag?: string; target?: ElementTarget }>(
  rows: readonly Row[],
  label: unknown,
): Row | undefined {
  const wanted = trimmedText(label)
  // Rows that do not match at all drop out here. A control with match 1 ranks 2 + 1 = 3 and a text
  // with match 2 ranks 4, so a better match beats the kind of row. The 8 taken off for
  // isOtherThanBar puts a control with match 2 at -3, yet it still wins when nothing else matches.
  const rated = rows.flatMap((row) => {
    const match = labelMatch(row.label, wanted)
    return match > 0
      ? [
          {
            row,
            rank:
              2 * match + Number(!AX_TEXT_TAGS.has(row.tag ?? '')) - 8 * Number(isOtherThanBar(row, wanted)),
          },
        ]
      : []
  })
  // The sort is stable, so of rows with equal rank the first in the list wins.
  return rated.sort((one, other) => other.rank - one.rank)[0]?.row
}

export function findAxElement(elements: readonly GuideElement[], step: JsonObject): GuideElement | null {
  const { handleId, rowId, index } = step
  // The test of `id` keeps a step without an id from matching a row that has none either.
  const hasId = (element: GuideElement, id: unknown) =>
    !!id && [element.rowId, element.target?.id].some((own) => own === id)
  const role = plainRole(step.role)
  // Without a role each row passes, as every string includes the empty one. A part is enough, so
  // "button" also fits "AXRadioButton". Pixel rows are left out here and can be reached only by an
  // id or index.
  const fits = (element: GuideElement) =>
    element.source !== 'pixel' && plainRole(element.tag || element.role).includes(role)
  const isInReach = ({ ax }: GuideElement) => !ax?.blocked && !ax?.elsewhere
  // The order matters: an id or index names one row, while a label can fit several. Rows that are
  // blocked or elsewhere are not excluded, only tried after those in reach.
  return (
    elements.find((element) => !!handleId && (element.handleId === handleId || hasId(element, handleId))) ??
    elements.find((element) => hasId(element, rowId)) ??
    elements.find((element) => element.index === index) ??
    // A dialog and the window behind it may both have a "Cancel".
    rowByLabel(elements.filter(fits).filter(isInReach), step.label) ??
    rowByLabel(elements.filter(fits), step.label) ??
    null
  )
}

/** Finds a row of an earlier list in a newer one. Null when it is gone, or when several rows look like it. */
export function sameRowIn(elements: readonly GuideElement[], row: GuideElement): GuideElement | null {
  if (elements.includes(row)) return row
  const named = elements.filter(({ tag, label }) => tag === row.tag && label === row.label)
  // A page that does not answer in time is read from the accessibility tree, where its controls have other ids.
  const comparable = named.filter(({ target }) => target?.source === row.target?.source)
  // If a row of the same source has this tag and label, the id must agree as well; another id then
  // means another control. Only when no such row exists do tag and label decide alone.
  const alike =
    comparable.length > 0 ? comparable.filter(({ target }) => target?.id === row.target?.id) : named
  // Two "Delete" buttons that cannot be told apart give null, as acting on the wrong one is worse
  // than finding none.
  return alike.length === 1 ? alike[0]! : null
}

export const centreOf = ({ x, y, w, h }: Frame): Point => [Math.round(x + w / 2), Math.round(y + h / 2)]

export function stableHandleCoordinate(resolved: {
  ok: boolean
  x?: number
  y?: number
  bbox?: Frame
}): Point | null {
  // With NaN for a missing side the sum is finite only if both are given. One coordinate alone is
  // ignored, and the centre of the box is used if there is one.
  const { ok, x = Number.NaN, y = Number.NaN, bbox } = resolved
  if (!ok) return null
  return Number.isFinite(x + y) ? [Math.round(x), Math.round(y)] : bbox ? centreOf(bbox) : null
}

function regionOf(raw: unknown, geometry: FrameGeometry | undefined): Frame | undefined {
  const [left = 0, top = 0, width = 0, height = 0] = ['x', 'y', 'w', 'h'].map((side) =>
    numberOr(asObject(raw)?.[side], Number.NaN),
  )
  // A side that is missing or not a number is NaN and fails these tests, as does an empty region.
  if (!Number.isFinite(left + top) || !(width > 0 && height > 0)) return undefined
  // One value above 1 marks the whole region as pixels. In a 1000x500 image, 100, 50, 200, 100
  // becomes 0.1, 0.1, 0.2, 0.2.
  const isInPixels = geometry && Math.max(left, top, width, height) > 1
  const [across, down] = isInPixels ? [geometry.modelW, geometry.modelH] : [1, 1]
  // Stopping at 0.999 leaves room for the smallest size of 0.001. The size is then cut at the
  // image's edge: a left of 0.9 with a width of 0.3 keeps a width of 0.1.
  const [x, y] = [clamp(left / across, 0, 0.999), clamp(top / down, 0, 0.999)]
  return { x, y, w: clamp(width / across, 0.001, 1 - x), h: clamp(height / down, 0.001, 1 - y) }
}

export function normalizeHighlightTargets(
  raw: unknown,
  geometry: FrameGeometry | undefined,
): HighlightTarget[] {
  // The cut comes before the filter, so an entry that is dropped later still takes one of the six
  // places. The filter compares `index` with undefined because a plain truth test would lose index
  // 0.
  return objectsOf(raw)
    .slice(0, HIGHLIGHTS_MAX)
    .map((entry) =>
      presentFields({
        index: Number.isInteger(entry.index) && Number(entry.index),
        text: trimmedText(entry.text, 160),
        role: trimmedText(entry.role, 40),
        area: trimmedText(entry.area, 40),
        note: trimmedText(entry.note, 60),
        explanation: trimmedText(entry.explanation, 240),
        region: regionOf(entry.region, geometry),
      }),
    )
    .filter(({ index, text, region }) => index !== undefined || text || region)
}
