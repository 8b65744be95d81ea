import type { OsaError } from './osascript.ts'

/** The user may turn the setting on by hand at any time. */
const RETRY_MS = 20_000

export type ScriptsOffReason = 'js-from-apple-events-off' | 'automation-denied'
export type ScriptAccess = ReturnType<typeof createScriptAccess>

/** Remembers the browsers that refused page scripts, so that not every read asks them again. */
export function createScriptAccess(now = () => Date.now()) {
  const refusals = new Map<string, { reason: ScriptsOffReason; retryAt: number }>()
  return {
    /** Records how a page script ended; no error means that it ran. */
    note(app: string, error?: OsaError): void {
      const retryAt = now() + RETRY_MS
      if (!error) refusals.delete(app)
      else if (error === 'js-off') refusals.set(app, { reason: 'js-from-apple-events-off', retryAt })
      else if (error === 'automation-denied') refusals.set(app, { reason: error, retryAt })
    },
    clearAppleEventsOff: (app: string): void => void refusals.delete(app),
    offReason: (app: string): ScriptsOffReason | undefined => refusals.get(app)?.reason,
    waitsForRetry: (app: string): boolean => now() < (refusals.get(app)?.retryAt ?? 0),
  }
}
