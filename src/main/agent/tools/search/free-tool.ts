/*
 * Shared helpers for the search tools: one wraps a read-only run function, one picks the query
 * from a step, and the others build successful receipts.
 */
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { cutWithNote } from '../../../../shared/util/cut-text.ts'
import type { LoopTool, ReceiptData, ToolReceipt } from '../../loop/tool-contract.ts'

export const OUT_MAX = 12_000

/** A tool that only reads, and needs no screen. */
export const free = (run: LoopTool['run']): LoopTool => ({ lane: 'free', gate: 'none', run })

/**
 * A blank target counts as missing, so text is used instead.
 */
export const wordsOf = ({ target, text }: LoopStep): string => target?.trim() || text?.trim() || ''

export const found = (out: string, data?: ReceiptData): ToolReceipt => ({
  ok: true,
  out: cutWithNote(out, OUT_MAX),
  ...(data && { data }),
})

/**
 * No match is still ok: true.
 */
export const empty = (): ToolReceipt => found('nothing matches that')
