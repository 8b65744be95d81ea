/*
 * Settles an ask that cannot go on before the user connects, signs in or lifts a hold. A change
 * that landed or may have landed ends the ask with the ledger's account of it. Otherwise the ask
 * is parked for later, or, where parking is ruled out, the user only hears what to do.
 */
import type { ConnectorAskResult } from '../../../../shared/connectors/asks.ts'
import { answered } from './answered.ts'
import type { ConnectorRun } from './run.ts'
import { parkingOf, refusalLine, type Wall, waitingLine } from './sign-in-line.ts'

/** For the log. */
const WALL_WORDS = {
  not_connected: 'is not connected',
  signed_out: 'needs a new sign-in',
  writes_off: 'has its changes switched off',
  changed_tools: 'has changed tools',
} as const

/** Keeps the ask until the user has done their part, unless it may already have changed something. */
export async function meetWall(run: ConnectorRun, wall: Wall): Promise<ConnectorAskResult> {
  const { deps, request, entry, service, connection, ledger } = run
  const { reason } = wall
  const isSnoozed =
    (reason === 'writes_off' || reason === 'changed_tools') && deps.park.snoozed(entry.id, reason)
  // A write with an uncertain outcome counts as made, because it may have landed although its
  // reply was lost.
  const hasWritten = ledger
    .report(true)
    .receipts.some(({ kind, ok, uncertain }) => kind === 'write' && (ok || uncertain))
  // Running it again would change it twice.
  if (hasWritten) return answered(run, { text: ledger.finish('') })
  // Without a connection only `not_connected` can be parked; a stopped ask or a snoozed hold gets
  // the refusal line.
  const mayPark = !run.cancel.aborted && !isSnoozed && (connection || reason === 'not_connected')
  const result = {
    outcome: 'answered' as const,
    writeProposed: false,
    toolCalls: run.calls.made(),
    costUsd: run.costUsd,
    ms: run.elapsedMs(),
  }
  const needs = WALL_WORDS[reason]
  const hasKey = (connection?.authMode ?? entry.authModes[0]) === 'static'
  if (!mayPark) {
    console.log(`[jarn-connectors] ask → ${entry.name} ${needs}; told the user instead of falling back`)
    return { ...result, text: refusalLine(service, wall, hasKey) }
  }
  // A failed account lookup does not stop the parking; the ask is then kept with an undefined
  // account.
  const account = await deps.account?.().catch(() => undefined)
  const parked = deps.park.park(parkingOf(request, entry, service, wall, connection, account))
  console.log(`[jarn-connectors] ask → ${entry.name} ${needs}; parked the ask and offered Connect`)
  return { ...result, text: waitingLine(service, wall, hasKey), parked }
}
