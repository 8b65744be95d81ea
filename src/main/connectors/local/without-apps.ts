import type { LocalHelper } from './helper.ts'

/** The system gives these to Jarn itself, so no app is used for them. */
const READS = [
  'access',
  'calendar_list_events',
  'calendar_search',
  'contacts_search',
  'maps_search',
  'maps_travel_time',
  'reminders_list',
]
const REQUESTS = ['calendar', 'contacts', 'events']

/** While the user lets Jarn use no apps, only the ops run that need none. */
export const withoutApps =
  (run: LocalHelper, mayUseApps: () => boolean): LocalHelper =>
  async (op, input, signal) => {
    const needsApp =
      op === 'request' ? !REQUESTS.includes((input as { source: string }).source) : !READS.includes(op)
    return needsApp && !mayUseApps() ? { ok: false, error: 'privacy_gate' } : run(op, input, signal)
  }
