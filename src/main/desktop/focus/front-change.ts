import type { FocusGuardController } from './focus-guard.ts'
import { type AppRef, sameApp } from './same-app.ts'

/**
 * The error of input that another app would have received. Typing stops in mid-text, and its last characters may
 * have reached that app.
 */
export const FRONT_CHANGED = 'front-changed: another app came to the front during the typing'

export interface FrontWatch {
  /** Aborted once another application is in front. */
  changed: AbortSignal
  end(): void
}

/** Watches whether `app` stays in front. It is called when a read has just found it there. */
export function watchFront(
  guard: Pick<FocusGuardController, 'onEvent' | 'watchActivity'>,
  app: AppRef | null,
): FrontWatch {
  const startedAt = Date.now()
  const change = new AbortController()
  const unsubscribe = guard.onEvent((event) => {
    // The events before the read may arrive late.
    if (event.event !== 'front' || event.at < startedAt) return
    if (!sameApp({ name: event.app, bundle: event.bundle }, app)) change.abort()
  })
  guard.watchActivity(true)
  return {
    changed: change.signal,
    end() {
      unsubscribe()
      guard.watchActivity(false)
    },
  }
}
