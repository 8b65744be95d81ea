/*
 * Serves the traces in memory as JSON, and new spans as a stream of server-sent events. The
 * handler claims a request by its method and path. Once it has claimed one, it answers it itself,
 * even with a 404, and returns true.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { validTraceId } from '../../../shared/trace-catalog/span.ts'
import { chromeEventsOf } from './export.ts'
import { tracing } from './state.ts'
import { heldTraces, onTraceLive } from './store.ts'
import { listTraces, traceSummary } from './summary.ts'

const PING_MS = 15_000
/**
 * For `/trace/ask1/summary` the groups are `ask1` and `/summary`; a query or a further segment
 * prevents a match.
 */
const TRACE_PATH = /^\/trace\/([^/?]+)(\/summary)?$/

function reply(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}

/** The export of a trace in memory. */
function traceChromeEvents(traceId: string) {
  // Searches the held traces, because `getTrace` would create a trace for an unknown id and might
  // evict an old one.
  const trace = heldTraces().find((held) => held.askId === traceId)
  return trace && chromeEventsOf(trace)
}

function streamSpans(response: ServerResponse): void {
  response.writeHead(200, {
    'content-type': 'text/event-stream',
    'cache-control': 'no-cache',
    connection: 'keep-alive',
  })
  // The blank line ends an event. JSON escapes line breaks inside strings, so the data stays on
  // one line.
  const send = (event: string, data: unknown) =>
    response.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`)
  send('hello', { sessionId: tracing.sessionId, clock: tracing.clock ?? null })
  // Only spans added from now on are sent; earlier ones must be fetched from the trace itself.
  const stop = onTraceLive((span, traceId) => send('span', { askId: traceId, ...span }))
  // A line that starts with a colon is a comment, which clients ignore. `unref` keeps the timer
  // from holding the process open.
  const ping = setInterval(() => response.write(': ping\n\n'), PING_MS).unref()
  // Without this, the listener and the timer would outlive the client.
  response.on('close', () => {
    stop()
    clearInterval(ping)
  })
}

/** Handles the trace routes. Returns false for any other request. */
export function handleTraceRoute(request: IncomingMessage, response: ServerResponse): boolean {
  const path = request.url ?? ''
  if (request.method !== 'GET' || (path !== '/traces' && !path.startsWith('/trace/'))) return false
  if (path === '/traces') {
    const { sessionId, clock = null } = tracing
    reply(response, 200, { ok: true, sessionId, clock, traces: listTraces() })
    return true
  }
  if (path === '/trace/live') {
    streamSpans(response)
    return true
  }
  // Without a match, `id` is undefined and fails the check below.
  const [, id, wantsSummary] = TRACE_PATH.exec(path) ?? []
  if (!validTraceId(id)) {
    reply(response, 404, { ok: false, error: 'not found' })
    return true
  }
  const summary = wantsSummary ? traceSummary(id) : undefined
  const found = wantsSummary ? summary && { ok: true, summary } : traceChromeEvents(id)
  if (found) reply(response, 200, found)
  else reply(response, 404, { ok: false, error: 'no such trace' })
  return true
}
