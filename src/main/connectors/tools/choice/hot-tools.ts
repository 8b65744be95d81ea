import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { servicesNamedIn } from '../../../../shared/connectors/named-services.ts'
import type { ConnectorTool } from '../../contract/tool.ts'
import { askOf, topicWordsOf, wantsChange } from './ask-words.ts'
import { scoreToolsForGoal } from './goal-terms.ts'
import { touchesTopic } from './touches-topic.ts'

interface HotToolsOptions {
  catalog: readonly ConnectorCatalogEntry[]
  /** The names of the tools that were called last, newest first. */
  recent: readonly string[]
  /** The last of them was called so lately that the ask may go on with it. */
  mayFollowUp?: boolean
}

/** Returns the names of the tools that matter for a goal, the most relevant first. */
export function hotTools(
  goal: string,
  tools: readonly ConnectorTool[],
  { catalog, recent, mayFollowUp = false }: HotToolsOptions,
  limit = 5,
): string[] {
  // Without a connected service, an ask need not be compared with the whole catalogue.
  if (tools.length === 0) return []
  const known = new Set(tools.map(({ name }) => name))
  const namedIds = new Set(servicesNamedIn(goal, catalog).map(({ service }) => service))
  const named = catalog.filter(({ id }) => namedIds.has(id))

  const ask = askOf(goal)
  const changes = wantsChange(ask)
  const words = topicWordsOf(ask)
  const services = new Set(tools.map(({ service }) => service))
  const others = catalog.filter(
    (entry) => services.has(entry.id) && !named.includes(entry) && touchesTopic(words, entry),
  )
  // "Any mail from Ann?" names the source Mail, and may mean the mail of any service.
  const alsoMeant = named.every(({ local }) => local) ? others.map(({ id }) => id) : []
  const ofNamed = tools.filter(({ service }) => namedIds.has(service) || alsoMeant.includes(service))
  const pool = tools.some(({ service }) => namedIds.has(service)) ? ofNamed : tools
  const inPool = new Set(pool.map(({ name }) => name))
  const otherHot = others.flatMap((entry) => entry.hotTools ?? []).filter((name) => inPool.has(name))
  /** The words of a tool alone would rank a service that the ask is not about as high as one that it is about. */
  const bonusOf = ({ service, name, write }: ConnectorTool) =>
    others.some(({ id }) => id === service)
      ? 2 + Number(otherHot.includes(name)) + Number(changes && write)
      : 0
  // "Give it to Tom instead" names neither the service that was used last nor a kind of change.
  const lastUsed = recent.find((name) => known.has(name))
  const lastService = tools.find(({ name }) => name === lastUsed)?.service
  const isFollowUp = mayFollowUp && named.length === 0 && others.every(({ id }) => id === lastService)
  const writesOfLast = tools.filter(({ service, write }) => isFollowUp && write && service === lastService)
  const picked = [
    ...named.flatMap((entry) => entry.hotTools ?? []),
    ...scoreToolsForGoal(
      ask,
      pool.filter(({ write }) => changes || !write),
      bonusOf,
    ).map(({ name }) => name),
    ...recent,
    ...writesOfLast.map(({ name }) => name),
  ].filter((name) => known.has(name))
  const entryTools = catalog.flatMap(({ hotTools = [] }) => hotTools.find((name) => known.has(name)) ?? [])
  const reads = tools.filter(({ write }) => !write).map(({ name }) => name)
  const chosen = [picked, entryTools, reads].find((names) => names.length > 0) ?? []
  return [...new Set(chosen)].slice(0, limit)
}
