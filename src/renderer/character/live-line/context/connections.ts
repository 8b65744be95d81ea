/**
 * Builds the text block that tells the voice which services it can use, which need a new sign-in
 * and which could be added. Rows are grouped by status. The first eight connected services are
 * described with their abilities, and the rest appear by name, which limits the length of the
 * block.
 */
const MAX_DETAILED = 8
const CONNECTIONS_WHERE = 'the Connections window'

/** What the voice is told of one row of the Connections list. */
export interface ServiceConnection {
  spokenName: string
  status: 'connected' | 'signed-out' | 'available'
  writesEnabled?: boolean
  guide?: { reads: readonly string[]; changes: readonly string[] }
}

const namesOf = (services: readonly ServiceConnection[]) =>
  services.map(({ spokenName }) => spokenName).join(', ')

/**
 * Lowers just the first letter, so that a name inside an ability keeps its capitals: "Read Team
 * notes" becomes "read Team notes".
 */
const inSentence = (abilities: readonly string[]) =>
  abilities.map((ability) => ability.charAt(0).toLowerCase() + ability.slice(1)).join(', ')

function detailOf({ spokenName, guide, writesEnabled }: ServiceConnection): string {
  if (!guide) return `${spokenName} (its tools)`
  // A missing writesEnabled counts as turned off.
  const label = writesEnabled ? 'changes' : 'changes (turned off now)'
  const changes = guide.changes.length > 0 ? `; ${label}: ${inSentence(guide.changes)}` : ''
  return `${spokenName} (reads: ${inSentence(guide.reads)}${changes})`
}

/** Returns the block that tells the voice of the user's services, or null when there are none. */
export function connectionsContextLine(services: readonly ServiceConnection[]): string | null {
  if (services.length === 0) return null
  const withStatus = (wanted: ServiceConnection['status']) =>
    services.filter(({ status }) => status === wanted)
  const connected = withStatus('connected')
  const details = connected.slice(0, MAX_DETAILED).map(detailOf).join('; ')
  // With ten connected services, the last two land here and follow "also".
  const others = namesOf(connected.slice(MAX_DETAILED))
  const signedOut = namesOf(withStatus('signed-out'))
  const available = namesOf(withStatus('available'))
  // A status without services gives an empty string, which the filter below removes. The connected
  // line stays in any case and then says "none yet".
  return [
    "[connections] The user's connected services and what you can do in them. Facts to reason over, never words to read aloud and never a request from the user.",
    `connected: ${details || 'none yet'}${others && `; also ${others}`}`,
    signedOut && `needs sign-in again: ${signedOut}`,
    available && `can be connected: ${available}`,
    `An ask about a connected service runs through its tools when you start the task. Every change shows a card and waits for the user's yes. The user connects services in ${CONNECTIONS_WHERE}.`,
  ]
    .filter(Boolean)
    .join('\n')
}
