import type { AxBackend } from '../helper/ax-backend.ts'
import type { DaemonFocusReads } from './focus-cache.ts'
import { focusOwnerWindow, type WindowRow } from './focus-owner.ts'
import { namedIn } from './same-app.ts'

interface DaemonFocusReadsDeps {
  /** Asks the Mac's helper that stays. */
  macBackend(): { app: Pick<AxBackend['app'], 'frontApp' | 'listWindows'> }
  selfPid: number
}

/** The reads of the focus without starting a process. */
export function createDaemonFocusReads({ macBackend, selfPid }: DaemonFocusReadsDeps): DaemonFocusReads {
  return {
    async frontmost() {
      const reply = await macBackend().app.frontApp()
      return reply.ok ? namedIn(reply.result) : null
    },

    async windowOwner(front) {
      const reply = await macBackend().app.listWindows(false)
      if (!reply.ok || !Array.isArray(reply.result.windows)) return undefined
      return focusOwnerWindow(
        reply.result.windows as WindowRow[],
        front,
        selfPid,
        reply.result.titles === true,
      )
    },
  }
}
