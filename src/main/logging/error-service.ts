/*
 * Turns error events into Sentry envelopes and posts them over HTTP. The address is parsed once,
 * when the service is created, and the returned function sends through one shared transport with a
 * limited queue. That function passes on a rejected send, so its caller has to catch it.
 */
import {
  createEnvelope,
  createTransport,
  type Event,
  type EventEnvelope,
  getEnvelopeEndpointWithUrlEncodedAuth,
  makeDsn,
  uuid4,
} from '@sentry/core'
import type { ErrorEvent } from './error-event.ts'

const POST_TIMEOUT_MS = 10_000
/** Limits concurrent reports during a burst of failures. */
const POSTS_AT_ONCE_MAX = 30

interface ErrorServiceOptions {
  /** The project's address: "https://<public key>@<host>/<project>". */
  dsn: string
  client: { name: string; version: string }
  fetchImpl?: typeof fetch
}

/** Sends events to the error-reporting service. Throws when the address is invalid. */
export function createErrorService({ dsn, client, fetchImpl = fetch }: ErrorServiceOptions) {
  const project = makeDsn(dsn)
  if (!project) throw new Error('the address names no key or no project')
  const endpoint = getEnvelopeEndpointWithUrlEncodedAuth(project, undefined, client)
  const transport = createTransport(
    { bufferSize: POSTS_AT_ONCE_MAX, recordDroppedEvent() {} },
    async ({ body }) => {
      const response = await fetchImpl(endpoint, {
        method: 'POST',
        headers: { 'Content-Type': 'application/x-sentry-envelope' },
        body: Buffer.from(body),
        signal: AbortSignal.timeout(POST_TIMEOUT_MS),
      })
      // The transport needs just the status and headers. Cancelling the unread body frees the
      // connection.
      await response.body?.cancel()
      // The transport reads these two headers to hold back events while the service limits the
      // rate.
      return {
        statusCode: response.status,
        headers: {
          'retry-after': response.headers.get('retry-after'),
          'x-sentry-rate-limits': response.headers.get('x-sentry-rate-limits'),
        },
      }
    },
  )

  return async (event: ErrorEvent): Promise<void> => {
    const event_id = uuid4()
    const now = new Date()
    // Sentry counts in seconds: 1700000000123 ms becomes 1700000000.123. The event is spread last,
    // so its own timestamp would win.
    const item = { event_id, timestamp: now.getTime() / 1000, ...event } as Event
    await transport.send(
      createEnvelope<EventEnvelope>({ event_id, sent_at: now.toISOString() }, [[{ type: 'event' }, item]]),
    )
  }
}
