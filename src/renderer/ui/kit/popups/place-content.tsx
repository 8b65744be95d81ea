import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import type { SheetSettings } from '../sheet/sheet-settings.ts'

export interface ContentPlace {
  /** Where the content is rendered. By default in place, which keeps it next in the tab order. */
  container?: Element | undefined
}

/** Puts the content of a popup into its place in the page. */
export function placeContent(
  content: ReactNode,
  { container, sheet }: ContentPlace & { sheet?: SheetSettings | undefined },
): ReactNode {
  // The browser's own scrolling moves a sheet inside another element.
  const isScrolled = content && sheet?.driver === 'scroll-snap'
  const placed = isScrolled ? <div data-sheet-host="">{content}</div> : content
  return container ? createPortal(placed, container) : placed
}
