import type { ServiceRow } from '../../../../shared/loop/situation.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { callWrites } from '../../../../shared/safety/writes-data.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { textsIn } from '../../../../shared/util/texts-in.ts'
import type { CallContext, ConnectorTool } from '../../../connectors/contract/tool.ts'
import { ConnectorLedger } from '../../../connectors/ledger/connector-ledger.ts'
import { extractIdTokens } from '../../../connectors/ledger/intent/id-tokens.ts'
import type { OfferedSource } from '../../../connectors/local/offered-sources.ts'
import type { Outflow } from '../../../safety/outflow/outflow.ts'
import { ON_THIS_COMPUTER } from '../../loop/private-text/step-texts.ts'
import { toolSearchRows } from '../../tools/search/tool-rows.ts'
import { inputShape } from '../../tools/service/connected/input-shape.ts'
import { NoCalendar } from '../../tools/service/connected/no-calendar.ts'
import { type ConnectedReply, callThroughLedger } from '../../tools/service/connected/through-ledger.ts'
import type { ServiceCall, ServiceCallResult } from '../../tools/service/service-tool.ts'
import type { ServiceConnection } from '../controls/scope.ts'

/** A late list leaves the services without their tools. */
const TOOLS_WAIT_MS = 300
const HOT_MAX = 30
const SHAPES_MAX = 8
const FOUND_MAX = 12
const MAX_ASKS = 20
/** The tools of so small a service are listed for every ask. */
const SMALL_SERVICE_MAX = 6
/** Its tools count as reads, and answer only after a look at the player that they have started. */
const MUSIC_SOURCE = 'music'
/** They answer once the mail is there, which nobody has sent yet. */
const DRAFTS: ReadonlyMap<string, ServiceCallResult['unsent']> = new Map([
  ['mail_create_draft', { report: 'Opened a mail for you to send', app: 'Mail' }],
  ['outlook_create_draft', { report: 'Saved a mail in Outlook for you to send', app: 'Outlook' }],
])

export interface ConnectedServicesDeps {
  connections(): Promise<readonly ServiceConnection[]>
  /** The tools that the planner may call. */
  tools(): Promise<readonly ConnectorTool[]>
  /** The names of the tools that fit the ask, the best first. */
  hotTools(said: string, tools: readonly ConnectorTool[], limit: number): string[]
  callConnected(
    call: ServiceCall & Pick<CallContext, 'standingGrants' | 'untrustedContextSeen' | 'isAskedFor'>,
  ): Promise<ConnectedReply>
  standingApprovals(): readonly StandingGrant[]
  /** Replaces Jarn's ids of a service's things by the service's own. */
  serviceArgs(service: string, input: JsonObject): JsonObject
  outflow(askId: string): Pick<Outflow, 'hasReadOutside' | 'isUnasked' | 'check'>
  /** Those that are not connected yet. */
  offeredSources(): readonly OfferedSource[]
  /** The system may ask the user for the access. Throws with a sentence when it stays off. */
  connectSource(id: string): Promise<unknown>
  /** The service's name in the catalog. */
  catalogName(service: string): string | undefined
  /** The names of the service's tools for changes, as far as they are known, while the user has not turned changes on. */
  changesOff(service: string): readonly string[] | undefined
  /** The texts of the skill cards that fit a goal, the best first. */
  findSkills(goal: string): string[]
}

/** The tools of a source as they are once it is connected. */
const toolsOffered = ({ id, tools }: OfferedSource): ConnectorTool[] =>
  tools.map(({ name, description = '', inputSchema }) => ({
    name,
    mcpName: name,
    service: id,
    connectionId: '',
    description,
    inputSchema,
    write: false,
    readOnlyHint: true,
    descriptionHash: '',
    descriptionChanged: false,
  }))

