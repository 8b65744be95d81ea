export const EDGE_WARM_EVERY_MS = 60_000
const EDGE_WARM_TIMEOUT_MS = 5000
/** Shorter than the five minutes for which the model provider caches a prompt. */
const PLANNER_CACHE_WARM_EVERY_MS = 4 * 60_000
const PLANNER_CACHE_WARM_TIMEOUT_MS = 15_000

interface WarmDeps {
  endpoint(): string | null | undefined
  /** Without `Authorization` when nobody is signed in. */
  headers(): Promise<Record<string, string>>
  fetch: typeof fetch
  now?(): number
}

/** Returns whether the backend accepted the request. */
async function send(deps: WarmDeps, url: string, timeoutMs: number, method: string, json?: () => unknown) {
  try {
    const headers = await deps.headers()
    if (!headers.Authorization) return false
    const response = await deps.fetch(url, {
      method,
      headers: json ? { ...headers, 'Content-Type': 'application/json' } : headers,
      body: json && JSON.stringify(json()),
      signal: AbortSignal.timeout(timeoutMs),
    })
    await response.body?.cancel()
    return response.ok
  } catch {
    return false
  }
}

/** Keeps the connection and the backend's function awake. */
export function createEdgeWarm(deps: WarmDeps): () => void {
  const { now = Date.now } = deps
  let beganAt = Number.NEGATIVE_INFINITY
  return () => {
    const endpoint = deps.endpoint()
    if (!endpoint || now() - beganAt < EDGE_WARM_EVERY_MS) return
    beganAt = now()
    void send(deps, endpoint, EDGE_WARM_TIMEOUT_MS, 'OPTIONS')
  }
}

/** Keeps the planner's prompt in the model provider's cache. */
export function createPlannerCacheWarm(deps: WarmDeps & { body(): unknown }): () => void {
  const { now = Date.now } = deps
  let warmedAt = Number.NEGATIVE_INFINITY
  let inFlight = false
  return () => {
    const endpoint = deps.endpoint()
    if (!endpoint || inFlight || now() - warmedAt < PLANNER_CACHE_WARM_EVERY_MS) return
    inFlight = true
    const url = `${endpoint}${endpoint.includes('?') ? '&' : '?'}warm=1`
    void send(deps, url, PLANNER_CACHE_WARM_TIMEOUT_MS, 'POST', deps.body).then((ok) => {
      if (ok) warmedAt = now()
      inFlight = false
    })
  }
}
