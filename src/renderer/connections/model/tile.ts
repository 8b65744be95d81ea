/*
 * Turns a connector view into the few facts that a card shows. tileBody is the entry point: it
 * gathers the fields that every tile has, then lets stateOf decide between off, signed out and
 * connected, and picks the label and the action from that. The functions keep no state, so equal
 * views give equal tiles.
 */
import type { ConnectorView } from '../../../shared/connectors/views.ts'

export type TileState = 'connected' | 'signed_out' | 'off'

/** What a card shows of a service. */
export interface ConnectionTile {
  service: string
  name: string
  icon: string
  local: boolean
  soon: boolean
  state: TileState
  stateLabel: string
  action?: 'connect' | 'reconnect'
  /** Shown while the action waits for the user. */
  waitingLabel?: string
}

export const COMING_SOON = 'Coming soon'
export const SIGN_IN_WAITING = 'Finish signing in in your browser'

export const displayName = ({ name, service }: Pick<ConnectorView, 'name' | 'service'>) =>
  name.replace(/\s+/g, ' ').trim() || service

export function stateOf({ connection }: ConnectorView): TileState {
  if (!connection) return 'off'
  return connection.needsReauth ? 'signed_out' : 'connected'
}

export function connectedLabel({ alwaysOn, local }: ConnectorView): string {
  if (alwaysOn) return 'Always on'
  return local ? 'On' : 'Connected'
}

export function tileBody(view: ConnectorView): ConnectionTile {
  const { service, icon, local = false, soon = false } = view
  const facts = { service, name: displayName(view), icon, local, soon }
  // Comes before stateOf, so a service that is still to come stays off and has no action even if
  // its view holds a connection.
  if (soon) return { ...facts, state: 'off', stateLabel: view.soonLabel ?? COMING_SOON }

  const state = stateOf(view)
  if (state === 'connected') return { ...facts, state, stateLabel: connectedLabel(view) }
  const isSignedOut = state === 'signed_out'
  // A service with a key gets no action, as the key has to be pasted first.
  if (view.staticKey) {
    const stateLabel = isSignedOut ? 'Key stopped working. Paste a new one' : 'Paste a key'
    return { ...facts, state, stateLabel }
  }
  const waitingLabel = local ? 'If macOS asks, choose Allow' : SIGN_IN_WAITING
  const stateLabel = local ? 'Turn on' : 'Connect'
  return isSignedOut
    ? { ...facts, state, stateLabel: 'Signed out', action: local ? 'connect' : 'reconnect', waitingLabel }
    : { ...facts, state, stateLabel, action: 'connect', waitingLabel }
}
