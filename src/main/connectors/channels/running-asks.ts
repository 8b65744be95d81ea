import type { ConnectorAskRequest, ConnectorAskResult } from '../../../shared/connectors/asks.ts'

export type RunConnectorAsk = (
  request: ConnectorAskRequest,
  signal: AbortSignal,
) => Promise<ConnectorAskResult>

/** The asks that a service answers now. An ask with the id of a running one ends that one. */
export function createRunningAsks(runAsk: RunConnectorAsk) {
  const running = new Map<string, AbortController>()
  return {
    async run(request: ConnectorAskRequest): Promise<ConnectorAskResult> {
      running.get(request.id)?.abort()
      const stop = new AbortController()
      running.set(request.id, stop)
      try {
        return await runAsk(request, stop.signal)
      } finally {
        if (running.get(request.id) === stop) running.delete(request.id)
      }
    },
    /** Returns whether the ask was running. */
    cancel(id: string): boolean {
      running.get(id)?.abort()
      return running.delete(id)
    },
  }
}
