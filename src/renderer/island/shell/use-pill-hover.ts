import { useEffect, useState } from 'react'

/** Tracks whether the pointer is over the island, and tells the main process. */
export function usePillHover(hidden: boolean) {
  const [hovered, setHovered] = useState(false)
  // The page gets no leave event when the window hides, or when the pointer jumps out of the window.
  if (hovered && hidden) setHovered(false)
  useEffect(
    () =>
      window.jarnIsland.onCursor((point) => {
        if (!point || !document.elementFromPoint(point.x, point.y)?.closest('.notch')) setHovered(false)
      }),
    [],
  )
  useEffect(() => {
    window.jarnIsland.pointerOver(hovered)
  }, [hovered])
  return [hovered, setHovered] as const
}
