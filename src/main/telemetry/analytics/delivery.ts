import { randomUUID } from 'node:crypto'
import type { AnalyticsBatch, AnalyticsEvent } from '../../../shared/backend/protocol/telemetry.ts'
import { realTimers, type Timers } from '../../storage/retry-timer.ts'

const FLUSH_AFTER_MS = 3000
const BATCH_MAX = 50
/** Beyond this, the oldest events are dropped. */
const HELD_MAX = 1000
/** The waits after failures; the last one repeats. */
const RETRY_MS = [5000, 15_000, 60_000, 300_000]
const POST_TIMEOUT_MS = 10_000
/** A batch refused with one of these is not retried. Other refusals may come from the network. */
const UNREADABLE_BATCH = [400, 413]

/** An event as it was captured: `distinct_id`, `time` and `$insert_id` are among its properties. */
export interface CapturedEvent {
  event: string
  properties: AnalyticsEvent['properties']
}

interface DeliveryOptions {
  token: string
  apiHost: string
  environment: string
  timers?: Timers
}

function isAcknowledgement(reply: unknown): boolean {
  if (reply === 1) return true
  const status = (reply as { status?: unknown } | null)?.status
  return status === 1 || (typeof status === 'string' && status.toLowerCase() === 'ok')
}

/** Delivers events to the analytics service, and holds those that can't be sent yet. */
export function createDelivery({ token, apiHost, environment, timers = realTimers }: DeliveryOptions) {
  let held: AnalyticsEvent[] = []
  let timer: unknown
  let failures = 0
  let sending = false
  let stopped = false

  function eventOf({ event, properties }: CapturedEvent): AnalyticsEvent {
    const { token: _, time, $insert_id: id, ...rest } = properties
    const anonymous = String(rest.distinct_id).startsWith('$device:')
    return {
      event,
      uuid: typeof id === 'string' ? id : randomUUID(),
      timestamp: new Date(typeof time === 'number' ? time * 1000 : Date.now()).toISOString(),
      properties: {
        ...rest,
        surface: 'desktop',
        analytics_schema_version: 1,
        environment,
        $lib: 'jarn-desktop-http',
        ...(anonymous && { $process_person_profile: false }),
      },
    }
  }

  async function post(batch: AnalyticsEvent[]): Promise<'accepted' | 'refused' | 'failed'> {
    try {
      const response = await fetch(`${apiHost}/batch/`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ api_key: token, batch } satisfies AnalyticsBatch),
        signal: AbortSignal.timeout(POST_TIMEOUT_MS),
      })
      const reply = await response.json().catch(() => null)
      if (response.ok && isAcknowledgement(reply)) return 'accepted'
      return UNREADABLE_BATCH.includes(response.status) ? 'refused' : 'failed'
    } catch {
      return 'failed'
    }
  }

  function schedule(ms = FLUSH_AFTER_MS): void {
    if (stopped) return
    timer ??= timers.setTimeout(() => {
      timer = undefined
      void deliver()
    }, ms)
  }

  async function deliver(): Promise<void> {
    if (sending || held.length === 0) return
    sending = true
    timers.clearTimeout(timer)
    timer = undefined
    try {
      do {
        const batch = held.slice(0, BATCH_MAX)
        if ((await post(batch)) === 'failed') {
          schedule(RETRY_MS[Math.min(failures, RETRY_MS.length - 1)])
          failures += 1
          return
        }
        failures = 0
        held = held.filter((event) => !batch.includes(event))
      } while (held.length >= BATCH_MAX)
      if (held.length > 0) schedule()
    } finally {
      sending = false
    }
  }

  return {
    /** Queues an event and returns at once. */
    queue(captured: CapturedEvent): void {
      held.push(eventOf(captured))
      if (held.length > HELD_MAX) held.shift()
      if (held.length >= BATCH_MAX && failures === 0) void deliver()
      else if (!sending) schedule()
    },
    /** Sends the events immediately in their own batch. Returns true when the service accepted them. */
    sendAcknowledged: async (events: CapturedEvent[]) => (await post(events.map(eventOf))) === 'accepted',
    /** The events whose delivery is not confirmed. */
    held: (): readonly AnalyticsEvent[] => held,
    /** Adds the events that an earlier run held. */
    resume(events: readonly AnalyticsEvent[]): void {
      held = [...events, ...held].slice(-HELD_MAX)
      if (held.length > 0) schedule()
    },
    stop(): void {
      stopped = true
      timers.clearTimeout(timer)
      timer = undefined
    },
  }
}

export type Delivery = ReturnType<typeof createDelivery>
