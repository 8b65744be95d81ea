/*
 * Keeps the user's requests for services in a stored queue and posts them to a backend function. A
 * new request is saved first and then sent together with whatever still waits, so a failed send
 * loses nothing. `flush` takes the same path without adding a request. Both go through one serial
 * queue, because a send reads the stored list, awaits the network and then writes the list back.
 */
import type { ConnectorRequest } from '../../../shared/backend/protocol/connector-request.ts'
import { CONNECTOR_GROUPS } from '../../../shared/connectors/groups.ts'
import type { ServiceRequest, ServiceRequestResult } from '../../../shared/connectors/requests.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { oneOf, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { objectsOf, presentFields } from '../../../shared/util/present.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import { discard, type EdgeClientDeps, fetchAuthed } from '../../backend/call-frame.ts'
import { edgeEndpoint } from '../../config/function-address.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

export const CONNECTOR_REQUEST_NAME_MAX = 80
export const CONNECTOR_REQUEST_NOTE_MAX = 280
const REQUEST_FUNCTION = 'desktop-connector-request'
const QUEUE_KEY = 'service-requests'
/**
 * When the list is longer than this, the oldest requests are dropped, since `save` keeps the end
 * of it.
 */
const MAX_QUEUED = 30
const SEND_TIMEOUT_MS = 10_000
const VALID_ID = /^[a-z\d-]{1,60}$/
/** Of these the backend may think better later. 404 means that it lacks the function. */
const TEMPORARY = [401, 404, 429]

interface QueuedRequest extends ServiceRequest {
  /** Tells two requests for the same service apart from two services. */
  normalized: string
  at: number
}

/**
 * NFKD splits an accented letter into its base and a mark, and the mark is then removed: "Café-App
 * 2" becomes "cafe app 2". A name of nothing but punctuation becomes empty, which `request` turns
 * down.
 */
const normalizeRequestName = (name: string): string =>
  cutCharsSafe(
    name
      .normalize('NFKD')
      .replace(/[\u0300-\u036f]/g, '')
      .toLowerCase()
      .replace(/[^a-z\d]+/g, ' ')
      .trim(),
    CONNECTOR_REQUEST_NAME_MAX,
  )

interface ServiceRequestsDeps {
  values: Pick<KeyValueStore, 'get' | 'set'>
  backend: EdgeClientDeps
  now?: () => number
}

/** The user's wishes for services that Jarn does not offer. What can't be sent now is kept and sent later. */
export function createServiceRequests({ values, backend, now = Date.now }: ServiceRequestsDeps) {
  const inTurn = createSerialQueue()

  // Stored values are unchecked data, so entries without a text in `normalized` are left out
  // before the cast.
  const queued = () =>
    objectsOf(values.get(QUEUE_KEY)).filter(
      ({ normalized }) => typeof normalized === 'string',
    ) as unknown as QueuedRequest[]
  const save = (requests: readonly QueuedRequest[]) => values.set(QUEUE_KEY, requests.slice(-MAX_QUEUED))

  /** Returns false when the request should be tried again later. */
  async function isSettled({
    normalized: _normalized,
    at: _at,
    ...request
  }: QueuedRequest): Promise<boolean> {
    const endpoint = edgeEndpoint(backend.supabaseUrl, REQUEST_FUNCTION)
    // Without an endpoint or a signed-in user the request stays in the queue, and no call is made.
    if (!endpoint || !(await backend.getAccessToken())) return false
    const response = await fetchAuthed(backend, endpoint, {
      headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
      body: JSON.stringify(request satisfies ConnectorRequest),
      signal: AbortSignal.timeout(SEND_TIMEOUT_MS),
    })
    discard(response)
    // A 400 counts as settled and leaves the queue, while a 503 or a 429 keeps the request for a
    // later send.
    return response.status < 500 && !TEMPORARY.includes(response.status)
  }

  async function sendQueued(): Promise<void> {
    const waiting = queued()
    const kept: QueuedRequest[] = []
    for (const request of waiting) {
      // A network error or a timeout counts as not settled, so one failure does not stop the
      // requests behind it.
      if (!(await isSettled(request).catch(() => false))) kept.push(request)
    }
    // Written only when something was settled; otherwise the stored list is already right.
    if (kept.length < waiting.length) save(kept)
  }

  return {
    request(input: Partial<ServiceRequest>): Promise<ServiceRequestResult> {
      const name = oneLine(textOr(input.name, ''), CONNECTOR_REQUEST_NAME_MAX)
      const normalized = normalizeRequestName(name)
      if (!normalized) return Promise.resolve({ ok: false, error: 'Type the name of the app or service.' })
      const request: QueuedRequest = {
        name,
        ...presentFields({
          note: oneLine(textOr(input.note, ''), CONNECTOR_REQUEST_NOTE_MAX),
          group: oneOf(CONNECTOR_GROUPS, input.group),
          service: VALID_ID.test(textOr(input.service, '')) && input.service,
        }),
        source: input.source === 'soon' ? 'soon' : 'input',
        normalized,
        at: now(),
      }
      return inTurn(async () => {
        // A repeated request replaces the earlier one with the same normalized name and moves to
        // the end.
        save([...queued().filter((each) => each.normalized !== normalized), request])
        await sendQueued()
        const left = queued()
        // Read back from the store after sending: the request was settled if its normalized name
        // is gone. `queued` counts everything that still waits, including older requests.
        const sent = !left.some((each) => each.normalized === normalized)
        return { ok: true, sent, ...(left.length > 0 && { queued: left.length }) }
      })
    },
    /** Sends what still waits. Never rejects. */
    flush: (): Promise<void> => inTurn(sendQueued).catch(() => {}),
  }
}
