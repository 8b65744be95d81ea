/*
 * Joins the rows read from the page with those from accessibility, so that a control found by both
 * appears once. Overlap on the screen decides what is the same control, and `nativeFacts` carries
 * over the state of the best match.
 */
import type { ElementFacts, GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { isSecretElement, toggleStateOf } from '../../../desktop/accessibility/row-state.ts'
import { iou } from './geometry.ts'

const SAME_CONTROL_IOU = 0.5
const MENU_TAGS = ['menubar', 'menuitem']

/**
 * Later spreads win: an explicit `checked`, even false, overrides the state that `toggleStateOf`
 * derives.
 */
function nativeFacts(row: GuideElement): ElementFacts {
  const { checked, selected, expanded, scroll, keys, blocked, isDefault } = row.ax ?? {}
  return {
    ...toggleStateOf(row),
    ...presentFields({ selected, expanded, scroll, keys, blocked, isDefault }),
    ...(checked !== undefined && { checked }),
  }
}

/** The page's rows come first. Each replaces the accessibility rows of the same control and takes their state. */
export function mergeDomIntoElements(
  axRows: readonly GuideElement[],
  domRows: readonly GuideElement[],
): GuideElement[] {
  const candidates = axRows.filter(({ tag }) => !MENU_TAGS.includes(tag))
  const replaced = new Set<GuideElement>()
  const merged = domRows.map((row) => {
    const matches = candidates
      .filter(({ bbox }) => iou(bbox, row.bbox) >= SAME_CONTROL_IOU)
      .sort((one, other) => iou(other.bbox, row.bbox) - iou(one.bbox, row.bbox))
    // All matches go, though just the closest gives its state.
    for (const match of matches) replaced.add(match)
    const [best] = matches
    // If either row is secret, nothing is carried over, but the match is still replaced.
    const facts = best && !isSecretElement(best) && !isSecretElement(row) ? nativeFacts(best) : {}
    return Object.keys(facts).length > 0 ? { ...row, ax: { ...row.ax, ...facts } } : row
  })
  return [...merged, ...axRows.filter((row) => !replaced.has(row))].map((row, index) => ({ ...row, index }))
}
