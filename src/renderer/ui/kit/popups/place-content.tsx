import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'

export interface ContentPlace {
  /** Where the content is rendered. By default in place, which keeps it next in the tab order. */
  container?: Element | undefined
  /** What moves a bottom sheet under a finger: the kit, or by "scroll-snap" the browser's own scrolling. */
  sheetDriver?: 'pointer' | 'scroll-snap' | undefined
}

/** Puts the content of a popup into its place in the page. */
export function placeContent(content: ReactNode, { container, sheetDriver }: ContentPlace): ReactNode {
  const placed = content && sheetDriver === 'scroll-snap' ? <div data-sheet-host="">{content}</div> : content
  return container ? createPortal(placed, container) : placed
}
