import type { BrowserFallback } from '../../../shared/crews/crew.ts'
import type { UserBrowserSession } from '../../browsers/workers/contract.ts'
import type { CrewWorkerContext } from './worker-context.ts'

type BrowserProbe = { ok: true; app: string } | { ok: false; reason: BrowserFallback; app?: string }

/** A worker's window in the user's own browser. */
export type UserBrowserWindow = Pick<UserBrowserSession, 'tool' | 'currentUrl' | 'close'>

export interface CrewBrowsers {
  /** Whether the user's default browser can host the workers' windows. */
  probe(): Promise<BrowserProbe>
  open(
    context: CrewWorkerContext,
  ): Promise<
    { ok: true; window: UserBrowserWindow } | { ok: false; reason: BrowserFallback; detail?: string }
  >
  closeCrew(crewId: string): Promise<void>
  /** Closes also what an earlier run of the application has left. */
  closeAll(): Promise<void>
}
