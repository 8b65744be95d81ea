/*
 * Gives React components the window's current inner width and height, and renders them again when
 * a resize changes either.
 */
import { useSyncExternalStore } from 'react'

function onResize(listener: () => void): () => void {
  addEventListener('resize', listener)
  return () => removeEventListener('resize', listener)
}

export const usePageSize = () => ({
  width: useSyncExternalStore(onResize, () => innerWidth),
  height: useSyncExternalStore(onResize, () => innerHeight),
})
