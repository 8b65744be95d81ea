/*
 * Joins calling, choosing and describing tools into the one object that the host uses. All of them
 * share a single `ToolCalls`, so the choice of tools can depend on the calls made before.
 */
import type { ToolDefinition } from '../../../shared/backend/protocol/worker-turn.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { ToolUse } from '../host/safe-host.ts'
import { createTaskTools } from './calls/task-tools.ts'
import { ToolCalls, type ToolCallsDeps } from './calls/tool-calls.ts'
import { hotTools } from './choice/hot-tools.ts'
import { createTokenEstimate } from './choice/select-task-tools.ts'

/** What the host does with the tools that a model may see. */
export function createToolUse({
  host,
  ...deps
}: Omit<ToolCallsDeps, 'host'> & { host: ConnectorHost }): ToolUse {
  const calls = new ToolCalls({ host, ...deps })
  // Made once and handed to every task, not anew for each.
  const tokensOf = createTokenEstimate()
  return {
    call: (name, args, context) => calls.call(name, args, context),
    forTask: (options) =>
      createTaskTools({ ...options, host, tokensOf, nameOf: (tool) => calls.nameOf(tool) }),
    // The catalog and the recent calls are read at each choice, so a call made in between can
    // change the next result.
    hotTools: (goal, tools, limit) =>
      hotTools(
        goal,
        tools,
        { catalog: host.catalogEntries(), recent: calls.recent, mayFollowUp: calls.usedLately },
        limit,
      ),
    definitions: (tools) =>
      tools.map(({ name, description, inputSchema }) => ({
        name,
        description,
        // The listing has given every schema this type.
        input_schema: inputSchema as ToolDefinition['input_schema'],
      })),
  }
}
