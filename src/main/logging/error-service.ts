import { randomBytes } from 'node:crypto'
import type { ErrorEvent } from './error-event.ts'

const POST_TIMEOUT_MS = 10_000
const DEFAULT_PAUSE_S = 60
/** Failures that come in a storm are not worth more than this. */
const POSTS_AT_ONCE_MAX = 30

interface ErrorServiceOptions {
  /** The project's address: "https://<public key>@<host>/<project>". */
  dsn: string
  client: string
  fetchImpl?: typeof fetch
}

/** Sends events to the error-reporting service. Throws when the address can't be one. */
export function createErrorService({ dsn, client, fetchImpl = fetch }: ErrorServiceOptions) {
  const { protocol, host, username, pathname } = new URL(dsn)
  const [, folder, project] = /^(.*)\/([^/]+)$/.exec(pathname) ?? []
  if (!username || !project) throw new Error('the address names no key or no project')
  const endpoint = `${protocol}//${host}${folder}/api/${project}/envelope/`
  const auth = `Sentry sentry_version=7, sentry_client=${client}, sentry_key=${username}`
  let posts = 0
  let pausedUntil = 0

  return async (event: ErrorEvent): Promise<void> => {
    if (posts >= POSTS_AT_ONCE_MAX || Date.now() < pausedUntil) return
    const id = randomBytes(16).toString('hex')
    const now = new Date()
    const envelope = [
      { event_id: id, sent_at: now.toISOString() },
      { type: 'event' },
      { event_id: id, timestamp: now.getTime() / 1000, ...event },
    ]
    posts++
    try {
      const response = await fetchImpl(endpoint, {
        method: 'POST',
        headers: { 'Content-Type': 'application/x-sentry-envelope', 'X-Sentry-Auth': auth },
        body: envelope.map((part) => JSON.stringify(part)).join('\n'),
        signal: AbortSignal.timeout(POST_TIMEOUT_MS),
      })
      if (response.status === 429) {
        pausedUntil = Date.now() + 1000 * (Number(response.headers.get('Retry-After')) || DEFAULT_PAUSE_S)
      }
      await response.body?.cancel()
    } finally {
      posts--
    }
  }
}
