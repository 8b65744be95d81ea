import type { ToolDefinition } from '../../../../shared/backend/protocol/worker-turn.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { OfferedTools } from '../../contract/task-tools.ts'

/** What a read without a model needs. Each kind of read is given its own `read`. */
export interface DirectReadOptions<Reply> {
  entry: ConnectorCatalogEntry
  ask: string
  /** The service's spoken name. */
  service: string
  goal: string
  definitions(goal: string): Promise<OfferedTools>
  /** Tells the ledger what was offered. */
  loaded(offered: OfferedTools): void
  isReadOnly(tool: string): boolean
  /** Rejects when the call fails. */
  read(tool: string, args: JsonObject): Promise<Reply>
  /** Takes the reason when the ask has to be answered another way. */
  why(reason: string): void
}

/** Finds the tool of a recipe among those that are offered. */
export async function offeredTool(
  { definitions, loaded, isReadOnly, goal, why }: Omit<DirectReadOptions<unknown>, 'read'>,
  name: string,
): Promise<ToolDefinition | undefined> {
  const offered = await definitions(goal)
  loaded(offered)
  const tool = offered.tools.find((each) => each.name === name)
  if (tool && isReadOnly(name)) return tool
  why(`${name} not ${tool ? 'read-only' : 'offered'}`)
  return undefined
}
