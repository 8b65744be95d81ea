import { randomUUID } from 'node:crypto'
import type { EventProperties } from '../../../shared/analytics/events.ts'
import type { LogAttribute } from '../../../shared/backend/protocol/telemetry.ts'
import type { AnalyticsException } from '../../logging/analytics-exceptions.ts'
import { type AnalyticsClient, attempt, currentClient, onceConfigured, withAnalytics } from './client.ts'
import type { CapturedEvent } from './delivery.ts'
import { canonicalEnumLabels, scrub } from './properties.ts'

/** An id that refers only to the anonymous install. */
export const anonymousDistinctId = ({ deviceId }: AnalyticsClient) => `$device:${deviceId}`

/** The account stays signed in between runs, so events before it is identified belong to it too. */
export function distinctIdOf(client: AnalyticsClient): string {
  return client.userId ?? client.identityOwner ?? anonymousDistinctId(client)
}

/** Returns the current distinct id, or undefined while it is unknown. */
export function analyticsDistinctId(): string | undefined {
  const client = currentClient()
  return client?.on && !client.waiting ? distinctIdOf(client) : undefined
}

/** The person of a shipped log line. */
export function personAttrs(distinctId: string | undefined): LogAttribute[] {
  return distinctId ? [{ key: 'posthogDistinctId', value: { stringValue: distinctId } }] : []
}

/** Removed, because the service would link events by these keys. */
const FOREIGN_KEYS = ['$session_id', '$window_id', '$anon_distinct_id']

const nowSeconds = () => Date.now() / 1000

function stamps(client: AnalyticsClient, time: number): CapturedEvent['properties'] {
  return {
    distinct_id: distinctIdOf(client),
    time,
    $insert_id: randomUUID(),
    $is_identified: client.userId !== null,
  }
}

/** Sends an event to product analytics. It can be called at any time, never throws and never blocks. */
export function track(event: string, properties?: EventProperties): void {
  trackAt(event, properties, nowSeconds())
}

/** `track` for what happened at another time, in seconds since the epoch. */
function trackAt(event: string, properties: EventProperties | undefined, time: number): void {
  if (!currentClient()?.on) return
  attempt(() => {
    // Copied now, because the caller may change the object later.
    const clean = scrub(canonicalEnumLabels(event, properties))
    withAnalytics((client) => {
      const all: CapturedEvent['properties'] = { ...client.superProps, ...clean, ...stamps(client, time) }
      for (const key of FOREIGN_KEYS) delete all[key]
      client.delivery.queue({ event, properties: all })
    })
  })
}

/** Tracks the event unless this install ever did; the flag that says so is stored under the key. */
export function trackOncePerInstall(flagKey: string, event: string, properties?: EventProperties): void {
  const time = nowSeconds()
  async function trackUnlessFlagged(): Promise<void> {
    const client = currentClient()
    if (!client?.on || client.onceFiredThisRun.has(flagKey)) return
    client.onceFiredThisRun.add(flagKey)
    try {
      if (await client.storage.get(flagKey)) return
      await client.storage.set(flagKey, true)
      trackAt(event, properties, time)
    } catch {
      // Losing the event is preferred to sending it twice.
    }
  }
  onceConfigured(() => void trackUnlessFlagged())
}

/** Reports a failure that error reporting has already scrubbed. */
export function captureExceptionEvent(exception: Partial<AnalyticsException>): void {
  const { exceptionList, level = 'error', fingerprint, tags } = exception
  if (!exceptionList?.length) return
  const time = nowSeconds()
  withAnalytics((client) => {
    const properties = {
      ...scrub(tags),
      ...client.superProps,
      $exception_list: exceptionList,
      $exception_level: level,
      ...(fingerprint !== undefined && { $exception_fingerprint: fingerprint }),
      ...stamps(client, time),
    }
    client.delivery.queue({ event: '$exception', properties })
  })
}
