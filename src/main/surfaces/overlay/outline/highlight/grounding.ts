/*
 * Turns a loose description of a highlight target into a rectangle on the screen. Interpretation
 * comes first and does not wait for anything: it settles on an element, a text or a bare region.
 * Placement then does the slow work, by a native binding or a text search, and afterwards confirms
 * the owner window, which may have changed in the meantime. A placed target can carry a live
 * native binding. Whoever receives it must stop it, while a placement that fails stops its own.
 */
import { centreInside, centreOf, type Frame, validFrame } from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { layoutSnapshot } from '../../../../../shared/desktop/layout-shift.ts'
import {
  anchorOfElement,
  anchorOfText,
  type HighlightAnchor,
  refindAnchor,
  regionElement,
} from '../../../../../shared/overlay/highlight/anchors.ts'
import { resolveElementByText } from '../../../../../shared/overlay/highlight/find-by-text.ts'
import {
  areaBand,
  highlightBounds,
  intersectHighlightRect,
  visibleBounds,
} from '../../../../../shared/overlay/highlight/rects.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../../shared/util/json.ts'
import { bindingRequest, cleanOutlineExplanation, type OutlineDeps } from '../deps.ts'
import type { OutlineOwner } from '../owner.ts'
import type { PlacedTarget } from './box.ts'

/** What a request's target names: an element, a text that is still to be searched for, or only a region. */
export interface WantedTarget {
  anchor?: HighlightAnchor
  /**
   * In screen coordinates. Beside a text anchor it limits the search, and it is also what gets
   * drawn when the search finds nothing.
   */
  region?: Frame
  /** Where to search for the anchor's text. */
  area?: string
  explanation: string
}

/**
 * Scales fractions of the screenshot's frame to screen coordinates: x 0.25 on a frame that starts
 * at 1440 and is 1000 wide gives 1440 + 250 = 1690. Without such a frame, the display nearest the
 * owner's centre is the base.
 */
function regionOnScreen(deps: OutlineDeps, given: unknown, owner: OutlineOwner): Frame | undefined {
  const part = validFrame(given)
  if (!part) return undefined
  const { x, y, width, height } =
    deps.screenshotFrame() ?? deps.screen.displayNearest(centreOf(owner.rect)).bounds
  return { x: x + part.x * width, y: y + part.y * height, w: part.w * width, h: part.h * height }
}

/**
 * An index wins over a text, and a text over a region, which then only narrows the search. A text
 * that matches no element is kept as an anchor for placeTarget to search for.
 */
export function interpretTarget(
  deps: OutlineDeps,
  given: JsonObject,
  owner: OutlineOwner,
  elements: readonly GuideElement[],
): WantedTarget {
  const [text, role, area] = [
    trimmedText(given.text, 160),
    trimmedText(given.role, 40),
    trimmedText(given.area, 40),
  ]
  const explanation = cleanOutlineExplanation(given.explanation) || cleanOutlineExplanation(given.note)
  const region = regionOnScreen(deps, given.region, owner)
  // The index counts in deps.lastElements(), not in the elements argument. One that is out of
  // range gives undefined, and the text or the region decides instead.
  const row = Number.isInteger(given.index) ? deps.lastElements()[Number(given.index)] : undefined
  // A pixel row is not treated as an element that can be found again. Its label is searched for
  // inside its box, and find() falls back to the box itself.
  if (row?.source === 'pixel')
    return { anchor: anchorOfText(row.label, owner.pid), region: row.bbox, explanation }

  const inRegion = region ? elements.filter(({ bbox }) => centreInside(bbox, region)) : elements
  const byText = () => resolveElementByText({ text, role, area }, inRegion, owner.rect)?.element
  const element = row ?? (text ? byText() : region && regionElement(region, elements))
  if (element)
    return {
      anchor: { ...anchorOfElement(element), rectHint: highlightBounds(element) ?? undefined },
      explanation,
    }
  return { anchor: text ? anchorOfText(text, owner.pid) : undefined, region, area, explanation }
}

type Found = Omit<PlacedTarget, 'owner' | 'explanation' | 'elements'>

async function findElement(
  deps: OutlineDeps,
  anchor: HighlightAnchor,
  owner: OutlineOwner,
  elements: readonly GuideElement[],
): Promise<Found | null> {
  const source = anchor.target?.source ?? 'ax'
  const seen = visibleBounds(refindAnchor(anchor, elements, deps.lastElements()))
  // The place where it was last seen counts only if the helper finds the element there.
  const probable = seen ?? anchor.rectHint
  const native =
    probable && source !== 'dom'
      ? await deps.bindRetainedOutline(bindingRequest(owner, probable, anchor))
      : null
  // Without a binding only a fresh sighting counts. With seen null and a rectHint at x 200, a
  // failed bind gives null, not a box at 200.
  const rect = native ? probable : seen
  return rect ? { rect, anchor, native, provenance: native ? 'ax-retained' : source } : null
}

async function find(
  deps: OutlineDeps,
  { anchor, region, area }: WantedTarget,
  owner: OutlineOwner,
  elements: readonly GuideElement[],
): Promise<Found | null> {
  if (anchor && !anchor.text) return findElement(deps, anchor, owner, elements)
  // The narrowest known scope is used: the region, then the band for the area, then the whole
  // window.
  const scope = region ?? areaBand(owner.rect, area)
  const match = anchor?.text && (await deps.findText(anchor.text, owner.pid, scope ?? owner.rect))
  if (match) {
    const { bbox: rect, provenance } = match
    // A match in a narrowed scope leaves a rectHint, which lets followText() search near the box
    // when the whole window gives no match.
    return { rect, anchor: { ...anchor, ...(scope && { rectHint: rect }) }, native: null, provenance }
  }
  if (!region) return null
  // The window rectangle and the layout of this moment are the reference against which later
  // shifts of the region are measured.
  const track = { rect: region, base: owner.rect, ref: layoutSnapshot(elements, owner.rect) }
  return { rect: region, region: track, native: null, provenance: 'region' }
}

/** Finds a target in the owner window, and binds it natively where that works. Otherwise returns the reason. */
export async function placeTarget(
  deps: OutlineDeps,
  wanted: WantedTarget,
  before: OutlineOwner,
  elements: readonly GuideElement[],
): Promise<PlacedTarget | string> {
  const found = await find(deps, wanted, before, elements)
  if (!found) return 'not-uniquely-found'
  const owner = await deps.confirmOwner(before)
  // A binding is live, so its rectangle is read after the waiting is over. It is null if the
  // element has been hidden since.
  const rect = found.native ? found.native.rect() : found.rect
  if (owner && rect && intersectHighlightRect(rect, owner.rect))
    return { ...found, rect, owner, explanation: wanted.explanation, elements }
  // The binding is not handed on, so its watch would go on running if it were not stopped here.
  found.native?.stop()
  return owner ? 'not-visible-in-window' : 'window-changed'
}
