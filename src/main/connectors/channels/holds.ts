import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { ParkedConnectorAsk, ParkedConnectorAsks } from '../asks/parked-asks.ts'
import { isHold } from '../asks/parked-asks.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'

type HoldHost = Pick<ConnectorHost, 'connections' | 'connect' | 'setWritesEnabled' | 'approveChangedTools'>

/**
 * Turns changes on. A connection that was made for reading only signs in again at once, and if that fails, changes
 * are off as before. Returns whether the user signed in again.
 */
export async function turnOnChanges(
  host: Pick<HoldHost, 'connect' | 'setWritesEnabled'>,
  { id, service }: ConnectorConnection,
): Promise<boolean> {
  const { reconnect } = host.setWritesEnabled(id, true)
  if (!reconnect) return false
  try {
    await host.connect(service)
    return true
  } catch (error) {
    host.setWritesEnabled(id, false)
    throw error
  }
}

/** Lifts the hold for which the ask waits, as the user allowed. Rejects with a sentence for the user. */
export async function liftHold(
  host: HoldHost,
  asks: Pick<ParkedConnectorAsks, 'clearSnooze'>,
  { service, name, reason, identity }: ParkedConnectorAsk,
): Promise<void> {
  if (!isHold(reason)) throw new Error('That request already closed. Ask me again.')
  const connection = host.connections().find((each) => each.service === service)
  if (connection?.id !== identity.id) throw new Error(`${name} is not connected any more.`)
  if (reason === 'changed_tools') {
    const allowed = await host.approveChangedTools(connection.id)
    console.log(`[jarn-connectors] notch allowed ${countOf(allowed, `${service} tool`)}`)
  } else {
    const signedIn = await turnOnChanges(host, connection)
    const how = signedIn ? ' (signed in again on the full endpoint)' : ''
    console.log(`[jarn-connectors] notch turned changes on for ${service}${how}`)
  }
  asks.clearSnooze(service, reason)
}
