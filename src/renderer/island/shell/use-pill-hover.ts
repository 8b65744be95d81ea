import { useEffect, useEffectEvent, useState } from 'react'
import type { Presence } from './view-state.ts'

/** Tracks whether the pointer is over the island, and tells the main process. */
export function usePillHover(presence: Presence) {
  const [hovered, setHovered] = useState(false)
  // The page gets no leave event when the window hides, or when the pointer jumps out of the window.
  if (hovered && presence === 'hidden') setHovered(false)
  const onCursor = useEffectEvent((point: { x: number; y: number } | null) => {
    // In its entry pose the island is smaller than it will be in a moment.
    if (point && presence === 'entering') return
    if (!point || !document.elementFromPoint(point.x, point.y)?.closest('.notch')) setHovered(false)
  })
  useEffect(() => window.jarnIsland.onCursor((point) => onCursor(point)), [])
  // The pointer that rests at the notch has summoned the island, and the page gets no event until it moves.
  useEffect(() => window.jarnIsland.onSlim(() => setHovered(true)), [])
  useEffect(() => {
    window.jarnIsland.pointerOver(hovered)
  }, [hovered])
  return [hovered, setHovered] as const
}
