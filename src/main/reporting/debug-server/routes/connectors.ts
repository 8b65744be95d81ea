import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { type DebugReply, type DebugRoutes, refuse } from '../route.ts'

const ERROR_MAX = 200

/** Reads of the connected services. They refuse everything that could write. */
export interface ConnectorReads {
  list(): Promise<object>
  tools(service: string): Promise<object>
  read(request: JsonObject): Promise<object>
}

export function connectorRoutes({ list, tools, read }: ConnectorReads): DebugRoutes {
  const answer = async (reply: () => Promise<object>): Promise<DebugReply> => {
    try {
      return { body: await reply() }
    } catch (error) {
      return refuse(503, messageOf(error).slice(0, ERROR_MAX) || 'connector host unavailable')
    }
  }
  const withFields =
    (reply: (fields: JsonObject) => DebugReply | Promise<DebugReply>) =>
    (body: string): DebugReply | Promise<DebugReply> => {
      try {
        return reply(asObject(JSON.parse(body || '{}')) ?? {})
      } catch {
        return refuse(400, 'bad json')
      }
    }

  return {
    'POST /connectors': () => answer(list),
    'POST /connector-tools': withFields(({ service }) =>
      typeof service === 'string' && service ? answer(() => tools(service)) : refuse(400, 'service required'),
    ),
    'POST /connector-read': withFields((fields) => answer(() => read(fields))),
  }
}
