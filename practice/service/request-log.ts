import type { LoggedRequest } from './control-protocol.ts'

const MAX_REQUESTS = 2000

/** The grant is all of a query that is written down: the rest may hold secrets. */
export function requestName(url: URL): string {
  const grant = url.searchParams.get('grant_type')
  return url.pathname + (grant ? `?grant_type=${grant}` : '')
}

export function createRequestLog() {
  let requests: LoggedRequest[] = []
  return {
    add(request: LoggedRequest) {
      requests.push(request)
      if (requests.length > MAX_REQUESTS) requests.shift()
    },
    /** Oldest first. */
    list: () => requests,
    clear() {
      requests = []
    },
  }
}

export type RequestLog = ReturnType<typeof createRequestLog>
