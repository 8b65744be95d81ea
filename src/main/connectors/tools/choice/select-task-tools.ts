/*
 * Picks the tools whose definitions a model gets at once, within a token budget and a limit on
 * their number. Tools that the ask names outright go first. Each named service then gets an equal
 * share of the rest, and a second round over those services spends what the shares left. Hot tools
 * of other services whose topic the ask touches come last. All rounds add to one set and one token
 * total, so what an earlier round takes is gone for the later ones.
 */
import type { ToolDefinition } from '../../../../shared/backend/protocol/worker-turn.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { servicesNamedIn } from '../../../../shared/connectors/named-services.ts'
import type { ConnectorTool } from '../../contract/tool.ts'
import { askOf, topicWordsOf, wantsChange } from './ask-words.ts'
import { scoreToolsForGoal } from './goal-terms.ts'
import { touchesTopic } from './touches-topic.ts'

export const ATTACH_TOKEN_BUDGET = 12_000
export const MAX_ATTACHED_TOOLS = 24
const FIRST_RANKED = 3
const FIRST_READS = 3

export interface CandidateTool extends Pick<ConnectorTool, 'name' | 'service' | 'write' | 'description'> {
  tokens: number
}

/** Returns a function that estimates how many tokens a definition costs. It measures each schema once. */
export function createTokenEstimate(): (tool: ToolDefinition) => number {
  // Keyed by the schema object itself, so a schema that is edited in place keeps its first length.
  const schemaChars = new WeakMap<object, number>()
  return ({ name, description, input_schema }) => {
    const chars = schemaChars.get(input_schema) ?? JSON.stringify(input_schema).length
    schemaChars.set(input_schema, chars)
    // The 0 holds the place of the schema, and its one character is taken off again. With 100
    // other characters and a schema of 200, the result is 300 / 3 + 10 = 110.
    const rest = JSON.stringify({ type: 'custom', name, description, input_schema: 0 }).length - 1
    return Math.ceil((rest + chars) / 3) + 10
  }
}

/** The tools with which an ask about the service usually begins. */
const entryTools = ({
  hotTools = [],
  searchRead,
  listRead,
  overviewRead,
}: ConnectorCatalogEntry): string[] => [
  ...hotTools,
  ...[searchRead, listRead, ...(overviewRead?.steps ?? [])].flatMap((read) => read?.tool ?? []),
]

/** The tools of a named service, those that the ask most likely needs first. */
function orderOf(ask: string, entry: ConnectorCatalogEntry, tools: readonly CandidateTool[]): string[] {
  // Unless the ask wants a change, the order holds no writes at all. Names may repeat in it,
  // because `attach` skips what it already has; the short slices only move three good matches and
  // three reads ahead of the long rest.
  const changes = wantsChange(ask)
  const usable = tools.filter(({ write }) => changes || !write)
  const reads = tools.filter(({ write }) => !write).map(({ name }) => name)
  const ranked = scoreToolsForGoal(ask, usable).map(({ name }) => name)
  const usableNames = new Set(usable.map(({ name }) => name))
  return [
    ...entryTools(entry).filter((name) => usableNames.has(name)),
    ...ranked.slice(0, FIRST_RANKED),
    ...reads.slice(0, FIRST_READS),
    ...ranked,
    ...reads,
    ...usableNames,
  ]
}

interface SelectionOptions {
  budget?: number
  maxTools?: number
}

/** Chooses the tools whose definitions a task's model gets at once. It finds the others by a search. */
export function selectTaskTools(
  goal: string,
  candidates: readonly CandidateTool[],
  catalog: readonly ConnectorCatalogEntry[],
  { budget = ATTACH_TOKEN_BUDGET, maxTools = MAX_ATTACHED_TOOLS }: SelectionOptions = {},
): { attach: string[]; tokens: number; named: string[] } {
  const ask = askOf(goal)
  const said = ask.toLowerCase()
  const byName = new Map(candidates.map((tool) => [tool.name, tool]))
  const attached = new Set<string>()
  let tokens = 0
  /** A tool that is too large is left out, and a smaller one after it may still fit. */
  function attach(names: readonly string[], cap = budget): void {
    for (const name of names) {
      // The cap is held against the total of all rounds, not against what this call adds.
      const cost = byName.get(name)?.tokens
      if (cost === undefined || attached.has(name) || attached.size >= maxTools || tokens + cost > cap)
        continue
      attached.add(name)
      tokens += cost
    }
  }

  const asked = candidates.filter(
    ({ name }) => said.includes(name) || said.includes(name.replaceAll('_', '-')),
  )
  attach(asked.map(({ name }) => name))

  const byService = Map.groupBy(candidates, ({ service }) => service)
  const entries = catalog.filter(({ id }) => byService.has(id))
  const mentioned = servicesNamedIn(ask, entries)
  const named = [...new Set([...asked, ...mentioned].map(({ service }) => service))].flatMap((id) => {
    const entry = entries.find((each) => each.id === id)
    return entry ? { id, order: orderOf(ask, entry, byService.get(id)!) } : []
  })

  // With a budget of 12,000, 2,000 spent and two services, a share is 5,000. The first may fill up
  // to 7,000; if it stops at 5,000, the second may fill up to 10,000.
  const share = Math.floor((budget - tokens) / Math.max(1, named.length))
  for (const { order } of named) attach(order, tokens + share)
  for (const { order } of named) attach(order)
  const words = topicWordsOf(ask)
  for (const entry of entries)
    if (!named.some(({ id }) => id === entry.id) && touchesTopic(words, entry)) attach(entry.hotTools ?? [])

  return { attach: [...attached], tokens, named: named.map(({ id }) => id) }
}
