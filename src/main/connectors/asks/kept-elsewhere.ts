import { readLocalAsk } from '../../../shared/asks/local-sources/local-ask.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'

/** What a source of this computer may share with other services, as the catalog names it. */
const SHARED_TOPICS = new Map([
  ['calendar', 'calendar'],
  ['notes', 'note'],
])

/** A server that the user added by its address is known by its name alone. */
const isAbout = (topic: string, { name, topicWords }: ConnectorCatalogEntry): boolean =>
  topicWords?.includes(topic) ?? name.toLowerCase().includes(topic)

/** Whether an ask for the user's calendar or notes may be about those in another service that is connected. */
export function isKeptElsewhere(ask: string, host: Pick<ConnectorHost, 'connections' | 'entry'>): boolean {
  const source = readLocalAsk(ask, Date.now())?.source ?? ''
  const topic = SHARED_TOPICS.get(source)
  return (
    topic !== undefined &&
    host.connections().some(({ service, needsReauth }) => {
      const entry = host.entry(service)
      return service !== source && !needsReauth && entry !== undefined && isAbout(topic, entry)
    })
  )
}
