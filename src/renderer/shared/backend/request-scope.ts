import { untilAborted } from '../../../shared/util/until-aborted.ts'

export interface RequestBounds {
  budgetMs: number
  /** In ms since the epoch. */
  deadlineAt?: number
  /** The caller's own. */
  signal?: AbortSignal
}

interface RequestScope {
  startedAt: number
  deadlineAt: number
  /** Aborts with the caller's signal or at the deadline, whichever comes first. */
  signal: AbortSignal
  wait<T>(work: Promise<T>): Promise<T>
  /** Throws once the scope has ended. */
  check(): void
  dispose(): void
}

/** The default budget of a read that a request can do without. */
export const ROUTE_CONTEXT_TIMEOUT_MS = 600

export const deadlineError = () => new DOMException('Request deadline exceeded', 'TimeoutError')
export const stoppedError = () => new DOMException('Stopped', 'AbortError')

/** Bounds one read or one request by a deadline and by its caller's abort. */
export function createRequestScope(bounds: RequestBounds): RequestScope {
  const startedAt = Date.now()
  const deadlineAt = Math.min(bounds.deadlineAt ?? Number.POSITIVE_INFINITY, startedAt + bounds.budgetMs)
  const controller = new AbortController()
  const { signal } = controller
  const stop = () => controller.abort(bounds.signal?.reason)
  const expire = () => controller.abort(deadlineError())

  if (bounds.signal?.aborted) stop()
  bounds.signal?.addEventListener('abort', stop, { once: true })
  if (deadlineAt <= startedAt) expire()
  const timer = setTimeout(expire, deadlineAt - startedAt)

  return {
    startedAt,
    deadlineAt,
    signal,
    wait: (work) => untilAborted(work, signal),
    check() {
      // A busy page runs its timers late.
      if (Date.now() >= deadlineAt) expire()
      signal.throwIfAborted()
    },
    dispose() {
      clearTimeout(timer)
      bounds.signal?.removeEventListener('abort', stop)
    },
  }
}

/** Returns the fallback when the read fails or is late. Only the caller's own abort is thrown. */
export async function optionalRequestContext<T>(
  read: () => Promise<T>,
  fallback: T,
  { budgetMs = ROUTE_CONTEXT_TIMEOUT_MS, deadlineAt, signal }: Partial<RequestBounds> = {},
): Promise<T> {
  const scope = createRequestScope({ budgetMs, deadlineAt, signal })
  try {
    scope.check()
    return await scope.wait(read())
  } catch {
    signal?.throwIfAborted()
    return fallback
  } finally {
    scope.dispose()
  }
}
