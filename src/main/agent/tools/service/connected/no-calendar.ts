/*
 * Remembers when a calendar tool of a service replied that the account has no calendar, and hides
 * that service's calendar tools for six hours from then. Expiry is worked out on reading, so an
 * old entry may stay in the map.
 */
import type { ConnectorTool } from './connector-tool.ts'

export const NO_CALENDAR_MS = 6 * 3_600_000
const CALENDAR_TOOL = /calendar/i
const NO_CALENDAR_REPLY =
  /\bnotACalendarUser\b|\bMailboxNotEnabledForRESTAPI\b|\b(?:has no|does not have a) calendar\b/i

/** Hides for a while the calendar tools of a service whose account has no calendar. */
export class NoCalendar {
  readonly #notedAt = new Map<string, number>()
  readonly #now: () => number

  constructor(now = Date.now) {
    this.#now = now
  }

  note(service: string, toolName: string, text: string): void {
    // Both patterns must match, so other tools that mention a missing calendar hide nothing. A new
    // note restarts the period.
    if (CALENDAR_TOOL.test(toolName) && NO_CALENDAR_REPLY.test(text)) this.#notedAt.set(service, this.#now())
  }

  hides({ service, name }: ConnectorTool): boolean {
    const notedAt = this.#notedAt.get(service)
    return notedAt !== undefined && this.#now() - notedAt <= NO_CALENDAR_MS && CALENDAR_TOOL.test(name)
  }
}
