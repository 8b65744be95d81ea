/*
 * Turns the connector views of the window into `ServiceConnection` records, one for each view and
 * in the listed order.
 */
import { connectorGuide } from '../../../../shared/connectors/guide/connector-guide.ts'
import type { ConnectorView } from '../../../../shared/connectors/views.ts'
import type { ServiceConnection } from './connections.ts'

const statusOf = ({ connection, alwaysOn }: ConnectorView): ServiceConnection['status'] => {
  // `alwaysOn` counts only while there is no connection. An always-on connector whose connection
  // needs a new sign-in is still "signed-out".
  if (!connection) return alwaysOn ? 'connected' : 'available'
  return connection.needsReauth ? 'signed-out' : 'connected'
}

/** What the voice is told of the user's services. */
export async function readServiceConnections(
  connectors: Pick<Window['jarnConnectors'], 'list'>,
): Promise<ServiceConnection[]> {
  const views = await connectors.list({ routing: true })
  return views.map((view) => {
    const guide = connectorGuide(view.service)
    return {
      spokenName: view.name,
      status: statusOf(view),
      writesEnabled: view.connection?.writesEnabled === true,
      ...(guide && { guide }),
    }
  })
}
