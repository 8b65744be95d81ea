import { centreInside, type Frame } from '../../desktop/frame.ts'
import type { ElementTarget, GuideElement } from '../../desktop/guide-element.ts'
import { highlightBounds, visibleBounds } from './rects.ts'

/** What an outline follows from one read of the screen to the next. */
export interface HighlightAnchor {
  label: string
  tag: string
  target?: ElementTarget
  /** The anchor is this piece of on-screen text, not an element. */
  text?: string
  explanation?: string
  /** Where the target was last seen. */
  rectHint?: Frame
}

const plain = (label: string) => label.trim().toLowerCase()
const only = <Item>(items: readonly Item[]): Item | null => (items.length === 1 ? items[0]! : null)

export const anchorOfElement = ({ label, tag, target }: GuideElement): HighlightAnchor => ({
  label,
  tag,
  target,
})

export const anchorOfText = (text: string, pid: number): HighlightAnchor => ({
  label: text,
  tag: 'text',
  text,
  target: { source: 'text', pid },
})

/** Finds the anchor's element by its identity, or without one by tag and label. Null unless exactly one fits. */
export function resolveHighlightAnchor(
  { label, tag, target = {} }: HighlightAnchor,
  elements: readonly GuideElement[],
): GuideElement | null {
  const identity = target.id ? 'id' : target.selector ? 'selector' : undefined
  if (!identity && !plain(label)) return null
  const isMeant = (element: GuideElement) =>
    identity
      ? element.target?.source === target.source && element.target?.[identity] === target[identity]
      : element.tag === tag && plain(element.label) === plain(label)
  const isInScope = (element: GuideElement) =>
    (['pid', 'windowId', 'document'] as const).every(
      (key) => !target[key] || element.target?.[key] === target[key],
    )
  return only(
    elements.filter((element) => highlightBounds(element) && isInScope(element) && isMeant(element)),
  )
}

/**
 * Finds a tracked anchor again. An app that redraws gives its elements new identities, so tag and label decide
 * then, unless the earlier read had another element of that name: that one would take over the outline.
 */
export function refindAnchor(
  anchor: HighlightAnchor,
  elements: readonly GuideElement[],
  earlier: readonly GuideElement[],
): GuideElement | null {
  const found = resolveHighlightAnchor(anchor, elements)
  if (found) return found
  const { id: _id, selector: _selector, ...scope } = anchor.target ?? {}
  const byName = { ...anchor, target: scope }
  const namesakes = earlier.filter(
    ({ tag, label }) => tag === anchor.tag && plain(label) === plain(anchor.label),
  )
  return namesakes.length > 1 ? null : resolveHighlightAnchor(byName, elements)
}

/** Finds the one labelled element that lies under the region's centre and has about its size. */
export function regionElement(region: Frame, elements: readonly GuideElement[]): GuideElement | null {
  return only(
    elements.filter((element) => {
      const rect = visibleBounds(element)
      if (!rect || !plain(element.label) || !centreInside(region, rect)) return false
      const ratio = (rect.w * rect.h) / (region.w * region.h)
      return ratio >= 0.25 && ratio <= 4
    }),
  )
}
