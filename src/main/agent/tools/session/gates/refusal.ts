import type { ToolReceipt } from '../../../loop/tool-contract.ts'

/** A step that did nothing. `out` tells the planner why, and what to do next. */
export const refusal = (error: string, out: string, more: Partial<ToolReceipt> = {}): ToolReceipt => ({
  ok: false,
  error,
  out,
  ...more,
})
