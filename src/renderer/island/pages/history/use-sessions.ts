import { useCallback, useEffect, useMemo, useState } from 'react'
import type { KeptDeletion } from '../../../../shared/ipc/memory.ts'
import { askIdsOf, type WorkSession } from '../../../shared/work-sessions/session.ts'
import { SessionStore } from '../../../shared/work-sessions/session-store.ts'
import { dashToaster } from '../toaster.ts'

/** The work sessions of the signed-in account, also those that other windows record meanwhile. */
export function useSessions() {
  /** Undefined until it is known; null while nobody is signed in. */
  const [account, setAccount] = useState<string | null>()
  /** Undefined until they have been read. */
  const [sessions, setSessions] = useState<WorkSession[]>()
  const store = useMemo(() => new SessionStore(localStorage, () => account), [account])

  useEffect(() => {
    let turn = 0
    function read(): void {
      const own = ++turn
      window.jarn.getSession().then(
        (session) => own === turn && setAccount(session?.userId ?? null),
        () => {},
      )
    }
    read()
    const unsubscribe = window.jarn.onAuthChanged(read)
    return () => {
      turn++
      unsubscribe()
    }
  }, [])

  const reload = useCallback(() => setSessions(store.listSessions()), [store])
  useEffect(() => {
    if (account === undefined) return
    reload()
    window.addEventListener('storage', reload)
    return () => window.removeEventListener('storage', reload)
  }, [account, reload])

  /** The main process and the character's page delete what they keep of the asks. */
  function deleteEverywhere(deletion: KeptDeletion): void {
    const failure = () => dashToaster.error('Some of your history could not be deleted. Try again.')
    window.jarnMemory.deleteKept(deletion).then((failed) => failed.length > 0 && failure(), failure)
  }

  return {
    sessions,
    remove(id: string): void {
      const session = store.get(id)
      if (!session) return
      store.remove(id)
      reload()
      deleteEverywhere({ of: 'session', session: { id, askIds: askIdsOf(session) } })
    },
    clear(): void {
      store.clear()
      reload()
      deleteEverywhere({ of: 'history' })
    },
  }
}
