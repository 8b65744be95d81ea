import type { ToolReceipt } from '../../loop/tool-contract.ts'

/** Ends a files step. The tool returns it as a failed receipt. */
export class Refusal extends Error {
  readonly receipt: ToolReceipt

  constructor(error: string, out?: string) {
    super(out ?? error)
    this.receipt = { ok: false, error, ...(out && { out }) }
  }
}

export function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new Refusal('cancelled')
}
