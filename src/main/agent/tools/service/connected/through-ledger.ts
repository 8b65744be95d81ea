import { callWrites } from '../../../../../shared/safety/writes-data.ts'
import type { JsonObject } from '../../../../../shared/util/json.ts'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { type ServiceCallResult, UnclearChange } from '../service-tool.ts'
import type { ConnectorTool } from './connector-tool.ts'
import { pickReadback } from './pick-readback.ts'

/** An ask's record of its connector calls. */
interface Ledger {
  /** The ledger updates a write's receipt in place when a later read relates to it. */
  settle(
    tool: string,
    readOnly: boolean,
    ok: boolean,
    ms: number,
    text: string,
    input: JsonObject,
    asked?: JsonObject,
  ): { readback?: string }
  /** Returns a refusal, or null when the call may run. */
  guard(tool: string, readOnly: boolean, input: JsonObject): string | null
}

export interface ConnectedReply {
  text: string
  /** What was sent, when the user changed it on the card. */
  sentArgs?: JsonObject
}

interface LedgerCall {
  tool: ConnectorTool
  input: JsonObject
  call(toolName: string, input: JsonObject, signal: AbortSignal): Promise<ConnectedReply>
  ledger: Ledger
  extractIds(text: string): string[]
  /** Every tool that is offered now. */
  tools: readonly ConnectorTool[]
  /** Tool name to service id, which the ledger reads. The read-back's tool is added. */
  owners: Map<string, string>
  signal: AbortSignal
}

/** Calls a connected tool, and follows a write with a read that shows whether it landed. */
export async function callThroughLedger(options: LedgerCall): Promise<ServiceCallResult> {
  const { tool, input, ledger, signal } = options

  async function callAndSettle(called: ConnectorTool, args: JsonObject) {
    const { name } = called
    const startedAt = Date.now()
    const settle = (ok: boolean, text: string, sent = args) =>
      ledger.settle(
        name,
        !callWrites(called, args),
        ok,
        Date.now() - startedAt,
        text,
        sent,
        sent === args ? undefined : args,
      )
    const { text, sentArgs = args } = await options.call(name, args, signal).catch((error) => {
      settle(false, messageOf(error))
      const isUnclear = !options.signal.aborted && callWrites(called, args) && ledger.guard(name, false, args)
      throw isUnclear ? new UnclearChange(messageOf(error)) : error
    })
    return { text, sent: sentArgs, receipt: settle(true, text, sentArgs) }
  }

  const { text, sent, receipt } = await callAndSettle(tool, input)
  if (!callWrites(tool, input)) return { text }
  const read = !signal.aborted && pickReadback(tool, sent, options.extractIds(text), options.tools)
  if (read) {
    options.owners.set(read.tool.name, read.tool.service)
    if (!ledger.guard(read.tool.name, true, read.input))
      await callAndSettle(read.tool, read.input).catch(() => {})
  }
  if (receipt.readback === 'verified') return { text, readback: 'confirmed' }
  return receipt.readback === 'mismatch' ? { text, readback: 'mismatch' } : { text }
}
