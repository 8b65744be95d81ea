/*
 * Reports the system's reduced motion setting and renders again when it changes; without
 * `matchMedia`, no change is listened for.
 */
import { useSyncExternalStore } from 'react'
import { prefersReducedMotion } from '../../../shared/reduced-motion.ts'

function subscribe(changed: () => void): () => void {
  const query = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')
  query?.addEventListener('change', changed)
  return () => query?.removeEventListener('change', changed)
}

export const useReducedMotion = () => useSyncExternalStore(subscribe, prefersReducedMotion)
