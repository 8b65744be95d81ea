/*
 * Keeps the latest 2000 requests in memory until they are cleared, dropping the oldest one when
 * another would exceed that number.
 */
import type { LoggedRequest } from './control-protocol.ts'

const MAX_REQUESTS = 2000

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
