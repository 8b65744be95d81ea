/*
 * Sends one `app_installed` event per install and repeats it until the service acknowledges it.
 * Two stored keys carry the progress between runs: the pending event, written before the first
 * send, and the flag that ends the matter. `deliver` checks the flag, loads or creates the event
 * and hands it to `attempt`, which sends, records success through `noteDelivered` or sets a timer
 * for the next try. After the last attempt the event stays stored for the next run.
 */
import { randomUUID } from 'node:crypto'
import type { EventProperties } from '../../../shared/analytics/events.ts'
import { textOr } from '../../../shared/util/json.ts'
import { type AnalyticsClient, currentClient, withAnalytics } from '../../telemetry/analytics/client.ts'
import type { CapturedEvent } from '../../telemetry/analytics/delivery.ts'
import { setUserPropsOnce } from '../../telemetry/analytics/person.ts'
import { scrub } from '../../telemetry/analytics/properties.ts'
import { anonymousDistinctId } from '../../telemetry/analytics/track.ts'

const INSTALL_TRACKED_KEY = 'installTracked'
const INSTALL_PENDING_KEY = 'installPending'
const ATTEMPTS_MAX = 5
const RETRY_MS = 30_000
const RETRY_MAX_MS = 300_000

interface InstallEvent extends CapturedEvent {
  event: 'app_installed'
  properties: { $insert_id: string; time: number; distinct_id: string } & EventProperties
}

/**
 * Checks the fields that a resend relies on; a stored value without them is replaced by a new
 * event.
 */
function isInstallEvent(stored: unknown): stored is InstallEvent {
  const { event, properties } = (stored ?? {}) as Partial<InstallEvent>
  return (
    event === 'app_installed' &&
    typeof properties?.$insert_id === 'string' &&
    typeof properties.time === 'number' &&
    typeof properties.distinct_id === 'string'
  )
}

/** The same event is reused in every run until it is acknowledged, so that an install counts once. */
async function pendingInstallEvent({ storage, superProps }: AnalyticsClient, distinct_id: string) {
  const stored = await storage.get(INSTALL_PENDING_KEY)
  if (isInstallEvent(stored)) return stored
  const event: InstallEvent = {
    event: 'app_installed',
    properties: {
      ...scrub(superProps),
      distinct_id,
      time: Math.floor(Date.now() / 1000),
      $insert_id: randomUUID(),
    },
  }
  // Stored before it is sent: if the app quits between sending and acknowledgement, the next run
  // repeats this `$insert_id` instead of drawing a new one.
  await storage.set(INSTALL_PENDING_KEY, event)
  return event
}

/** Reports the install, if that was never done. */
export function deliverInstallEvent(): void {
  withAnalytics((client) => void deliver(client))
}

async function deliver(client: AnalyticsClient): Promise<void> {
  const { storage, delivery, timers } = client
  const isCurrent = () => client === currentClient()

  async function attempt({ event, properties }: InstallEvent, attempts: number): Promise<void> {
    // A timer can fire after another client has taken over; the old one then stops.
    if (!isCurrent()) return
    const clean = scrub(properties)
    const distinct_id = textOr(clean.distinct_id, anonymousDistinctId(client))
    const accepted = await delivery.sendAcknowledged([{ event, properties: { ...clean, distinct_id } }])
    // If the client was replaced during the send, the flag stays unset and the pending event is
    // left for a later delivery.
    if (!isCurrent() || (accepted && (await noteDelivered(properties.time)))) return
    if (attempts >= ATTEMPTS_MAX) return
    // The wait doubles from 30 seconds: 30, 60, 120 and 240 seconds after attempts 1 to 4.
    const wait = Math.min(RETRY_MS * 2 ** (attempts - 1), RETRY_MAX_MS)
    timers.setTimeout(() => void attempt({ event, properties }, attempts + 1), wait)
  }

  async function noteDelivered(time: number): Promise<boolean> {
    try {
      // The flag goes first. Were the event removed first and the app to quit in between, the next
      // run would find neither key and report a second install.
      await storage.set(INSTALL_TRACKED_KEY, true)
      await storage.remove(INSTALL_PENDING_KEY)
    } catch {
      return false
    }
    // The date comes from the event's creation, in seconds, so late delivery does not shift it.
    setUserPropsOnce({ install_date: new Date(time * 1000).toISOString() })
    return true
  }

  try {
    const distinctId = anonymousDistinctId(client)
    if (await storage.get(INSTALL_TRACKED_KEY)) return
    const event = await pendingInstallEvent(client, distinctId)
    await attempt(event, 1)
  } catch {
    // The next run tries again.
  }
}
