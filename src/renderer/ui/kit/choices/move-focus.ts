import type { KeyboardEvent as ReactKeyboardEvent } from 'react'
import { type Orientation, stepFor } from './roving-rules.ts'

export interface ArrowMoves {
  orientation: Orientation
  /** The arrows go on at the other end. */
  loop: boolean
  /** The items stand in rows of this many, between which the vertical arrows move. */
  columns?: number
}

/** Returns the item to which an arrow key, Home or End moves, and nothing for another key. */
export function itemByArrow<Item>(
  { key, ctrlKey, metaKey, target }: KeyboardEvent,
  from: Item,
  items: readonly Item[],
  { orientation, loop, columns = 1 }: ArrowMoves,
): Item | undefined {
  const isRtl = getComputedStyle(target as Element).direction === 'rtl'
  const step = ctrlKey || metaKey ? undefined : stepFor(key, orientation, isRtl)
  if (step === undefined) return
  if (typeof step === 'string') return items.at(step === 'first' ? 0 : -1)
  const isVertical = key === 'ArrowDown' || key === 'ArrowUp'
  const next = items.indexOf(from) + (isVertical ? step * columns : step)
  return loop ? items.at(next % items.length) : (items[next] ?? from)
}

/** Moves the focus by key among the elements that a selector finds in the element that handles the event. */
export function moveFocus(event: ReactKeyboardEvent<HTMLElement>, items: string, moves: ArrowMoves): void {
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(items)]
  const from = all.find((item) => item === document.activeElement)
  const target = from && !event.altKey && itemByArrow(event.nativeEvent, from, all, moves)
  if (!target) return
  event.preventDefault()
  target.focus()
}
