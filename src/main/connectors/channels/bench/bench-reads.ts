/*
 * Lets a bench see what the connectors offer and try out reads without the user. The services come
 * from the same views that the Connections window gets. Both the tool list and a read first go
 * through one step that finds the connection, fetches its tools and times that, and that ends in a
 * failure record when the service can't answer. A read is then judged against that fresh list
 * before the host is called, under a time limit. Refusals, timeouts and errors come back as values
 * with `ok: false`, so a caller tells them apart by their fields.
 */
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import type { ConnectorView, ReadChoice } from '../../../../shared/connectors/views.ts'
import { writesData } from '../../../../shared/safety/writes-data.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import type { Catalog } from '../../contract/catalog.ts'
import type { ConnectorHost } from '../../contract/connector-host.ts'
import type { ConnectorTool } from '../../contract/tool.ts'
import { errorReason } from '../../keys/error-reason.ts'
import { connectorErrorText } from '../error-text.ts'
import { readChoicesOf } from '../read-choices.ts'
import { connectorViews } from '../views/connector-views.ts'
import { type BenchRefusal, benchReadRefusal } from './read-refusal.ts'

const MIN_TIMEOUT_MS = 1000
const DEFAULT_TIMEOUT_MS = 20_000
const MAX_TIMEOUT_MS = 120_000

export interface BenchDeps {
  /**
   * Called anew for each step: a read asks for the host once to list the tools and once more to
   * make the call.
   */
  host(): Pick<
    ConnectorHost,
    'connections' | 'catalogEntries' | 'allTools' | 'tools' | 'discoveryStatus' | 'call'
  >
  isBuiltIn: Catalog['isBuiltIn']
  writesEnabled(connectionId: string): boolean
  messagesRead?(): Promise<ReadChoice>
}

export interface BenchReadRequest {
  service: unknown
  tool: unknown
  args?: unknown
  timeoutMs?: unknown
}

interface BenchFailure {
  ok: false
  service: string
  tool?: string
  error: string
  /**
   * Set when `benchReadRefusal` turned the call down, in which case the tool was not called.
   */
  refused?: BenchRefusal
  ms?: number
  errorReason?: string
  timeoutMs?: number
}

interface BenchTool {
  name: string
  write: boolean
  exposed: boolean
  readCall: boolean
  /** The required arguments. */
  required: string[]
}

interface ListedTools {
  ms: number
  /**
   * `all` also holds tools that the model may not see; `exposed` has just the names of those that
   * it may.
   */
  all: ConnectorTool[]
  exposed: ReadonlySet<string>
}

const failure = (service: string, error: string, facts: Partial<BenchFailure> = {}): BenchFailure => ({
  ok: false,
  service,
  error,
  ...facts,
})

/** The services as the Connections window lists them, and those that it leaves out. */
export async function benchConnectorList({ host, isBuiltIn, writesEnabled, messagesRead }: BenchDeps) {
  const current = host()
  const catalog = current.catalogEntries()
  const readChoices = await readChoicesOf(catalog, messagesRead)
  const views: ConnectorView[] = connectorViews({
    catalog,
    isBuiltIn,
    writesEnabled,
    connections: current.connections(),
    includeSoon: true,
    ...(readChoices && { readChoices }),
  })
  const listed = new Set(views.map(({ service }) => service))
  // What the catalog has and the views lack, even though `includeSoon` is on.
  const hidden = catalog.filter(({ id }) => !listed.has(id)).map(({ id, name }) => ({ service: id, name }))
  return { ok: true as const, views, hidden }
}

