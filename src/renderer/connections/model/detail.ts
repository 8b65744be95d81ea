/*
 * Works out all that the side panel says and offers for one service. The state and the next action
 * come from the tile, the descriptions from the guide, and small helpers add the rows and notes
 * that depend on the connection. Parts that don't apply are false or undefined until the end,
 * where they are left out of the result. Nothing is kept between calls, so a changed view needs a
 * new call.
 */
import { connectorGuide } from '../../../shared/connectors/guide/connector-guide.ts'
import type { ConnectorView } from '../../../shared/connectors/views.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { ownLine } from '../../shared/platform-wording.ts'
import { keyDeleteNote, keyStoredLine } from './key-form.ts'
import { type ChangedToolsRow, changedToolsRow, type ReadChoiceRow, readChoiceRow } from './rows.ts'
import {
  COMING_SOON,
  connectedLabel,
  displayName,
  SIGN_IN_WAITING,
  stateOf,
  type TileState,
  tileBody,
} from './tile.ts'

const FILES_ALWAYS_ON_NOTE =
  'Jarn finds files by their name and by what Spotlight knows of them. It opens one only when you ask.'

type TryMode = 'ask' | 'connect_then_ask'

/**
 * An absent optional field means that the part doesn't apply to the service in its present state.
 */
export interface ServiceDetail {
  service: string
  name: string
  icon: string
  local: boolean
  soon: boolean
  state: TileState
  stateLabel: string
  /** Who is signed in. */
  account?: string
  blurb: string
  reads: string[]
  changes: string[]
  changesNote?: string
  tryAsks: string[]
  /** Whether a tapped ask first has to connect the service. */
  tryMode?: TryMode
  tryHint?: string
  primary?: { label: string; waiting: string }
  disconnect?: DisconnectRow
  /**
   * Here enable is the value to set, the opposite of the present one.
   */
  changesSwitch?: { connectionId: string; enable: boolean; label: string; waiting: string }
  readChoice?: ReadChoiceRow
  changedTools?: ChangedToolsRow
  server?: { host?: string; tools: string }
  soonNote?: string
  accessNote?: string
  grantNote?: string
  alwaysOnNote?: string
  keyStored?: string
  keyDelete?: string
}

export interface DisconnectRow {
  connectionId: string
  label: string
  confirm: string
  confirmLabel: string
  waiting: string
  /** The service is forgotten as well. */
  removes: boolean
}

/**
 * The test of soon comes first, so a service that is on its way is not called 'Not connected'. Its
 * own label wins over the general one.
 */
function stateLabel(view: ConnectorView): string {
  const { soon, soonLabel, local, staticKey } = view
  if (soon) return soonLabel ?? COMING_SOON
  const state = stateOf(view)
  if (state === 'connected') return connectedLabel(view)
  if (state === 'signed_out') return staticKey ? 'Key stopped working' : 'Signed out'
  return local ? 'Off' : 'Not connected'
}

/**
 * There is nothing to let go of without a connection, and a source that is always on can't be
 * turned off. The added server is tested before the local one, so a server that is both gets
 * 'Remove'.
 */
function disconnectRow(view: ConnectorView): DisconnectRow | undefined {
  const { connection, alwaysOn, addedByUser, local } = view
  if (!connection || alwaysOn) return undefined
  const name = displayName(view)
  // The label is used twice, on the button and to open the question, and the effect has to read on
  // after 'Jarn': 'Remove tracker? Jarn signs out and forgets this server.'
  const row = (label: string, effect: string, waiting: string) => ({
    connectionId: connection.id,
    label,
    confirmLabel: label,
    waiting,
    removes: addedByUser === true,
    confirm: `${label} ${name}? Jarn ${effect}.`,
  })
  if (addedByUser) return row('Remove', 'signs out and forgets this server', 'Removing')
  if (local) return row('Turn off', 'stops using it until you turn it on again', 'Turning off')
  return row('Disconnect', 'signs out and stops using it', 'Disconnecting')
}

function toolsLine({ connection }: ConnectorView): string {
  const count = connection?.toolCount
  if (!connection) return 'Connect it to see what it can do.'
  // This goes before the count, so that a signed-out service doesn't promise tools by an earlier
  // count.
  if (connection.needsReauth) return 'Sign in again to see what it can do.'
  if (count === undefined) return 'Its tools are not listed yet.'
  // A count of 0 is known, unlike undefined, and reads 'Jarn can use none of its tools.'
  return count === 1 ? 'Jarn can use 1 tool.' : `Jarn can use ${count || 'none of its'} tools.`
}

