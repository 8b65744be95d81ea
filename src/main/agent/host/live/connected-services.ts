import type { ServiceRow } from '../../../../shared/loop/situation.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { ConnectorTool } from '../../../connectors/contract/tool.ts'
import { inputShape } from '../../tools/service/connected/input-shape.ts'
import { NoCalendar } from '../../tools/service/connected/no-calendar.ts'
import type { ServiceCall, ServiceCallResult } from '../../tools/service/service-tool.ts'
import type { ServiceConnection } from '../controls/scope.ts'

/** A late list leaves the services without their tools. */
const TOOLS_WAIT_MS = 300
const HOT_MAX = 30
const SHAPES_MAX = 8

export interface ConnectedServicesDeps {
  connections(): Promise<readonly ServiceConnection[]>
  /** The tools that the planner may call. */
  tools(): Promise<readonly ConnectorTool[]>
  /** The names of the tools that fit the ask, the best first. */
  hotTools(said: string, tools: readonly ConnectorTool[], limit: number): string[]
  callConnected(call: ServiceCall): Promise<ServiceCallResult>
}

/** The connected services as the planner sees and calls them. */
export function createConnectedServices(deps: ConnectedServicesDeps) {
  const noCalendar = new NoCalendar()
  /** The tools of the last list, by name. */
  let known = new Map<string, ConnectorTool>()

  function noteReply({ name }: ServiceCall, text: string): void {
    const tool = known.get(name)
    if (tool) noCalendar.note(tool.service, name, text)
  }

  return {
    async rows(said: string): Promise<ServiceRow[]> {
      const usable = (await deps.connections()).filter(({ needsSignIn }) => !needsSignIn)
      if (usable.length === 0) return []
      const listed = await settledWithin(deps.tools, TOOLS_WAIT_MS, [])
      const tools = listed.filter((tool) => !noCalendar.hides(tool))
      const hot = tools.length > 0 ? deps.hotTools(said, tools, HOT_MAX) : []
      known = new Map(tools.map((tool) => [tool.name, tool]))

      return usable.map(({ service, name, canWrite }) => {
        const own = tools.filter((tool) => tool.service === service)
        const ownHot = hot.filter((each) => known.get(each)?.service === service)
        const shapes = ownHot
          .slice(0, SHAPES_MAX)
          .map((each) => [each, inputShape(known.get(each)?.inputSchema)] as const)
        return {
          id: service,
          name: name || service,
          write: own.length > 0 ? own.some(({ write }) => write) : canWrite,
          hot: ownHot,
          inputs: presentFields(Object.fromEntries(shapes)) as Record<string, string>,
        }
      })
    },

    async call(call: ServiceCall): Promise<ServiceCallResult> {
      try {
        const result = await deps.callConnected(call)
        noteReply(call, result.text)
        return result
      } catch (error) {
        noteReply(call, messageOf(error))
        throw error
      }
    },
  }
}
