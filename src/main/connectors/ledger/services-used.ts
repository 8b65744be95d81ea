import { catalogRow } from '../../../shared/connectors/catalog/catalog.ts'
import { servicesNamedIn } from '../../../shared/connectors/named-services.ts'

export interface NamedService {
  service: string
  /** The spoken name. */
  name: string
}

/** Those of the services in which the user has what the ask is about, each once. */
export function servicesUsedIn(ask: string, services: readonly NamedService[]): NamedService[] {
  const byId = new Map(services.map((each) => [each.service, each]))
  const rows = [...byId.values()].map(({ service, name }) => catalogRow(service) ?? { id: service, name })
  const used = servicesNamedIn(ask, rows).filter(({ isUsed }) => isUsed)
  return [...new Set(used.map(({ service }) => byId.get(service)!))]
}
