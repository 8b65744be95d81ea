import type { ConnectorAskRequest } from '../../../../shared/connectors/asks.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import { asObject } from '../../../../shared/util/json.ts'
import type { ConnectorHost } from '../../contract/connector-host.ts'
import type { LocalSources } from '../../contract/local-sources.ts'
import type { OfferedTools, TaskTools } from '../../contract/task-tools.ts'
import { ConnectorLedger } from '../../ledger/connector-ledger.ts'
import { spokenServiceName } from '../../tools/names/service-names.ts'
import { WRITE_CONFIRM_TIMEOUT_MS } from '../../writes/write-confirmations.ts'
import { OPEN_ASK } from '../direct/list-plan.ts'
import type { ParkedConnectorAsks } from '../parked-asks.ts'
import type { ConnectorLatency } from '../service-latency.ts'
import { createBudgetTimer, type SlowParty } from './budget-timer.ts'
import { connectorGoal } from './connector-goal.ts'
import type { LookAnswer } from './look-answer.ts'
import { createServiceCalls, type ServiceCalls } from './service-calls.ts'
import type { AskTurn, RunTurnLoop } from './turn-loop.ts'

/** The user's time for the card of a change, and the service's to make it. */
const CONFIRM_GRACE_MS = WRITE_CONFIRM_TIMEOUT_MS + 30_000
/** The model's time for all its turns. */
const MODEL_MS = 60_000
const CLOSED_TOO = /\b(?:closed|done|completed|finished|resolved|shipped)\b/i

export interface ConnectorAskDeps {
  host: Pick<ConnectorHost, 'connections' | 'entry' | 'forTask' | 'heldTools' | 'writesOn'>
  /** One turn of the model. */
  turn: AskTurn
  runTurnLoop: RunTurnLoop
  park: Pick<ParkedConnectorAsks, 'park' | 'snoozed'>
  /** The id of the Jarn account that is signed in. */
  account?(): Promise<string | undefined>
  latency: Pick<ConnectorLatency, 'budgetMs' | 'record' | 'timedOut'>
  /** Absent where the computer has no sources of its own. */
  missingAccess?: LocalSources['missingAccess']
  /** The names of the projects that the user works on now. */
  openProjects?(): Promise<readonly string[]>
  /** Answers a question through the user's own tools, where Jarn is not connected. */
  look?: LookAnswer
  confirmGraceMs?: number
  modelMs?: number
}

/** The state of one ask. */
export interface ConnectorRun {
  readonly deps: ConnectorAskDeps
  readonly request: ConnectorAskRequest & { project: string | undefined }
  readonly entry: ConnectorCatalogEntry
  /** The service's spoken name. */
  readonly service: string
  readonly connection: ConnectorConnection | undefined
  readonly goal: string
  readonly tools: TaskTools
  readonly ledger: ConnectorLedger
  readonly calls: ServiceCalls
  readonly timer: ReturnType<typeof createBudgetTimer>
  /** Aborted when the user stops the ask. */
  readonly cancel: AbortSignal
  /** Aborted with `cancel`, when the time runs out, and when the service needs a new sign-in. */
  readonly signal: AbortSignal
  elapsedMs(): number
  /** The service's tools, once they were asked for. */
  offered?: Promise<OfferedTools>
  /** The input schemas of the offered tools. */
  readonly schemas: Map<string, unknown>
  /** What the failed calls said. */
  readonly failures: string[]
  /** Whose time ran out. */
  slow?: SlowParty
  writeProposed: boolean
  /** How long the model has thought so far. */
  modelMs: number
  costUsd: number
  /** The tool that the service refused for want of a sign-in. */
  signedOutTool?: string
}

export function createConnectorRun(
  deps: ConnectorAskDeps,
  request: ConnectorRun['request'],
  entry: ConnectorCatalogEntry,
  cancel: AbortSignal,
): ConnectorRun {
  const { host, confirmGraceMs = CONFIRM_GRACE_MS, modelMs = MODEL_MS } = deps
  const { ask } = request
  const startedAt = performance.now()
  const service = spokenServiceName(entry)
  const tools = host.forTask({ services: [entry.id], userWaits: true })
  const ledger = new ConnectorLedger({
    ask,
    route: 'connector-ask',
    enforced: true,
    serviceOf: (tool) => tools.serviceOf(tool) ?? { service: entry.id, name: service },
  })
  const stop = new AbortController()
  const signal = AbortSignal.any([cancel, stop.signal])
  const schemas = new Map<string, unknown>()
  const failures: string[] = []

  const timer = createBudgetTimer({
    modelMs,
    onEnd(slow) {
      run.slow = slow
      stop.abort(new Error('The call was stopped because the time ran out.'))
    },
  })
  const calls = createServiceCalls({
    tools,
    ledger,
    signal,
    onlyOpen: OPEN_ASK.test(ask) && !CLOSED_TOO.test(ask),
    schemaOf: (tool) => asObject(schemas.get(tool)) ?? undefined,
    beforeWrite() {
      run.writeProposed = true
      timer.arm(confirmGraceMs)
    },
    onSignedOut(tool) {
      run.signedOutTool = tool
      stop.abort(new Error('The service needs a new sign-in.'))
    },
    onFailure: (text) => failures.push(text),
  })

  const run: ConnectorRun = {
    deps,
    request,
    entry,
    service,
    connection: host.connections().find((each) => each.service === entry.id),
    goal: connectorGoal(request, service, new Date()),
    tools,
    ledger,
    calls,
    timer,
    cancel,
    signal,
    elapsedMs: () => Math.round(performance.now() - startedAt),
    schemas,
    failures,
    writeProposed: false,
    modelMs: 0,
    costUsd: 0,
  }
  return run
}
