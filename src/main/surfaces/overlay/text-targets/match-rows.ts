/*
 * Matches a text against accessibility rows and reduces the hits to distinct places. Rows become
 * hits when their label or value equals the text and their bounds lie in the region; nested hits
 * are then merged, and a sole control is preferred over plain labels. `resultOf` gets what
 * remains.
 */
import { type Frame, liesInside } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { normalizeHighlightLabel } from '../../../../shared/overlay/highlight/find-by-text.ts'
import { highlightBounds } from '../../../../shared/overlay/highlight/rects.ts'
import {
  isInRegion,
  resultOf,
  type TextQuery,
  type TextTargetResult,
  UNAVAILABLE,
} from '../../../../shared/overlay/text-targets/result.ts'

const CONTROL_TAGS =
  /^(?:button|link|checkbox|radio|switch|tab|menuitem|combobox|textfield|row|listitem|treeitem)$/

type Row = Pick<GuideElement, 'label' | 'value' | 'tag' | 'bbox' | 'highlightBbox'>

interface Hit {
  bbox: Frame
  matchedText: string
  isControl: boolean
}

/** A control and its own label are one place. The control stands for it, or else the outer one. */
function mergeNested(hits: readonly Hit[]): Hit[] {
  const merged: Hit[] = []
  for (const hit of hits) {
    // Without nesting this is -1, so `earlier` is undefined and the hit is added as a new place.
    const at = merged.findIndex(({ bbox }) => liesInside(bbox, hit.bbox) || liesInside(hit.bbox, bbox))
    const earlier = merged[at]
    if (!earlier) merged.push(hit)
    else if (earlier.isControl === hit.isControl ? liesInside(earlier.bbox, hit.bbox) : hit.isControl)
      merged[at] = hit
  }
  return merged
}

/** Finds a text among a process's UI Automation rows. A partial read can't show that a match is the only one. */
export function matchUiaText(
  rows: readonly Row[],
  { pid, text, region }: TextQuery,
  partial: boolean,
): TextTargetResult {
  const hitsBy = (keyOf: (text: string) => string) =>
    rows.flatMap((row): Hit[] => {
      const bbox = highlightBounds(row)
      const found = [row.label, row.value].find((each) => each?.trim() && keyOf(each) === keyOf(text))
      return bbox && found && isInRegion(bbox, region)
        ? [{ bbox, matchedText: found.trim(), isControl: CONTROL_TAGS.test(row.tag) }]
        : []
    })
  // The looser comparison runs when no row matches exactly, so `Save as` is not confused with a
  // `Save as…` beside it.
  const exact = hitsBy((each) => each.trim())
  const hits = mergeNested(exact.length > 0 ? exact : hitsBy(normalizeHighlightLabel))
  // One control among several labels is taken as the target; two controls stay ambiguous.
  const controls = hits.filter(({ isControl }) => isControl)
  const places = controls.length === 1 ? controls : hits
  // Two places are ambiguous whatever the unread rows hold, so that answer stands.
  if (partial && places.length < 2) return UNAVAILABLE
  return resultOf(
    places.map(({ bbox, matchedText }) => ({ bbox, matchedText, pid, provenance: 'ax-static' })),
  )
}
