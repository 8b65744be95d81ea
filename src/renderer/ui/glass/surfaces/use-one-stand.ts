/*
 * Keeps a set of the mounted toasters for each document. Each one compares its toast ids with
 * those it knew before, and on a new id dismisses the toasts of toasters in other places.
 */
import { useEffect } from 'react'
import { perDocument } from '../../kit/kernel/per-document.ts'
import type { Toaster } from '../../kit/toasts/toaster.ts'

interface Stand {
  toaster: Toaster
  place: string
}

const standsOf = perDocument(() => new Set<Stand>())

/** Lets only one place of the page show toasts: one that arrives here closes those in other places. */
export function useOneStand(toaster: Toaster, place: string) {
  useEffect(() => {
    const stands = standsOf()
    const own = { toaster, place }
    let known = new Set(toaster.toasts().map(({ id }) => id))
    stands.add(own)
    const unsubscribe = toaster.subscribe(() => {
      const now = toaster.toasts().map(({ id }) => id)
      const hasNew = now.some((id) => !known.has(id))
      // Stored before any other toaster is dismissed, and also when toasts only leave. A dismissal
      // brings no new id, so the toasters don't close each other in turn.
      known = new Set(now)
      if (!hasNew) return
      for (const other of stands)
        if (other.place !== place && other.toaster !== toaster && other.toaster.toasts().length > 0)
          other.toaster.dismiss()
    })
    return () => {
      unsubscribe()
      stands.delete(own)
    }
  }, [toaster, place])
}
