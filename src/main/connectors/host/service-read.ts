import { callWrites } from '../../../shared/safety/writes-data.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'

/**
 * Returns a function that calls a read tool of a connected service, and never one that writes. It resolves to
 * "not-available" without the connection or the tool, and to null when the call failed.
 */
export const createServiceRead =
  (host: Pick<ConnectorHost, 'connections' | 'tools' | 'call'>) =>
  async (service: string, tool: string, args: JsonObject) => {
    // Without this, the tools of a service that nobody connected would be asked for at every start.
    if (!host.connections().some((connection) => connection.service === service)) return 'not-available'
    try {
      const tools = await host.tools({ services: [service] })
      const isRead = tools.some((each) => each.name === tool && !callWrites(each, args))
      if (!isRead) return 'not-available'
      const { isError, body, text } = await host.call(tool, args)
      return isError ? null : { text: body ?? text }
    } catch {
      return null
    }
  }
