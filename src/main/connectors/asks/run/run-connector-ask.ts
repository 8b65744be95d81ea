import {
  CONNECTOR_WALK_OFFER,
  type ConnectorAnswerSource,
  type ConnectorAskRequest,
  type ConnectorAskResult,
} from '../../../../shared/connectors/asks.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { emitDiag } from '../../../../shared/diag/diag.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { ConnectorHost } from '../../contract/connector-host.ts'
import type { LocalSources } from '../../contract/local-sources.ts'
import type { OfferedTools } from '../../contract/task-tools.ts'
import { ConnectorLedger } from '../../ledger/connector-ledger.ts'
import { mergeResultCards } from '../../results/merge-cards.ts'
import { spokenServiceName } from '../../tools/names/service-names.ts'
import { WRITE_CONFIRM_TIMEOUT_MS } from '../../writes/write-confirmations.ts'
import type { SpokenAnswer } from '../answers/count-line.ts'
import { namedItems } from '../answers/named-items.ts'
import { COUNTING, partialAnswer, wordsAbout } from '../answers/partial-answer.ts'
import { connectorWalkItems, foundItems } from '../answers/walk.ts'
import type { DirectAnswer } from '../direct/answer-from-items.ts'
import { OPEN_ASK } from '../direct/list-plan.ts'
import { directListRead } from '../direct/list-read.ts'
import { directOverviewRead } from '../direct/overview-read.ts'
import { directSearchRead } from '../direct/search-read.ts'
import type { ParkedConnectorAsks } from '../parked-asks.ts'
import type { ConnectorLatency } from '../service-latency.ts'
import { answerSource } from './answer-source.ts'
import { createBudgetTimer } from './budget-timer.ts'
import { connectorGoal } from './connector-goal.ts'
import { lateAnswer } from './late-answer.ts'
import type { LookAnswer } from './look-answer.ts'
import { ownProject } from './own-project.ts'
import { createServiceCalls } from './service-calls.ts'
import { parkingOf, refusalLine, type Wall, waitingLine } from './sign-in-line.ts'
import type { AskServices, AskTurn, RunTurnLoop } from './turn-loop.ts'

/** The user's time for the card of a change, and the service's to make it. */
export const CONNECTOR_CONFIRM_GRACE_MS = WRITE_CONFIRM_TIMEOUT_MS + 30_000
const MAX_COST_USD = 0.5
const MAX_DETAIL_CHARS = 200
const CLOSED_TOO = /\b(?:closed|done|completed|finished|resolved|shipped)\b/i
/** For the log. */
const WALL_WORDS = {
  not_connected: 'is not connected',
  signed_out: 'needs a new sign-in',
  writes_off: 'has its changes switched off',
  changed_tools: 'has changed tools',
} as const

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
}

/** The ask can't go on before the user has signed in or lifted a hold. */
class WallMet extends Error {
  readonly wall: Wall

  constructor(wall: Wall) {
    super(wall.reason)
    this.wall = wall
  }
}

class NoConnectorTools extends Error {
  override readonly name = 'NoConnectorTools'
}

type Answer = SpokenAnswer & Pick<DirectAnswer, 'card'> & { source?: ConnectorAnswerSource }

/**
 * Answers one ask from one connected service while the user waits: from a single read where the ask is plain enough,
 * and else with a few turns of the model. Never rejects.
 */
export async function runConnectorAsk(
  deps: ConnectorAskDeps,
  request: ConnectorAskRequest,
  cancel: AbortSignal,
): Promise<ConnectorAskResult> {
  const entry = deps.host.entry(request.service)
  if (!entry)
    return { outcome: 'fallback', reason: 'unknown_service', detail: `No service ${request.service}.`, ms: 0 }
  const project = await ownProject(request.ask, deps.openProjects)
  return createRun(deps, { ...request, project }, entry, cancel).toEnd()
}

