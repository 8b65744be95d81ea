/*
 * Chooses the words for an ask that has met a wall and builds the record under which such an ask
 * is parked. Both line functions switch on the reason of the same `Wall`: one speaks when the ask
 * will go on by itself, the other when the user has to ask again. `parkingOf` then merges that
 * wall with the ask, its account and the identity of the connection.
 */
import type { ConnectorAskRequest } from '../../../../shared/connectors/asks.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import type { ParkedConnectorAsks } from '../parked-asks.ts'

/**
 * Taken from the parameter of `park`, so a change to what it accepts reaches this code through the
 * type.
 */
type Parking = Parameters<ParkedConnectorAsks['park']>[0]

export interface Wall {
  reason: Parking['reason']
  /** The tool that met it. */
  tool?: string
  /**
   * Neither line function reads this or `tool`; both reach the parked ask through the spread of
   * the wall.
   */
  holdCount?: number
}

/** What the user is told while the ask waits for them. */
export function waitingLine(name: string, { reason }: Wall, hasKey: boolean): string {
  switch (reason) {
    case 'not_connected':
      return `${name} isn't connected yet. Tap ${hasKey ? 'Add key' : `Connect ${name}`} or say connect, and I'll finish this.`
    case 'writes_off':
      return `Changes to ${name} are off. Allow them in the notch or say yes, and I'll finish this.`
    case 'changed_tools':
      return `${name} changed what its tools say they do. Allow them in the notch or say yes, and I'll finish this.`
    // Takes every reason without a case of its own, so a reason added to `Parking` gets the
    // sign-in words without a compiler error.
    default:
      return hasKey
        ? `${name} needs a new key. Paste a new key in Connections, and I'll finish this.`
        : `${name} needs you to sign in again. Tap Connect ${name} or say connect, and I'll finish this.`
  }
}

/** What the user is told when the ask does not wait. */
export function refusalLine(name: string, { reason }: Wall, hasKey: boolean): string {
  switch (reason) {
    case 'not_connected':
      return `${name} isn't connected. Connect it in Connections, then ask me again.`
    case 'writes_off':
      return `Changes to ${name} are off in Connections, so I did not run that.`
    case 'changed_tools':
      return `${name} changed what its tools say they do. Check them in Connections, then ask me again.`
    default:
      return hasKey
        ? `${name} needs a new key. Paste a new key in Connections, then ask me again.`
        : `${name} needs you to sign in again. Reconnect it in Connections, then ask me again.`
  }
}

/** The ask as it is kept until the user has connected the service or lifted the hold. */
export function parkingOf(
  { ask, verb }: ConnectorAskRequest,
  entry: ConnectorCatalogEntry,
  name: string,
  wall: Wall,
  connection: ConnectorConnection | undefined,
  account: string | undefined,
): Parking {
  // Without a connection, the endpoint comes from the catalog entry, and there is no issuer or
  // resource to record.
  const identity = connection
    ? definedFields({
        id: connection.id,
        endpoint: connection.endpoint,
        issuer: connection.issuer,
        resource: connection.resource,
      })
    : { id: '', endpoint: entry.endpoint }
  // The wall is spread last, which puts its `reason`, `tool` and `holdCount` beside the other
  // fields. The cast can hide a missing field from the compiler.
  return definedFields({
    ask,
    verb,
    account,
    identity,
    name,
    service: entry.id,
    ...wall,
  }) as Parking
}
