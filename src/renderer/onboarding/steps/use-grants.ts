/*
 * Asks for the grants at once and then every second, and returns the latest answer, or null until
 * the first one arrives. A failed read leaves the last grants in place.
 */
import { useEffect, useState } from 'react'
import type { PermissionGrants } from '../../../shared/ipc/permissions.ts'

const POLL_MS = 1000

/** Follows the permissions, which the user also changes in the system's settings. */
export function useGrants(): PermissionGrants | null {
  const [grants, setGrants] = useState<PermissionGrants | null>(null)
  useEffect(() => {
    let isHere = true
    const read = () =>
      window.jarnOnboarding.permissions().then(
        (now) => isHere && setGrants(now),
        () => {},
      )
    void read()
    const timer = setInterval(read, POLL_MS)
    return () => {
      isHere = false
      clearInterval(timer)
    }
  }, [])
  return grants
}
