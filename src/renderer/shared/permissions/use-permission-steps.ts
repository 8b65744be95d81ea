import { useEffect, useRef, useState } from 'react'
import { ASKED, type Perm, type PermState, readPerms } from './permissions.ts'

const POLL_MS = 1000

const NOTHING_GRANTED: PermState = {
  mic: false,
  ax: false,
  input: false,
  screen: false,
  screenPending: false,
}

/** Follows the permissions, which the user also changes in the system's settings. */
function usePermState(): PermState | undefined {
  const [perms, setPerms] = useState<PermState>()
  useEffect(() => {
    let isHere = true
    const read = () =>
      readPerms().then((now) => isHere && setPerms((known) => now ?? known ?? NOTHING_GRANTED))
    void read()
    const timer = setInterval(read, POLL_MS)
    return () => {
      isHere = false
      clearInterval(timer)
    }
  }, [])
  return perms
}

export type PermissionSteps = ReturnType<typeof usePermissionSteps>

/** Leads from one permission to the next. `request` asks for one; `isWanted` tells whether it is still the active one. */
export function usePermissionSteps(
  request: (id: Perm, again: boolean, isWanted: () => boolean) => Promise<unknown>,
) {
  const perms = usePermState()
  const [skipped, setSkipped] = useState<readonly Perm[]>([])
  const [asked, setAsked] = useState<readonly Perm[]>([])
  const active =
    perms && ASKED.find((id) => !perms[id] && !skipped.includes(id) && !(id === 'mic' && perms.micBlocked))
  const wanted = useRef<Perm>(undefined)
  useEffect(() => {
    wanted.current = active
    return () => {
      wanted.current = undefined
    }
  }, [active])
  const opensSettings = (id: Perm) => asked.includes(id) || (id === 'mic' && perms?.micSettingsOnly === true)

  return {
    perms,
    /** The permission that is next; undefined when none is left, or before the first reading. */
    active,
    opensSettings,
    wasAsked: (id: Perm) => asked.includes(id),
    wasSkipped: (id: Perm) => skipped.includes(id),
    skip: (id: Perm) => setSkipped((before) => [...before, id]),
    async ask(id: Perm): Promise<void> {
      const again = opensSettings(id)
      setAsked((before) => [...before, id])
      await request(id, again, () => wanted.current === id)
    },
  }
}
