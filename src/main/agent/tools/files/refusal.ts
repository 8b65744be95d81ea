import type { Act } from '../../../safety/orders/act.ts'
import type { ReceiptData, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'

/** Ends a files step. The tool returns it as a failed receipt. */
export class Refusal extends Error {
  readonly receipt: ToolReceipt

  constructor(error: string, out?: string, data?: ReceiptData) {
    super(out ?? error)
    this.receipt = { ok: false, error, ...(out && { out }), ...(data && { data }) }
  }
}

export function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new Refusal('cancelled')
}

/** Call right before the act. */
export async function throwIfUnordered({ holdUnordered }: ToolRunContext, act: Act): Promise<void> {
  const refused = await holdUnordered?.(act)
  if (refused) throw new Refusal(refused.error ?? 'not_allowed', refused.out, refused.data)
}
