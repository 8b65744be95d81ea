import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { isWorkerToolName } from '../../../../shared/tasks/worker-tools/table.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { listWords } from '../../../../shared/util/words.ts'
import { createServiceCalls } from '../../../connectors/asks/run/service-calls.ts'
import type { ConnectorHost } from '../../../connectors/contract/connector-host.ts'
import { signInPauseLine } from '../../../connectors/ledger/closing-lines.ts'
import { ConnectorLedger } from '../../../connectors/ledger/connector-ledger.ts'
import { servicesUsedIn } from '../../../connectors/ledger/services-used.ts'
import { OWN_DATA_SOURCES, offeredSources } from '../../../connectors/local/offered-sources.ts'
import type { ConnectedServices } from '../../contract/connected-services.ts'
import type { WorkerTool, WorkerTools } from '../../contract/worker-tool.ts'

const FOUND_DEFAULT = 5
const FOUND_MAX = 10
const MORE_MAX = 20
const ROOM_CHARS = 40_000
const DESCRIPTION_CHARS = 2000
const SHORT_DESCRIPTION_CHARS = 300
const FOUND_NOTE =
  'Run one with call_tool {name, input}; input follows its input_schema. A tool marked attached can also be called directly.'
const LEFT_OUT = 'Schema left out for length: call find_tools with this exact name to get it.'
const NOT_FOUND =
  'No tool of a connected service fits. Search with other words, or go on without the service.'

/** Git reaches these without the connected service: "fix the test and push it to GitHub". */
const GIT_WORK =
  /\b(?:push|clone)\b[^.!?\n]{0,80}?\b(?:to|from|on) (?:github|gitlab|bitbucket)\b|\b(?:github|gitlab)\.com\b/gi

/**
 * Where the goal of a project's task speaks of something that is in a service. "Add a Slack toggle to the settings page"
 * only mentions one.
 */
const USES_SERVICE =
  /(?:^|[.,;:!?\n]|\b(?:and|then|please|you))\s*(?:check|close|comment|fetch|file|find|list|look|open|post|read|reply|search|send|show|sum|summari[sz]e|tell|share)\b[^.,;!?\n]*|\b(?:\w+ (?:my|our)|what the) [^.,;!?\n]*|\S+ (?:issues?|tickets?)\b(?: \S+ (?:from|in|on) \S+)?/gi

const readOnlyNote = (names: readonly string[]) =>
  `You may only read from ${listWords(names)}. The user turns on changes to a service in Connections: if the task needs one, say so and name the service.`

type ServiceHost = Pick<
  ConnectorHost,
  | 'catalogEntries'
  | 'connect'
  | 'connections'
  | 'forTask'
  | 'hotTools'
  | 'isTurnedOff'
  | 'toolDefinitions'
  | 'tools'
  | 'writesOn'
>

interface TaskApprovals {
  /** What the task may write without a question. */
  standingGrantsOf(task: BackgroundTask): readonly StandingGrant[]
  /** Called after each write that a service has accepted. */
  onServiceWrite(task: BackgroundTask, write: { service: string; tool: string; args: JsonObject }): void
}

