import { createContext, type ReactNode, use } from 'react'
import { createPortal } from 'react-dom'
import type { SheetSettings } from '../sheet/sheet-settings.ts'

/** Where the popups below are rendered. */
export const PopupContainer = createContext<Element | undefined>(undefined)

export interface ContentPlace {
  /** Where the content is rendered, with the popups in it. By default in place, which keeps it next in the tab order. */
  container?: Element | undefined
}

interface PlacedContentProps extends ContentPlace {
  sheet: SheetSettings | undefined
  inline: boolean | undefined
  children: ReactNode
}

/** Puts the content of a popup into its place in the page. */
export function PlacedContent({ container, sheet, inline, children }: PlacedContentProps): ReactNode {
  const inherited = use(PopupContainer)
  const target = container ?? inherited
  // The browser's own scrolling moves a sheet inside another element.
  const isScrolled = children && sheet?.driver === 'scroll-snap'
  const placed = isScrolled ? <div data-sheet-host="">{children}</div> : children
  if (!target || inline) return placed
  return <PopupContainer value={target}>{createPortal(placed, target)}</PopupContainer>
}
