import { useSyncExternalStore } from 'react'

export function onPageVisibilityChange(onChange: () => void): () => void {
  document.addEventListener('visibilitychange', onChange)
  return () => document.removeEventListener('visibilitychange', onChange)
}

export const usePageVisible = (): boolean =>
  useSyncExternalStore(onPageVisibilityChange, () => !document.hidden)