function changesNote(view: ConnectorView): string {
  const { name, connection } = view
  // Only an explicit false gets the long note. An undefined value means that there is no switch to
  // point to.
  return stateOf(view) === 'connected' && connection?.writesEnabled === false
    ? `Changes are off, so Jarn only reads ${name}. Turn them on and Jarn can create and edit in ${name} in the background while you work. It asks before every change.`
    : 'Jarn asks before every change.'
}

function changesSwitch({ connection }: ConnectorView): ServiceDetail['changesSwitch'] {
  if (connection?.writesEnabled === undefined) return undefined
  const { id: connectionId, writesEnabled } = connection
  return writesEnabled
    ? { connectionId, enable: false, label: 'Turn off changes', waiting: 'Turning off' }
    : { connectionId, enable: true, label: 'Turn on changes', waiting: 'Turning on' }
}

function serverBlurb({ local, addedByUser }: ConnectorView): string {
  if (local) return ''
  return addedByUser ? 'A server you added.' : ownLine('A server found in another app on this Mac.')
}

/** What the panel shows of one service. */
export function connectionDetail(
  views: readonly ConnectorView[],
  service: string,
): ServiceDetail | undefined {
  // Takes the first match, as the catalog does with repeated services, so the panel and the card
  // show the same view.
  const view = views.find((each) => each.service === service)
  if (!view) return undefined
  const { local = false, soon = false, host, staticKey, connection } = view
  const { name, icon, state, action, waitingLabel = '' } = tileBody(view)
  const guide = connectorGuide(service)
  const isConnected = state === 'connected'
  const { reads = [], changes = [], tryAsks = [] } = guide ?? {}
  // What a server without a guide can change is not known, and an ask can turn its changes on.
  const mayChange = changes.length > 0 || (!guide && connection?.writesEnabled !== undefined)

  const offLabel = local ? 'Turn on' : 'Connect'
  // A service can be connected and still lack access for something that was asked. The tile then
  // may have no action, and the panel offers 'Reconnect' by itself.
  const needsAccess = isConnected && connection?.needsAccess
  const primary = action
    ? { label: action === 'reconnect' ? 'Reconnect' : offLabel, waiting: waitingLabel }
    : needsAccess && { label: 'Reconnect', waiting: SIGN_IN_WAITING }
  // A connected service takes asks at once, even while it offers 'Reconnect' for more access.
  // Otherwise an ask needs a primary action to run first; with neither, the examples are left out
  // too.
  const tryMode: TryMode | undefined = isConnected ? 'ask' : primary ? 'connect_then_ask' : undefined
  const disconnect = disconnectRow(view)
  // Each value is guarded by its own condition. The keys must stay apart from the required ones
  // below, since these are spread last and would replace them.
  const optional = {
    account: isConnected && connection?.account,
    changesNote: mayChange && changesNote(view),
    tryMode,
    tryHint: tryMode === 'connect_then_ask' && (local ? 'Turns it on first' : 'Connects first'),
    primary,
    disconnect,
    changesSwitch: isConnected && mayChange && changesSwitch(view),
    readChoice: readChoiceRow(view),
    changedTools: isConnected && changedToolsRow(view),
    server: !guide && !local && { ...(host && { host }), tools: toolsLine(view) },
    soonNote: soon ? `Jarn can't connect to ${name} yet. It is on the way.` : undefined,
    accessNote:
      needsAccess && `Something that you asked for needs more access to ${name}. Reconnect it to allow that.`,
    grantNote: isConnected && connection?.grantNote,
    alwaysOnNote: view.alwaysOn && FILES_ALWAYS_ON_NOTE,
    keyStored: isConnected && staticKey && keyStoredLine(staticKey, connection?.keyMask),
    keyDelete: disconnect && staticKey && keyDeleteNote(staticKey),
  }
  // The guide's lists are copied, so a caller that changes the result doesn't change the shared
  // guide.
  return {
    service,
    name,
    icon,
    local,
    soon,
    state,
    stateLabel: stateLabel(view),
    blurb: guide?.blurb ?? serverBlurb(view),
    reads: [...reads],
    changes: [...changes],
    tryAsks: tryMode ? [...tryAsks] : [],
    ...presentFields(optional),
  }
}
