import { comparableText } from '../../../../shared/desktop/label-match.ts'
import type { StepCheck } from '../../../../shared/loop/steps.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import type { TargetProbe } from './probe/target-probe.ts'

export type CheckReading = Pick<StepCheck, 'pass' | 'observed'>

export const UNREAD: CheckReading = { pass: null }

export interface CheckContext {
  probe: TargetProbe
  /** By step id. */
  receipts: ReadonlyMap<string, ToolReceipt>
  /** The ids of the outputs that the ask has saved. */
  artifacts: { has(id: string): boolean }
  /** Wall-clock milliseconds. */
  startedAt: number
  /** The text that the step sent. */
  sent?: string
}

/** The form in which titles and screen texts are compared. */
export const fold = comparableText

export const holds = (text: string | undefined, part: string): boolean =>
  fold(text ?? '').includes(fold(part))

/** A text member of a receipt's data; empty when it is missing. */
export function dataText(receipt: ToolReceipt | undefined, member: string): string {
  const value = receipt?.data?.[member]
  return typeof value === 'string' ? value : ''
}