function createRun(
  deps: ConnectorAskDeps,
  request: ConnectorAskRequest & { project: string | undefined },
  entry: ConnectorCatalogEntry,
  cancel: AbortSignal,
) {
  const startedAt = performance.now()
  const elapsedMs = () => Math.round(performance.now() - startedAt)
  const { host, latency, confirmGraceMs = CONNECTOR_CONFIRM_GRACE_MS } = deps
  const { ask, verb, project } = request
  const service = spokenServiceName(entry)
  const connection = host.connections().find((each) => each.service === entry.id)
  const hasKey = connection?.authMode === 'static'
  const tools = host.forTask({ services: [entry.id], userWaits: true })
  const goal = connectorGoal(request, service, new Date())
  const ledger = new ConnectorLedger({
    ask,
    route: 'connector-ask',
    enforced: true,
    serviceOf: (tool) => tools.serviceOf(tool) ?? { service: entry.id, name: service },
  })

  const stop = new AbortController()
  const signal = AbortSignal.any([cancel, stop.signal])
  let hasTimedOut = false
  let writeProposed = false
  let isModelRunning = false
  let costUsd = 0
  let signedOutTool: string | undefined
  const failures: string[] = []
  let offered: Promise<OfferedTools> | undefined
  const schemas = new Map<string, unknown>()

  const timer = createBudgetTimer({
    isClosing: () => !writeProposed && isModelRunning && calls.replies() > 0,
    onExtended(ms) {
      const read = countOf(calls.replies(), 'read')
      console.log(
        `[jarn-connectors] ask → ${entry.id} budget reached with ${read} back; the closing turn gets ${Math.round(ms)}ms more`,
      )
    },
    onEnd() {
      hasTimedOut = true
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
      writeProposed = true
      timer.arm(confirmGraceMs)
    },
    onSignedOut(tool) {
      signedOutTool = tool
      stop.abort(new Error('The service needs a new sign-in.'))
    },
    onFailure: (text) => failures.push(text),
  })

  async function discover(): Promise<OfferedTools> {
    const askedAt = performance.now()
    const found = await tools.definitions(goal)
    for (const { name, input_schema } of found.tools) schemas.set(name, input_schema)
    emitDiag('ia.sample', {
      id: request.id,
      m: 'connector.discovery',
      n: found.tools.length,
      ms: Math.round(performance.now() - askedAt),
    })
    if (found.signedOut?.some((each) => each.service === entry.id))
      throw new WallMet({ reason: 'signed_out' })
    if (found.tools.length > 0) return found
    const held = await host.heldTools({ services: [entry.id] })
    const changed = held.filter(({ reason }) => reason === 'description_changed')
    if (changed.length > 0) throw new WallMet({ reason: 'changed_tools', holdCount: changed.length })
    throw new NoConnectorTools(`${entry.name} has no tools Jarn may use right now.`)
  }
  const definitions = () => {
    // A service may take longer to list its tools than the ask has time.
    offered ??= untilAborted(discover(), signal)
    return offered
  }

  /** Answers without a model, when the ask is plain enough. */
  async function answerDirectly(): Promise<Answer | undefined> {
    const options = {
      entry,
      ask,
      service,
      goal,
      definitions,
      loaded: (found: OfferedTools) => ledger.loaded(found),
      isReadOnly: (tool: string) => tools.isReadOnly(tool, {}),
      why: (reason: string) =>
        console.log(`[jarn-connectors] ask → ${entry.id} not answered directly: ${reason}`),
    }
    const read = async (whole: boolean, ...[tool, args]: Parameters<typeof calls.call>) => {
      const reply = await calls.call(tool, args, { whole })
      if (reply.isError) throw new Error(reply.text)
      return reply
    }
    const readOnce = async (...call: Parameters<typeof calls.call>) => (await read(false, ...call)).body ?? ''
    if (entry.listRead) {
      const listed = await directListRead({
        ...options,
        read: async (...call) => (await read(true, ...call)).list,
      })
      const slow =
        listed?.card &&
        hasTimedOut &&
        !COUNTING.test(ask) &&
        partialAnswer({ service, card: listed.card, ask, about: wordsAbout(entry) })
      if (listed) return slow ? { ...slow, card: listed.card! } : listed
    }
    const found = entry.searchRead && (await directSearchRead({ ...options, read: readOnce }))
    return found || (entry.overviewRead && (await directOverviewRead({ ...options, read: readOnce })))
  }

  const services = (found: OfferedTools): AskServices => ({
    offered: () => ({ connectorTools: found.tools, hotTools: found.hot }),
    tool(name) {
      if (!schemas.has(name)) return undefined
      return {
        isReadOnly: (input) => tools.isReadOnly(name, input),
        async run(input) {
          const refusal = ledger.guard(name, tools.isReadOnly(name, input), input)
          if (refusal) throw new Error(refusal)
          return (await calls.call(name, input)).text
        },
      }
    },
    sawUntrusted: () => tools.sawUntrusted(),
    openingNote: () => ledger.signedOutNote(),
    nudge: () => ledger.nudge(),
    finish: (answer) => ledger.finish(answer),
    report: (failed) => ledger.report(failed),
  })

  async function turn(...[turnRequest, turnSignal]: Parameters<AskTurn>) {
    const askedAt = performance.now()
    isModelRunning = true
    let failed = true
    try {
      const reply = await untilAborted(deps.turn(turnRequest, turnSignal), turnSignal)
      costUsd += reply.usage.costUsd
      failed = false
      return reply
    } finally {
      isModelRunning = false
      ledger.noteTurn(performance.now() - askedAt, failed)
    }
  }

  const answerInHand = (): Answer => {
    const why = hasTimedOut ? `${service} was slow to finish` : "I couldn't finish this"
    const card = mergeResultCards(calls.cards)
    return { ...lateAnswer({ entry, service, ask, calls, ledger, why }), ...presentFields({ card }) }
  }

  async function answerWithModel(): Promise<Answer> {
    const found = await definitions()
    ledger.loaded(found)
    const connected = services(found)
    const end = await deps.runTurnLoop({
      taskId: request.id,
      goal,
      turn,
      signal,
      connected,
      tools: {},
      maxCostUsd: MAX_COST_USD,
      opening: [goal, connected.openingNote()].filter(Boolean).join('\n\n'),
    })
    if (end.end !== 'answered') return answerInHand()
    const card = mergeResultCards(calls.cards)
    // Another answer may end in a question of its own, which a yes then means.
    if (!end.answer.includes(CONNECTOR_WALK_OFFER))
      return {
        text: end.answer,
        ...(card && { card: namedItems(card, end.answer, foundItems(calls.cards)?.items) }),
      }
    return {
      text: end.answer,
      ...presentFields({ card, walk: connectorWalkItems(calls.cards, end.answer) }),
    }
  }

  const answered = ({ text, card, walk, source: from }: Answer) => {
    const source = from ?? answerSource(entry, service, ledger.report(false).receipts, card)
    return {
      outcome: 'answered' as const,
      writeProposed,
      toolCalls: calls.made(),
      costUsd,
      ms: elapsedMs(),
      text,
      ...presentFields({ card, walk, source }),
    }
  }

  /** Keeps the ask until the user has done their part, unless it may already have changed something. */
  async function meetWall(wall: Wall): Promise<ConnectorAskResult> {
    const { reason } = wall
    const isSnoozed =
      (reason === 'writes_off' || reason === 'changed_tools') && deps.park.snoozed(entry.id, reason)
    const hasWritten = ledger
      .report(true)
      .receipts.some(({ kind, ok, uncertain }) => kind === 'write' && (ok || uncertain))
    // Running it again would change it twice.
    if (hasWritten) return answered({ text: ledger.finish('') })
    const mayPark = !cancel.aborted && !isSnoozed && (connection || reason === 'not_connected')
    const result = {
      outcome: 'answered' as const,
      writeProposed: false,
      toolCalls: calls.made(),
      costUsd,
      ms: elapsedMs(),
    }
    const needs = WALL_WORDS[reason]
    if (!mayPark) {
      console.log(`[jarn-connectors] ask → ${entry.name} ${needs}; told the user instead of falling back`)
      return { ...result, text: refusalLine(service, wall, hasKey) }
    }
    const account = await deps.account?.().catch(() => undefined)
    const parked = deps.park.park(parkingOf(request, entry, service, wall, connection, account))
    console.log(`[jarn-connectors] ask → ${entry.name} ${needs}; parked the ask and offered Connect`)
    return { ...result, text: waitingLine(service, wall, hasKey), parked }
  }

  /** Offers the access for want of which a source on this computer could not be read at all. */
  async function offerAccess(result: ConnectorAskResult): Promise<ConnectorAskResult> {
    const hasAnswer = ledger.report(false).receipts.some(({ ok }) => ok)
    if (!entry.local || writeProposed || hasAnswer || cancel.aborted) return result
    for (const failure of failures) {
      const missing = await deps.missingAccess?.(failure)
      if (missing) return { ...answered({ text: missing.text }), local: { access: missing.access } }
    }
    return result
  }

  async function answer(): Promise<Answer> {
    if (!connection) {
      const seen = verb === 'read' && (await deps.look?.({ request, entry, turn, signal }))
      if (seen) return seen
      throw new WallMet({ reason: 'not_connected' })
    }
    if (connection.needsReauth) throw new WallMet({ reason: 'signed_out' })
    if (verb === 'write' && !entry.noWrites && !host.writesOn(connection.id))
      throw new WallMet({ reason: 'writes_off' })
    timer.arm(latency.budgetMs(entry.id))
    if (verb === 'read' && !project) {
      const direct = await answerDirectly().catch((error) => {
        if (signal.aborted || error instanceof WallMet || error instanceof NoConnectorTools) throw error
        console.warn(`[jarn-connectors] ask → ${entry.id} direct read failed; the model goes on`)
        return undefined
      })
      if (direct) return direct
    }
    signal.throwIfAborted()
    return answerWithModel()
  }

  async function recover(error: unknown): Promise<ConnectorAskResult> {
    await calls.end()
    if (signedOutTool !== undefined) return meetWall({ reason: 'signed_out', tool: signedOutTool })
    if (error instanceof WallMet) return meetWall(error.wall)
    if (cancel.aborted) return answered({ text: 'Stopped.' })
    if (hasTimedOut || writeProposed) return answered(answerInHand())
    const reason = error instanceof NoConnectorTools ? 'no_tools' : 'error'
    return {
      outcome: 'fallback',
      reason,
      detail: cutCharsSafe(messageOf(error), MAX_DETAIL_CHARS),
      ms: elapsedMs(),
    }
  }

  return {
    async toEnd(): Promise<ConnectorAskResult> {
      try {
        const result = answered(await answer())
        if (!writeProposed && !hasTimedOut) latency.record(entry.id, result.ms)
        return await offerAccess(result)
      } catch (error) {
        return await offerAccess(await recover(error))
      } finally {
        timer.clear()
        if (hasTimedOut && !writeProposed) latency.timedOut(entry.id)
      }
    },
  }
}
