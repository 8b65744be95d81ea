import { EVENT_TABLE, type EventName, type EventProperties } from '../../../shared/analytics/events.ts'

const EVENTS: ReadonlySet<string> = new Set(EVENT_TABLE)

/** Sends an event to product analytics. Never throws. */
export function track(event: string, props: EventProperties = {}): void {
  tell((bridge) => bridge.track({ event, props }))
}

/** `track` for the events with fixed names. */
export function trackTyped(event: EventName, props?: EventProperties): void {
  if (EVENTS.has(event)) track(event, props)
}

export function trackSignInFailed(method: string, code: string): void {
  trackTyped('sign_in_failed', { method, code })
}

/** Sets properties of the user's analytics profile. */
export function setUserProps(props: EventProperties): void {
  tell((bridge) => bridge.setUserProps(props))
}

function tell(say: (bridge: Window['jarn']) => void): void {
  try {
    if (globalThis.window?.jarn) say(window.jarn)
  } catch {
    // An event that can't be sent to the main process is dropped.
  }
}
