/*
 * Gives one task its own view of the connected services, limited to certain ones if the task names
 * them. Listing the tools fills a map of known names, and the later questions about a tool are
 * answered from that map. Calls go on to the host with the task's context, which includes whether
 * the task has read outside content. That mark is shared by the whole task and is never taken
 * back.
 */
import { callWrites } from '../../../../shared/safety/writes-data.ts'
import type { ConnectorHost } from '../../contract/connector-host.ts'
import type { OfferedTools, TaskTools, TaskToolsOptions } from '../../contract/task-tools.ts'
import type { CallContext, ConnectorCallResult, ConnectorTool } from '../../contract/tool.ts'
import { type createTokenEstimate, selectTaskTools } from '../choice/select-task-tools.ts'

type TaskHost = Pick<
  ConnectorHost,
  'tools' | 'toolDefinitions' | 'hotTools' | 'call' | 'connections' | 'catalogEntries' | 'discoveryStatus'
>

interface TaskToolsDeps extends TaskToolsOptions {
  host: TaskHost
  nameOf(tool: Pick<ConnectorTool, 'service' | 'name'>): string
  tokensOf: ReturnType<typeof createTokenEstimate>
}

/** Returns the connected services as one task sees them. */
export function createTaskTools({
  host,
  nameOf,
  tokensOf,
  services,
  standingGrants,
  userWaits = false,
}: TaskToolsDeps): TaskTools {
  /** The tools that were offered or called, by name. */
  const known = new Map<string, ConnectorTool>()
  let untrustedContextSeen = false

  // Without a list of services, each one is meant. An empty list means none.
  const isMeant = (service: string) => services?.includes(service) ?? true
  const listTools = async () => {
    const tools = await host.tools(services && { services })
    // Entries are added or replaced but not removed, so a tool that has since gone is still known
    // here, and the host has to refuse it.
    for (const tool of tools) known.set(tool.name, tool)
    return tools
  }

  async function callFull(
    ...[name, input, signal, onSent]: Parameters<TaskTools['callFull']>
  ): Promise<ConnectorCallResult> {
    // A call may come before any listing, so an unknown name triggers one before it is judged.
    if (!known.has(name)) await listTools()
    // A name that starts with one of the task's services passes even if it was not listed. The
    // host then answers for it and can say why it is not available.
    const isForeign =
      services && !known.has(name) && !services.some((service) => name.startsWith(`${service}_`))
    if (isForeign) throw new Error(`Unknown or disconnected tool: ${name}. Search for tools again.`)
    const context: CallContext = { untrustedContextSeen, userWaits }
    // The grants are fetched for each call, so a change to them during the task takes effect.
    if (standingGrants) context.standingGrants = standingGrants()
    if (signal) context.signal = signal
    if (onSent) context.onSent = onSent
    return host.call(name, input, context)
  }

  return {
    async definitions(goal): Promise<OfferedTools> {
      const tools = await listTools()
      const definitions = host.toolDefinitions(tools)
      const tokens = new Map(definitions.map((definition) => [definition.name, tokensOf(definition)]))
      // A tool without an estimate counts as infinitely large, so it cannot pass for a cheap one
      // in the selection.
      const { attach } = selectTaskTools(
        goal,
        tools.map((tool) => ({ ...tool, tokens: tokens.get(tool.name) ?? Number.POSITIVE_INFINITY })),
        host.catalogEntries(),
      )
      // An ask that goes to certain services need not name them.
      const hot = services ? [...new Set([...attach, ...host.hotTools(goal, tools)])] : attach

      const connections = host.connections().filter(({ service }) => isMeant(service))
      const incomplete = connections.flatMap(({ id, service, needsReauth }) => {
        // A connection that waits for sign-in falls back to the empty object and so to "ok", which
        // keeps it out of this list; it is named under signedOut instead. A missing status also
        // counts as "ok", and a state without a reason stands as its own reason.
        const { state = 'ok', reason = state } = (!needsReauth && host.discoveryStatus(id)) || {}
        return state === 'ok' ? [] : { service, reason }
      })
      // No tool is involved here, so the name is looked up with an empty tool name.
      const signedOut = connections
        .filter(({ needsReauth }) => needsReauth)
        .map(({ service }) => ({ service, name: nameOf({ service, name: '' }) }))
      return {
        tools: definitions,
        hot,
        ...(incomplete.length > 0 && { incomplete }),
        ...(signedOut.length > 0 && { signedOut }),
      }
    },
    callFull,
    call: async (...call) => (await callFull(...call)).text,
    // Answers false for a tool that was not listed yet, so definitions or a call should come
    // first.
    isReadOnly(name, input) {
      const tool = known.get(name)
      return tool !== undefined && !callWrites(tool, input)
    },
    owns: (name) => known.has(name),
    serviceOf(name) {
      const tool = known.get(name)
      return tool && { service: tool.service, name: nameOf(tool) }
    },
    sawUntrusted() {
      // Affects the calls that start after this, since the context is built anew for each one.
      untrustedContextSeen = true
    },
  }
}
