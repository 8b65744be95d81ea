import { largestExtent } from './extent.ts'
import type {
  Dragging,
  GestureConfig,
  GestureState,
  MoveEvent,
  Pending,
  ScrollContext,
  Scrolling,
  Transition,
} from './gesture.ts'
import { SAME_EXTENT } from './snap-target.ts'

/** What a gesture that begins on scrollable content moves: the sheet, or the content itself. */
export function handoff(
  opens: boolean,
  scroll: ScrollContext,
  extent: number,
  config: GestureConfig,
): 'sheet' | 'scroll' {
  const canGrow = config.expandOnScroll && extent < largestExtent(config) - SAME_EXTENT
  return (opens ? canGrow : scroll.atStart) ? 'sheet' : 'scroll'
}

/** Gives a gesture to the content under the pointer, if it scrolls there. */
export function claim(
  { extent, restingIndex, originY }: Pending,
  { y, scroll }: MoveEvent,
  config: GestureConfig,
): Scrolling | undefined {
  if (!scroll || handoff(y < originY, scroll, extent, config) === 'sheet') return undefined
  return { phase: 'scrolling', extent, restingIndex, lastY: y }
}

/** Lets the sheet follow the pointer once the content has been scrolled back to its start. */
export function moveScrolling(state: Scrolling, { y, scroll }: MoveEvent): GestureState {
  if (y <= state.lastY || !scroll?.atStart) return { ...state, lastY: y }
  const { extent, restingIndex } = state
  return {
    phase: 'dragging',
    extent,
    restingIndex,
    anchorY: y,
    anchorExtent: extent,
    lastY: y,
    isScrollingContent: false,
  }
}

/** Scrolls the content by what the pointer moves beyond the largest snap point. Returns nothing when the sheet moves. */
export function dragContent(
  state: Dragging,
  { y, scroll }: MoveEvent,
  fingerExtent: number,
  config: GestureConfig,
): Transition | undefined {
  if (!scroll) return undefined
  const delta = state.lastY - y
  const opens = delta > 0
  if (state.isScrollingContent && !(opens ? scroll.atEnd : scroll.atStart))
    return { state: { ...state, lastY: y }, effects: [{ type: 'scroll', delta }] }

  const largest = largestExtent(config)
  if (!opens || fingerExtent <= largest || state.extent > largest || scroll.atEnd) return undefined
  const rest = { extent: largest, anchorExtent: largest, anchorY: y, lastY: y }
  return {
    state: { ...state, ...rest, isScrollingContent: true },
    effects: [
      ...(state.extent < largest ? [{ type: 'move', extent: largest } as const] : []),
      { type: 'scroll', delta: fingerExtent - largest },
    ],
  }
}

/** Lets the content coast after a drag that scrolled it. */
export function releaseContent(
  { extent, restingIndex }: Dragging,
  velocity: number,
  { snapPoints }: GestureConfig,
): Transition {
  const largest = snapPoints.length - 1
  return {
    state: { phase: 'idle', extent, restingIndex: largest },
    effects: [
      { type: 'fling-scroll', velocity },
      ...(restingIndex === largest
        ? []
        : [{ type: 'snap', id: snapPoints[largest]!.id, reason: 'swipe' } as const]),
    ],
  }
}
