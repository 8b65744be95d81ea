/*
 * Turns the connector views into the cards that the catalog shows and searches. Repeated services
 * are dropped first; each remaining view is then joined with its tile, its guide and the one
 * action that fits its state. Cards for presets come last, and only for servers that no view is
 * connected with by host.
 */
import type { ConnectorGroup } from '../../../shared/connectors/groups.ts'
import { connectorGuide } from '../../../shared/connectors/guide/connector-guide.ts'
import { CUSTOM_SERVER_PRESETS, type CustomServerPreset } from '../../../shared/connectors/presets.ts'
import type { ConnectorView } from '../../../shared/connectors/views.ts'
import { type ConnectionTile, tileBody } from './tile.ts'

export interface CardAction {
  kind: 'connect' | 'reconnect' | 'key' | 'preset'
  label: string
}

export interface CatalogCard extends ConnectionTile {
  group: ConnectorGroup
  /** The second line. */
  capability: string
  /** The lower-case text that the search looks through. */
  haystack: string
  cardAction?: CardAction
  /** The id of the preset that the card sets up. */
  preset?: string
}

/**
 * The order decides: a service that is connected or still to come has no action, and a pasted key
 * goes before any sign-in. So a signed-out service gets 'New key' if it uses a key, and
 * 'Reconnect' if not.
 */
export function cardActionFor({ staticKey }: ConnectorView, tile: ConnectionTile): CardAction | undefined {
  const { state, soon, local, action } = tile
  if (soon || state === 'connected') return undefined
  const isSignedOut = state === 'signed_out'
  if (staticKey) return { kind: 'key', label: isSignedOut ? 'New key' : 'Add key' }
  if (isSignedOut || action === 'reconnect') return { kind: 'reconnect', label: 'Reconnect' }
  return action && { kind: 'connect', label: local ? 'Turn on' : 'Connect' }
}

/**
 * A guide's text wins. Without one the line tells the origin: an added server with the host
 * mcp.facebook.com gives 'A server you added, on mcp.facebook.com'.
 */
export function viewCapability({ service, host, addedByUser }: ConnectorView): string {
  const guide = connectorGuide(service)
  if (guide) return guide.blurb
  const origin = addedByUser
    ? 'A server you added'
    : host
      ? 'Found in another app'
      : 'A server found in another app'
  return host ? `${origin}, on ${host}` : origin
}

function cardOf(view: ConnectorView): CatalogCard {
  const tile = tileBody(view)
  const guide = connectorGuide(view.service)
  const capability = viewCapability(view)
  const cardAction = cardActionFor(view, tile)
  // Both names are searchable, as the tile's may differ from the view's. The guide's lists are
  // flattened, and absent texts dropped, before they are joined.
  const texts = [tile.name, view.name, capability, guide?.reads, guide?.changes, view.host]
  return {
    ...tile,
    group: view.group,
    capability,
    haystack: texts.flat().filter(Boolean).join(' ').toLowerCase(),
    ...(cardAction && { cardAction }),
  }
}

const presetCard = ({ id, name, icon, group, capability }: CustomServerPreset): CatalogCard => ({
  service: `preset:${id}`,
  name,
  icon,
  group,
  capability,
  preset: id,
  local: false,
  soon: false,
  state: 'off',
  stateLabel: 'Set up',
  haystack: `${name} ${capability}`.toLowerCase(),
  cardAction: { kind: 'preset', label: 'Set up' },
})

/** One card for each service, and for each preset whose server isn't there yet. */
export function catalogCards(
  views: readonly ConnectorView[],
  presets: readonly CustomServerPreset[] = CUSTOM_SERVER_PRESETS,
): CatalogCard[] {
  // Keeps the first view of each service, in the given order: of two views of 'linear', the second
  // is left out.
  const distinct = views.filter(
    ({ service }, at) => views.findIndex((each) => each.service === service) === at,
  )
  // URL.host includes a port that isn't the default one, so a view's host must have the same form
  // to match. A preset with an address that can't be parsed would throw and leave the catalog
  // without cards.
  const hosts = new Set(views.map(({ host }) => host))
  return [
    ...distinct.map(cardOf),
    ...presets.filter(({ url }) => !hosts.has(new URL(url).host)).map(presetCard),
  ]
}
