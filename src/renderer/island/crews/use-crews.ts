import { useEffect, useState } from 'react'
import type { CrewRun } from '../../../shared/crews/crew.ts'

/** Follows the crews as long as the view lives. */
export function useCrews(): readonly CrewRun[] {
  const [crews, setCrews] = useState<readonly CrewRun[]>([])
  useEffect(() => {
    /** A pushed list is newer than the first answer, and the end of the view makes that useless. */
    let isSettled = false
    const unsubscribe = window.jarnIsland.onCrewUpdate((list) => {
      isSettled = true
      setCrews(list)
    })
    window.jarnIsland.crewList().then(
      (list) => {
        if (!isSettled && Array.isArray(list)) setCrews(list)
      },
      () => {},
    )
    return () => {
      isSettled = true
      unsubscribe()
    }
  }, [])
  return crews
}
