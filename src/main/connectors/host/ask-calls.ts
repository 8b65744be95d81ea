import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { CallContext } from '../contract/tool.ts'
import { unwrap } from '../paging/fenced-text.ts'

export interface AskCall extends Pick<CallContext, 'standingGrants' | 'untrustedContextSeen' | 'isAskedFor'> {
  name: string
  input: JsonObject
  signal: AbortSignal
}

/**
 * Returns the function that calls tools for the agent's asks. It throws when the call fails or is refused. The text of a
 * read is whole, since a list that was cut inside an entry can't be shortened by whole ones.
 */
export function createAskCalls(host: Pick<ConnectorHost, 'call'>) {
  return async ({ name, input, ...given }: AskCall) => {
    const { signal, standingGrants = [], untrustedContextSeen = false, isAskedFor } = given
    const context = { userWaits: true, signal, standingGrants, untrustedContextSeen, isAskedFor }
    const { text, body, isError, sentArgs } = await host.call(name, input, context)
    if (isError) throw new Error(text)
    const whole = body === undefined ? text : unwrap(text, wrapUntrusted).rewrap(body)
    return { text: whole, ...(sentArgs && { sentArgs }) }
  }
}
