/*
 * Takes one ask from the lookup of its service to a spoken result. Walls such as a missing
 * connection are checked first, then a direct read is tried, and the model answers what is left.
 * Whatever ends this early is thrown and turned into a result in one place: a parked ask, an
 * answer from what is in hand, or a fallback. Flags on the shared run, such as `slow` and
 * `writeProposed`, decide which.
 */
import type { ConnectorAskRequest, ConnectorAskResult } from '../../../../shared/connectors/asks.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { answerDirectly } from './answer-directly.ts'
import { answerInHand, answerWithModel, turnOf } from './answer-with-model.ts'
import { type Answer, answered } from './answered.ts'
import { meetWall } from './meet-wall.ts'
import { NoConnectorTools, WallMet } from './offered-tools.ts'
import { ownProject } from './own-project.ts'
import { type ConnectorAskDeps, type ConnectorRun, createConnectorRun } from './run.ts'

const MAX_DETAIL_CHARS = 200

async function answer(run: ConnectorRun): Promise<Answer> {
  const { deps, request, entry, connection, signal, timer } = run
  const { verb, project } = request
  if (!connection) {
    // The user's own tools can only answer questions, so a change without a connection goes
    // straight to the offer to connect.
    const seen = verb === 'read' && (await deps.look?.({ request, entry, turn: turnOf(run), signal }))
    if (seen) return seen
    throw new WallMet({ reason: 'not_connected' })
  }
  if (connection.needsReauth) throw new WallMet({ reason: 'signed_out' })
  if (verb === 'write' && !entry.noWrites && !deps.host.writesOn(connection.id))
    throw new WallMet({ reason: 'writes_off' })
  // The budget starts only after the walls, so the time spent on a look does not count.
  timer.arm(deps.latency.budgetMs(entry.id))
  // An ask about a project goes straight to the model.
  if (verb === 'read' && !project) {
    const direct = await answerDirectly(run).catch((error) => {
      // These would stop the model as well; any other failure of the direct read leaves it a
      // chance.
      if (signal.aborted || error instanceof WallMet || error instanceof NoConnectorTools) throw error
      console.warn(`[jarn-connectors] ask → ${entry.id} direct read failed; the model goes on`)
      return undefined
    })
    if (direct) return direct
  }
  signal.throwIfAborted()
  return answerWithModel(run)
}

/** Turns what ended the ask early into its result. */
async function recover(run: ConnectorRun, error: unknown): Promise<ConnectorAskResult> {
  await run.calls.end()
  // Comes first because a refused sign-in aborts the signal, so the error itself may be a mere
  // abort.
  if (run.signedOutTool !== undefined) return meetWall(run, { reason: 'signed_out', tool: run.signedOutTool })
  if (error instanceof WallMet) return meetWall(run, error.wall)
  if (run.cancel.aborted) return answered(run, { text: 'Stopped.' })
  // After a proposed change there is no fallback, since another way could make it twice.
  if (run.slow || run.writeProposed) return answered(run, answerInHand(run))
  return {
    outcome: 'fallback',
    reason: error instanceof NoConnectorTools ? 'no_tools' : 'error',
    detail: cutCharsSafe(messageOf(error), MAX_DETAIL_CHARS),
    ms: run.elapsedMs(),
  }
}

/** Offers the access for want of which a source on this computer could not be read at all. */
async function offerAccess(run: ConnectorRun, result: ConnectorAskResult): Promise<ConnectorAskResult> {
  // One successful call is enough to show that the source could be read.
  const hasAnswer = run.ledger.report(false).receipts.some(({ ok }) => ok)
  if (!run.entry.local || run.writeProposed || hasAnswer || run.cancel.aborted) return result
  for (const failure of run.failures) {
    const missing = await run.deps.missingAccess?.(failure)
    if (missing) return { ...answered(run, { text: missing.text }), local: { access: missing.access } }
  }
  return result
}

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
  const run = createConnectorRun(deps, { ...request, project }, entry, cancel)
  try {
    const result = answered(run, await answer(run))
    // Only the service's share is recorded: 5000 ms in all with 3000 ms of thinking counts as
    // 2000.
    if (!run.writeProposed && !run.slow) deps.latency.record(entry.id, result.ms - run.modelMs)
    return await offerAccess(run, result)
  } catch (error) {
    return await offerAccess(run, await recover(run, error))
  } finally {
    run.timer.clear()
    // Waiting for a confirmation is not the service's delay, so a proposed change is left out.
    if (run.slow === 'service' && !run.writeProposed) deps.latency.timedOut(entry.id)
  }
}