async function listTools({ host }: BenchDeps, service: string): Promise<ListedTools | BenchFailure> {
  const current = host()
  const connection: ConnectorConnection | undefined = current
    .connections()
    .find((each) => each.service === service)
  // Both checks come before the clock starts and before any tools are fetched, so these failures
  // carry no `ms`.
  if (!connection) return failure(service, 'not_connected')
  if (connection.needsReauth) return failure(service, 'auth_expired')
  const startedAt = performance.now()
  const took = () => Math.round(performance.now() - startedAt)
  try {
    const filter = { services: [service] }
    const [all, exposed] = await Promise.all([current.allTools(filter), current.tools(filter)])
    // Read after both lists have come back, because a listing can resolve although the discovery
    // behind it failed. No status at all counts as no failure.
    const { state, reason } = current.discoveryStatus(connection.id) ?? {}
    if (state === 'error' || state === 'slow')
      return failure(service, `tools_list_${state}`, { ms: took(), errorReason: reason ?? state })
    return { ms: took(), all, exposed: new Set(exposed.map(({ name }) => name)) }
  } catch (error) {
    return failure(service, connectorErrorText(error), { ms: took(), errorReason: errorReason(error) })
  }
}

export async function benchConnectorTools(deps: BenchDeps, service: string) {
  const listed = await listTools(deps, service)
  // Only a failure has an `ok` field. `ListedTools` must not get one, or every good list would be
  // returned here as a failure.
  if ('ok' in listed) return listed
  const { ms, all, exposed } = listed
  const tools = all
    .filter((tool) => tool.service === service)
    .map(
      (tool): BenchTool => ({
        name: tool.name,
        write: writesData(tool),
        exposed: exposed.has(tool.name),
        readCall: tool.readCall !== undefined,
        required: listOf(tool.inputSchema.required).filter((name) => typeof name === 'string'),
      }),
    )
  return { ok: true as const, service, ms, tools }
}

/**
 * Anything but a finite number gives the default, and numbers are brought into the range: 10
 * becomes 1000, 500000 becomes 120000, and the text "5000" gives 20000.
 */
function timeoutOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value)
    ? clamp(Math.round(value), MIN_TIMEOUT_MS, MAX_TIMEOUT_MS)
    : DEFAULT_TIMEOUT_MS
}

/** Runs one tool that only reads. Everything that could write is refused here, and again by the host's write gate. */
export async function benchConnectorRead(deps: BenchDeps, request: Partial<BenchReadRequest>) {
  const { service, tool, args = {} } = request
  if (typeof service !== 'string' || typeof tool !== 'string' || !service || !tool)
    return { ok: false as const, refused: 'bad_args' as const, error: 'service and tool are required' }
  const listed = await listTools(deps, service)
  if ('ok' in listed) return { ...listed, tool }

  // Looked up among all tools, not just the exposed ones, so that a tool kept from the model is
  // refused as `held` and not as `not_listed`.
  const found = listed.all.find(({ name }) => name === tool)
  const refused = benchReadRefusal(found, service, args, listed.exposed.has(tool))
  if (refused) return failure(service, `refused: ${refused}`, { tool, refused })

  const timeoutMs = timeoutOf(request.timeoutMs)
  const stop = new AbortController()
  const { signal } = stop
  const late = Promise.withResolvers<undefined>()
  const timer = setTimeout(() => {
    // Resolved before the abort, so that the race ends as a timeout even if the call rejects as
    // soon as its signal fires.
    late.resolve(undefined)
    stop.abort()
  }, timeoutMs)
  // A new clock, so `ms` covers the call alone and not the listing before it.
  const startedAt = performance.now()
  const took = () => Math.round(performance.now() - startedAt)
  try {
    const call = deps.host().call(tool, asObject(args) as JsonObject, { untrustedContextSeen: false, signal })
    // The race ends the wait even when the call ignores its signal. It also handles a rejection
    // that comes after the timeout, which would otherwise be reported as unhandled.
    const result = await Promise.race([call, late.promise])
    if (!result) return failure(service, 'timeout', { tool, ms: took(), timeoutMs })
    const { isError, text } = result
    // A reply that the service marks as an error still counts as an answer: it has `chars` as well
    // as `error`. Of a good reply only the length is returned, not the text.
    return {
      ok: !isError,
      service,
      tool,
      ms: took(),
      isError,
      chars: text.length,
      ...(isError && { error: connectorErrorText(text) }),
    }
  } catch (error) {
    return failure(service, connectorErrorText(error), {
      tool,
      ms: took(),
      errorReason: errorReason(error),
    })
  } finally {
    // Without this the timer would outlive a quick read and abort its signal later.
    clearTimeout(timer)
  }
}
