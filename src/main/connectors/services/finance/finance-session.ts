import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { ServiceError } from '../session/failures.ts'
import { ServiceApi } from '../session/service-api.ts'
import { type ServiceTool, ToolSession } from '../session/tool-session.ts'

const READ_TIMEOUT_MS = 15_000

export interface FinanceApi {
  /** Reads a path of the service, and returns its JSON. */
  get(path: string, signal: AbortSignal | undefined): Promise<unknown>
  now(): number
}
export type FinanceTool = ServiceTool<FinanceApi>
export type FinanceSessionDeps = Pick<VendorSessionDeps, 'connection' | 'tokens' | 'fetch' | 'now'>

interface FinanceService {
  /** The service's name, for the messages. */
  name: string
  tools: readonly FinanceTool[]
  accept?: string
}

/** Reads a service with the key that the user pasted. It never changes anything there. */
export class FinanceKeySession extends ToolSession<FinanceApi> {
  constructor(deps: FinanceSessionDeps, { name, tools, accept }: FinanceService) {
    const { connection, tokens, fetch, now } = deps
    const api = new ServiceApi({
      service: name,
      tokens,
      fetch,
      timeoutMs: READ_TIMEOUT_MS,
      ...(accept && { accept }),
    })
    super({
      service: connection.service,
      tools,
      api: { now, get: (path, signal) => api.json(connection.endpoint + path, { signal }) },
      explain(error) {
        if (!(error instanceof ServiceError)) return `Could not reach ${name}.`
        return error.status === 403
          ? `${name} would not show that with this key (403). The key may not have access to it.`
          : `${name} returned ${error.status}.`
      },
    })
  }
}