/** Returns the function that gives a task the user's connected services. Without any it returns undefined. */
export function createConnectedServices(host: ServiceHost, approvals?: () => TaskApprovals) {
  return async function connectedServices(task: BackgroundTask): Promise<ConnectedServices | undefined> {
    const { goal, projectName } = task
    // Without a project, the goal is likely to be about the user's own things.
    const sources = projectName ? [] : offeredSources(host)
    if (host.connections().length === 0 && sources.length === 0) return undefined
    const tools = host.forTask(approvals && { standingGrants: () => approvals().standingGrantsOf(task) })
    const offered = await tools.definitions(goal)
    const ledger = new ConnectorLedger({
      ask: goal,
      route: 'background-task',
      enforced: true,
      serviceOf: tools.serviceOf,
    })
    ledger.loaded(offered)
    const definitions = new Map(offered.tools.map((tool) => [tool.name, tool]))
    for (const { name, description, inputSchema } of sources.flatMap((source) => source.tools))
      definitions.set(name, {
        name,
        ...(description && { description }),
        input_schema: { ...inputSchema, type: 'object' },
      })
    const sourceOf = (name: string) =>
      sources.find((source) => source.tools.some((tool) => tool.name === name))
    const readsOwnData = (name: string) =>
      tools.isReadOnly(name, {}) && OWN_DATA_SOURCES.includes(tools.serviceOf(name)?.service ?? '')
    const ownData = [...definitions.keys()].filter((name) => sourceOf(name) || readsOwnData(name))
    const hot = projectName ? offered.hot : [...new Set([...offered.hot, ...ownData])]
    const attached = hot.flatMap((name) => definitions.get(name) ?? [])
    /** The services whose changes are off. */
    function readOnlyNames(): string[] {
      const usable = host.connections().filter(({ id, needsReauth }) => !needsReauth && !host.writesOn(id))
      const ids = [...usable.map(({ service }) => service), ...sources.map(({ id }) => id)]
      return host
        .catalogEntries()
        .filter(({ id, noWrites }) => ids.includes(id) && !noWrites)
        .map(({ name }) => name)
    }

    const finds = { searches: 0, called: new Set<string>() }

    function toolOf(name: string): WorkerTool | undefined {
      if (!definitions.has(name)) return undefined
      const source = sourceOf(name)
      const isReadOnly = (input: JsonObject) => source !== undefined || tools.isReadOnly(name, input)
      return {
        isReadOnly,
        async run(input, { signal }) {
          const readOnly = isReadOnly(input)
          const refusal = ledger.guard(name, readOnly, input)
          if (refusal) throw new Error(refusal)
          if (source && offeredSources(host).some(({ id }) => id === source.id)) {
            // The system may ask the user for the access.
            await host.connect(source.id)
            await tools.definitions(goal)
          }
          const calls = createServiceCalls({
            tools,
            ledger,
            signal,
            schemaOf: (tool) => asObject(definitions.get(tool)?.input_schema) ?? undefined,
            beforeWrite() {},
            onSignedOut() {},
          })
          // A task may need every item, so the model fetches the further pages itself.
          const { text, isError } = await calls.call(name, input, { whole: false })
          if (isError) throw new Error(text)
          const service = tools.serviceOf(name)?.service
          if (!readOnly && service) approvals?.().onServiceWrite(task, { service, tool: name, args: input })
          return text
        },
      }
    }

    async function findToolsOutput({ query, service, limit }: JsonObject): Promise<string> {
      finds.searches += 1
      const wanted = textOr(service, '').toLowerCase()
      const all = await host.tools()
      const own = all.filter((tool) => !wanted || tool.service.toLowerCase() === wanted)
      const max = Math.min(FOUND_MAX, Math.max(1, numberOr(limit, FOUND_DEFAULT)))
      const words = textOr(query, '').trim()
      const ranked = host.hotTools(words, own, max + MORE_MAX)
      const names = own.some(({ name }) => name === words) ? [...new Set([words, ...ranked])] : ranked
      const fitting = host.toolDefinitions(own.filter(({ name }) => names.slice(0, max).includes(name)))
      console.log(
        `[jarn-tools] find_tools task=${task.id} matches=${fitting.map(({ name }) => name).join(',') || '-'}`,
      )
      if (fitting.length === 0) return NOT_FOUND
      let room = ROOM_CHARS
      const found = fitting
        .sort((one, other) => names.indexOf(one.name) - names.indexOf(other.name))
        .map((tool) => {
          const { name, description = '' } = tool
          definitions.set(name, tool)
          const attached = hot.includes(name)
          const full = { ...tool, description: cutCharsSafe(description, DESCRIPTION_CHARS), attached }
          room -= JSON.stringify(full).length
          return room >= 0
            ? full
            : {
                name,
                attached,
                note: LEFT_OUT,
                description: cutCharsSafe(description, SHORT_DESCRIPTION_CHARS),
              }
        })
      const more = names.slice(max)
      return JSON.stringify({ tools: found, ...(more.length > 0 && { more }), note: FOUND_NOTE })
    }

    /** Only some of the tools are attached to each turn. These reach the others. */
    const finders: WorkerTools = {
      find_tools: { isReadOnly: () => true, run: findToolsOutput },
      call_tool: {
        isReadOnly: ({ name, input }) =>
          toolOf(textOr(name, '').trim())?.isReadOnly(asObject(input) ?? {}) ?? true,
        async run({ name: given, input = {} }, call) {
          const name = textOr(given, '').trim()
          const fields = asObject(input)
          const tool = toolOf(name)
          if (!name)
            throw new Error('call_tool needs name: the connected tool to run (find it with find_tools).')
          if (!fields) throw new Error("call_tool needs input: an object of the tool's arguments.")
          if (isWorkerToolName(name))
            throw new Error(`${name} is not a connected-service tool; call it directly.`)
          if (!tool)
            throw new Error(`No connected tool is named ${name}. Use find_tools to look up the right name.`)
          finds.called.add(name)
          return tool.run(fields, call)
        },
      },
    }

    return {
      ...(attached.length < definitions.size && { finders }),
      offered: () => ({ connectorTools: attached, hotTools: hot }),
      tool: toolOf,
      sawUntrusted: tools.sawUntrusted,
      openingNote() {
        const readOnly = projectName ? [] : readOnlyNames()
        const notes = [ledger.signedOutNote(), readOnly.length > 0 && readOnlyNote(readOnly)]
        return notes.flatMap((note) => (note ? `\n\n${note}` : [])).join('')
      },
      signInLine() {
        const said = goal.replace(GIT_WORK, ' ')
        const using = projectName ? (said.match(USES_SERVICE) ?? []).join('. ') : said
        const needed = servicesUsedIn(using, offered.signedOut ?? [])
        return needed.length > 0 ? signInPauseLine(needed.map(({ name }) => name)) : undefined
      },
      nudge: () => ledger.nudge(),
      finish: (answer) => ledger.finish(answer),
      report(failed) {
        const { receipts, outcome } = ledger.report(failed)
        return {
          receipts,
          outcome,
          attached: attached.length,
          connectedTools: definitions.size,
          finds: finds.searches,
          viaCallTool: [...finds.called],
        }
      },
    }
  }
}