/** The connected services as the planner sees and calls them. */
export function createConnectedServices(deps: ConnectedServicesDeps) {
  const noCalendar = new NoCalendar()
  /** The tools of the last list, by name. */
  let known = new Map<string, ConnectorTool>()
  const ledgers = new Map<string, ConnectorLedger>()

  function ledgerOf({ askId, ask = '' }: ServiceCall): ConnectorLedger {
    const ledger =
      ledgers.get(askId) ??
      new ConnectorLedger({
        ask,
        route: 'agent-loop',
        enforced: true,
        serviceOf(name) {
          const service = known.get(name)?.service
          return service ? { service, name: deps.catalogName(service) ?? service } : undefined
        },
      })
    setNewest(ledgers, askId, ledger, MAX_ASKS)
    return ledger
  }

  async function findTool({ name, whileAsking }: ServiceCall): Promise<ConnectorTool | undefined> {
    const offered = deps.offeredSources().find(({ tools }) => tools.some((tool) => tool.name === name))
    if (offered) {
      const connect = () => deps.connectSource(offered.id)
      await (whileAsking ? whileAsking(connect) : connect())
    }
    if (!known.has(name)) known = new Map((await deps.tools()).map((tool) => [tool.name, tool]))
    return known.get(name)
  }

  return {
    async rows(said: string): Promise<ServiceRow[]> {
      const usable = (await deps.connections()).filter(({ needsSignIn }) => !needsSignIn)
      const listed = usable.length > 0 ? await settledWithin(deps.tools, TOOLS_WAIT_MS, []) : []
      const tools = listed.filter((tool) => !noCalendar.hides(tool))
      const hot = tools.length > 0 ? deps.hotTools(said, tools, HOT_MAX) : []
      known = new Map(tools.map((tool) => [tool.name, tool]))

      const connected = usable.map(({ service, name, canWrite }) => {
        const own = tools.filter((tool) => tool.service === service)
        const fitting = hot.filter((each) => known.get(each)?.service === service)
        const reads = own.length <= SMALL_SERVICE_MAX ? own.filter(({ write }) => !write) : []
        const ownHot = [...new Set([...fitting, ...reads.map((tool) => tool.name)])]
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
      const offered = deps.offeredSources().map(({ id, name, tools: own }) => ({
        id,
        name,
        write: false,
        hot: own.map((tool) => tool.name),
        inputs: Object.fromEntries(own.map((tool) => [tool.name, inputShape(tool.inputSchema)])),
      }))
      return [...connected, ...offered]
    },

    /** Describes the tools that fit a query, also those that `rows` has left out. */
    async search(query: string): Promise<string[]> {
      const connected = (await deps.tools()).filter((tool) => !noCalendar.hides(tool))
      known = new Map(connected.map((tool) => [tool.name, tool]))
      const tools = [...connected, ...deps.offeredSources().flatMap(toolsOffered)]
      const services = [...new Set(tools.map(({ service }) => service))]
      const changesOff = new Map(services.map((service) => [service, deps.changesOff(service)]))
      return toolSearchRows(query, {
        tools: tools.map(({ inputSchema, ...tool }) => ({
          ...tool,
          service: deps.catalogName(tool.service) ?? tool.service,
          shape: inputShape(inputSchema),
          changesOff: changesOff.get(tool.service),
        })),
        names: deps.hotTools(query, tools, FOUND_MAX),
        cards: deps.findSkills(query),
      })
    },

    /** Throws when the call fails, or may repeat a write that has already been made. */
    async call(call: ServiceCall): Promise<ServiceCallResult> {
      const tool = await findTool(call)
      // The call's error says what is wrong with the name.
      if (!tool) return deps.callConnected(call)
      const { effect = 'read' } = call
      const input = deps.serviceArgs(tool.service, call.input)
      const writes = callWrites(tool, input)
      // The loop has judged only the texts of a step that reads, since a write shows them on its own card.
      const sent = { to: 'service', name: tool.service, text: textsIn(input) } as const
      const isSentUnseen = effect !== 'read' && !writes && !ON_THIS_COMPUTER.includes(tool.service)
      if (isSentUnseen && (await deps.outflow(call.askId).check(sent)))
        throw new Error(`${tool.name} only reads. Call it again in a step with the effect "read".`)
      const ledger = ledgerOf(call)
      const refusal = ledger.guard(tool.name, !writes, input)
      if (refusal) throw new Error(refusal)
      const result = await callThroughLedger({
        tool,
        ledger,
        input,
        signal: call.signal,
        tools: [...known.values()],
        owners: new Map(),
        extractIds: (text) => extractIdTokens(text).map(({ id }) => id),
        async call(name, input, signal) {
          const noteReply = (text: string) => noCalendar.note(tool.service, name, text)
          try {
            const standingGrants = deps.standingApprovals()
            const { hasReadOutside, isUnasked } = deps.outflow(call.askId)
            const trust = { untrustedContextSeen: hasReadOutside(), isAskedFor: !(await isUnasked(effect)) }
            const send = () => deps.callConnected({ ...call, name, input, signal, standingGrants, ...trust })
            // The read-back asks nothing.
            const asks = name === tool.name && writes
            const reply = await (asks && call.whileAsking ? call.whileAsking(send) : send())
            noteReply(reply.text)
            return reply
          } catch (error) {
            noteReply(messageOf(error))
            throw error
          }
        },
      })
      const unsent = DRAFTS.get(tool.name)
      if (unsent) return { readback: 'confirmed', ...result, unsent }
      return tool.service === MUSIC_SOURCE ? { ...result, readback: 'confirmed' } : result
    },
  }
}
