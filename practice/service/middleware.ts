/*
 * Wraps the answering of requests with simulated faults and a record of what was asked. A request
 * first meets its outage, then waits out any delay, and then gets no reply, a refusal, a cut reply
 * or the normal one.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Reply } from '../../service/http/endpoint.ts'
import { Refusal } from '../../service/http/refusal.ts'
import { refusalReply } from '../../service/http/refusal-reply.ts'
import type { Middleware } from '../../service/http/serve.ts'
import type { PracticeService } from './practice-service.ts'

const OUTAGE_REASONS: Record<number, string> = { 401: 'bad_jwt', 429: 'over_request_rate_limit' }

/** Applies the outages and records each request. Requests to the controls are exempt from both. */
export function createPracticeMiddleware({
  settings,
  outages,
  requests,
}: Pick<PracticeService, 'settings' | 'outages' | 'requests'>): Middleware {
  return async ({ method, path, bearer }, answer) => {
    if (path.startsWith('/control/')) return answer()
    // Only a token of three dotted parts, as a JWT has, counts as a user's; the public key is
    // excluded even if it has that shape.
    const user = bearer.split('.').length === 3 && bearer !== settings.publicKey
    const record = (status: number) =>
      requests.add({ at: new Date().toISOString(), method, path, status, user })

    // `meet` counts down limited outages, so it must run just once for each request.
    const { answer: fault, delayMs, retryAfterMs } = outages.meet(path) ?? {}
    if (delayMs) await sleep(delayMs)
    // Status 0 stands for no reply. The promise never settles, so the caller is left waiting.
    if (fault === 'nothing') {
      record(0)
      return new Promise(() => {})
    }
    // A numeric fault replaces the answer, so the endpoint does not run. With `cut` it does run,
    // and its effects stay although the reply breaks off.
    const reply =
      typeof fault === 'number'
        ? refusalReply(
            path,
            new Refusal(
              fault,
              OUTAGE_REASONS[fault] ?? 'unexpected_failure',
              'A practice outage.',
              retryAfterMs,
            ),
          )
        : await answer()
    record(reply.status ?? 200)
    return fault === 'cut' ? { ...reply, body: cutShort(reply.body ?? '') } : reply
  }
}

/**
 * Text or bytes lose their second half, rounded so that 5 characters leave 3. A stream gives its
 * first piece only.
 */
async function* cutShort(body: NonNullable<Reply['body']>) {
  if (typeof body === 'string' || body instanceof Uint8Array) yield body.slice(0, Math.ceil(body.length / 2))
  else
    for await (const piece of body) {
      yield piece
      break
    }
  // The first part must reach the caller before the connection ends.
  await sleep(10)
  // Throwing makes the body fail midway, where a plain return would look like a complete reply.
  throw new Error('A practice outage cut the reply.')
}
