import { callWrites } from '../../../shared/safety/writes-data.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { TaskTools } from '../contract/task-tools.ts'

const MAX_ASKS = 20

interface AskCall {
  askId: string
  name: string
  input: JsonObject
  signal: AbortSignal
}

/**
 * Returns the function that calls tools for the agent's asks. The calls of one ask know of each other, so that the
 * card of a write says when the ask has read outside content before. Throws when the call fails or is refused.
 */
export function createAskCalls(host: Pick<ConnectorHost, 'forTask'>) {
  const asks = new Map<string, TaskTools>()
  return async ({ askId, name, input, signal }: AskCall) => {
    const tools = asks.get(askId) ?? host.forTask({ userWaits: true })
    setNewest(asks, askId, tools, MAX_ASKS)
    const { text, isError, tool, sentArgs } = await tools.callFull(name, input, signal)
    if (!callWrites(tool, input)) tools.sawUntrusted()
    if (isError) throw new Error(text)
    return { text, ...(sentArgs && { sentArgs }) }
  }
}
