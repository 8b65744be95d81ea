import type { BrowserFallback } from '../../../shared/crews/crew.ts'

type BrowserProbe = { ok: true; app: string } | { ok: false; reason: BrowserFallback; app?: string }

export interface CrewBrowsers {
  /** Whether the user's default browser can host the workers' windows. */
  probe(): Promise<BrowserProbe>
  closeCrew(crewId: string): Promise<void>
  /** Closes also what an earlier run of the application has left. */
  closeAll(): Promise<void>
}
